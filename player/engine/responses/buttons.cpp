/*
 * Makes the buttons of responses and of icons that pause, and passes on to them what the engine
 * decides. HandleButtonResponse receives the messages of an interaction; it creates, erases or
 * tells the button, which is found among the display objects by kind and icon, and sets the
 * response's armed mark beside it. New buttons go through CreateEngineButton, which describes them
 * from the icon before adding them; restored ones come from the maker set in StartButtons. A
 * deactivated button keeps its look until FlushPendingButtonLooks, for which looksArePending is
 * the shared mark.
 */
#include "player/engine/responses/buttons.h"

#include <algorithm>
#include <utility>

#include "player/core/char_map.h"
#include "player/core/str.h"
#include "player/display/objects/display_list.h"
#include "player/display/objects/object_codec.h"
#include "player/display/objects/screen_pass.h"
#include "player/engine/buttons/button_drawing.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/responses/button_object.h"
#include "player/engine/responses/cursor_areas.h"
#include "player/engine/responses/menus.h"
#include "player/engine/responses/response_areas.h"
#include "player/engine/responses/response_kinds.h"
#include "player/engine/responses/response_outline.h"
#include "player/engine/state/branch_data.h"
#include "player/script/language/variable_table.h"
#include "player/script/values/text_pattern.h"
#include "player/store/icons/icon_items.h"
#include "player/ui/builtin_font.h"

