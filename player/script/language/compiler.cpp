/*
 * Turns source text into a block of code, evaluates constant texts and works out what a compiled
 * property must watch. ExprCompileText runs the tokenizer, then the parser; on a double-byte
 * system they get a half-width copy, and the error's place is translated back. EvalConstantText
 * compiles through it and runs the block only if the names in it are allowed. ExprDependencies
 * walks such names to build the item for triggers. Compilations share calculationContext, which
 * must be set beforehand.
 */
#include "player/script/language/compiler.h"

#include <algorithm>

#include "player/core/format.h"
#include "player/core/resources.h"
#include "player/core/str.h"
#include "player/core/str_width.h"
#include "player/script/language/function_table.h"
#include "player/script/language/interpreter.h"
#include "player/script/language/names.h"
#include "player/script/language/parser.h"
#include "player/script/language/variable_table.h"

namespace player {

namespace {

constexpr int kErrorTexts = 8720;
constexpr size_t kFragmentLimit = 409;  // characters of the source in a message

bool calculationContext = false;

// Begins with "--".
bool ExprIsComment(std::string_view text) { return text.starts_with("--"); }

// On a double-byte system letters, digits and signs outside of texts and comments may be typed full-width.
std::string ExprNormalizeWidth(std::string_view text) {
    // One character in gives one character out, so that a place in the copy can be found again in
    // the source by counting characters.
    std::string normal;
    bool inText = false, inComment = false, isEscaped = false;
    for (size_t at = 0; at < text.size(); at += StrCharLength(text, at)) {
        std::string_view character = text.substr(at, StrCharLength(text, at));
        if (character == "\r") inText = inComment = false;
        if (character == "\"" && !inComment && !isEscaped) inText = !inText;
        // A backslash shields just the next character: in "a\"b" the inner quote does not close
        // the text, but after two backslashes a quote does, as the second one is itself shielded.
        isEscaped = inText && !isEscaped && character == "\\";
        if (!inText && ExprIsComment(text.substr(at))) inComment = true;
        uint16_t half = inText || inComment
                            ? 0
                            : HalfWidthOfChar(character, kWidthLetters | kWidthDigits | kWidthSymbols);
        if (half != 0 && half < 0x100) {
            normal.push_back(static_cast<char>(half));
        } else {
            normal += character;
        }
    }
    return normal;
}

}  // namespace

ScriptError ExprCompileText(NodeId icon, std::string_view text, SourceKind kind, SourceSeparators separators,
                            Bytes& block, SourcePart& part) {
    bool isDoubleByte = GetStrSettings().doubleByte;
    std::string normal = isDoubleByte ? ExprNormalizeWidth(text) : std::string();
    TokenizedSource source;
    ScriptError error = ExprTokenize(icon, isDoubleByte ? normal : text, kind, separators, source, part);
    if (error == ScriptError::kNone) error = ExprParse(icon, source, kind, calculationContext, block, part);
    if (isDoubleByte) {  // the caller's text has the same characters, but in other bytes
        // Goes from bytes to characters and back to bytes: after one full-width letter of two
        // bytes, offset 1 in the copy is character 1, which is offset 2 in the text. The end is
        // mapped separately because the length may differ too.
        auto inText = [&](size_t at) { return StrCharsToBytes(text, StrBytesToChars(normal, at)); };
        size_t start = inText(std::min(part.position, normal.size()));
        part = {start, inText(std::min(part.position + part.length, normal.size())) - start};
    }
    return error;
}

// The caller must put the returned flag back, or later compilations run with this one.
bool SetCalculationContext(bool calculation) { return std::exchange(calculationContext, calculation); }

std::string ExprErrorText(ScriptError error, std::string_view text, SourcePart part) {
    int code = static_cast<int>(error);
    if (code < 0 || code > kLastScriptError) {
        return FormatString(LoadResString(static_cast<int>(ScriptError::kInternal), kErrorTexts),
                            std::to_string(code));
    }
    // substr throws when it starts past the end; with the limit a place beyond the text gives an
    // empty fragment.
    std::string_view fragment =
        text.substr(std::min(part.position, text.size()), std::min(part.length, kFragmentLimit));
    return FormatString(LoadResString(code, kErrorTexts), fragment);
}

void ReportEvaluation(ScriptError status, std::string_view text, SourcePart part) {
    ReportEvaluationAs(status,
                       status == ScriptError::kNone ? std::string() : ExprErrorText(status, text, part));
}

void ReportEvaluationAs(ScriptError status, std::string_view message) {
    // Both are set on every report, so a success also replaces the message of an earlier failure.
    KeepVariable(VariableId("EvalStatus"), static_cast<int32_t>(status));
    KeepVariable(VariableId("EvalMessage"), message);
}

ConstantValue EvalConstantText(NodeId icon, std::string_view text, ConstantReferences references,
                               SourceSeparators separators) {
    ConstantValue result;
    Bytes block;
    SourcePart part;
    result.error = ExprCompileText(icon, text, SourceKind::kExpression, separators, block, part);
    if (result.error != ScriptError::kNone) {
        result.subject = text.substr(std::min(part.position, text.size()), part.length);
        return result;
    }
    bool accepted = ExprVisitRefs(block, [&](CodeReference& reference) {
        uint16_t function = reference.function;
        bool isShape = function == FunctionId("Rect") || function == FunctionId("Point");
        // With kShapes, Rect passes and a variable is refused; with kNone both are refused.
        if (reference.isFunction ? isShape && references != ConstantReferences::kNone
                                 : references == ConstantReferences::kVariablesAndShapes)
            return true;
        result.error = reference.isFunction ? ScriptError::kUnknownFunction : ScriptError::kUnknownVariable;
        result.subject = !reference.isFunction ? VariableRefText(icon, reference.variable)
                         : IsSysFunc(function) ? std::string(GetSysFuncName(function))
                                               : GetScriptHost().GetExternalFunctionName(icon, function);
        return false;
    });
    if (!accepted) return result;
    result.error = EvalCompiled(icon, CompiledCode(std::move(block)), result.value, false);
    // A failure at run time brings no place in the source, so the whole text is the subject.
    if (result.error != ScriptError::kNone) result.subject = text;
    return result;
}

Bytes ExprDependencies(const Bytes& block) {
    struct Entry {
        EngineEvent event;
        uint32_t parameter;
        bool operator==(const Entry&) const = default;
    };
    std::vector<Entry> entries;
    uint32_t interval = 0;
    Bytes copy = block;
    ExprVisitRefs(copy, [&](CodeReference& reference) {
        Entry entry{EngineEvent::kVariableChanged, reference.variable.id};
        if (reference.isFunction) {
            // True moves on to the next name; false would end the walk and lose the dependencies
            // behind it.
            if (!SysFuncHasFlag(reference.function, kRaisesEvent)) return true;
            entry = {EngineEvent::kFunctionValue, reference.function};
        } else if (IsSysVar(reference.variable.id)) {
            const SysVarEntry& row = kSysVarTable[reference.variable.id - kFirstSysVar];
            if (row.event == EngineEvent::kNone) return true;
            if (row.event == EngineEvent::kLookAgain) {
                // 0 stands for no interval yet and must not win the minimum: 500 and then 200 give
                // 200.
                interval = interval == 0 ? row.eventParameter : std::min(interval, row.eventParameter);
                return true;
            }
            entry = {row.event,
                     row.eventParameter == kNamedIcon ? reference.variable.icon : row.eventParameter};
        }
        // A variable named twice is watched once.
        if (std::ranges::find(entries, entry) == entries.end()) entries.push_back(entry);
        return true;
    });
    if (entries.empty() && interval == 0) return {};

    ByteWriter item;
    uint32_t mask = 0;
    for (const Entry& entry : entries) mask |= BitOf(entry.event);
    // A user variable and a key give the mask 2 + 256 = 258 and 12 + 2 * 10 = 32 bytes; with an
    // interval alone the mask is 0 and the item 12 bytes. ConvertDependencies relies on these
    // sizes.
    item.U32(0);
    item.U32(interval);
    item.U32(mask);
    for (const Entry& entry : entries) {
        item.U16(static_cast<uint16_t>(entry.event));
        item.U32(entry.parameter);
        item.U32(0);
    }
    return item.Take();
}

}  // namespace player
