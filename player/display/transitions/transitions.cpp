/*
 * Finds out how a change on the screen is to be revealed and carries it out. Kind, timing and
 * extent come from an icon's settings, with defaults for what is not set; a plug-in is found by
 * name. For a jump, KeepJumpTransition has to fill the shared record while the old piece is still
 * open, and the next RunTransition with icon 0 uses it up. RunTransition hands the work to a
 * built-in effect or a plug-in and copies the whole rectangle itself if that did not finish.
 */
#include "player/display/transitions/transitions.h"

#include <algorithm>

#include "player/display/presentation_window.h"
#include "player/script/language/property_value.h"
#include "player/script/language/variable_table.h"
#include "player/store/icons/icon_items.h"

namespace player {

using platform::Canvas;
using platform::Rect;

namespace {

constexpr int32_t kLongestDuration = 30000;
// Name and settings are read at a fixed distance from the title item, so one `item` number leads
// to all three for either transition.
constexpr uint16_t kToNameItem = kTransitionNameItem - kTransitionTitleItem;
constexpr uint16_t kToSettingsItem = kTransitionSettingsItem - kTransitionTitleItem;

JumpTransitionRecord jump;
// Before the host hands in its own, the default functions find no plug-in and start none.
ModletTransitions modlets;

// --- What icons store ---

struct StoredChoice {
    int kind = kTransitionKindNone;
    bool wholeWindow = true;
};

bool IsInteractionErase(NodeId icon, uint16_t item) {
    // The type counts too: with any other icon the same item number leads to its ordinary
    // transition.
    return NodeGetType(icon) == kInteractionIcon && item == kEraseTransitionTitleItem;
}

StoredChoice ChoiceOf(NodeId icon, uint16_t item) {
    auto choice = [icon](IconSetting<uint16_t> kind, IconSetting<bool> wholeWindow) {
        return StoredChoice{Setting(icon, kind), Setting(icon, wholeWindow)};
    };
    if (IsInteractionErase(icon, item))
        return choice(kInteractionEraseTransition, kInteractionEraseWholeWindow);
    switch (NodeGetType(icon)) {
        case kDisplayIcon:
        case kSpriteIcon: return choice(kDisplayTransition, kDisplayTransitionWholeWindow);
        case kEraseIcon: return choice(kEraseTransition, kEraseTransitionWholeWindow);
        // Shares the kind setting with display icons but has its own setting for the window.
        case kInteractionIcon: return choice(kDisplayTransition, kInteractionTransitionWholeWindow);
        case kFrameworkIcon: return choice(kFrameworkTransition, kFrameworkTransitionWholeWindow);
        default: break;
    }
    // A piece's root stores no choice of extent, so the default of the whole window stands.
    return NumberOf(icon) == kPieceRootNumber ? StoredChoice{Setting(icon, kPieceJumpTransition)}
                                              : StoredChoice{};
}

// Below 0 when it is not set.
int32_t WholeNumber(NodeId icon, uint16_t expression, double scale, int32_t most) {
    // Scaling comes before the test: a missing duration becomes -1000, still below 0. A duration
    // of 0.75 becomes 750, and 45 is cut to 30000. The limit is applied to the double, so a huge
    // value cannot overflow the cast.
    double value = IconPropReal(icon, expression, -1) * scale;
    return value > -1 ? static_cast<int32_t>(std::min<double>(value, most)) : -1;
}

std::string TextItem(NodeId icon, uint16_t item, size_t most) {
    std::span<const uint8_t> text = WorldGetNodeItemPtr(icon, item);
    text = text.first(std::min(text.size(), most));
    // The text ends at the first zero byte or, without one, at the limit or the end of the item.
    return {text.begin(), std::ranges::find(text, 0)};
}

std::string NameOf(NodeId icon, uint16_t item) {
    return TextItem(icon, static_cast<uint16_t>(item + kToNameItem), 32);
}
std::string TitleOf(NodeId icon, uint16_t item) { return TextItem(icon, item, 64); }

Bytes SettingsOf(NodeId icon, uint16_t item) {
    std::span<const uint8_t> settings =
        WorldGetNodeItemPtr(icon, static_cast<uint16_t>(item + kToSettingsItem));
    // A copy, because the jump record has to outlast the piece.
    return {settings.begin(), settings.end()};
}

// --- Defaults ---

// Slats of ten pixels.
IconTransition UsualBlinds(uint16_t sizeVariable, int authorsSize) {
    int32_t size = ValueToInteger(GetSysVarValue(MakeId(kPieceSlot, kPieceRootNumber), 0, sizeVariable));
    // IconTransition::chunk() turns this round again: 480 pixels give 128 - 48 = 80, and from that
    // 48 slats. A size of 1290 gives -1, which still yields 129 slats, so a default below 0 does
    // not mean unset.
    return {IconTransition::kMostSmoothness - (size != 0 ? size : authorsSize) / 10, 1000, true};
}

IconTransition TransitionDefaults(int kind) {
    if (kind == kHorizontalBlinds) return UsualBlinds(VariableId("WindowHeight"), AdjustForMenuBar().height);
    if (kind == kVerticalBlinds) return UsualBlinds(VariableId("WindowWidth"), AdjustForMenuBar().width);
    // The rows are ranges, so they depend on the order of TransitionKind: kWipeUp to kBoxIn takes
    // in all four wipes. Both blinds have been answered above; kinds in no row get no duration.
    constexpr struct {
        int first, last;
        int32_t smoothness, duration;
    } kDefaults[] = {
        {kZoomFromPoint, kZoomFromLine, 73, 500},
        {kSpiral, kSpiral, 112, 2000},
        {kWipeUp, kBoxIn, 64, 500},
        {kBoxOut, kBoxOut, 65, 500},
        {kCloseFromSides, kOpenFromCentre, 48, 500},
        {kDissolve, kDissolveToo, 96, 500},
        {kPatternDissolve, kPatternDissolve, 0, 500},
    };
    for (const auto& row : kDefaults) {
        if (kind >= row.first && kind <= row.last) return {row.smoothness, row.duration, false};
    }
    return {0, 0, false};
}

}  // namespace

IconTransition GetIconTransition(NodeId icon, uint16_t item) {
    if (icon == 0) return {};
    StoredChoice choice = ChoiceOf(icon, item);
    bool erases = IsInteractionErase(icon, item);
    int32_t duration = WholeNumber(icon, erases ? kEraseTransitionTimeExpression : kTransitionTimeExpression,
                                   1000, kLongestDuration);
    int32_t smoothness =
        WholeNumber(icon, erases ? kEraseTransitionSmoothnessExpression : kTransitionSmoothnessExpression, 1,
                    IconTransition::kMostSmoothness);
    // The icon's choice of extent counts only when both numbers are set. If one is missing, it is
    // filled in from the defaults and the extent comes from there as well, whatever the icon says.
    if (duration >= 0 && smoothness >= 0) return {smoothness, duration, choice.wholeWindow};
    IconTransition usual = TransitionDefaults(choice.kind);
    return {smoothness < 0 ? usual.smoothness : smoothness, duration < 0 ? usual.duration : duration,
            usual.wholeWindow};
}

int ResolveTransitionKind(int kind, NodeId icon, uint16_t item) {
    // An unknown plug-in adds 0, and RunTransition then does not treat the kind as a plug-in's. A
    // kind already resolved passes through unchanged.
    return kind == kTransitionKindModlet ? kind + modlets.find(NameOf(icon, item), TitleOf(icon, item))
                                         : kind;
}

int KeepJumpTransition(NodeId root) {
    constexpr uint16_t kItem = kTransitionTitleItem;
    jump = {GetIconTransition(root, kItem), NameOf(root, kItem), TitleOf(root, kItem),
            SettingsOf(root, kItem)};
    // The kind is answered as stored; a plug-in is looked up only when the jump is drawn, by the
    // name kept here.
    return Setting(root, kPieceJumpTransition);
}

Rect RunTransition(Canvas& window, Canvas& picture, const Rect& area, const Rect& whole, int kind,
                   NodeId icon, uint16_t item) {
    bool isJump = icon == 0;
    IconTransition timing = isJump ? jump.timing : GetIconTransition(icon, item);
    // A jump keeps to `area`, whatever its record says about the window.
    Rect rect = !isJump && timing.wholeWindow ? whole : area;
    // For an icon the caller has already done this through ResolveTransitionKind.
    if (isJump && kind == kTransitionKindModlet) kind += modlets.find(jump.name, jump.title);

    bool isDone = false;
    if (kind > kTransitionKindModlet) {
        ModletTransitionRun run = {kind - kTransitionKindModlet,
                                   window,
                                   picture,
                                   rect,
                                   isJump ? jump.settings : SettingsOf(icon, item),
                                   {timing.smoothness, timing.duration}};
        isDone = modlets.run(run);
    } else {
        // A jump takes its smoothness for the number of strips, which an icon counts the other way round.
        int chunk = isJump ? std::max(timing.smoothness, 1) : timing.chunk();
        isDone = RunEffect(kind, {window, picture, rect, chunk, timing.duration});
    }
    // Covers a kind without an effect, a plug-in that could not start and a learner who cut the
    // transition short: the new picture is complete in each case.
    if (!isDone) window.Blt(rect, picture, rect.origin());
    // The record serves one jump; its texts and settings must not reach the next.
    if (isJump) jump = {};
    return rect;
}

// Both functions are called without a test, so neither may be null.
void SetModletTransitions(ModletTransitions transitions) { modlets = transitions; }

}  // namespace player
