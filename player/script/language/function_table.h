// Calling the functions of the language. A room writes a handler for each function that acts on what it owns and
// hands all of them in at start-up:
//
//     ScriptValue Find(const CallArguments& arguments) {
//         return FindPattern(arguments.Text(0), arguments.Text(1));  // an integer
//     }
//     constexpr FunctionHandler kStringFunctions[] = {{FunctionId("Find"), Find}, ...};
//     SetFunctionHandlers(kStringFunctions);
//
// FunctionId is worked out by the compiler, which refuses a misspelt name. When the handler runs, its arguments
// have been converted as the row's signature says, and the script's compiler has seen to their number; code from
// damaged files may still pass fewer or more, so a missing argument reads as 0 or an empty text. The handler
// returns a value of the row's result type: an integer, a double, a text, a Symbol or any other value.
//
// A handler that must stop the script calls SetEvalError (interpreter.h). It may run other scripts; texts and
// values that it got from its arguments stay valid meanwhile.
#pragma once

#include <algorithm>
#include <span>

#include "player/script/language/function_rows.h"
#include "player/script/language/host.h"
#include "player/script/values/list_object.h"
#include "player/script/values/script_error.h"

namespace player {

class CallArguments {
 public:
    CallArguments(NodeId icon, std::span<ScriptValue> values) : icon_(icon), values_(values) {}

    int count() const { return static_cast<int>(values_.size()); }
    bool Has(int i) const { return i < count(); }
    NodeId icon() const { return icon_; }  // whose code makes the call

    // The argument itself; a cleared value when it is missing.
    const ScriptValue& operator[](int i) const { return Has(i) ? values_[static_cast<size_t>(i)] : kMissing; }

    int32_t Integer(int i, int32_t missing = 0) const {  // letters L and N
        if (!Has(i)) return missing;
        const ScriptValue& value = values_[static_cast<size_t>(i)];
        return value.IsInteger() ? value.integer() : ValueToInteger(value);
    }
    double Real(int i, double missing = 0) const {  // letters R and N
        if (!Has(i)) return missing;
        const ScriptValue& value = values_[static_cast<size_t>(i)];
        return value.IsReal() ? value.real() : ValueToReal(value);
    }
    bool True(int i, bool missing = false) const { return Has(i) ? ValueIsTrue((*this)[i]) : missing; }
    // Letter S; empty when the argument is no text.
    std::string_view Text(int i) const {
        const ScriptValue& value = (*this)[i];
        return value.IsString() ? value.text() : std::string_view();
    }
    char Character(int i) const { return Text(i).empty() ? '\0' : Text(i)[0]; }  // the first of a text
    Symbol SymbolAt(int i) const {                                               // letter Y
        const ScriptValue& value = (*this)[i];
        return value.type() == ValueType::kSymbol ? value.symbol() : Symbol{};
    }
    // Null when the argument is no object.
    ScriptObject* Object(int i) const { return (*this)[i].object(); }
    ListObject* List(int i) const {  // only a linear list
        return (*this)[i].type() == ValueType::kLinearList ? static_cast<ListObject*>(Object(i)) : nullptr;
    }
    // Letter V: which variable was named. Its id is 0 when the argument is no reference.
    VariableReference Variable(int i) const {
        const ScriptValue& value = (*this)[i];
        return value.type() == ValueType::kReference ? value.reference() : VariableReference{};
    }
    std::span<ScriptValue> Rest(int first) const {
        return values_.subspan(std::min(static_cast<size_t>(first), values_.size()));
    }
    // The argument to keep; the caller's copy is gone.
    ScriptValue Take(int i) const {
        return Has(i) ? std::move(values_[static_cast<size_t>(i)]) : ScriptValue();
    }

 private:
    static const ScriptValue kMissing;
    NodeId icon_;
    std::span<ScriptValue> values_;
};

using SysFuncHandler = ScriptValue (*)(const CallArguments& arguments);

struct FunctionHandler {
    uint16_t id;
    SysFuncHandler handler;
};

// The number of a function, by the name as it stands in the table.
consteval uint16_t FunctionId(std::string_view name) {
    for (int row = 0; row < kSysFuncCount; ++row) {
        if (kSysFuncTable[row].name == name) return static_cast<uint16_t>(kFirstSysFunc + row);
    }
    throw "no function has this name";
}

// A row whose handler is one expression, which may use `arguments`.
#define FUNCTION_ROW(name, expression)                                                                \
    {                                                                                                 \
        FunctionId(name),                                                                             \
            []([[maybe_unused]] const CallArguments& arguments) -> ScriptValue { return expression; } \
    }

void SetFunctionHandlers(std::span<const FunctionHandler> handlers);

// Whether a room has handed in the function's handler. Absent functions need none.
bool SysFuncHasHandler(uint16_t id);

// Runs a function for an icon: converts the arguments in place and calls the handler. A function without one
// is an internal error (unserved_rows.h). An id that is no function gives the empty value.
ScriptValue CallSysFunc(NodeId icon, uint16_t id, std::span<ScriptValue> arguments);

// --- What the compiler asks. Names match without regard to case. ---

constexpr size_t kNameLimit = 40;  // characters in names of variables and functions

constexpr bool IsSysFunc(uint16_t id) { return id >= kFirstSysFunc && id < kFirstSysFunc + kSysFuncCount; }
uint16_t FindSysFuncByName(std::string_view name);  // 0: none
// The id is given even with an error.
ScriptError CheckSysFuncName(std::string_view name, uint16_t& id);
std::string_view GetSysFuncName(uint16_t id);  // empty: no such function, or one without a name

constexpr int kNoArgumentLimit = 32767;
int SysFuncMinArgs(uint16_t id);
int SysFuncMaxArgs(uint16_t id);
ValueType SysFuncArgType(uint16_t id, int argument);  // kReference: a variable; kNone: no such argument
bool SysFuncHasFlag(uint16_t id, uint16_t mask);

}  // namespace player
