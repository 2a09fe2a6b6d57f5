// From source text to CompiledCode. A text is either one expression (conditions, properties, values in texts) or
// a list of statements, one on a line; lines end with a carriage return.
//
// The tokenizer turns the text into a token stream that keeps all of it, with names as numbers. The compiler
// parses the stream by recursive descent, writes instructions and literals, and puts the stream behind them.
#pragma once

#include "player/script/language/code.h"
#include "player/script/values/script_error.h"

namespace player {

enum class SourceKind { kExpression, kStatements };

// The characters that separate in the source text; 0 for those of the player's settings.
struct SourceSeparators {
    char decimal = 0;
    char list = 0;
};

// The part of the source that an error is about.
struct SourcePart {
    size_t position = 0;
    size_t length = 0;
};

// On success the block is filled, on failure the part.
ScriptError ExprCompileText(NodeId icon, std::string_view text, SourceKind kind, SourceSeparators separators,
                            Bytes& block, SourcePart& part);

// While set, functions and variables may be used that belong to calculation icons. Returns the old flag.
bool SetCalculationContext(bool calculation);

// The message for an error, with the part of the text that it is about; empty for codes without one.
std::string ExprErrorText(ScriptError error, std::string_view text = {}, SourcePart part = {0, 409});

// How a function tells the script of its outcome: sets EvalStatus, and EvalMessage to the error's message about a
// part of the text (empty for kNone) or to a message of the caller's own.
void ReportEvaluation(ScriptError status, std::string_view text = {}, SourcePart part = {0, 409});
void ReportEvaluationAs(ScriptError status, std::string_view message);

// Compiles and runs a text that stands for a value, such as a stored list; assignments are locked. What it may not
// name is refused before anything runs, with that name as the error's subject.
enum class ConstantReferences {
    kNone,
    kShapes,
    kVariablesAndShapes
};  // shapes: the functions Rect and Point
struct ConstantValue {
    ScriptValue value;
    ScriptError error = ScriptError::kNone;
    std::string subject;  // what the error is about
};
ConstantValue EvalConstantText(NodeId icon, std::string_view text, ConstantReferences references,
                               SourceSeparators separators);

// The item that makes triggers watch a compiled property: what its variables and functions depend on. It stands
// beside the property (its number + 2000):
//
//     u32 0, u32 interval in ms after which to look again (0: none), u32 mask of event kinds
//     { u16 event kind, u32 parameter, u32 second parameter } ...
//
// No bytes when nothing can change the value.
Bytes ExprDependencies(const Bytes& block);

}  // namespace player
