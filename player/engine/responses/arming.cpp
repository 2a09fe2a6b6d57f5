// The stored form: a block { u32 0, u16 record }, and in the record the perpetual responses' numbers as an IdSet.
#include "player/engine/responses/arming.h"

#include <algorithm>

#include "player/core/id_set.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/presentation/sequences.h"
#include "player/engine/responses/cursor_areas.h"
#include "player/engine/responses/entry_field.h"
#include "player/engine/responses/hot_keys.h"
#include "player/engine/responses/interaction.h"
#include "player/engine/responses/judging.h"
#include "player/engine/responses/menus.h"
#include "player/engine/responses/response_handlers.h"
#include "player/engine/responses/state_record.h"
#include "player/engine/state/misc_state.h"
#include "player/engine/state/run_state.h"
#include "player/engine/walk/kernel.h"
#include "player/script/language/variable_table.h"

namespace player {

namespace {

// Holds bare icon numbers; PerpetualResponses adds the piece's slot again.
IdSet perpetual;

// Says whose response displays are on the screen; `icon` is 0 while the kind is kNone.
struct DisplayContext {
    ResponseContext kind = ResponseContext::kNone;
    NodeId icon = 0;
    friend bool operator==(const DisplayContext&, const DisplayContext&) = default;
} displayContext;

// --- After a message has gone to all responses ---

struct ResponseWalk {
    NodeId interaction = 0;
    bool hasTextEntry = false;
    int menuItems = 0;
    // These are counted in `menuItems` too, so the difference is what the interaction has of its
    // own.
    int perpetualMenuItems = 0;
    int cursorAreas = 0;
};

// An empty preset changes nothing unless `evenEmpty` is set. The flag set at the end tells
// AfterReshow that the field has had its preset.
void LoadPresetEntry(NodeId interaction, bool evenEmpty, bool selects) {
    std::string preset = ValueToString(GetSysVarValue(interaction, 0, VariableId("PresetEntry")));
    if (preset.empty() && !evenEmpty) return;
    SetFieldText(interaction, preset);
    CommitEntryText(interaction);
    ActivateField(interaction, !selects, false);
    ExecMiscSetFlag(true);
}

// A field that stays behind as a plain display has a number; 0 makes it the interaction's again.
void SetFieldSequence(NodeId interaction, unsigned sequence) {
    DisplayObjectPtr field = FindIconObject(ObjectKind::kEntryField, interaction);
    if (!field) return;
    TrailerOf(*field).sequence = sequence;
    TrailerOf(*field).autoErase = sequence != 0;
}

void RestField(NodeId interaction) {
    DeactivateField(interaction);
    SetFieldMarker(interaction, false);
}

// A field left behind by an earlier AfterDisarm is taken back before CreateTextField runs. A menu
// whose items are all perpetual is added but not refreshed: with 3 items, 3 of them perpetual,
// `hasOwnItems` is false.
void AfterArm(const ResponseWalk& walk) {
    RebuildHotKeys(walk.interaction);
    if (walk.hasTextEntry) {
        SetFieldSequence(walk.interaction, 0);
        CreateTextField(walk.interaction);
        LoadPresetEntry(walk.interaction, true, true);
    }
    bool hasOwnItems = walk.menuItems > walk.perpetualMenuItems;
    if (hasOwnItems) RefreshInteractionMenu(walk.interaction, true);
    if (walk.menuItems > 0) AddInteractionMenu(walk.interaction);
    if (walk.cursorAreas > 0) UpdateCursorAt();
}

void AfterDisarm(const ResponseWalk& walk) {
    NodeId interaction = walk.interaction;
    ClearHotKeys();
    JudgeForgetRecord(interaction);
    JudgeDeleteWordSets(interaction);
    if (walk.hasTextEntry) {
        // CommitEntryText stands first so that it also runs when the field is to be erased. A
        // field that stays gets a fresh sequence number and automatic erasing, like an ordinary
        // display.
        if (CommitEntryText(interaction) && !Setting(interaction, kFieldErasedOnExit)) {
            RestField(interaction);
            SetFieldSequence(interaction, NextSequenceNumber());
        } else {
            EraseIconObject(interaction, ObjectKind::kEntryField);
        }
    }
    // Equal counts mean no items or only perpetual ones, and the menu stays as it is. With 3
    // items, 1 of them perpetual, it is refreshed; with 2 and none perpetual it is removed.
    if (walk.menuItems == walk.perpetualMenuItems) return;
    if (walk.perpetualMenuItems > 0) {
        RefreshInteractionMenu(interaction, false);
    } else {
        RemoveInteractionMenu(interaction);
    }
}

// Serves both kRearm, which is the next try, and kReshow. If the field cannot be activated it is
// created anew, and only a reshow puts the earlier entry text back.
void AfterReshow(const ResponseWalk& walk, bool isNextTry) {
    RebuildHotKeys(walk.interaction);
    if (walk.hasTextEntry) {
        SetFieldSequence(walk.interaction, 0);
        PlaceTextField(walk.interaction);
        if (!ActivateField(walk.interaction, true, false)) {
            CreateTextField(walk.interaction);
            if (!isNextTry) SetFieldText(walk.interaction, EntryTextOf(walk.interaction));
        }
        // A preset that the field has had must not replace what the learner typed before a call.
        if (!ExecMiscGetFlag()) LoadPresetEntry(walk.interaction, isNextTry, false);
    }
    if (walk.menuItems > 0) AddInteractionMenu(walk.interaction);
    if (isNextTry) {
        RefreshCursor();
    } else {
        UpdateCursorAt();
    }
}

// --- The display context ---

void RestoreResponse(NodeId response, bool onlyActive) {
    if (!onlyActive || ResponseIsActive(response)) CallResponseHandler(response, {ResponseMsg::kRestore});
}

// The field is created and at once deactivated, so that it is seen in its frame without taking
// entries.
void RestoreInteraction(NodeId interaction, bool onlyActive) {
    NodeForEachChild(interaction, NodeWalk::kChildren, [=](NodeId response) {
        if (NodeGetKind(response) == kTextEntryResponse) {
            CreateTextField(interaction);
            DeactivateField(interaction);
            SetFieldFrame(interaction, true);
        }
        RestoreResponse(response, onlyActive);
        return true;
    });
}

// --- The run state ---

void Clear() {
    perpetual.Clear();
    displayContext = {};
    ForgetPendingInteraction();
}

bool Read(Bytes stored) {
    // The set is assigned before the check because PerpetualResponses reads it. An empty set
    // passes; one number that is no valid response icon fails the whole record.
    perpetual = IdSet(stored);
    return std::ranges::all_of(PerpetualResponses(), [](NodeId response) {
        return NodeIsValid(response) && NodeParentIsType4(response);
    });
}

Bytes Write() { return perpetual.Stored(); }

// A resumed run's field can take the keyboard only when there is a window.
void TakeEvent(RunStateEvent event) {
    bool resumes = event == RunStateEvent::kResume || event == RunStateEvent::kShown;
    if (!resumes && event != RunStateEvent::kPause) return;
    // Perpetual responses get their conditions back wherever the walk stands; the field and the
    // other responses matter only while the current icon is an interaction.
    if (resumes) std::ranges::for_each(PerpetualResponses(), RecallCondition);
    if (KernelCurrentType() != kInteractionIcon) return;
    PauseField(KernelCurrentIcon(), resumes);
    if (!resumes) return;
    NodeForEachChild(KernelCurrentIcon(), NodeWalk::kChildren, [](NodeId response) {
        RecallCondition(response);
        return true;
    });
}

}  // namespace

// Passes one message to the responses in icon order and gathers what the closing step for that
// message needs. Perpetual responses hear only kArm from here, yet they are counted before they
// are skipped, so the menu decisions include them.
void SendToResponses(NodeId interaction, ResponseMsg code) {
    ResponseWalk walk = {interaction};
    size_t position = 0;
    NodeForEachChild(interaction, NodeWalk::kChildren, [&](NodeId response) {
        bool isMenuItem = NodeGetKind(response) == kPullDownMenuResponse;
        walk.hasTextEntry |= NodeGetKind(response) == kTextEntryResponse;
        walk.menuItems += isMenuItem;
        if (ResponseIsPerpetual(response)) {
            walk.perpetualMenuItems += isMenuItem;
            if (code != ResponseMsg::kArm) return true;
            // Removing first keeps a single entry for a response that is armed again. `position`
            // counts only the perpetual ones, so the first goes in at 1 and the second at 2,
            // however many other responses lie between them.
            perpetual.Remove(NumberOf(response));
            perpetual.InsertAt(NumberOf(response), ++position);
        }
        CallResponseHandler(response, {.code = code, .cursorAreas = &walk.cursorAreas});
        return true;
    });
    switch (code) {
        case ResponseMsg::kArm: return AfterArm(walk);
        case ResponseMsg::kDisarm: return AfterDisarm(walk);
        // Only the hot keys and the field are put to rest; menus, word sets and the judging record
        // stay, unlike after kDisarm.
        case ResponseMsg::kDisable:
            ClearHotKeys();
            if (walk.hasTextEntry) RestField(interaction);
            return;
        case ResponseMsg::kRearm:
        case ResponseMsg::kReshow: return AfterReshow(walk, code == ResponseMsg::kRearm);
        default: return;
    }
}

std::vector<NodeId> PerpetualResponses() {
    std::vector<NodeId> responses;
    for (uint16_t number : perpetual.values()) responses.push_back(MakeId(kPieceSlot, number));
    return responses;
}

bool IsInPerpetualList(NodeId response) { return perpetual.Contains(NumberOf(response)); }

void DisarmPerpetualResponsesUnder(NodeId icon) {
    // The loop runs over a copy, so entries can be removed from `perpetual` on the way.
    for (NodeId response : PerpetualResponses()) {
        if (!NodeIsAncestor(NodeGetParent(response), icon)) continue;
        CallResponseHandler(response, {ResponseMsg::kDisarm});
        perpetual.Remove(NumberOf(response));
        uint8_t kind = NodeGetKind(response);
        if (kind == kHotSpotResponse && Setting(response, kHotSpotMarksMatch)) {
            // The marks belong to the interaction and not to the single response, hence the
            // parent's object is erased.
            EraseIconObject(NodeGetParent(response), ObjectKind::kHotSpots);
        }
        if (kind == kPullDownMenuResponse) RemoveInteractionMenu(NodeGetParent(response));
    }
}

// Replaces one set of response displays by another: the old ones are marked erased and the field
// frames taken off before anything new is restored.
void SetResponseDisplayContext(ResponseContext kind, NodeId icon) {
    if (displayContext == DisplayContext{kind, icon}) return;
    // The comparison above sees the icon as it was passed. A call with icon 0 and a kind other
    // than kNone therefore does not match a context stored for a real icon, and the displays are
    // built again.
    if (icon == 0) icon = KernelCurrentIcon();
    displayContext = {kind, kind == ResponseContext::kNone ? 0 : icon};
    ForEachIconObject([](DisplayObject& object) {
        IconObjectRef ref = TrailerOf(object).ref();
        if (ref.kind == ObjectKind::kResponse && NodeGetType(ref.icon) != kWaitIcon) MarkObjectErased(object);
        if (ref.kind == ObjectKind::kEntryField) SetFieldFrame(ref.icon, false);
        return true;
    });
    if (kind == ResponseContext::kNone) return;
    if (kind == ResponseContext::kField) return SetFieldFrame(icon, true);

    bool onlyActive = kind == ResponseContext::kActive;
    // A response named directly is restored even when it is inactive; `onlyActive` filters just
    // the children of an interaction.
    if (NodeParentIsType4(icon)) RestoreResponse(icon, false);
    if (NodeGetType(icon) == kInteractionIcon) RestoreInteraction(icon, onlyActive);
    if (!onlyActive) return;
    // Perpetual responses can belong to other interactions, so the walk over the children above
    // would not reach them.
    for (NodeId response : PerpetualResponses()) RestoreResponse(response, true);
}

void StartArming() {
    SetRunStateHandler(RunStateModule::kResponses, OneRecordHandler<Clear, Read, Write>(TakeEvent));
}

}  // namespace player
