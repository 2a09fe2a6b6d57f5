/*
 * Turns events that plug-ins post into script objects, queues them and offers them one by one to
 * Event responses. PostModletEvent builds an event and appends it; EventQueueDispatch takes the
 * first one off, and Deliver finds the response that accepts it and leaves the interaction through
 * it. The senders table links the number inside an event to its source, so that SendEventReply can
 * reach it while something besides the table holds the event. StartModletEvents connects all this
 * to the services, the interactions, the saved variables and the scripts.
 */
#include "player/engine/plugins/modlet_events.h"

#include <algorithm>
#include <map>
#include <utility>
#include <vector>

#include "player/engine/plugins/event_sources.h"
#include "player/engine/responses/interaction.h"
#include "player/engine/responses/judging.h"
#include "player/engine/responses/response_kinds.h"
#include "player/engine/state/run_state.h"
#include "player/engine/walk/idle.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/walk/script_host.h"
#include "player/host/scripting/script_modlets.h"
#include "player/host/services/zel_values.h"
#include "player/script/language/function_table.h"
#include "player/script/language/variable_table.h"
#include "player/script/values/symbols.h"
#include "player/script/variables/value_codec.h"

namespace player {
namespace {

constexpr int32_t kLongestQueue = 100;
constexpr std::string_view kSenderName = "__SenderModletName", kSenderIcon = "__SenderIconId",
                           kEventName = "__EventName", kArgumentCount = "__NumArgs",
                           kReplyRefcon = "__ReplyRefcon";
constexpr uint16_t kSuspended = VariableId("EventsSuspended"), kLastMatched = VariableId("EventLastMatched");

struct Sender {
    ZelRef<IZelEventSource> source;
    ScriptValue event;  // when this is its last holder, nobody can reply any more
};

ScriptValue queue;                             // a linear list from the first event on
// Unset and empty differ: an unset list makes PostModletEvent drop events, apart from the case
// tested there. Once set, it stays set when the last listener goes, and events go on queueing.
std::optional<std::vector<NodeId>> listeners;  // from the first armed response on
std::map<int32_t, Sender> senders;
// 0 stands for no sender, so the first number handed out is 1. Shutdown does not reset the count,
// so an event kept from before does not lead to a later sender.
int32_t lastSender = 0;

int32_t QueueLength() { return queue.IsObject() ? queue.object()->ElementCount() : 0; }
bool EventsAreSuspended() { return ValueToInteger(GetKeptVariable(kSuspended)) != 0; }
void NoteQueueChanged() { RunVariables().MarkVariableChanged(VariableId("EventQueue")); }

// Cleared when the value is no event, or has no such property.
ScriptValue PropertyOf(const ScriptValue& event, std::string_view name) {
    ScriptValue value;
    if (event.IsObject() && ObjectGetProperty(*event.object(), SymbolId(name), value) != ErrorCode::kOk)
        value.Clear();
    return value;
}

// --- Posting ---

void ReleaseIdleSenders() {
    std::vector<Sender> idle;  // released last: a sender may post as it ends
    std::erase_if(senders, [&](auto& each) {
        // The table's own copy is one reference; a second means that the queue, a variable or a
        // script still has the event.
        if (each.second.event.object()->references > 1) return false;
        idle.push_back(each.second);
        return true;
    });
}

ZelError BuildEvent(const ModletEvent& posted, ScriptValue& event) {
    EventSource source = MakeEventSource(posted.sender, posted.icon);
    Symbol name = {static_cast<uint32_t>(posted.name)};
    int32_t senderNumber = source.sender ? ++lastSender : 0;
    event = NewObjectValue(ValueType::kEvent);
    bool isWhole = event.IsObject();
    auto add = [&](Symbol property, const ScriptValue& value) {
        isWhole = isWhole && ObjectAddProperty(*event.object(), property, value) == ErrorCode::kOk;
    };
    add(SymbolId(kEventSenderProperty), senderNumber);
    add(SymbolId(kSenderName), source.name);
    if (posted.icon != 0) add(SymbolId(kSenderIcon), posted.icon);
    add(SymbolId(kEventName), name);
    add(SymbolId(kArgumentCount), posted.count);
    for (size_t i = 0; i < static_cast<size_t>(posted.count); ++i) {
        ScriptValue argument;
        if (ZelError error = ZelValueToVar(posted.arguments[i], argument); error != ZelError::kOk)
            return error;
        // Names come from the source's declaration as far as it goes: with one declared argument x
        // and two posted, the properties are x and arg1.
        Symbol declared = DeclaredArgumentName(source, name, i);
        add(declared.id != 0 ? declared : SymbolId("arg" + std::to_string(i)), argument);
    }
    if (posted.replyRefcon) add(SymbolId(kReplyRefcon), *posted.replyRefcon);
    if (!isWhole) return ZelError::kNoMemory;
    if (source.sender) senders[senderNumber] = {source.sender, event};
    return ZelError::kOk;
}

// --- Delivering ---

class QueuedEvent final : public JudgedEvent {
 public:
    explicit QueuedEvent(const ScriptValue& event)
        : sourceName_(ValueToString(PropertyOf(event, kSenderName))),
          sourceIcon_(static_cast<NodeId>(ValueToInteger(PropertyOf(event, kSenderIcon)))),
          name_(SymbolToString(ValueToSymbol(PropertyOf(event, kEventName)))) {}
    bool IsAwaitedBy(NodeId response) const override {
        return SelectionAccepts(response, sourceName_, sourceIcon_, name_);
    }

