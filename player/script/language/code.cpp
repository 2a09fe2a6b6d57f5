#include "player/script/language/code.h"

#include "player/core/char_map.h"
#include "player/core/intl.h"
#include "player/core/resources.h"
#include "player/core/str.h"
#include "player/script/language/function_table.h"
#include "player/script/language/names.h"
#include "player/script/language/program.h"

namespace player {

namespace {

constexpr size_t kHeaderSize = 6;
constexpr size_t kReferenceSize = 6;
constexpr int kDeletedFunction = 7715;

uint16_t Load(std::span<const uint8_t> bytes, size_t at, ByteOrder order) {
    uint16_t value = LoadU16(&bytes[at]);
    return order == ByteOrder::kLittle ? value : ReversedBytes(value);
}

void Reverse(std::span<uint8_t> bytes) { std::reverse(bytes.begin(), bytes.end()); }

void ReverseWords(std::span<uint8_t> bytes) {
    for (size_t at = 0; at + 2 <= bytes.size(); at += 2) Reverse(bytes.subspan(at, 2));
}

bool IsVariableOpcode(uint16_t opcode) {
    switch (static_cast<Opcode>(opcode)) {
        case Opcode::kVariable:
        case Opcode::kReference:
        case Opcode::kAssign:
        case Opcode::kIconVariable:
        case Opcode::kIconReference: return true;
        default: return false;
    }
}

bool IsTextOpcode(uint16_t opcode) {
    switch (static_cast<Opcode>(opcode)) {
        case Opcode::kText:
        case Opcode::kHighText:
        case Opcode::kForeignText:
        case Opcode::kSymbol: return true;
        default: return false;
    }
}

// The token's data, for kinds that have data of a fixed size; 0 for the others.
size_t FixedSize(Token kind) {
    switch (kind) {
        case Token::kFourBytes: return 4;
        case Token::kVariable: return kReferenceSize;
        case Token::kFunction: return 2;
        default: return 0;
    }
}

bool IsFramed(Token kind) {
    return IsStringToken(kind) || IsBlankToken(kind) || kind == Token::kInteger || kind == Token::kReal ||
           kind == Token::kSymbol;
}

VariableReference ReadReference(std::span<const uint8_t> bytes) {
    return {LoadU16(&bytes[0]), LoadU16(&bytes[2]), LoadU16(&bytes[4])};
}

void WriteReference(std::span<uint8_t> bytes, VariableReference reference) {
    StoreU16(&bytes[0], reference.id);
    StoreU16(&bytes[2], reference.iconAtRunTime);
    StoreU16(&bytes[4], reference.icon);
}

std::string MappedFromAuthor(std::string_view text) {
    std::string mapped(text);
    GetCharMap().MapCharactersInPlace(mapped, kPlatformMac, kPlatformWin);
    return mapped;
}

std::string BlankText(const TokenView& token) {
    std::string_view text = token.text();
    if (text.size() == 1 && text[0] == kContinuation) return std::string(text) + "\r\n";
    std::string printed = text.starts_with(';') ? "--" + std::string(text.substr(1)) : std::string(text);
    bool foreign = token.kind == Token::kBlankForeign && GetCharMap().MapsScriptText();
    return foreign ? MappedFromAuthor(printed) : printed;
}

// Empty: no stream, or a damaged block.
std::span<const uint8_t> ExprTokens(std::span<const uint8_t> block) {
    std::optional<CodeLayout> layout = ExprLayout(block);
    if (!layout || layout->tokensStart == 0) return {};
    return block.subspan(layout->tokensStart, layout->length - layout->tokensStart);
}

std::string ExprTokenText(NodeId icon, const TokenView& token) {
    switch (token.kind) {
        case Token::kInteger: return std::string(token.text());
        case Token::kReal: {
            std::string text(token.text());
            size_t point = text.find('.');
            if (point != std::string::npos) text[point] = GetIntlSeparators().decimal;
            return text;
        }
        case Token::kString:
        case Token::kStringHigh:
        case Token::kStringForeign: {
            std::string text = '"' + StrEscape(token.text(), "\t\n\r\"\\", "tnr\"\\") + '"';
            bool foreign = token.kind == Token::kStringForeign && GetCharMap().MapsStringValues();
            return foreign ? MappedFromAuthor(text) : text;
        }
        case Token::kBlank:
        case Token::kBlankHigh:
        case Token::kBlankForeign: return BlankText(token);
        case Token::kVariable: return VariableRefText(icon, ReadReference(token.data));
        case Token::kFunction: {
            uint16_t id = LoadU16(token.data.data());
            std::string name(GetSysFuncName(id));
            if (name.empty()) name = GetScriptHost().GetExternalFunctionName(icon, id);
            return name.empty() ? LoadResString(kDeletedFunction) : name;
        }
        case Token::kSymbol: return "#" + std::string(token.text());
        case Token::kListSeparator: return std::string(1, GetIntlSeparators().list);
        default: {
            int kind = static_cast<int>(token.kind);
            return kind < kTokenCount ? std::string(TokenTextTable[kind]) : std::string();
        }
    }
}

}  // namespace

CompiledCode::CompiledCode(Bytes block) : block_(std::move(block)) {}
CompiledCode::CompiledCode(CompiledCode&&) noexcept = default;
CompiledCode& CompiledCode::operator=(CompiledCode&&) noexcept = default;
CompiledCode::~CompiledCode() = default;

std::optional<CodeLayout> ExprLayout(std::span<const uint8_t> block, ByteOrder order) {
    if (block.size() < kHeaderSize) return std::nullopt;
    CodeLayout layout;
    layout.length = Load(block, 0, order);
    layout.codeStart = size_t{4} * Load(block, 2, order);
    layout.tokensStart = Load(block, 4, order);
    layout.codeEnd = layout.tokensStart != 0 ? layout.tokensStart : layout.length;
    bool fits = layout.length <= block.size() && layout.codeEnd <= layout.length &&
                layout.codeStart >= kHeaderSize && layout.codeStart + 4 <= layout.codeEnd;
    if (!fits) return std::nullopt;
    layout.codeEnd = layout.codeStart + 4 * layout.InstructionCount();
    return layout;
}

std::optional<size_t> ExprOperandSize(std::span<const uint8_t> block, const CodeLayout& layout,
                                      uint16_t opcode, uint16_t operand) {
    std::span<const uint8_t> literals = block.first(layout.codeStart);
    size_t size = 0;
    if (IsTextOpcode(opcode)) {
        size_t end = operand;
        while (end < literals.size() && literals[end] != 0) ++end;
        size = end - operand + 1;
    } else if (IsVariableOpcode(opcode)) {
        size = kReferenceSize;
    } else if (opcode == static_cast<uint16_t>(Opcode::kReal)) {
        size = 8;
    } else if (opcode == static_cast<uint16_t>(Opcode::kInteger) ||
               opcode == static_cast<uint16_t>(Opcode::kCall)) {
        size = 4;
    } else {
        return 0;
    }
    if (operand < kHeaderSize || operand + size > literals.size()) return std::nullopt;
    return size;
}

bool TokenReader::Next(TokenView& token) {
    token = {};
    token.start = position_;
    if (position_ >= stream_.size() || stream_[position_] == 0) return false;
    token.kind = static_cast<Token>(stream_[position_++]);
    std::span<const uint8_t> rest = stream_.subspan(position_);
    size_t size = FixedSize(token.kind);
    if (IsFramed(token.kind)) {
        while (size < rest.size() && rest[size] != static_cast<uint8_t>(token.kind)) ++size;
    } else if (size == 0) {
        return true;
    }
    if (size >= rest.size()) {  // the closing byte is missing
        position_ = stream_.size();
        return false;
    }
    token.data = rest.first(size);
    position_ += size + 1;
    return true;
}

bool ExprSwapCode(std::span<uint8_t> block, bool toNative) {
    ByteOrder order = toNative ? ByteOrder::kBig : ByteOrder::kLittle;
    std::optional<CodeLayout> layout = ExprLayout(block, order);
    if (!layout) return false;
    for (size_t at = layout->codeStart; at < layout->codeEnd; at += 4) {
        if (!ExprOperandSize(block, *layout, Load(block, at, order), Load(block, at + 2, order)))
            return false;
    }
    for (size_t at = layout->codeStart; at < layout->codeEnd; at += 4) {
        uint16_t opcode = Load(block, at, order);
        uint16_t operand = Load(block, at + 2, order);
        size_t size = ExprOperandSize(block, *layout, opcode, operand).value_or(0);
        ReverseWords(block.subspan(at, 4));
        if (IsTextOpcode(opcode)) continue;
        if (IsVariableOpcode(opcode) || opcode == static_cast<uint16_t>(Opcode::kCall)) {
            ReverseWords(block.subspan(operand, size));
        } else if (size != 0) {
            Reverse(block.subspan(operand, size));
        }
    }
    if (layout->tokensStart != 0) {
        std::span<uint8_t> stream = block.subspan(layout->tokensStart, layout->length - layout->tokensStart);
        TokenReader reader(stream);
        for (TokenView token; reader.Next(token);) {
            if (token.kind == Token::kVariable || token.kind == Token::kFunction) {
                ReverseWords(stream.subspan(token.start + 1, token.data.size()));
            }
        }
    }
    ReverseWords(block.first(kHeaderSize));
    return true;
}

bool ExprVisitRefs(Bytes& block, const std::function<bool(CodeReference&)>& callback, bool* changed) {
    std::optional<CodeLayout> layout = ExprLayout(block);
    if (!layout) return true;
    bool anyChange = false;
    // Lets the callback see the reference there, and writes back what it changed.
    auto visit = [&](std::span<uint8_t> place, bool isFunction) {
        CodeReference old;
        old.isFunction = isFunction;
        if (isFunction) {
            old.function = LoadU16(place.data());
        } else {
            old.variable = ReadReference(place);
        }
        CodeReference now = old;
        if (!callback(now)) return false;
        if (isFunction && now.function != old.function) {
            StoreU16(place.data(), now.function);
            anyChange = true;
        } else if (!isFunction && now.variable != old.variable) {
            WriteReference(place, now.variable);
            anyChange = true;
        }
        return true;
    };

    std::span<uint8_t> bytes = block;
    for (size_t at = layout->codeStart; at < layout->codeEnd; at += 4) {
        uint16_t opcode = LoadU16(&bytes[at]);
        uint16_t operand = LoadU16(&bytes[at + 2]);
        bool isCall = opcode == static_cast<uint16_t>(Opcode::kCall);
        if (!isCall && !IsVariableOpcode(opcode)) continue;
        if (!ExprOperandSize(block, *layout, opcode, operand)) continue;
        if (!visit(isCall ? bytes.subspan(operand + 2u, 2) : bytes.subspan(operand, kReferenceSize),
                   isCall)) {
            return false;
        }
    }
    if (anyChange && layout->tokensStart != 0) {
        std::span<uint8_t> stream = bytes.subspan(layout->tokensStart, layout->length - layout->tokensStart);
        TokenReader reader(stream);
        for (TokenView token; reader.Next(token);) {
            bool isFunction = token.kind == Token::kFunction;
            if (!isFunction && token.kind != Token::kVariable) continue;
            if (!visit(stream.subspan(token.start + 1, token.data.size()), isFunction)) return false;
        }
    }
    if (changed != nullptr) *changed = anyChange;
    return true;
}

std::string ExprDecompile(NodeId icon, std::span<const uint8_t> block) {
    std::string text;
    TokenReader reader(ExprTokens(block));
    for (TokenView token; reader.Next(token);) text += ExprTokenText(icon, token);
    return text;
}

bool ExprIsStringLiteral(std::span<const uint8_t> block) {
    int texts = 0;
    TokenReader reader(ExprTokens(block));
    for (TokenView token; reader.Next(token);) {
        if (IsStringToken(token.kind)) {
            ++texts;
        } else if (!IsBlankToken(token.kind)) {
            return false;
        }
    }
    return texts == 1;
}

}  // namespace player
