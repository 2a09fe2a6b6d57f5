// Conversions between the types of values, and the text of a value.
#include <charconv>
#include <cmath>
#include <vector>

#include "player/core/intl.h"
#include "player/core/resources.h"
#include "player/core/str.h"
#include "player/script/values/list_object.h"
#include "player/script/values/number_format.h"
#include "player/script/values/symbols.h"
#include "player/script/values/value.h"

namespace player {

namespace {

constexpr size_t kNumberTextLimit = 49;  // characters of a text that are looked at
constexpr size_t kLongestInteger = 9;    // texts longer than this become reals
constexpr int kTrueWords = 53;
constexpr int kFalseWords = 54;

// Splits at each comma and trims nothing. An empty piece between two commas is kept as a word, a
// comma at the end adds none: "A,,B" gives three words, "A,B," gives two.
std::vector<std::string> WordsOf(int number) {
    std::vector<std::string> words;
    std::string_view text = LoadResString(number);
    while (!text.empty()) {
        size_t comma = text.find(',');
        words.emplace_back(text.substr(0, comma));
        text = comma == std::string_view::npos ? std::string_view() : text.substr(comma + 1);
    }
    return words;
}

// 1 for TRUE, YES and the like, 0 for FALSE and its kind, -1 for any other text.
int TruthWord(std::string_view text) {
    // Filled on the first call and kept from then on. The order matters: the loop below uses the
    // truth value itself as the index, so the words for 0 have to come first.
    static const std::vector<std::string> words[] = {WordsOf(kFalseWords), WordsOf(kTrueWords)};
    // Digits, signs and '#' lie below 'A', so texts of numbers skip the search, and the text of a
    // symbol, which starts with '#', cannot match a word.
    if (text.empty() || text[0] < 'A') return -1;
    for (int truth = 1; truth >= 0; --truth) {
        for (const std::string& word : words[truth]) {
            if (word.size() == text.size() && StrCompareNoCase(word, text) == 0) return truth;
        }
    }
    return -1;
}

// The digits, signs and decimal signs (as points) of a text, zero-ended.
class NumberCharacters {
 public:
    // Characters that belong to no number are dropped, not treated as an end, so "12 apples 3" is
    // kept as "123". The limit counts characters of the source, not the kept ones: a digit after
    // the 49th character is lost even if little was kept before it.
    explicit NumberCharacters(std::string_view text) {
        if (GetStrSettings().doubleByte) {
            std::string normal = StrNormalizeNumber(text, kNumberTextLimit + 1);
            end_ += normal.copy(characters_, kNumberTextLimit);
        } else {
            const std::string& decimals = GetIntlSeparators().decimalSet;
            for (char c : text.substr(0, kNumberTextLimit)) {
                if ((c >= '0' && c <= '9') || c == '+' || c == '-') {
                    *end_++ = c;
                } else if (decimals.find(c) != std::string::npos) {
                    *end_++ = '.';
                }
            }
        }
        *end_ = 0;
        // The first kept character decides the sign, wherever it stood in the text: "a-5" reads as
        // -5. Later signs stay in the buffer and end the number, so "5-3" reads as 5.
        minus_ = *at_ == '-';
        if (*at_ == '-' || *at_ == '+') ++at_;
    }

    // Stops at the first character that is no digit, so "3.9" gives 3, and gives 0 without digits.
    // The sum is unsigned, so that too many digits wrap around instead of overflowing a signed
    // number: 4294967297 gives 1.
    int32_t Integer() const {
        uint32_t number = 0;
        for (const char* at = at_; *at >= '0' && *at <= '9'; ++at) {
            number = number * 10 + static_cast<uint32_t>(*at - '0');
        }
        return static_cast<int32_t>(minus_ ? 0 - number : number);
    }
    double Real() const {
        double number = 0;
        // from_chars takes a minus of its own, which would turn "--5" into 5; with this check a
        // second sign gives zero. When no digits follow, from_chars leaves number at 0, so its
        // result needs no look.
        if (*at_ != '-') std::from_chars(at_, end_, number, std::chars_format::fixed);
        return minus_ ? -number : number;
    }

