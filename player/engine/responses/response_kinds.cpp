/*
 * Sends a message for a response to the handler of its kind, through a table indexed by kind that
 * StartResponseKinds fills at start-up. A match test is the exception: there the kind of the input
 * chooses the handler, so that a key press can be tried on a button or hot spot as well. The
 * trigger handler turns changed expressions into messages that take the same path. Text entry, key
 * presses and plug-in events are answered here. While the table is still empty, a message does
 * nothing and is answered with false.
 */
#include "player/engine/responses/response_kinds.h"

#include <array>

#include "player/engine/responses/entry_field.h"
#include "player/engine/responses/hot_keys.h"
#include "player/engine/responses/judging.h"
#include "player/engine/responses/response_handlers.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/tasks.h"
#include "player/engine/state/triggers.h"
#include "player/script/language/property_value.h"
#include "player/store/icons/icon_items.h"

namespace player {

namespace {

// --- Text entry ---

bool TextSearchInNode(NodeId response, std::string_view text) {
    // The icon's settings leave wordsRequired at 0, so its expression is evaluated here, anew for
    // each test. The try number comes from the branch data of the interaction.
    ResponseOptions options = ReadResponseOptions(response);
    options.wordsRequired = IconPropLong(response, kWordsRequiredExpression, 0);
    auto tries = static_cast<int>(BranchDataOf(NodeGetParent(response)).count);
    // Takes the matched words when earlier tries do not count, and is gone after this call. The
    // set from JudgeWordSet is passed by reference instead, so the words added to it can count at
    // the next try.
    MatchedWords unkept;
    return MatchesResponse(NodeGetName(response), text, tries, options,
                           options.incremental ? JudgeWordSet(response) : unkept);
}

bool HandleTextEntry(NodeId response, const ResponseMessage& message) {
    NodeId interaction = NodeGetParent(response);
    if (message.code == ResponseMsg::kShow) CreateTextField(interaction);
    if (message.code == ResponseMsg::kHide) EraseIconObject(interaction, ObjectKind::kEntryField);
    if (message.code != ResponseMsg::kMatchTest) return false;

    const std::optional<std::string>& text = message.input->text;
    // This check comes before the any-text setting, so an empty entry is turned down even by a
    // response that takes any text. An input without text is not the same as an empty one: it can
    // match through that setting alone.
    if (text && text->empty() && Setting(interaction, kFieldIgnoresEmpty)) return false;
    return Setting(response, kEntryMatchesAnyText) || (text && TextSearchInNode(response, *text));
}

// --- Keys; also those of buttons, hot spots and hot objects ---

bool HandleKeypress(NodeId response, const ResponseMessage& message) {
    return message.code == ResponseMsg::kMatchTest && KeypressMatches(message.input->key, response);
}

// --- Events of plug-ins ---

void (*eventSubscriber)(NodeId, bool) = nullptr;

void AwaitEvents(NodeId response, bool waits) {
    SetResponseArmed(response, waits);
    // No subscriber is known until SetEventSubscriber is called; the armed mark is kept either
    // way.
    if (eventSubscriber != nullptr) eventSubscriber(response, waits);
}

bool HandleEvent(NodeId response, const ResponseMessage& message) {
    switch (message.code) {
        case ResponseMsg::kArm:
        case ResponseMsg::kRearm:
            // The watch is set even if the condition is false now, because the trigger is what
            // brings kActivate later. The armed mark then starts from the condition's present
            // value.
            WatchActiveCondition(response);
            AwaitEvents(response, ResponseIsActive(response));
            break;
        case ResponseMsg::kActivate: AwaitEvents(response, true); break;
        // The trigger stays attached, so the response can be armed again when its condition turns
        // true.
        case ResponseMsg::kDeactivate: AwaitEvents(response, false); break;
        case ResponseMsg::kDisarm:
        case ResponseMsg::kEraseDisplays:
            DropResponseTriggers(response);
            AwaitEvents(response, false);
            break;
        case ResponseMsg::kMatchTest:
            return message.input->event && message.input->event->IsAwaitedBy(response);
        default: break;
    }
    return false;
}

// --- The table; buttons and menus add their rows ---

std::array<ResponseHandler, kEventResponse + 1> handlers;

constexpr std::pair<ResponseKind, ResponseHandler> kOwnHandlers[] = {
    {kTextEntryResponse, HandleTextEntry},
    {kHotSpotResponse, HandleHotResponse},
    {kTargetAreaResponse, HandleTargetArea},
    {kKeypressResponse, HandleKeypress},
    {kConditionalResponse, HandleConditional},
    {kTimeLimitResponse, HandleTimeLimit},
    {kTriesLimitResponse, HandleTriesLimit},
    {kHotObjectResponse, HandleHotResponse},
    {kEventResponse, HandleEvent},
};

// Area expressions are recognised by a range of property numbers: nothing unrelated may be
// numbered between kAreaLeftExpression and kAreaHeightExpression.
void ResponseTriggerHandler(NodeId response, uint16_t property, const ScriptValue& value, uint32_t) {
    if (property == kActiveExpression) {
        CallResponseHandler(response,
                            {ValueIsTrue(value) ? ResponseMsg::kActivate : ResponseMsg::kDeactivate});
    } else if (property == kConditionExpression) {
        CallResponseHandler(response, {.code = ResponseMsg::kConditionChanged, .value = ValueIsTrue(value)});
    } else if (property >= kAreaLeftExpression && property <= kAreaHeightExpression) {
        CallResponseHandler(response, {ResponseMsg::kAreaChanged});
    }
}

}  // namespace

// The kind is used as an index as it stands, so it must not exceed kEventResponse. A second call
// for the same kind replaces the handler.
void SetResponseHandler(ResponseKind kind, ResponseHandler handler) { handlers[kind] = handler; }

bool CallResponseHandler(NodeId response, const ResponseMessage& message) {
    size_t kind =
        message.code == ResponseMsg::kMatchTest ? uint8_t{message.input->kind} : NodeGetKind(response);
    return kind < handlers.size() && handlers[kind] != nullptr && handlers[kind](response, message);
}

bool ResponseIsActive(NodeId response) { return IconPropBool(response, kActiveExpression, true); }
bool ResponseIsPerpetual(NodeId response) { return Setting(response, kResponseIsPerpetual); }
bool ResponseIsArmed(NodeId response) { return IconRunStateGet(response, IconField::kArmed) != 0; }
void SetResponseArmed(NodeId response, bool armed) { IconRunStateSet(response, IconField::kArmed, armed); }

void WatchActiveCondition(NodeId response) {
    AttachIconTrigger(TriggerKind::kResponse, response, kActiveExpression, kTruthOnly);
}

void DropResponseTriggers(NodeId response) { RescanTriggers(TriggerKind::kResponse, response); }

void SetEventSubscriber(void (*subscribe)(NodeId, bool)) { eventSubscriber = subscribe; }

void StartResponseKinds() {
    for (auto [kind, handler] : kOwnHandlers) SetResponseHandler(kind, handler);
    SetTriggerHandler(TriggerKind::kResponse, ResponseTriggerHandler);
    SetTaskFunction(TaskKind::kCondition, PollCondition);
    StartHotSpotMarks();
}

}  // namespace player
