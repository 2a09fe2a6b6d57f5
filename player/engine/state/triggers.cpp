// The stored form: a block { u32 0, u16 record, u16 its length, u16 capacity, u32 mask of all events }, and in the
// record one trigger after another, then one of kind 1, which ends it: a long record has 65535 for length and capacity.
//
//      0  u16 size, u16 kind, u32 holder, u16 property, u16 flags, 16 bytes 0
//     28  u32 parameter, u32 owner, u32 interval, u32 mask of events
//     44  { u16 event, u32 parameter, u32 second parameter } ...
//
// An expression's events and its interval stand beside it, see ExprDependencies in player/script/language/compiler.h.
#include "player/engine/state/triggers.h"

#include <algorithm>
#include <array>
#include <list>
#include <utility>
#include <vector>

#include "player/core/bytes.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/records_file.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/tasks.h"
#include "player/engine/walk/script_host.h"
#include "player/script/language/compiler.h"
#include "player/script/language/property_value.h"
#include "player/store/icons/icon_items.h"
#include "player/store/icons/node_record.h"
#include "player/store/pieces/library_links.h"

namespace player {

namespace {

constexpr size_t kHeadSize = 44, kEntrySize = 10;
// Kinds from 2 to 10 are triggers in a stored list. The last one also sets the size of the owners
// table.
constexpr uint16_t kEndMark = 1, kFirstKind = 2, kLastKind = 10;

// The low four bits of the stored flags belong to the stored form. They are stripped from what a
// caller passes and from what is read back, so they never reach Trigger::flags.
enum StoredFlag : uint16_t { kPendingFlag = 2, kOwnFlags = 15 };

// One thing that a trigger listens for. A parameter of 0 accepts the event whatever it is about,
// except for changed variables, which are matched by their exact number.
struct Entry {
    EngineEvent event;
    uint32_t parameter = 0;
    uint32_t second = 0;
};

// One property of an icon that is kept up to date. Events mark it pending or dispatch it; the
// dispatch evaluates the property and calls the kind's handler if the value is new. An empty value
// means that none is known, so the next dispatch calls the handler in any case. Owner, property
// and parameter together tell triggers apart.
struct Trigger {
    TriggerKind kind = TriggerKind::kResponse;
    // Of the property: the owner, or the library's icon that it stands for; 0 while that is missing.
    NodeId holder = 0;
    NodeId owner = 0;
    uint16_t property = 0;
    uint16_t flags = 0;  // TriggerFlags
    uint32_t parameter = 0;
    uint32_t interval = 0;
    uint32_t mask = 0;
    std::vector<Entry> entries;
    std::optional<ScriptValue> value;  // when it was last looked at
    bool isPending = false;
    bool isDispatching = false;
    bool isDeleted = false;

