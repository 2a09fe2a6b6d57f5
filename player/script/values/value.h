// ScriptValue: whatever the scripting language computes, passes or keeps. It is 16 bytes and never touches the
// heap for numbers, symbols and short texts:
//
//   tag   the type in the low byte; in the high byte, for texts, the number of characters + 1 when they lie in
//         the value itself (0: cleared), or kCounted when the value shares something that lies outside
//   rest  up to 14 characters; or a 32-bit integer, a double, a symbol number, a reference to a variable, or a
//         pointer to a counted text or object
//
// Copying shares long texts and objects (a counter goes up), so it is always cheap. A text that has one owner
// grows in place, by doubling. Objects (lists, rects, points, events) stay shared: a change through one value is
// seen through all others. The player has one thread, so counters are plain numbers.
//
// There are two empty values. A cleared value (ScriptValue()) is what failed evaluations and absent list entries
// give; a variable that is set to it reads as the integer 0. The empty text (ScriptValue("")) stays a text.
// Texts hold no zero byte: whoever takes text from outside ends it at the first one.
#pragma once

#include <bit>
#include <concepts>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <utility>

namespace player {

// The numbers stand in stored cells. From kNumber on they name conversions and row types, never a value's type.
enum class ValueType : uint8_t {
    kString = 0,
    kInteger = 1,
    kReal = 2,
    kReference = 3,  // to a variable; lives only within an evaluation
    kSymbol = 4,
    kRect = 5,
    kPoint = 6,
    kLinearList = 7,
    kPropertyList = 8,
    kEvent = 9,
    kNumber = 16,   // integer or real, as the content says
    kLogical = 17,  // integer 0 or 1
    kAny = 18,
    kNone = 255,
};

constexpr bool IsObjectType(ValueType type) { return type >= ValueType::kRect && type <= ValueType::kEvent; }

struct Symbol {
    uint32_t id = 0;  // 0: no symbol
    friend bool operator==(Symbol, Symbol) = default;
};

// A variable as compiled code names it (6 bytes there).
struct VariableReference {
    uint16_t id = 0;
    uint16_t iconAtRunTime = 0;  // 1: an operand gives the icon ("@" without a title)
    uint16_t icon = 0;           // node number of the icon named with "@", 0 for none
    friend bool operator==(const VariableReference&, const VariableReference&) = default;
};

// What lies outside of a value and is shared: its first field counts the values that refer to it.
struct Counted {
    uint32_t references = 1;
};

struct SharedText : Counted {
    uint32_t length = 0;
    uint32_t capacity = 0;
    char* characters() { return reinterpret_cast<char*>(this + 1); }
    const char* characters() const { return reinterpret_cast<const char*>(this + 1); }
};

class ScriptObject;

class ScriptValue {
 public:
    static constexpr size_t kInlineLimit = 14;  // characters that need no heap

    ScriptValue() = default;
    ScriptValue(std::integral auto number) { Fill(kIntegerTag, static_cast<uint32_t>(number)); }
    ScriptValue(double number) { Fill(kRealTag, std::bit_cast<uint64_t>(number)); }
    ScriptValue(std::string_view text) { SetText(text); }
    ScriptValue(const char* text) : ScriptValue(std::string_view(text)) {}
    ScriptValue(const std::string& text) : ScriptValue(std::string_view(text)) {}
    ScriptValue(Symbol symbol) { Fill(Tag(ValueType::kSymbol), symbol.id); }
    ScriptValue(VariableReference reference) {
        Fill(Tag(ValueType::kReference),
             reference.id | uint64_t{reference.iconAtRunTime} << 16 | uint64_t{reference.icon} << 32);
    }
    // One more reference to the object; null gives a cleared value.
    explicit ScriptValue(ScriptObject* object);

    ScriptValue(const ScriptValue& other) {
        other.Share();
        TakeBits(other);
    }
    ScriptValue(ScriptValue&& other) noexcept {
        TakeBits(other);
        other.Fill(0, 0);
    }
    ScriptValue& operator=(const ScriptValue& other) {
        if (((tag() | other.tag()) & kCounted) == 0) {
            TakeBits(other);
            return *this;
        }
        ScriptValue copy(other);
        Swap(copy);
        return *this;
    }
    ScriptValue& operator=(ScriptValue&& other) noexcept {
        ScriptValue taken(std::move(other));
        Swap(taken);  // the old content goes last, since releasing a list may reach `other`
        return *this;
    }
    ~ScriptValue() { Release(); }

    ValueType type() const { return static_cast<ValueType>(bytes_[0]); }
    bool IsCleared() const { return tag() == 0; }
    bool IsEmpty() const { return tag() == 0 || tag() == Tag(ValueType::kString, 1); }  // no text at all
    bool IsString() const { return bytes_[0] == 0; }
    bool IsInteger() const { return tag() == kIntegerTag; }
    bool IsReal() const { return tag() == kRealTag; }
    bool IsNumber() const { return IsInteger() || IsReal(); }
    bool IsObject() const { return IsObjectType(type()); }

    // Each only for a value of that type; conversions are below.
    int32_t integer() const { return static_cast<int32_t>(payload()); }
    double real() const { return std::bit_cast<double>(payload()); }
    Symbol symbol() const { return {static_cast<uint32_t>(payload())}; }
    VariableReference reference() const {
        return {static_cast<uint16_t>(payload()), static_cast<uint16_t>(payload() >> 16),
                static_cast<uint16_t>(payload() >> 32)};
    }
    std::string_view text() const {
        if (tag() & kCounted) {
            const auto* shared = static_cast<const SharedText*>(counted());
            return {shared->characters(), shared->length};
        }
        return {bytes_ + kTextStart, tag() == 0 ? 0u : (tag() >> 8) - 1u};
    }
    ScriptObject* object() const;  // null for a value of another type

