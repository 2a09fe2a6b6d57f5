#include "player/script/language/compiler.h"

#include <algorithm>

#include "player/core/format.h"
#include "player/core/resources.h"
#include "player/core/str.h"
#include "player/core/str_width.h"
#include "player/script/language/function_table.h"
#include "player/script/language/interpreter.h"
#include "player/script/language/parser.h"
#include "player/script/language/variable_table.h"

namespace player {

namespace {

constexpr int kErrorTexts = 8720;
constexpr size_t kFragmentLimit = 409;  // characters of the source in a message

bool calculationContext = false;

// On a double-byte system letters, digits and signs outside of texts and comments may be typed full-width.
std::string ExprNormalizeWidth(std::string_view text) {
    std::string normal;
    bool inText = false, inComment = false;
    for (size_t at = 0; at < text.size(); at += StrCharLength(text, at)) {
        std::string_view character = text.substr(at, StrCharLength(text, at));
        if (character == "\r") inText = inComment = false;
        if (character == "\"" && !inComment && !(inText && text[at - 1] == '\\')) inText = !inText;
        if (!inText && text.substr(at).starts_with("--")) inComment = true;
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
    std::string normal;
    if (GetStrSettings().doubleByte) text = normal = ExprNormalizeWidth(text);
    TokenizedSource source;
    ScriptError error = ExprTokenize(icon, text, kind, separators, source, part);
    if (error != ScriptError::kNone) return error;
    return ExprParse(icon, source, kind, calculationContext, block, part);
}

bool SetCalculationContext(bool calculation) { return std::exchange(calculationContext, calculation); }

std::string ExprErrorText(ScriptError error, std::string_view text, SourcePart part) {
    int code = static_cast<int>(error);
    if (code < 0 || code > kLastScriptError) {
        return FormatString(LoadResString(static_cast<int>(ScriptError::kInternal), kErrorTexts),
                            std::to_string(code));
    }
    std::string_view fragment =
        text.substr(std::min(part.position, text.size()), std::min(part.length, kFragmentLimit));
    return FormatString(LoadResString(code, kErrorTexts), fragment);
}

bool ExprIsComment(std::string_view text) { return text.starts_with("--"); }

ScriptError EvalConstantText(NodeId icon, std::string_view text, ConstantReferences references,
                             SourceSeparators separators, ScriptValue& value, SourcePart& part) {
    value = {};
    Bytes block;
    ScriptError error = ExprCompileText(icon, text, SourceKind::kExpression, separators, block, part);
    if (error != ScriptError::kNone) return error;
    part = {0, 32767};
    if (references != ConstantReferences::kAllowed) {
        bool accepted = ExprVisitRefs(block, [&](CodeReference& reference) {
            bool isShape =
                reference.function == FunctionId("Rect") || reference.function == FunctionId("Point");
            error = reference.isFunction ? ScriptError::kUnknownFunction : ScriptError::kUnknownVariable;
            return references == ConstantReferences::kOnlyRectAndPoint && reference.isFunction && isShape;
        });
        if (!accepted) return error;
    }
    return EvalCompiled(icon, CompiledCode(std::move(block)), value, false);
}

Bytes ExprDependencies(const Bytes& block) {
    constexpr uint8_t kVariableChanged = 1, kLookAgain = 3, kFunctionChanged = 17;
    struct Entry {
        uint8_t event;
        uint32_t parameter;
        bool operator==(const Entry&) const = default;
    };
    std::vector<Entry> entries;
    uint32_t interval = 0;
    Bytes copy = block;
    ExprVisitRefs(copy, [&](CodeReference& reference) {
        Entry entry{kVariableChanged, reference.variable.id};
        if (reference.isFunction) {
            if (!SysFuncHasFlag(reference.function, kFunctionRaisesEvent)) return true;
            entry = {kFunctionChanged, reference.function};
        } else if (IsSysVar(reference.variable.id)) {
            const SysVarEntry& row = kSysVarTable[reference.variable.id - kFirstSysVar];
            if (row.event == 0) return true;
            if (row.event == kLookAgain) {
                interval = interval == 0 ? row.eventParameter : std::min(interval, row.eventParameter);
                return true;
            }
            entry = {row.event,
                     row.eventParameter == kNamedIcon ? reference.variable.icon : row.eventParameter};
        }
        if (std::ranges::find(entries, entry) == entries.end()) entries.push_back(entry);
        return true;
    });
    if (entries.empty() && interval == 0) return {};

    ByteWriter item;
    uint32_t mask = 0;
    for (const Entry& entry : entries) mask |= 1u << entry.event;
    item.U32(0);
    item.U32(interval);
    item.U32(mask);
    for (const Entry& entry : entries) {
        item.U16(entry.event);
        item.U32(entry.parameter);
        item.U32(0);
    }
    return item.Take();
}

}  // namespace player
