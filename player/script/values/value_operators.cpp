// The operators of the language on every combination of types, and the order of values. Objects take part element
// by element in arithmetic, and as a whole in comparisons.
#include <algorithm>
#include <cmath>
#include <limits>

#include "player/core/str.h"
#include "player/script/values/list_object.h"
#include "player/script/values/token.h"
#include "player/script/values/value.h"

namespace player {

namespace {

// A new object of the kind of `model`, each element made by make(its position). Property names are taken over.
template <class Make>
ScriptValue MapElements(const ScriptObject& model, Make make) {
    // Lives through the whole loop, and so also covers the nested MapElements calls that make()
    // starts for elements that are objects themselves.
    NestingGuard guard(model.ElementCount());
    ScriptValue result = guard.IsTooMuch() ? ScriptValue() : NewObjectValue(model.kind());
    ScriptObject* target = result.object();
    if (target == nullptr) return {};
    for (int32_t i = 1; i <= model.ElementCount(); ++i) {
        ScriptValue element = make(i);
        if (element.IsString()) guard.CountText(element.text());
        // Gives up the whole result, not just the rest, so that callers never get a half-filled
        // object.
        if (guard.IsTooMuch()) return {};
        if (model.IsPropertyKind()) {
            ScriptValue name;
            // On a property list GetAt yields the name at a position, while make() supplies the
            // value that goes with it.
            if (model.GetAt(i, name) != ErrorCode::kOk) break;
            (void)static_cast<PropListObject*>(target)->AppendPair(name, element);
        } else {
            (void)target->SetAt(i, element);  // what a rect cannot hold is left out
        }
    }
    return result;
}

// Kind and length follow the left object, or the right one if left is none. Elements without a
// partner stay as they are: [1, 2, 3] + [10, 20] gives [11, 22, 3]. A single value meets each
// element in its own place: 5 - [1, 2] gives [4, 3].
template <class Operator>
void ApplyToElements(ScriptValue& left, const ScriptValue& right, Operator apply) {
    const ScriptObject* a = left.object();
    const ScriptObject* b = right.object();
    ScriptValue result = MapElements(a != nullptr ? *a : *b, [&](int32_t i) {
        ScriptValue element = a != nullptr ? ObjectValueAt(*a, i) : left;
        if (b == nullptr) {
            apply(element, right);
        } else if (i <= b->ElementCount()) {
            apply(element, ObjectValueAt(*b, i));
        }
        return element;
    });
    // Stored only after the loop, because a and the function above read left until then. A cleared
    // result leaves left as it was.
    if (!result.IsCleared()) left = std::move(result);
}

double Calculate(Token op, double a, double b) {
    switch (op) {
        case Token::kPlus: return a + b;
        case Token::kMinus: return a - b;
        case Token::kTimes: return a * b;
        // Division by zero gives the largest double whatever the sign of a, so -1 / 0 is positive
        // too.
        case Token::kDivide: return b == 0.0 ? std::numeric_limits<double>::max() : a / b;
        default: return std::pow(a, b);
    }
}

// Unsigned, so that an overflow wraps around instead of being undefined: 2147483647 + 1 becomes
// -2147483648 once it is cast back. Only plus, minus and times may come here, as everything else
// would multiply.
uint32_t Calculate(Token op, uint32_t a, uint32_t b) {
    return op == Token::kPlus ? a + b : op == Token::kMinus ? a - b : a * b;
}

int Sign(double difference) { return difference < 0 ? -1 : difference == 0 ? 0 : 1; }

// What is no object comes first, then rects, points and lists, then property lists; shorter ones before longer
// ones; then by their texts.
int CompareWithObject(const ScriptValue& a, const ScriptValue& b) {
    auto rank = [](const ScriptValue& value) {
        const ScriptObject* object = value.object();
        return object == nullptr ? 0 : object->IsPropertyKind() ? 2 : 1;
    };
    // At least one side has to be an object. Past this line the ranks are equal, so both are, and
    // object() can be used without a test.
    if (rank(a) != rank(b)) return rank(a) - rank(b);
    int32_t difference = a.object()->ElementCount() - b.object()->ElementCount();
    if (difference != 0) return difference;
    // The same object on both sides needs no texts, which are costly for long lists.
    if (a.object() == b.object()) return 0;
    std::string textA = ObjectValueToText(a), textB = ObjectValueToText(b);
    // Without a text on either side the answer is -1 in both directions, so two different objects
    // are not taken as equal.
    return textA.empty() || textB.empty() ? -1 : StrCompareLocale(textA, textB);
}

// Two texts are compared as texts, but a text and a number as numbers: "10" against 9 becomes 10
// against 9 and is greater. A symbol turns any comparison without objects into one of texts.
int Compare(const ScriptValue& a, const ScriptValue& b) {
    // Compared rather than subtracted, since the difference of two integers can overflow.
    if (ScriptValue::BothIntegers(a, b)) return a.integer() < b.integer() ? -1 : a.integer() > b.integer();
    if (a.IsObject() || b.IsObject()) return CompareWithObject(a, b);
    bool asTexts =
        (a.IsString() && b.IsString()) || a.type() == ValueType::kSymbol || b.type() == ValueType::kSymbol;
    if (asTexts) return ValueStringCompare(a, b);
    ScriptValue left = a, right = b;
    ValueConvert(left, ValueType::kNumber);
    ValueConvert(right, ValueType::kNumber);
    // Goes only one level deeper, because two integers are settled in the first line.
    if (ScriptValue::BothIntegers(left, right)) return Compare(left, right);
    return Sign(ValueToReal(left) - ValueToReal(right));
}

}  // namespace

// Stricter than Compare: nothing is converted, so 1 and 1.0 differ, and two objects are equal only
// if they are the same one, not if their elements match.
bool ValuesEqual(const ScriptValue& a, const ScriptValue& b) {
    if (a.type() != b.type()) return false;
    switch (a.type()) {
        case ValueType::kString: return a.text() == b.text();
        case ValueType::kInteger: return a.integer() == b.integer();
        case ValueType::kReal: return a.real() == b.real();
        case ValueType::kSymbol: return a.symbol() == b.symbol();
        case ValueType::kReference: return a.reference() == b.reference();
        default: return a.object() == b.object();
    }
}

int ValueStringCompare(const ScriptValue& a, const ScriptValue& b) {
    if (a.IsString() && b.IsString()) return StrCompareLocale(a.text(), b.text());
    return StrCompareLocale(ValueText(a), ValueText(b));
}

// left is both operand and result. With any other operator it stays untouched.
void ValueArithmetic(Token op, ScriptValue& left, const ScriptValue& right) {
    if (op != Token::kPlus && op != Token::kMinus && op != Token::kTimes && op != Token::kDivide &&
        op != Token::kPower) {
        return;
    }
    if (left.IsObject() || right.IsObject()) {
        // Calls itself for each pair of elements, so lists within lists are worked through in the
        // same way.
        return ApplyToElements(left, right,
                               [op](ScriptValue& a, const ScriptValue& b) { ValueArithmetic(op, a, b); });
    }
    ScriptValue other = right;
    ValueConvert(left, ValueType::kNumber);
    ValueConvert(other, ValueType::kNumber);
    // Division and power leave the integers even when the result is whole: 6 / 3 gives the real
    // 2.0.
    if (ScriptValue::BothIntegers(left, other) && op != Token::kDivide && op != Token::kPower) {
        left.SetInteger(static_cast<int32_t>(
            Calculate(op, static_cast<uint32_t>(left.integer()), static_cast<uint32_t>(other.integer()))));
    } else {
        left.SetReal(Calculate(op, ValueToReal(left), ValueToReal(other)));
    }
}

void ValueConcat(ScriptValue& left, const ScriptValue& right) {
    if (left.IsObject() || right.IsObject()) return ApplyToElements(left, right, ValueConcat);
    ValueConvert(left, ValueType::kString);
    ValueText more(right);
    size_t length = left.text().size();
    // A left text that is already too long is only cut. Without this branch kConcatLimit - length
    // below would wrap around to a huge number and limit nothing.
    if (length > kConcatLimit) {
        left = ScriptValue(left.text().substr(0, kConcatLimit));
        return;
    }
    left.Append(more.view().substr(0, kConcatLimit - length));
}

void ValueCompareOp(Token op, ScriptValue& left, const ScriptValue& right) {
    // Equality of symbols needs only their numbers. For an order their texts are needed, so the
    // other operators go through Compare.
    bool byNumbers = (op == Token::kEqual || op == Token::kNotEqual) && ScriptValue::BothSymbols(left, right);
    int order = byNumbers ? left.symbol() != right.symbol() : Compare(left, right);
    bool holds = false;
    switch (op) {
        case Token::kEqual: holds = order == 0; break;
        case Token::kGreater: holds = order > 0; break;
        case Token::kLess: holds = order < 0; break;
        case Token::kLessOrEqual: holds = order <= 0; break;
        case Token::kGreaterOrEqual: holds = order >= 0; break;
        case Token::kNotEqual: holds = order != 0; break;
        default: return;
    }
    left.SetInteger(holds);
}

void ValueUnaryOp(Token op, ScriptValue& value) {
    if (op != Token::kMinus && op != Token::kNot) return;
    if (const ScriptObject* object = value.object()) {
        // The object belongs to value, which may be replaced only when the last element has been
        // made. Elements can be lists again: not [0, [5]] gives [1, [0]].
        value = MapElements(*object, [&](int32_t i) {
            ScriptValue element = ObjectValueAt(*object, i);
            ValueUnaryOp(op, element);
            return element;
        });
    } else if (op == Token::kNot) {
        value.SetInteger(!ValueIsTrue(value));
    } else {
        ValueConvert(value, ValueType::kNumber);
        if (value.IsInteger()) {
            // Negated as unsigned because -2147483648 has no positive counterpart in 32 bits; it
            // comes out unchanged.
            value.SetInteger(static_cast<int32_t>(0 - static_cast<uint32_t>(value.integer())));
        } else {
            value.SetReal(-value.real());
        }
    }
}

}  // namespace player
