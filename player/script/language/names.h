// Names in source text and the references that stand for them in compiled code.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "player/script/language/host.h"
#include "player/script/values/script_error.h"

namespace player {

uint16_t FindVariableOrSysVar(NodeId icon, std::string_view name);  // 0: none
bool VariableIsAssignable(VariableReference reference);

// A variable's name and what follows its "@": nothing at all, no title (the icon is worked out when the code
// runs), or an icon's title.
ScriptError ExprResolveName(NodeId icon, std::string_view name, std::optional<std::string_view> title,
                            VariableReference& reference);
ScriptError ExprFindIcon(NodeId icon, std::string_view title, NodeId& found);

// The name that the reference has today, with "@" and the icon's title.
std::string VariableRefText(NodeId icon, VariableReference reference);

}  // namespace player