namespace player {

namespace {

constexpr size_t kLabelSize = 410;

// Set by whatever may leave a button waiting for its inactive look.
bool looksArePending = false;

// The local pointer shares ownership, so the button outlives the call even if its own click erases
// it. An icon without a button of that kind is passed over.
template <class Function, class... Arguments>
void TellButton(ObjectKind kind, NodeId icon, Function function, Arguments... arguments) {
    DisplayObjectPtr object = FindIconObject(kind, icon);
    if (EngineButton* button = AsButton(object.get())) (button->*function)(arguments...);
}

// Continue buttons are left out, so they neither count as the default button nor push each other
// aside.
const EngineButton* FindResponseButton(const std::function<bool(const EngineButton&)>& accept) {
    for (const DisplayObjectPtr& object : PresentationDisplayList().objects()) {
        const EngineButton* button = IsIconObject(*object) ? AsButton(object.get()) : nullptr;
        if (button && TrailerOf(*button).kind == ObjectKind::kResponse && accept(*button)) return button;
    }
    return nullptr;
}

const EngineButton* FindDefaultButton() {
    return FindResponseButton([](const EngineButton& button) { return button.isDefault; });
}

void ForEachButtonResponse(NodeId interaction, const std::function<void(NodeId)>& callback) {
    NodeForEachChild(interaction, NodeWalk::kChildren, [&](NodeId response) {
        if (NodeGetKind(response) == kButtonResponse) callback(response);
        return true;
    });
}

// --- The button of a response ---

Rect ResponseButtonRect(const EngineButton& button, NodeId response) {
    const Rect area = IconGetRect(response).value_or(Rect());
    // Without a height the icon gives no usable area: a button of at least 80 by 24 is centred on
    // a fixed point. A label 90 wide with the default ring gives 90 + 8 + 2 = 100.
    if (area.height() == 0) {
        constexpr Point kCentre(72, 108);
        const auto font = GetBuiltinFont(kButtonLabelFont);
        const int ring = Setting(response, kButtonIsDefault) ? 2 : 0;
        return CenterRectOnPoint(kCentre, {0, 0, std::max(80, font->TextWidth(button.label) + 8 + ring),
                                           std::max(24, font->metrics().height + 6 + ring)});
    }
    if (!Setting(response, kButtonAreaIsComputed)) return area;
    const Rect needed = ButtonBounds(button.definition, button.label, area, true);
    if (!GetButtonDef(button.definition).value_or(ButtonDef()).Has(kSystemButton)) return needed;
    // A system button fills at least its area: 60 by 20 with 75 by 18 needed becomes 75 by 20,
    // centred in the area.
    return CentredIn(area,
                     {std::max(area.width(), needed.width()), std::max(area.height(), needed.height())});
}

void DescribeResponseButton(EngineButton& button, NodeId response) {
    button.definition = {SlotOf(response), Setting(response, kButtonDefinitionNumber)};
    button.label = StrCopyBounded(PreparePattern(NodeGetName(response)), kLabelSize);
    button.cursor = CursorRefOfIcon(response);
    button.dims = Setting(response, kButtonDimsWhenDisabled);
    // Needs definition and label, from which the size may be computed.
    button.bounds = ResponseButtonRect(button, response);
    // The new button is not in the display list yet, so it cannot find itself; of several
    // responses that ask for it, the first to get its button becomes the default.
    button.isDefault = Setting(response, kButtonIsDefault) && FindDefaultButton() == nullptr;
}

// --- The continue button ---

std::string ContinueLabel(uint16_t slot) {
    const NodeId root = MakeId(slot, kPieceRootNumber);
    const std::span<const uint8_t> item = WorldGetNodeItemPtr(root, kContinueLabelItem);
    std::string label = StrCopyBounded(ByteReader(item).ZeroEnded(), kLabelSize);
    if (ByteReader(WorldGetNodeItemPtr(root, kContinueLabelPlatformItem)).U8() == kPlatformMac)
        GetCharMap().MapCharactersInPlace(label, kPlatformMac, kPlatformWin);
    return label;
}

// Near the corner, but not exactly on the button of a response.
Rect PlaceContinueButton(const Rect& size) {
    constexpr Point kFirstPlace(4, 24), kStep(8, 8);
    const Rect client = ClientRect();
    Rect rect = MoveRectTo(client.origin() + kFirstPlace, size);
    bool wentRound = false;
    // Only an identical rectangle counts as taken; overlapping is allowed. With (4, 24) and (12,
    // 32) occupied by buttons of the same size it ends at (20, 40), counted from the client
    // origin.
    while (FindResponseButton([&](const EngineButton& other) { return other.bounds == rect; })) {
        rect = rect.Offset(kStep.x, kStep.y);
        if (rect.right <= client.right && rect.bottom <= client.bottom) continue;
        // Out of room at the right or the bottom, it starts over at (8, 8). The second time it
        // stays there, taken or not, which ends the loop.
        rect = MoveRectTo(kStep, size);
        if (std::exchange(wentRound, true)) break;
    }
    return rect;
}

Rect ContinueButtonRect(const EngineButton& button, NodeId icon) {
    // The length of the item tells its form: 8 bytes are a full rectangle, 4 a position only, and
    // with anything else a place is looked for. The latter two take their size from definition and
    // label.
    ByteReader stored(WorldGetNodeItemPtr(icon, kContinueButtonItem));
    if (stored.left() == 8) return RestoreRect(stored);
    const Rect size = ButtonBounds(button.definition, button.label, {}, false);
    return stored.left() == 4 ? MoveRectTo(RestorePoint(stored) + ClientRect().origin(), size)
                              : PlaceContinueButton(size);
}

void DescribeContinueButton(EngineButton& button, NodeId icon) {
    button.definition = DefaultButtonOfFile(SlotOf(icon));
    button.label = ContinueLabel(SlotOf(icon));
    button.bounds = ContinueButtonRect(button, icon);
    // A wait has a default button only if a key can end it; other icons that pause have one in any
    // case.
    button.isDefault = NodeGetType(icon) != kWaitIcon || Setting(icon, kWaitEndsByKey);
}

// --- The Button response ---

void ArmButton(NodeId response) {
    const bool enabled = ResponseIsActive(response);
    WatchResponseArea(response);
    CreateEngineButton(enabled, response, ObjectKind::kResponse);
    SetResponseArmed(response, enabled);
    WatchActiveCondition(response);
}

void EnableButton(NodeId response, bool enabled) {
    TellButton(ObjectKind::kResponse, response, &EngineButton::SetEnabled, enabled);
    SetResponseArmed(response, enabled);
}

void RearmButton(NodeId response) {
    if (IconHasObject(ObjectKind::kResponse, response)) {
        // The condition goes first: on a button whose look is pending it only sets the flag, and
        // SetActive then brings both into the look in one change.
        EnableButton(response, ResponseIsActive(response));
        TellButton(ObjectKind::kResponse, response, &EngineButton::SetActive, true);
    } else {
        ArmButton(response);
    }
    ComputeResponseArea(response);
}

bool HandleButtonResponse(NodeId response, const ResponseMessage& message) {
    auto updateCursor = [response] {
        // A button that comes or goes under a resting pointer can change the cursor without any
        // mouse move.
        if (CursorRefOfIcon(response).number != 0) UpdateCursorAt();
    };
    switch (message.code) {
        case ResponseMsg::kMatchTest: return message.input->target == response;
        case ResponseMsg::kArm:
            ArmButton(response);
            updateCursor();
            break;
        case ResponseMsg::kDisarm:
        case ResponseMsg::kEraseDisplays:
            EraseIconObject(response, ObjectKind::kResponse);
            RemoveComputedArea(response);
            SetResponseArmed(response, false);
            updateCursor();
            break;
        case ResponseMsg::kDisable:
            if (ResponseIsPerpetual(response)) break;
            TellButton(ObjectKind::kResponse, response, &EngineButton::SetActive, false);
            // SetActive leaves the old look in place; without this mark the flush would not visit
            // the button.
            looksArePending = true;
            break;
        case ResponseMsg::kRearm:
        case ResponseMsg::kReshow: RearmButton(response); break;
        case ResponseMsg::kActivate: EnableButton(response, true); break;
        case ResponseMsg::kDeactivate: EnableButton(response, false); break;
        case ResponseMsg::kRestore:
        // Only the display comes back: the button is made enabled, but nothing here arms the
        // response or watches its condition.
        case ResponseMsg::kShow: CreateEngineButton(true, response, ObjectKind::kResponse); break;
        // Unlike kDisarm, this keeps the computed area and the armed mark.
        case ResponseMsg::kHide: EraseIconObject(response, ObjectKind::kResponse); break;
        case ResponseMsg::kAreaChanged: ComputeResponseArea(response); break;
        default: break;
    }
    return false;
}

void SetChecked(NodeId icon, bool checked) {
    // The run state is set even when there is no button: one that is created later reads its check
    // mark from there.
    IconRunStateSet(icon, IconField::kChecked, checked);
    TellButton(ObjectKind::kResponse, icon, &EngineButton::SetChecked, checked);
}

constexpr VariableHandler kVariables[] = {
    ASSIGNABLE_ROW("Checked", IconRunStateGet(call.icon, IconField::kChecked) != 0,
                   SetChecked(call.icon, ValueIsTrue(value))),
};

}  // namespace

void CreateEngineButton(bool enabled, NodeId icon, ObjectKind kind) {
    if (IconHasObject(kind, icon)) return;
    auto button = std::make_shared<EngineButton>();
    button->enabled = enabled;
    button->checked = IconRunStateGet(icon, IconField::kChecked) != 0;
    (kind == ObjectKind::kResponse ? DescribeResponseButton : DescribeContinueButton)(*button, icon);
    // The layer is that of the parent, which for a response is its interaction.
    const int32_t layer = IconPropInt(NodeGetParent(icon), kLayerExpression);
    ClearDisplayTransition();
    if (AddIconObject(button, kind, icon, PassOfLayer(layer), layer)) button->TakeFirstLook();
}

void SetContinueButtonLook(NodeId icon, bool enabled) {
    TellButton(ObjectKind::kContinueButton, icon, &EngineButton::ShowEnabled, enabled);
}

void FlushPendingButtonLooks() {
    // Cleared before the walk, so that a mark set while looks change is kept for the next rest.
    if (!std::exchange(looksArePending, false)) return;
    for (const DisplayObjectPtr& object : PresentationDisplayList().Snapshot()) {
        if (EngineButton* button = AsButton(object.get()); button && IsIconObject(*button))
            button->UpdatePendingLook();
    }
}

IconObjectRef GetDefaultButton() {
    const EngineButton* button = FindDefaultButton();
    // A see-through default, such as a check or radio button, is reported as none.
    return button && !button->IsSeeThrough() ? TrailerOf(*button).ref() : IconObjectRef();
}

bool IsResponseButtonLive(ObjectKind kind, NodeId icon) {
    const EngineButton* button = AsButton(FindIconObject(kind, icon).get());
    return button && button->IsLive();
}

void PressButtonByKey(ObjectKind kind, NodeId icon) {
    TellButton(kind, icon, &EngineButton::PressForAMoment, true);
}
void ShowButtonPressed(ObjectKind kind, NodeId icon) {
    TellButton(kind, icon, &EngineButton::PressForAMoment, false);
}

void RelayerInteractionButtons(NodeId interaction) {
    const int32_t layer = IconPropInt(interaction, kLayerExpression);
    ForEachButtonResponse(interaction, [&](NodeId response) {
        SetIconObjectLayer(ObjectKind::kResponse, response, layer, LayerPlace::kAbove);
    });
}

void SetInteractionButtonsPass(NodeId interaction, std::optional<DrawPass> pass) {
    if (!pass) pass = PassOfLayer(IconPropInt(interaction, kLayerExpression));
    ForEachButtonResponse(interaction,
                          [&](NodeId response) { SendPassMessage(ObjectKind::kResponse, response, *pass); });
}

void StartButtons() {
    StartButtonDefinitions();
    SetObjectMaker(ObjectClass::kButton, []() -> DisplayObjectPtr {
        // A restored button may have been saved with its look pending, so the next flush has to
        // visit it.
        looksArePending = true;
        return std::make_shared<EngineButton>();
    });
    SetResponseHandler(kButtonResponse, HandleButtonResponse);
    SetVariableHandlers(kVariables);
    StartResponseOutlines();
    StartCursors();
    StartCursorAreas();
    StartMenus();
}

}  // namespace player
