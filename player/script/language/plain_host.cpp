/*
 * Answers the lookups of scripts from two vectors and a map. A variable's id is its position in
 * names_ plus one, and an icon's number follows from its position in titles_, so entries must not
 * be removed or reordered. Values are created in places_ on first use, under the owner and the id.
 */
#include "player/script/language/plain_host.h"

#include <algorithm>

#include "player/core/str.h"

namespace player {

namespace {

constexpr unsigned kFirstIcon = 2;  // node number of the first title

}  // namespace

uint16_t PlainHost::DefineVariable(std::string_view name) {
    if (uint16_t id = FindVariable(kIcon, name)) return id;
    names_.emplace_back(name);
    return static_cast<uint16_t>(names_.size());
}

NodeId PlainHost::AddIcon(std::string_view title) {
    titles_.emplace_back(title);
    // The first title gets number 2 + 1 - 1 = 2, which makes it kIcon itself.
    return MakeId(SlotOf(kIcon), kFirstIcon + static_cast<unsigned>(titles_.size()) - 1);
}

ScriptValue& PlainHost::Variable(std::string_view name) {
    return FindPlace(0, 0, FindVariable(0, name))->value;
}

VariablePlace* PlainHost::FindPlace(NodeId, NodeId owner, uint16_t id) {
    bool exists = ClassifyVariableId(id) == VariableClass::kSystem || (id >= 1 && id <= names_.size());
    if (!exists) return nullptr;
    // An existing place is kept. Map entries do not move, so pointers handed out earlier survive
    // later insertions.
    auto [place, isNew] = places_.try_emplace({owner, id});
    if (isNew && ClassifyVariableId(id) == VariableClass::kSystem) place->second.value.Clear();
    return &place->second;
}

uint16_t PlainHost::FindVariable(NodeId, std::string_view name) {
    auto found = std::ranges::find_if(
        names_, [&](const std::string& known) { return StrCompareNoCase(known, name) == 0; });
    return found == names_.end() ? uint16_t{0} : static_cast<uint16_t>(found - names_.begin() + 1);
}

std::string PlainHost::GetVariableName(NodeId, uint16_t id) {
    return id >= 1 && id <= names_.size() ? names_[id - 1u] : std::string();
}

ScriptError PlainHost::FindIcon(NodeId, std::string_view title, NodeId& found) {
    auto first = std::ranges::find(titles_, title);
    if (first == titles_.end()) return ScriptError::kUnknownIcon;
    // Titles may repeat; a search for such a title fails and leaves the result unset.
    if (std::find(first + 1, titles_.end(), title) != titles_.end()) return ScriptError::kAmbiguousIcon;
    found = MakeId(SlotOf(kIcon), kFirstIcon + static_cast<unsigned>(first - titles_.begin()));
    return ScriptError::kNone;
}

bool PlainHost::IconIsValid(NodeId icon) {
    return SlotOf(icon) == SlotOf(kIcon) && NumberOf(icon) >= kFirstIcon &&
           NumberOf(icon) < kFirstIcon + titles_.size();
}

std::string PlainHost::GetIconTitle(NodeId icon) {
    return IconIsValid(icon) ? titles_[NumberOf(icon) - kFirstIcon] : std::string();
}

}  // namespace player
