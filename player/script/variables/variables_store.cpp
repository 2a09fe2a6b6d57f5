/*
 * Keeps the values of variables in places, each under its owner and number, and answers what
 * scripts ask about names and icons. FindPlace is the way to a value: it settles the owner, leads
 * names in library code to the piece, and makes a missing place with its first value. Names
 * defined at run time have a table of their own, which counts the files that use them and has to
 * stay in step with the places. Changes are gathered by number until TakeChangedVariables hands
 * them out, together with watched variables whose object changed inside.
 */
#include "player/script/variables/variables_store.h"

#include <algorithm>

#include "player/core/str.h"
#include "player/script/language/variable_table.h"
#include "player/script/values/list_object.h"
#include "player/script/variables/piece_variables.h"
#include "player/store/icons/icon_settings.h"

namespace player {

namespace {

// Without an icon this means the running piece, otherwise the file in which the icon lies.
NodeId FileOwner(NodeId icon) { return MakeId(icon == 0 ? kPieceSlot : SlotOf(icon), 0); }

// 0 when the owner is no icon.
NodeId ResolveOwner(NodeId icon, NodeId owner) {
    // An owner with node number 0 is a file or nothing. The icon then decides which file is meant,
    // and the owner's own slot counts only when no icon is given.
    if (NumberOf(owner) == 0) return FileOwner(icon != 0 ? icon : owner);
    return NodeIsValid(owner) ? owner : 0;
}

// The functions for piece variables take 0 for those of the file, so a file owner has to become 0
// for them.
NodeId IconOf(NodeId owner) { return NumberOf(owner) == 0 ? 0 : owner; }

}  // namespace

// --- Places ---

VariablePlace* VariablesStore::FindPlace(NodeId icon, NodeId owner, uint16_t id) {
    Key key{ResolveOwner(icon, owner), id};
    VariableClass kind = ClassifyVariableId(id);
    if (key.owner == 0 || kind == VariableClass::kNone) return nullptr;
    // Without an owner, the player's own variables are kept once for the running piece, even when
    // code in another file asks; otherwise each file would see a value of its own.
    if (kind == VariableClass::kSystem && owner == 0) key.owner = FileOwner(0);
    // This may replace both owner and number, so it has to come before the search.
    if (kind == VariableClass::kUser) TranslateForLibrary(key);

    auto found = places_.find(key);
    if (found != places_.end()) {
        found->second.id = key.id;  // places also come into being by restoring and defining
        return &found->second;
    }
    // The class is asked again because the translation may have led to a run-time variable. Those
    // come into being by definition, never by being looked up.
    if (ClassifyVariableId(key.id) == VariableClass::kRuntime) return nullptr;
    VariablePlace place{.id = key.id};
    if (kind == VariableClass::kSystem) {
        place.value.Clear();  // nothing is kept yet
    } else {
        if (!VariableExists(SlotOf(key.owner), IconOf(key.owner), key.id)) return nullptr;
        place.value = InitialValueOf(0, key.owner, key.id);
    }
    // Entries of a map do not move when others are added, so the pointer holds until this place is
    // erased or all are cleared.
    return &places_.emplace(key, std::move(place)).first->second;
}

// Code of a library means the variables of the piece that it runs for.
void VariablesStore::TranslateForLibrary(Key& key) {
    uint16_t slot = SlotOf(key.owner);
    if (!WorldSlotIsLibrary(slot)) return;
    // Without a context the running piece is the target. If the library is itself the target, its
    // own variables are meant and the key stays as it is.
    NodeId target = FileOwner(context_);
    if (SlotOf(target) == slot) return;
    std::string name = player::GetVariableName(slot, key.id);
    if (name.empty()) return;
    uint16_t id = player::FindVariable(SlotOf(target), 0, name);
    // The piece's own variable goes first, then one already defined at run time; a new one is made
    // only when both are lacking.
    if (id == 0) id = FindRuntimeVariable(target, name);
    if (id == 0) {
        id = CreateRuntimeVariable(target, name);
        auto made = places_.find({target, id});
        if (made == places_.end()) return;
        // The value comes from the library's own file, so the key must still name the library's
        // variable here; it is replaced only afterwards.
        made->second.value = InitialValueOf(0, key.owner, key.id);
    }
    key = {target, id};
}

ScriptValue VariablesStore::InitialValueOf(NodeId icon, NodeId owner, uint16_t id) {
    NodeId resolved = ResolveOwner(icon, owner);
    if (resolved == 0 || ClassifyVariableId(id) != VariableClass::kUser) return 0;
    ScriptValue value = GetInitialValue(SlotOf(resolved), IconOf(resolved), id);
    // A variable without a first value starts as 0, not as the cleared value.
    return value.IsCleared() ? ScriptValue(0) : value;
}

void VariablesStore::ReinitialiseVariables() {
    // Everybody who watches a variable looks again.
    for (const auto& [key, place] : places_) MarkVariableChanged(key.id);
    // Has to follow the loop above, which needs the places to know what to mark.
    ForgetValues();
    // What acts on a value is told, too.
    constexpr uint16_t kPlayers[] = {
        VariableId("SearchPath"),      VariableId("ObjectMoved"),      VariableId("ObjectMovedID"),
        VariableId("ObjectClickedID"), VariableId("ObjectClicked"),    VariableId("WordClicked"),
        VariableId("LineClicked"),     VariableId("ParagraphClicked"), VariableId("GlobalTempo"),
        VariableId("EventQueue"),
    };
    for (uint16_t id : kPlayers) {
        ResetSysVar(id);
        MarkVariableChanged(id);
    }
}

// Names count the places that use them, so the two are emptied together. Which variables are
// watched is not forgotten.
void VariablesStore::ForgetValues() {
    places_.clear();
    runtimeNames_.clear();
    scriptArray().clear();
    PlacesMoved();
}

// --- Names ---

uint16_t VariablesStore::FindVariable(NodeId icon, std::string_view name) {
    return player::FindVariable(SlotOf(FileOwner(icon)), 0, name);
}

uint16_t VariablesStore::FindIconVariable(NodeId owner, std::string_view name) {
    return player::FindVariable(SlotOf(owner), owner, name);
}

std::string VariablesStore::GetVariableName(NodeId icon, uint16_t id) {
    if (ClassifyVariableId(id) == VariableClass::kUser)
        return player::GetVariableName(SlotOf(FileOwner(icon)), id);
    // Run-time numbers mean the same name in every file, so the icon is not needed. A number
    // without an entry here, such as one of the player's own variables, gives an empty name.
    auto found = runtimeNames_.find(id);
    return found == runtimeNames_.end() ? std::string() : found->second.name;
}

uint16_t VariablesStore::TranslateVariableId(NodeId from, uint16_t id, NodeId to) {
    // User variables are numbered file by file, so between files only the name can carry over. The
    // answer is 0 when the number is not in use or the other file lacks the name.
    if (ClassifyVariableId(id) != VariableClass::kUser || SlotOf(from) == SlotOf(to)) return id;
    std::string name = player::GetVariableName(SlotOf(from), id);
    return name.empty() ? uint16_t{0} : player::FindVariable(SlotOf(to), 0, name);
}

// --- Variables defined at run time ---

uint16_t VariablesStore::FindRuntimeName(std::string_view name) const {
    auto found = std::ranges::find_if(
        runtimeNames_, [name](const auto& each) { return StrCompareNoCase(each.second.name, name) == 0; });
    return found == runtimeNames_.end() ? uint16_t{0} : found->first;
}

uint16_t VariablesStore::FindRuntimeVariable(NodeId icon, std::string_view name) {
    uint16_t id = FindRuntimeName(name);
    // Another file may have defined the name, so a known name is not enough: this file must have a
    // place for it.
    return id != 0 && places_.contains({FileOwner(icon), id}) ? id : uint16_t{0};
}

uint16_t VariablesStore::CreateRuntimeVariable(NodeId icon, std::string_view name) {
    constexpr size_t kNameSize = 41;  // with the ending zero
    // Cut before the search, so that an overlong name finds the entry that it made earlier under
    // its shortened form.
    std::string known = StrCopyBounded(name, kNameSize);
    if (known.empty()) return 0;
    uint16_t id = FindRuntimeName(known);
    if (id == 0) {
        // The first number that no name has.
        id = kFirstRuntimeVariable;
        // The names come in rising order of number, so the first mismatch is a gap. With the
        // first, second and fourth numbers taken, the loop stops at the third.
        for (const auto& [taken, each] : runtimeNames_) {
            if (taken != id) break;
            ++id;
        }
        if (id > kLastRuntimeVariable) return 0;
        runtimeNames_[id].name = std::move(known);
    }
    // True only for a new place, so defining a variable twice for one file counts that file once.
    if (places_.try_emplace({FileOwner(icon), id}).second) {
        ++runtimeNames_[id].owners;
        PlacesMoved();
    }
    return id;
}

void VariablesStore::ReleaseRuntimeVariable(NodeId icon, uint16_t id) {
    auto name = runtimeNames_.find(id);
    if (name == runtimeNames_.end() || places_.erase({FileOwner(icon), id}) == 0) return;
    // The name goes with its last owner, and its number may then be given to another name.
    if (--name->second.owners == 0) runtimeNames_.erase(name);
    PlacesMoved();
}

// --- Icons ---

ScriptError VariablesStore::FindIcon(NodeId icon, std::string_view title, NodeId& found) {
    FoundNode node = NodeFindByName(SlotOf(FileOwner(icon)), title);
    // Set even when the title is ambiguous, so the caller gets an icon together with that error.
    found = node.icon;
    if (found == 0) return ScriptError::kUnknownIcon;
    return node.unique ? ScriptError::kNone : ScriptError::kAmbiguousIcon;
}

bool VariablesStore::IconIsValid(NodeId icon) { return NodeIsValid(icon); }
std::string VariablesStore::GetIconTitle(NodeId icon) { return NodeGetName(icon); }

bool VariablesStore::IconIsInLibrary(NodeId icon) {
    uint16_t slot = SlotOf(icon);
    // An icon counts when its whole file is a library, or when it belongs under the library root
    // of its own file.
    return WorldSlotIsLibrary(slot) || (icon != 0 && NodeIsAncestor(icon, MakeId(slot, kLibraryRootNumber)));
}

// --- Changes ---

void VariablesStore::WatchVariable(uint16_t id) {
    if (id >= watched_.size() || watched_[id]) return;
    watched_.set(id);
    // Forces the list of watched places to be built again, since the variable may already have
    // places that are not in it.
    watchedPlacesOf_ = {};
}

void VariablesStore::NoteChangedObjects() {
    // Both parts are needed: FindPlace adds places without calling PlacesMoved, which only the
    // number shows, while a removal followed by an addition leaves the number as it was.
    if (std::pair now(placesVersion(), places_.size()); watchedPlacesOf_ != now) {
        watchedPlacesOf_ = now;
        watchedPlaces_.clear();
        for (const auto& [key, place] : places_) {
            if (key.id < watched_.size() && watched_[key.id]) watchedPlaces_.emplace_back(key.id, &place);
        }
    }
    for (auto [id, place] : watchedPlaces_) {
        const ScriptObject* object = place->value.object();
        // A change inside an object assigns nothing to the variable, so it is found by comparing
        // times.
        if (object != nullptr && ObjectChangedSince(*object, objectTime_)) ChangedVariables::Note(id);
    }
    // Moved on after the loop, so that the next call finds only changes made from here on.
    objectTime_ = NextObjectTime();
}

VariableSet VariablesStore::TakeChangedVariables() {
    // Has to come before Take, so that what it notes is handed out in the same call.
    if (AnyObjectChanged()) NoteChangedObjects();
    VariableSet changed;
    for (uint16_t id : ChangedVariables::Take()) changed.set(id);
    return changed;
}

}  // namespace player
