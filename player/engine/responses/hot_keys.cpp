// The stored form: a block { u32 0, u32 0, u16 record, u16 record }, and in each record one set as a LongArray.
#include "player/engine/responses/hot_keys.h"

#include <algorithm>

#include "player/engine/responses/buttons.h"
#include "player/engine/responses/interaction.h"
#include "player/engine/responses/judging.h"
#include "player/engine/responses/response_kinds.h"
#include "player/engine/responses/response_outline.h"
#include "player/engine/responses/state_record.h"
#include "player/engine/state/run_state.h"
#include "player/script/values/text_pattern.h"
#include "player/store/icons/icon_items.h"

namespace player {

namespace {

// Pairs a key set with the state record it is stored in, so that Restore, Save and Reset can treat
// both sets alike.
struct HotKeys {
    StateRecord record;
    KeySet keys = {};
};
// The two u32 at the head of the block fill bytes 0 to 7, so the record numbers stand at 8 and 10.
constexpr size_t kWaitingAt = 8, kPerpetualAt = 10;
HotKeys waiting = {StateRecord(kWaitingAt)}, perpetual = {StateRecord(kPerpetualAt)};
HotKeys* const kBoth[] = {&waiting, &perpetual};

// Returns 0 for a name that gives no key. The escaped form and "?" return before the menu rule, so
// a menu item never turns them into Ctrl keys. The cast to uint8_t keeps a character above 127
// from becoming a negative code.
KeyCode KeyOfName(std::string_view name, bool isMenuItem) {
    if (name.size() == 2 && name[0] == '\\') return static_cast<uint8_t>(name[1]);
    if (name == "?") return kKeyAny;
    KeyCode key = ParseKeyName(PreparePattern(name));
    if (key == 0 || !isMenuItem || (key & (kKeyVirtual | kKeyAlt)) != 0) return key;
    bool isSmall = KeyCharacter(key) >= 'a' && KeyCharacter(key) <= 'z';
    // A plain character of a menu item becomes its Ctrl key, small letters as capitals: "s" gives
    // 'S' | kKeyCtrl.
    return (isSmall ? key - 'a' + 'A' : key) | kKeyCtrl;
}

// Blanks around a name fall away, but the last one may be the key: " ", "\ " or "Ctrl ".
KeyCode KeyOfSpacedName(std::string_view name, bool isMenuItem) {
    while (name.size() > 1 && name.front() == ' ') name.remove_prefix(1);
    while (name.ends_with("  ")) name.remove_suffix(1);
    // At most one blank is left at the end here. The name is tried with it first, as in "Ctrl ",
    // and without it only when that gives no key, as may happen with "F2 ".
    const KeyCode key = KeyOfName(name, isMenuItem);
    return key == 0 && name.ends_with(' ') ? KeyOfName(name.substr(0, name.size() - 1), isMenuItem) : key;
}

bool HasKeys(unsigned kind) {
    return kind == kHotSpotResponse || kind == kPullDownMenuResponse || kind == kKeypressResponse ||
           kind == kButtonResponse || kind == kHotObjectResponse;
}

// --- The run state ---

void Release() {
    for (HotKeys* each : kBoth) each->keys.Clear();
}

ErrorCode StartNew(bool) {
    Release();
    ErrorCode error = waiting.record.Make();
    return error != ErrorCode::kOk ? error : perpetual.record.Make();
}

// The waiting set is replaced before the second record is loaded, so a failure there leaves only
// the first set restored.
ErrorCode Restore(std::span<const uint8_t> block) {
    for (HotKeys* each : kBoth) {
        std::optional<Bytes> stored = each->record.Load(block);
        if (!stored) return ErrorCode::kWrongSize;
        each->keys = KeySet(*stored);
    }
    return ErrorCode::kOk;
}

ErrorCode Save(std::span<uint8_t> block) {
    ErrorCode error = waiting.record.Save(block, waiting.keys.Stored());
    return error != ErrorCode::kOk ? error : perpetual.record.Save(block, perpetual.keys.Stored());
}

void Reset() {
    for (HotKeys* each : kBoth) each->record.Drop();
    Release();
}

}  // namespace

// A keypress response that is no container has its keys in its own name. Any other icon has them
// in an item, read up to the first zero byte or to 410 bytes when there is none.
std::string KeyNamesOf(NodeId icon) {
    constexpr size_t kNamesSize = 410;
    if (NodeGetKind(icon) == kKeypressResponse && !NodeIsContainerType(NodeGetType(icon)))
        return NodeGetName(icon);
    std::span<const uint8_t> item = WorldGetNodeItemPtr(icon, kKeyNamesItem);
    item = item.first(std::min(item.size(), kNamesSize));
    return {item.begin(), std::ranges::find(item, 0)};
}

// Adds to the set without clearing it, which lets RebuildHotKeys gather several responses into
// one. The names stay in a local string because the loop walks them through views.
void ParseKeyNames(NodeId icon, KeySet& keys) {
    const std::string names = KeyNamesOf(icon);
    for (std::string_view rest = WithoutComment(names); !rest.empty();) {
        size_t end = std::min(FindUnescaped(rest, '|'), rest.size());
        if (KeyCode key = KeyOfSpacedName(rest.substr(0, end), NodeGetKind(icon) == kPullDownMenuResponse))
            keys.Add(key);
        // Steps over the bar too, but not past the end. With "a|F2" the first round removes 2
        // characters and leaves "F2"; the second finds no bar and removes min(3, 2), which ends
        // the loop.
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
}

bool KeyInList(KeyCode key, const KeySet& keys) { return keys.Contains(key) || keys.Contains(kKeyAny); }

bool KeypressMatches(KeyCode key, NodeId response) {
    KeySet keys;
    ParseKeyNames(response, keys);
    return KeyInList(key, keys);
}

bool IsHotKey(KeyCode key) { return KeyInList(key, waiting.keys) || KeyInList(key, perpetual.keys); }

// The two sets only rule out keys that no response wants; which response is taken is left to
// judging, so a key in a set can still end in false. A button is taken by being pressed, other
// kinds directly.
bool JudgeHotKey(KeyCode key) {
    if (!IsHotKey(key)) return false;
    std::optional<JudgeResult> found = JudgeFindResponse({.kind = kKeypressResponse, .key = key});
    if (!found) return false;
    if (found->track != 0) FlashResponseArea(found->track);
    if (NodeGetKind(found->taken) == kButtonResponse) {
        PressButtonByKey(ObjectKind::kResponse, found->taken);
    } else {
        LeaveInteractionIcon(found->taken, true);
    }
    return true;
}

// Only the waiting set starts afresh. Keys of perpetual responses are added to a set that outlasts
// this interaction.
void RebuildHotKeys(NodeId interaction) {
    ClearHotKeys();
    NodeForEachChild(interaction, NodeWalk::kChildren, [](NodeId response) {
        if (HasKeys(NodeGetKind(response))) {
            ParseKeyNames(response, (ResponseIsPerpetual(response) ? perpetual : waiting).keys);
        }
        return true;
    });
}

void ClearHotKeys() { waiting.keys.Clear(); }

void StartHotKeys() {
    SetRunStateHandler(
        RunStateModule::kKeys,
        {.startNew = StartNew, .restore = Restore, .save = Save, .release = Release, .reset = Reset});
}

}  // namespace player