    size_t StoredSize() const { return kHeadSize + entries.size() * kEntrySize; }
};

// Handlers attach and drop triggers while the list is walked.
std::list<Trigger> triggers;
// The masks of all live triggers joined, so that an event nobody listens for costs a single test.
uint32_t globalMask = 0;
// May be true with no trigger pending, which costs one idle walk. MarkPending sets both marks
// together so that the opposite does not happen.
bool anyPending = false;
int walks = 0;
uint16_t record = 0;
struct KindOwner {
    TriggerHandler handler = nullptr;
    bool (*mustWait)() = nullptr;
};
// Indexed directly by kind; the places below kFirstKind stay empty.
std::array<KindOwner, kLastKind + 1> owners;

const KindOwner& OwnerOf(TriggerKind kind) { return owners[static_cast<size_t>(kind)]; }

// Must be held while handlers can run. Deleted triggers stay in the list until the last of the
// nested walks ends, so references and loop positions outlive a handler that drops its own
// trigger.
class Walk {
 public:
    Walk() { ++walks; }
    ~Walk() {
        if (--walks == 0) triggers.remove_if([](const Trigger& trigger) { return trigger.isDeleted; });
    }
    Walk(const Walk&) = delete;
    Walk& operator=(const Walk&) = delete;
};

// --- Events ---

// Ctrl stands for the other machine's command key.
bool IsSameKey(uint32_t key, uint32_t wanted) { return key == 0x10011 && wanted == 0x1005F; }

bool Listens(const Trigger& trigger, EngineEvent event, uint32_t parameter) {
    // The mask is the quick test; it spares the look through the entries for most events.
    if ((trigger.mask & BitOf(event)) == 0 || trigger.isDeleted) return false;
    bool isKey = IsKeyEvent(event);
    return std::ranges::any_of(trigger.entries, [=](const Entry& entry) {
        // A 0 on either side matches everything: an event raised with 0 reaches each entry for
        // that event.
        return entry.event == event && (entry.parameter == parameter || entry.parameter == 0 ||
                                        parameter == 0 || (isKey && IsSameKey(parameter, entry.parameter)));
    });
}

void MarkPending(Trigger& trigger) { trigger.isPending = anyPending = true; }

void ListenFor(const Trigger& trigger) {
    // Only ever adds. Taking a trigger away needs RebuildMask.
    globalMask |= trigger.mask;
    for (const Entry& entry : trigger.entries) {
        if (entry.event == EngineEvent::kVariableChanged)
            RunVariables().WatchVariable(static_cast<uint16_t>(entry.parameter));
    }
}

// Marks the triggers whose variables were assigned.
void CollectChangedVariables() {
    // With no listener the changes are left where they are; AttachIconTrigger discards them before
    // the first one listens.
    if ((globalMask & BitOf(EngineEvent::kVariableChanged)) == 0) return;
    VariableSet changed = RunVariables().TakeChangedVariables();
    if (changed.none()) return;
    for (Trigger& trigger : triggers) {
        if (trigger.isDeleted || (trigger.mask & BitOf(EngineEvent::kVariableChanged)) == 0) continue;
        bool affected = std::ranges::any_of(trigger.entries, [&changed](const Entry& entry) {
            // The size test keeps a stored number that is too large from reading outside the set.
            return entry.event == EngineEvent::kVariableChanged && entry.parameter < changed.size() &&
                   changed[entry.parameter];
        });
        if (affected) MarkPending(trigger);
    }
}

// --- Evaluation ---

std::optional<ScriptValue> Evaluate(const Trigger& trigger) {
    NodeId context = RunVariables().VariableContext();
    // A library's property is evaluated with the variables of the piece that uses it. The former
    // context is put back before the value is used.
    if (trigger.holder != trigger.owner) RunVariables().SetVariableContext(trigger.owner);
    std::optional<ScriptValue> value = IconPropValue(trigger.holder, trigger.property);
    RunVariables().SetVariableContext(context);
    // Reduced to 0 or 1, so a change from 5 to 7 is no change and does not call the handler.
    if (value && (trigger.flags & kTruthOnly) != 0) value = int32_t{ValueIsTrue(*value)};
    return value;
}

void DispatchTrigger(Trigger& trigger) {
    // A handler may raise events that lead back to its own trigger; isDispatching ends that
    // circle. A disabled trigger is not even evaluated.
    if (trigger.isDispatching || trigger.isDeleted || trigger.holder == 0 ||
        (trigger.flags & kTriggerDisabled) != 0)
        return;
    TriggerHandler handler = OwnerOf(trigger.kind).handler;
    // An expression without a result counts as an empty value, which is compared and handed on
    // like any other.
    ScriptValue value = Evaluate(trigger).value_or(ScriptValue());
    // A list is the same list after its elements have changed, but it reads differently.
    bool showsObject = trigger.kind == TriggerKind::kDisplay && value.IsObject();
    if (!showsObject && trigger.value && ValuesEqual(*trigger.value, value)) return;
    trigger.isDispatching = true;
    if (handler != nullptr) handler(trigger.owner, trigger.property, value, trigger.parameter);
    trigger.isDispatching = false;
    // Stored only after the handler, which thus still finds the former value through
    // GetTriggerValue. A value that the handler sets for this trigger itself is overwritten here.
    trigger.value = std::move(value);
}

// --- The list ---

Trigger* FindTrigger(NodeId owner, uint16_t property) {
    // Triggers may share owner and property and differ in their parameter; the first in the list
    // is the one found.
    auto found = std::ranges::find_if(triggers, [=](const Trigger& each) {
        return each.owner == owner && each.property == property && !each.isDeleted;
    });
    return found == triggers.end() ? nullptr : &*found;
}

// The mark sits on the icon and is shared by all triggers that watch it, so clearing it for one
// has to be followed by RebuildMask.
void SetWatched(const Entry& entry, bool watched) {
    if (entry.event == EngineEvent::kCurrentIcon)
        IconRunStateSet(entry.parameter, IconField::kWatched, watched);
}

void RebuildMask() {
    // Starts from nothing, since a bit cannot be taken out while another trigger may need it.
    globalMask = 0;
    for (const Trigger& trigger : triggers) {
        if (trigger.isDeleted) continue;
        ListenFor(trigger);
        // Sets again the marks that DeleteTriggers cleared on icons which a remaining trigger
        // watches too.
        for (const Entry& entry : trigger.entries) SetWatched(entry, true);
    }
}

// Marks the triggers that fit and releases their values at once; the elements go when the last
// walk ends. May therefore be called from a handler, even for the trigger being dispatched.
template <class Condition>
void DeleteTriggers(Condition applies) {
    Walk walk;
    for (Trigger& trigger : triggers) {
        if (trigger.isDeleted || !applies(trigger)) continue;
        for (const Entry& entry : trigger.entries) SetWatched(entry, false);
        trigger.isDeleted = true;
        trigger.value.reset();
    }
    RebuildMask();
}

Entry ReadEntry(ByteReader& reader) {
    // Keeps the event number within the 32 bits of a mask.
    Entry entry{static_cast<EngineEvent>(reader.U16() & 31)};
    entry.parameter = reader.U32();
    entry.second = reader.U32();
    return entry;
}

// For these events the parameter is an icon, which ReadDependencies has to move into the slot of
// the owner.
bool NamesIcon(EngineEvent event) {
    constexpr uint32_t kAboutIcons = BitOf(EngineEvent::kIconLeft) | BitOf(EngineEvent::kMotion) |
                                     BitOf(EngineEvent::kObjectChanged) | BitOf(EngineEvent::kEntryText) |
                                     BitOf(EngineEvent::kCurrentIcon) | BitOf(EngineEvent::kMediaPosition) |
                                     BitOf(EngineEvent::kMediaPlaying) | BitOf(EngineEvent::kMediaRate) |
                                     BitOf(EngineEvent::kMediaLength);
    return (BitOf(event) & kAboutIcons) != 0;
}

// The piece's variable that a library's code means; looking for its place defines one that the piece lacks.
uint32_t VariableOfPiece(const Trigger& trigger, uint32_t variable) {
    auto id = static_cast<uint16_t>(variable);
    // Holder and owner share a slot, so the number already means the right variable.
    if (SlotOf(trigger.holder) == SlotOf(trigger.owner)) return id;
    if (ClassifyVariableId(id) != VariableClass::kUser) return id;
    RunVariables().FindPlace(trigger.holder, 0, id);
    uint16_t own = RunVariables().TranslateVariableId(trigger.holder, id, trigger.owner);
    std::string name = RunVariables().GetVariableName(trigger.holder, id);
    // When there is no translation, the variable is looked for by its name.
    return own != 0 ? own : RunVariables().FindRuntimeVariable(trigger.owner, name);
}

// What the expression depends on. False when nothing can change it.
bool ReadDependencies(Trigger& trigger) {
    constexpr size_t kItemHead = 12;
    std::span<const uint8_t> item = WorldGetNodeItemPtr(trigger.holder, DependencyItemOf(trigger.property));
    // Without a full head there is nothing to listen for, and the trigger is not attached.
    if (item.size() < kItemHead) return false;
    ByteReader reader(item);
    reader.Skip(sizeof(uint32_t));
    trigger.interval = reader.U32();
    trigger.mask = reader.U32();
    // A rest shorter than an entry is ignored: an item of 32 bytes has its head of 12 and two
    // entries.
    while (reader.left() >= kEntrySize) {
        Entry entry = ReadEntry(reader);
        if (entry.event == EngineEvent::kVariableChanged) {
            entry.parameter = VariableOfPiece(trigger, entry.parameter);
        } else if (NamesIcon(entry.event) && entry.parameter != 0) {
            // A 0 must stay 0, as it stands for any icon.
            entry.parameter = MakeId(SlotOf(trigger.owner), entry.parameter);
        }
        trigger.entries.push_back(entry);
    }
    return true;
}

// Runs as the engine task that AttachIconTrigger queues, with the property as a and the owner as
// b. Once the trigger is gone it returns false, which ends the task; nobody has to remove it.
bool LookAgain(uint32_t property, uint32_t owner) {
    Walk walk;
    Trigger* trigger = FindTrigger(owner, static_cast<uint16_t>(property));
    if (trigger != nullptr) DispatchTrigger(*trigger);
    return trigger != nullptr;
}

// --- The run state ---

void Clear() {
    // Goes through DeleteTriggers so that the marks on watched icons are cleared and a walk in
    // progress stays valid.
    DeleteTriggers([](const Trigger&) { return true; });
    anyPending = false;
    record = 0;
}

ErrorCode StartNew(bool) {
    Clear();
    record = NewRecord();
    return record != 0 ? ErrorCode::kOk : ErrorCode::kTooManyRecords;
}

void StoreTrigger(ByteWriter& writer, const Trigger& trigger) {
    // The size includes the head: a trigger with two entries takes 64 bytes.
    writer.U16(static_cast<uint16_t>(trigger.StoredSize()));
    writer.U16(static_cast<uint16_t>(trigger.kind));
    writer.U32(trigger.holder);
    writer.U16(trigger.property);
    // Pending shares the field with the flags, whose low bits are free for it.
    writer.U16(static_cast<uint16_t>(trigger.flags | (trigger.isPending ? kPendingFlag : 0)));
    writer.Zeros(16);
    writer.U32(trigger.parameter);
    writer.U32(trigger.owner);
    writer.U32(trigger.interval);
    writer.U32(trigger.mask);
    for (const Entry& entry : trigger.entries) {
        writer.U16(static_cast<uint16_t>(entry.event));
        writer.U32(entry.parameter);
        writer.U32(entry.second);
    }
}

ErrorCode Save(std::span<uint8_t> block) {
    CollectChangedVariables();  // saving has itself changed one, if it ended a sound
    ByteWriter list;
    for (const Trigger& trigger : triggers) {
        if (!trigger.isDeleted) StoreTrigger(list, trigger);
    }
    list.U16(kHeadSize);
    list.U16(kEndMark);
    // The end mark is a whole head too: 4 bytes of size and kind, then 40 of zeros.
    list.Zeros(kHeadSize - 4);
    StoreU16(&block[4], record);
    // A list of 70000 bytes is noted as 65535. Restore asks only that the record be no shorter
    // than that.
    const auto length = static_cast<uint16_t>(std::min<size_t>(list.size(), UINT16_MAX));
    StoreU16(&block[6], length);
    StoreU16(&block[8], length);
    // Restore does not read this; it builds the mask from the triggers.
    StoreU32(&block[10], globalMask);
    return WriteRecord(record, list.Take());
}

// False behind the last one.
bool RestoreTrigger(ByteReader& list) {
    size_t size = list.U16();
    uint16_t kind = list.U16();
    // The size is checked before 4 is taken from it below, which would otherwise wrap around.
    if (kind == kEndMark || size < kHeadSize) return false;
    ByteReader reader(list.Span(size - 4));
    Trigger trigger;
    trigger.kind = static_cast<TriggerKind>(kind);
    // The stored holder is not used; it is resolved anew from owner and property.
    reader.Skip(sizeof trigger.holder);
    trigger.property = reader.U16();
    uint16_t flags = reader.U16();
    // Takes out the pending bit among others; isPending is set from the unstripped flags.
    trigger.flags = flags & ~kOwnFlags;
    reader.Skip(16);
    trigger.parameter = reader.U32();
    trigger.owner = reader.U32();
    trigger.interval = reader.U32();
    trigger.mask = reader.U32();
    while (reader.left() >= kEntrySize) trigger.entries.push_back(ReadEntry(reader));
    trigger.isPending = (flags & kPendingFlag) != 0;
    // A trigger of unknown kind or with a vanished owner is dropped, but reading goes on with the
    // next one.
    if (list.ok() && kind >= kFirstKind && kind <= kLastKind && NodeIsValid(trigger.owner)) {
        // A library that has changed has its icons under other numbers; one that is missing may be back next time.
        trigger.holder = ResolveIconLinkForProperty(trigger.owner, trigger.property);
        triggers.push_back(std::move(trigger));
    }
    return list.ok();
}

ErrorCode Restore(std::span<const uint8_t> block) {
    Clear();
    record = LoadU16(&block[4]);
    std::optional<Bytes> stored = LoadRecordsRecord(record);
    if (!stored || stored->size() < LoadU16(&block[6])) return ErrorCode::kWrongSize;
    for (ByteReader list(*stored); RestoreTrigger(list);) continue;
    // Needs the complete list. It also sets the marks on watched icons and has the variables
    // watched again.
    RebuildMask();
    // Some of the triggers may have been stored as pending; the next RunPendingTriggers finds out.
    // Values are not stored, so the first dispatch of each trigger calls its handler.
    anyPending = true;
    return ErrorCode::kOk;
}

void Reset() {
    // Before Clear, which sets the number to 0.
    DropRecord(record);
    Clear();
}

}  // namespace

// --- Events ---

void RaiseEvent(EngineEvent event, uint32_t parameter) {
    if ((globalMask & BitOf(event)) == 0) return;
    if (event == EngineEvent::kVariableChanged) {
        // Only noted here. CollectChangedVariables later marks the triggers, so many assignments
        // in a row lead to one evaluation.
        RunVariables().MarkVariableChanged(static_cast<uint16_t>(parameter));
        return;
    }
    // Needs no Walk: marking calls no handler, so the list cannot change.
    for (Trigger& trigger : triggers) {
        if (Listens(trigger, event, parameter)) MarkPending(trigger);
    }
}

// Unlike RaiseEvent it dispatches at once, before it returns, and leaves the pending marks alone.
void RaiseIconEvent(EngineEvent event, NodeId icon) {
    if ((globalMask & BitOf(event)) == 0) return;
    Walk walk;
    for (Trigger& trigger : triggers) {
        if (Listens(trigger, event, icon)) DispatchTrigger(trigger);
    }
}

void NoteVariableChanged(uint16_t variable) { RaiseEvent(EngineEvent::kVariableChanged, variable); }

bool TriggersArePending() {
    CollectChangedVariables();
    return anyPending;
}

void RunPendingTriggers() {
    if (!TriggersArePending()) return;
    // Cleared before the loop, so that what handlers mark meanwhile is kept for the next call.
    anyPending = false;
    Walk walk;
    for (Trigger& trigger : triggers) {
        if (!trigger.isPending) continue;
        const auto mustWait = OwnerOf(trigger.kind).mustWait;
        // Already false when the handler runs, so an event raised by the handler can make this
        // same trigger pending again.
        trigger.isPending = mustWait != nullptr && mustWait();
        // A trigger that must wait sets anyPending again and is tried in the next call.
        trigger.isPending ? MarkPending(trigger) : DispatchTrigger(trigger);
    }
}

void SetTriggerHandler(TriggerKind kind, TriggerHandler handler, bool (*mustWait)()) {
    owners[static_cast<size_t>(kind)] = {handler, mustWait};
}

// --- Triggers ---

bool AttachIconTrigger(TriggerKind kind, NodeId owner, uint16_t property, uint16_t flags,
                       uint32_t parameter) {
    Trigger trigger;
    trigger.kind = kind;
    trigger.holder = ResolveIconLinkForProperty(owner, property);
    trigger.owner = owner;
    trigger.property = property;
    trigger.flags = flags & ~kOwnFlags;
    trigger.parameter = parameter;
    // The library's icon is missing, so there is no expression to read.
    if (trigger.holder == 0) return false;
    bool exists = std::ranges::any_of(triggers, [&trigger](const Trigger& each) {
        return each.owner == trigger.owner && each.property == trigger.property &&
               each.parameter == trigger.parameter && !each.isDeleted;
    });
    // The trigger that is there stays as it is; new flags or another kind are not taken over.
    if (exists) return true;
    if (!ReadDependencies(trigger)) return false;

    // What was assigned while nobody listened is no news.
    if ((globalMask & BitOf(EngineEvent::kVariableChanged)) == 0) RunVariables().TakeChangedVariables();
    ListenFor(trigger);
    for (const Entry& entry : trigger.entries) SetWatched(entry, true);
    // For expressions that change with time and not through an event. The task is due at once and
    // then repeats at the interval.
    if (trigger.interval != 0) QueueTask(TaskKind::kTrigger, property, owner, trigger.interval);
    // Last, because the move empties the entries that the steps above read.
    triggers.push_back(std::move(trigger));
    return true;
}

// Only deletes; attaching them again is up to the caller.
void RescanTriggers(TriggerKind kind, NodeId owner) {
    DeleteTriggers([=](const Trigger& each) { return each.kind == kind && each.owner == owner; });
}

void RescanTriggersWith(uint16_t property, NodeId owner) {
    DeleteTriggers([=](const Trigger& each) { return each.property == property && each.owner == owner; });
}

void EnableTrigger(NodeId owner, uint16_t property, bool enable) {
    Trigger* trigger = FindTrigger(owner, property);
    if (trigger == nullptr) return;
    trigger->flags &= static_cast<uint16_t>(~kTriggerDisabled);
    // What happens while it is disabled is not made up for: a pending mark is used up by a
    // dispatch that does nothing, and after enabling it takes a new event to look again.
    if (!enable) trigger->flags |= kTriggerDisabled;
}

void MarkTriggerPending(NodeId owner, uint16_t property) {
    // Forces an evaluation, not a call of the handler; that still depends on a changed value.
    if (Trigger* trigger = FindTrigger(owner, property)) MarkPending(*trigger);
}

bool TriggerListensFor(NodeId owner, uint16_t property, EngineEvent event, uint32_t parameter) {
    const Trigger* trigger = FindTrigger(owner, property);
    return trigger != nullptr && Listens(*trigger, event, parameter);
}

ScriptValue GetTriggerValue(NodeId owner, uint16_t property) {
    const Trigger* trigger = FindTrigger(owner, property);
    // Empty both when there is no such trigger and when it has not been evaluated yet.
    return trigger == nullptr ? ScriptValue() : trigger->value.value_or(ScriptValue());
}

void SetTriggerValue(NodeId owner, uint16_t property, const ScriptValue& value) {
    // The next dispatch compares with this value, so a caller that has already acted on it keeps
    // the handler from being called for it.
    if (Trigger* trigger = FindTrigger(owner, property)) trigger->value = value;
}

void ForgetTriggerValues(TriggerKind kind, NodeId owner) {
    for (Trigger& trigger : triggers) {
        // The next dispatch calls the handler even if the value is the same. It takes an event or
        // MarkTriggerPending to bring that about.
        if (trigger.kind == kind && trigger.owner == owner) trigger.value.reset();
    }
}

void StartTriggers() {
    SetTaskFunction(TaskKind::kTrigger, LookAgain);
    SetRunStateHandler(
        RunStateModule::kTriggers,
        {.startNew = StartNew, .restore = Restore, .save = Save, .release = Clear, .reset = Reset});
}

}  // namespace player
