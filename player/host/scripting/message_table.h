// Message tables: the text in which a scripting class declares its methods (zel/scripting.h shows one), and the
// lines in which a source of events declares those. A line is
//
//     [* or +] [/] name  { [type] argument [,] }  [-- comment]
//
// Reading shows nothing and knows no other table: script_modlets.cpp tells the learner what is wrong.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace player {

enum class HandlerKind { kGlobal = 0, kInstance = 1, kParent = 2, kEvent = 3 };

enum class ArgumentType {
    kInteger,
    kFloat,
    kString,
    kSymbol,
    kObject,
    kAny,
    kRest,
    kBoolean,
    kRect,
    kPoint,
    kList
};

struct ScriptFuncDescriptor {
    struct Argument {
        ArgumentType type = ArgumentType::kAny;
        std::string name;  // may be empty
    };
    HandlerKind kind = HandlerKind::kInstance;
    int32_t method = 0;  // what Call is given: the place among the table's handlers
    bool isHidden = false;
    std::string name;
    std::vector<Argument> arguments;
    std::string description;  // how a script calls it, and the comment
};

struct MessageTable {
    enum class Fault { kNone, kNoName, kNoNew, kBadLine };
    Fault fault = Fault::kNone;
    std::string badLine;  // the beginning of it
    std::string name;     // of the Modlet
    std::vector<ScriptFuncDescriptor> handlers;
};
MessageTable ParseMessageTable(std::string_view text);

// As far as the lines can be read.
std::vector<ScriptFuncDescriptor> ParseEventDeclarations(std::string_view text);

// Names of Modlets and handlers match in any letter case.
bool SameScriptName(std::string_view a, std::string_view b);
const ScriptFuncDescriptor* FindHandler(const std::vector<ScriptFuncDescriptor>& handlers,
                                        std::string_view name);

}  // namespace player