    // For results in a place that is used again and again.
    void SetInteger(int32_t number) {
        Release();
        Fill(kIntegerTag, static_cast<uint32_t>(number));
    }
    void SetReal(double number) {
        Release();
        Fill(kRealTag, std::bit_cast<uint64_t>(number));
    }
    void Clear() {
        Release();
        Fill(0, 0);
    }
    // Adds to a text; in place when this value alone holds it.
    void Append(std::string_view more);

    static bool BothIntegers(const ScriptValue& a, const ScriptValue& b) {
        return a.tag() == kIntegerTag && b.tag() == kIntegerTag;
    }
    // Two symbols are equal when their numbers are; only their order takes their names.
    static bool BothSymbols(const ScriptValue& a, const ScriptValue& b) {
        return a.type() == ValueType::kSymbol && b.type() == ValueType::kSymbol;
    }
    static bool BothReals(const ScriptValue& a, const ScriptValue& b) {
        return a.tag() == kRealTag && b.tag() == kRealTag;
    }

 private:
    static constexpr uint16_t kCounted = 0x8000;
    static constexpr uint16_t kIntegerTag = static_cast<uint16_t>(ValueType::kInteger);
    static constexpr uint16_t kRealTag = static_cast<uint16_t>(ValueType::kReal);
    static constexpr uint16_t Tag(ValueType type, unsigned form = 0) {
        return static_cast<uint16_t>(static_cast<unsigned>(type) | form << 8);
    }

    uint16_t tag() const { return Load<uint16_t>(0); }
    uint64_t payload() const { return Load<uint64_t>(kPayloadStart); }
    Counted* counted() const { return Load<Counted*>(kPayloadStart); }

    template <class Number>
    Number Load(size_t at) const {
        Number number;
        std::memcpy(&number, bytes_ + at, sizeof(Number));
        return number;
    }
    // Values are written and copied in two halves of eight bytes. A processor hands what it has just stored on to the
    // next load at once only when the load asks for no more than that store wrote.
    void Fill(uint64_t head, uint64_t payload) {
        std::memcpy(bytes_, &head, sizeof(head));
        std::memcpy(bytes_ + kPayloadStart, &payload, sizeof(payload));
    }
    void TakeBits(const ScriptValue& other) {
        uint64_t head = other.Load<uint64_t>(0), payload = other.payload();
        asm("" : "+r"(head), "+r"(payload));  // keeps the compiler from joining the halves
        Fill(head, payload);
    }
    void SetText(std::string_view text);  // of a value that holds nothing
    void Hold(ValueType type, Counted* shared);
    void Swap(ScriptValue& other) {
        uint64_t head = Load<uint64_t>(0), payload = this->payload();
        TakeBits(other);
        other.Fill(head, payload);
    }
    void Share() const {
        if (tag() & kCounted) ++counted()->references;
    }
    void Release() {
        if (tag() & kCounted) ReleaseCounted();
    }
    void ReleaseCounted();

    static constexpr size_t kTextStart = sizeof(uint16_t);
    static constexpr size_t kPayloadStart = 8;
    alignas(8) char bytes_[kTextStart + kInlineLimit] = {};
};
static_assert(sizeof(ScriptValue) == 16 && std::endian::native == std::endian::little);

// --- Conversion. None of these fails: text that reads as no number is 0. ---

// Converts in place. kNumber makes an integer or a real, as the content says; kAny changes nothing; an object
// type makes a new object of that kind.
void ValueConvert(ScriptValue& value, ValueType target);
// The same with a number format (number_format.h) for numbers that become text, and a character that separates
// the elements of objects (0: a comma).
void ValueConvertFormatted(ScriptValue& value, ValueType target, uint32_t numberFormat, char separator = 0);

bool ValueIsTrue(const ScriptValue& value);  // an object is true
int32_t ValueToInteger(const ScriptValue& value);
double ValueToReal(const ScriptValue& value);
Symbol ValueToSymbol(const ScriptValue& value);
std::string ValueToString(const ScriptValue& value);

// The text of any value to look at: texts are not copied, numbers need no heap.
class ValueText {
 public:
    explicit ValueText(const ScriptValue& value);
    ValueText(const ValueText&) = delete;
    ValueText& operator=(const ValueText&) = delete;
    operator std::string_view() const { return view_; }
    std::string_view view() const { return view_; }

 private:
    std::string_view view_;
    std::string long_;
    char short_[24];
};

// --- Comparing ---

bool ValuesEqual(const ScriptValue& a, const ScriptValue& b);  // same type and same content or object
// Letter case matters; negative, 0 or positive.
int ValueStringCompare(const ScriptValue& a, const ScriptValue& b);

// --- Operators, named by their token (token.h). The result replaces the left value; other tokens leave it. ---

enum class Token : uint8_t;

void ValueArithmetic(Token op, ScriptValue& left, const ScriptValue& right);  // ** * / + -
void ValueConcat(ScriptValue& left, const ScriptValue& right);                // ^
void ValueCompareOp(Token op, ScriptValue& left, const ScriptValue& right);   // = > < <= >= <>
void ValueUnaryOp(Token op, ScriptValue& value);                              // + - ~

constexpr size_t kConcatLimit = 30000;  // characters that ^ makes at most

}  // namespace player