 private:
    char characters_[kNumberTextLimit + 1];
    // Both pointers lead into this object's own buffer, so a copied object would still point into
    // the first one.
    char* end_ = characters_;
    const char* at_ = characters_;
    bool minus_ = false;
};

// Truth words go before digits, and only on the way to an integer. Real() knows nothing of them,
// so a word that gives 1 here gives 0 as a real.
int32_t TextToInteger(std::string_view text) {
    int truth = TruthWord(text);
    return truth >= 0 ? truth : NumberCharacters(text).Integer();
}

// The low 32 bits of the whole part; 0 for what has none.
int32_t RealToInteger(double number) {
    // Written as a negated "less than" so that NaN ends here as well. The bound lies just below
    // 2^63, beyond which the cast to int64_t would be undefined.
    if (!(std::fabs(number) < 9.2e18)) return 0;
    // The fraction goes first, then the upper half: -1.5 gives -1, and 4294967301.0 gives 5.
    return static_cast<int32_t>(static_cast<uint32_t>(static_cast<int64_t>(number)));
}

std::string SymbolText(Symbol symbol) {
    std::string text = "#";
    text += SymbolToString(symbol);
    return text;
}

ScriptValue ToNumber(const ScriptValue& value) {
    if (value.IsNumber()) return value;
    ValueText text(value);
    // Nine characters hold at most 999999999, which fits in 32 bits, while ten could pass
    // 2147483647. The length of the whole text counts, so "0000000012" becomes a real too.
    bool isReal = text.view().size() > kLongestInteger ||
                  text.view().find_first_of(GetIntlSeparators().decimalSet) != std::string_view::npos;
    if (isReal) return ValueToReal(value);
    return ValueToInteger(value);
}

// Elements keep their places; the names of a property list become elements of a linear list and the other way.
ScriptValue ToObject(const ScriptValue& value, ValueType kind) {
    // A source that is no object leaves the new object without copied elements. The loop ends at
    // the first element that cannot be read or stored, and those copied before it stay.
    const ScriptObject* source = value.object();
    ScriptValue result = NewObjectValue(kind, source == nullptr ? 0 : source->ElementCount());
    ScriptObject* target = result.object();
    if (source == nullptr || target == nullptr) return result;
    ScriptValue element;
    for (int32_t i = 1; i <= source->ElementCount(); ++i) {
        if (source->GetAt(i, element) != ErrorCode::kOk || target->SetAt(i, element) != ErrorCode::kOk) break;
    }
    return result;
}

std::string TextOf(const ScriptValue& value, const ObjectTextStyle& style) {
    switch (value.type()) {
        case ValueType::kString: return std::string(value.text());
        case ValueType::kInteger:
            return FormatNumberInt(value.integer(),
                                   style.defaultNumbers ? kIntegerFormat : style.numberFormat);
        case ValueType::kReal:
            return FormatNumber(value.real(), style.defaultNumbers ? kRealFormat : style.numberFormat);
        case ValueType::kSymbol: return SymbolText(value.symbol());
        default: return ObjectValueToText(value, style);
    }
}

void Convert(ScriptValue& value, ValueType target, const ObjectTextStyle& style) {
    if (value.type() == target || target == ValueType::kAny) return;
    switch (target) {
        case ValueType::kString: value = TextOf(value, style); break;
        case ValueType::kInteger:
        // A logical is stored as a plain integer and not reduced to 0 or 1: 5 stays 5.
        case ValueType::kLogical: value.SetInteger(ValueToInteger(value)); break;
        case ValueType::kReal: value.SetReal(ValueToReal(value)); break;
        case ValueType::kSymbol: value = ValueToSymbol(value); break;
        case ValueType::kNumber:
            if (value.IsNumber()) break;
            // Objects are caught here and count as 0, since ToNumber would otherwise judge them by
            // the length and decimal signs of their text.
            value = value.IsObject() ? ScriptValue(0) : ToNumber(value);
            break;
        default:
            if (IsObjectType(target)) value = ToObject(value, target);
    }
}

}  // namespace

void ValueConvert(ScriptValue& value, ValueType target) { Convert(value, target, {}); }

// Format and separator matter only where the target is a string, as only TextOf looks at the
// style.
void ValueConvertFormatted(ScriptValue& value, ValueType target, uint32_t numberFormat, char separator) {
    Convert(value, target, {.defaultNumbers = false, .numberFormat = numberFormat, .separator = separator});
}

// Reals are tested as they are, because ValueToInteger would cut 0.5 down to 0 and make it false.
// The text "0.5" does take that way and is false. An object is true even when it is empty.
bool ValueIsTrue(const ScriptValue& value) {
    if (value.IsInteger()) return value.integer() != 0;
    if (value.IsReal()) return value.real() != 0.0;
    return value.IsObject() || ValueToInteger(value) != 0;
}

int32_t ValueToInteger(const ScriptValue& value) {
    switch (value.type()) {
        case ValueType::kInteger: return value.integer();
        case ValueType::kReal: return RealToInteger(value.real());
        case ValueType::kString: return TextToInteger(value.text());
        // The digits in a symbol's name count: #a12 gives 12.
        case ValueType::kSymbol: return TextToInteger(SymbolText(value.symbol()));
        default: return 0;
    }
}

double ValueToReal(const ScriptValue& value) {
    switch (value.type()) {
        case ValueType::kInteger: return value.integer();
        case ValueType::kReal: return value.real();
        case ValueType::kString: return NumberCharacters(value.text()).Real();
        case ValueType::kSymbol: return NumberCharacters(SymbolText(value.symbol())).Real();
        default: return 0.0;
    }
}

Symbol ValueToSymbol(const ScriptValue& value) {
    switch (value.type()) {
        case ValueType::kSymbol: return value.symbol();
        case ValueType::kInteger: return {static_cast<uint32_t>(value.integer())};
        case ValueType::kReal: return {static_cast<uint32_t>(RealToInteger(value.real()))};
        case ValueType::kString: {
            std::string_view text = value.text();
            // Takes off the mark that SymbolText puts on, so "#dog" and "dog" lead to the same
            // symbol. Just one '#' is removed.
            if (text.starts_with('#')) text.remove_prefix(1);
            return SymbolId(text, true);
        }
        default: return {};
    }
}

std::string ValueToString(const ScriptValue& value) { return TextOf(value, {}); }

// For a string the view refers to the value's own text, so the value must outlive this object and
// stay unchanged meanwhile. The other branches write into short_ or long_.
ValueText::ValueText(const ScriptValue& value) {
    if (value.IsString()) {
        view_ = value.text();
    } else if (value.IsInteger()) {
        char* end = std::to_chars(short_, std::end(short_), value.integer()).ptr;
        view_ = {short_, static_cast<size_t>(end - short_)};
    } else if (value.IsReal() && std::fabs(value.real()) < 1e15 && value.real() == std::trunc(value.real())) {
        char* end = std::to_chars(short_, std::end(short_), static_cast<int64_t>(value.real())).ptr;
        view_ = {short_, static_cast<size_t>(end - short_)};
    } else {
        long_ = ValueToString(value);
        view_ = long_;
    }
}

}  // namespace player
