// CompiledCode: one script or expression as pieces store it. The block holds, in the byte order of its platform:
//
//     0  u16 total length
//     2  u16 where the instructions begin, in units of 4 bytes
//     4  u16 where the token stream begins, which ends the instructions; 0: there is none
//     6  literals of the instructions, then zeros up to the next unit
//        instructions {u16 opcode, u16 operand}, the last one {0, 0}
//        token stream (token.h), ended by a 0: the source, from which the text is printed again
//
// The interpreter checks a block when it first runs and keeps a faster form beside it, so a CompiledCode that is
// evaluated often should be kept, not made anew.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>

#include "player/core/bytes.h"
#include "player/script/language/host.h"
#include "player/script/values/token.h"

namespace player {

enum class Opcode : uint16_t {
    kEnd = 0,
    kReal = 1,       // offset of a double
    kText = 2,       // offset of a text
    kSmall = 3,      // the number itself
    kInteger = 7,    // offset of a 32-bit number
    kVariable = 8,   // offset of a reference: its value
    kReference = 9,  // the reference
    kAssign = 10,    // assigns to the variable
    kUnary = 11,     // token
    kBinary = 12,    // token
    kCompare = 13,   // token; the left value stays below the result
    kCall = 14,      // offset of {u16 argument count, u16 function}
    kDropSecond = 15,
    kAndJump = 16,  // target instruction; false: keeps it and jumps
    kOrJump = 17,   // true: keeps it and jumps
    kFalseJump = 18,
    kJump = 19,
    kDrop = 20,
    kIconVariable = 21,  // the value of a variable of the icon on the stack
    kHighText = 22,
    kForeignText = 23,
    kSymbol = 24,
    kNewList = 25,
    kNewPropertyList = 26,
    kAppend = 27,
    kAddProperty = 28,
    kGetElement = 29,
    kSetElement = 30,
    kIconReference = 31,
    kAssignReference = 32,
    kListStep = 33,
    kListStepElement = 34,
    kDuplicate = 35,  // how many cells; below 0: with values instead of references
};
constexpr uint16_t kLastOpcode = 35;

constexpr size_t kCodeLimit = 65488;  // bytes of a block

class Program;

class CompiledCode {
 public:
    explicit CompiledCode(Bytes block);
    CompiledCode(CompiledCode&&) noexcept;
    CompiledCode& operator=(CompiledCode&&) noexcept;
    ~CompiledCode();
    const Bytes& block() const { return block_; }

 private:
    friend class Evaluator;
    Bytes block_;
    mutable std::unique_ptr<Program> program_;
};

// What lies where in a block. Nothing for a block whose lengths do not fit together.
struct CodeLayout {
    size_t codeStart = 0;
    size_t codeEnd = 0;
    size_t tokensStart = 0;  // 0: no token stream
    size_t length = 0;
    size_t InstructionCount() const { return (codeEnd - codeStart) / 4; }
};
std::optional<CodeLayout> ExprLayout(std::span<const uint8_t> block, ByteOrder order = ByteOrder::kLittle);

// The bytes that an instruction's operand refers to: 0 for those without a literal, nothing when they leave the
// literals.
std::optional<size_t> ExprOperandSize(std::span<const uint8_t> block, const CodeLayout& layout,
                                      uint16_t opcode, uint16_t operand);

// Walks the tokens of a stream. Tokens that reach past its end end it.
struct TokenView {
    Token kind = Token::kEnd;
    size_t start = 0;  // offset in the stream
    std::span<const uint8_t> data;
    std::string_view text() const { return {reinterpret_cast<const char*>(data.data()), data.size()}; }
};
class TokenReader {
 public:
    explicit TokenReader(std::span<const uint8_t> stream) : stream_(stream) {}
    bool Next(TokenView& token);  // false at the end
    size_t position() const { return position_; }
    void Seek(size_t position) { position_ = position; }

 private:
    std::span<const uint8_t> stream_;
    size_t position_ = 0;
};

// Converts a block to or from the other byte order in place. False, with the block unchanged, for a damaged one.
bool ExprSwapCode(std::span<uint8_t> block, bool toNative);

void StartCodeConversion();  // has the store do that for pieces from the other platform

// Calls back for every variable and function that the code names; the callback may change it, which goes into
// code and tokens alike. False as soon as a callback answers false.
struct CodeReference {
    bool isFunction = false;
    uint16_t function = 0;
    VariableReference variable;
};
bool ExprVisitRefs(Bytes& block, const std::function<bool(CodeReference&)>& callback,
                   bool* changed = nullptr);

// --- Code to text, with today's names and separators ---

std::string ExprDecompile(NodeId icon, std::span<const uint8_t> block);
bool ExprIsStringLiteral(std::span<const uint8_t> block);  // one text and nothing else but blanks

}  // namespace player