 private:
    std::string sourceName_;
    NodeId sourceIcon_;
    std::string name_;
};

void Deliver(const ScriptValue& event) {
    auto judged = std::make_shared<QueuedEvent>(event);
    auto awaits = [&](NodeId response) { return judged->IsAwaitedBy(response); };
    // A look at the listeners comes first: unless one of them accepts the event, the judging
    // search is not started. The event is then dropped, as the dispatch has already taken it off
    // the queue.
    if (!listeners || std::ranges::none_of(*listeners, awaits)) return;
    std::optional<JudgeResult> found = JudgeFindResponse({.kind = kEventResponse, .event = judged});
    if (!found) return;
    // Stored before the walk leaves the icon, so that scripts run by the response find the event
    // in EventLastMatched. The places of the response and its parent are written only where they
    // exist.
    KeepVariable(kLastMatched, event);
    for (NodeId icon : {found->taken, NodeGetParent(found->taken)}) {
        if (VariablePlace* place = RunVariables().FindPlace(icon, icon, kLastMatched)) place->value = event;
    }
    LeaveInteractionIcon(found->taken, true);
}

bool SuspendsEvents(NodeId branch) {
    return NodeParentIsType4(branch) && NodeGetKind(branch) == kEventResponse &&
           Setting(branch, kEventSuspendsOthers);
}

// --- Scripts ---

ScriptValue SendEventReply(const CallArguments& arguments) {
    ScriptValue name = PropertyOf(arguments[0], kEventName), refcon = PropertyOf(arguments[0], kReplyRefcon);
    auto sender = senders.find(ValueToInteger(PropertyOf(arguments[0], kEventSenderProperty)));
    ArgumentCells reply(1);
    if (name.IsCleared() || refcon.IsCleared() || sender == senders.end() ||
        ZelValueFromVar(arguments[1], reply[0]) != ZelError::kOk)
        return 0;
    // This reference keeps the source alive through the call: a plug-in that posts from
    // ReceiveReply can make the table drop its entry.
    ZelRef<IZelEventSource> source = sender->second.source;
    (void)source->ReceiveReply(static_cast<int32_t>(ValueToSymbol(name).id), reply.data(),
                               ValueToInteger(refcon));
    return 0;
}

void FlushEventQueue() {
    // The queue lets go first; otherwise its references would keep the senders from counting as
    // idle.
    queue.Clear();
    NoteQueueChanged();
    ReleaseIdleSenders();
}

ScriptValue EventLastMatched(const VariableCall& call) {
    const VariablePlace* place = RunVariables().FindPlace(call.icon, call.icon, kLastMatched);
    return place == nullptr ? ScriptValue() : place->value;
}

constexpr FunctionHandler kFunctions[] = {{FunctionId("SendEventReply"), SendEventReply},
                                          FUNCTION_ROW("FlushEventQueue", (FlushEventQueue(), 0))};
constexpr VariableHandler kVariables[] = {VARIABLE_ROW("EventQueue", queue),
                                          {kLastMatched, EventLastMatched}};

// --- The listeners in the learner's records: i16 count and u32 icons, or nothing while there never was one ---

bool SaveListeners(Bytes& block) {
    // An unset list leaves the block untouched, while an empty one still writes its count, so the
    // two stay apart when restored. Three listeners take 2 + 12 = 14 bytes.
    if (!listeners) return true;
    ByteWriter out;
    out.I16(static_cast<int16_t>(listeners->size()));
    for (NodeId response : *listeners) out.U32(response);
    block = out.Take();
    return true;
}

void RestoreListeners(std::span<const uint8_t> block) {
    if (block.empty()) return listeners.reset();
    ByteReader in(block);
    std::vector<NodeId> saved;
    // Stops at the count or when fewer than four bytes remain, so a short block gives the ids it
    // really holds.
    for (int count = in.I16(); count > 0 && in.left() >= sizeof(NodeId); --count) saved.push_back(in.U32());
    listeners = std::move(saved);
}

// kNoMemory: 100 wait already.
ZelError PostModletEvent(const ModletEvent& posted) {
    if (posted.count < 0 || posted.count > kElementLimit || (posted.count > 0 && posted.arguments == nullptr))
        return ZelError::kBadArgument;
    // With no listener so far, the event is dropped and the plug-in still hears kOk; it is queued
    // only if a record session is active and events are suspended.
    if (!listeners && (!RecordSessionIsActive() || !EventsAreSuspended())) return ZelError::kOk;
    if (QueueLength() >= kLongestQueue) return ZelError::kNoMemory;
    ReleaseIdleSenders();
    ScriptValue event;
    if (ZelError error = BuildEvent(posted, event); error != ZelError::kOk) return error;
    if (!queue.IsObject()) queue = NewObjectValue(ValueType::kLinearList);
    if (!queue.IsObject() || queue.object()->Append(event) != ErrorCode::kOk) return ZelError::kNoMemory;
    NoteQueueChanged();
    KickIdleTimer();
    return ZelError::kOk;
}

}  // namespace

bool EventQueueHasDeliverable() { return QueueLength() > 0 && !EventsAreSuspended() && KernelCanInterrupt(); }

void EventQueueDispatch() {
    if (!EventQueueHasDeliverable()) return;
    // List positions count from 1. The event leaves the queue before delivery, so a response that
    // looks at EventQueue no longer finds it; the local copy keeps it, and thus its sender, alive
    // meanwhile.
    ScriptValue event = ObjectValueAt(*queue.object(), 1);
    (void)queue.object()->DeleteAt(1);
    NoteQueueChanged();
    Deliver(event);
}

void SetEventListener(NodeId response, bool listens) {
    if (!listens) {
        if (listeners) std::erase(*listeners, response);
        return;
    }
    if (!listeners) listeners.emplace();
    if (std::ranges::count(*listeners, response) == 0) listeners->push_back(response);
}

// Posting goes on while the flag is set; the events wait until it is cleared, and at 100 further
// ones are refused.
void EventSetSuspendedFromIcon(NodeId branch) {
    if (SuspendsEvents(branch)) KeepVariable(kSuspended, 1);
}

void EventResetSuspended(NodeId branch) {
    if (SuspendsEvents(branch)) KeepVariable(kSuspended, 0);
}

void ModletEventsShutdown() {
    listeners.reset();
    queue.Clear();
    // The table is emptied before the old senders are released, so one that posts as it ends meets
    // an empty table, not one half cleared.
    std::exchange(senders, {});
    ForgetEventDeclarations();
}

void StartModletEvents() {
    ServiceHooks().postEvent = PostModletEvent;
    SetEventSubscriber(SetEventListener);
    interactionHooks.responseRuns = [](NodeId response, bool runs) {
        runs ? EventSetSuspendedFromIcon(response) : EventResetSuspended(response);
    };
    RunVariables().SetPluginState(VariablesStore::kPluginEvents, {SaveListeners, RestoreListeners});
    SetFunctionHandlers(kFunctions);
    SetVariableHandlers(kVariables);
}

}  // namespace player
