// Numbers: arithmetic, rounding, chance, and the smallest, largest, sum and average of a list or of the arguments.
// Nothing here stops a script; what has no value (LN(-1)) is a number that prints as "#".
#include <cmath>
#include <random>

#include "player/script/functions/functions.h"
#include "player/script/language/function_table.h"
#include "player/script/values/list_object.h"
#include "player/script/values/random.h"

namespace player {

namespace {

// Random and other callers of NextRandom draw from this one sequence, so each draw moves it on for
// the others. Until SeedRandom is called it starts from the library's fixed default seed.
std::minstd_rand generator;

ScriptValue Abs(const CallArguments& arguments) {
    if (arguments[0].IsReal()) return std::fabs(arguments[0].real());
    int32_t number = arguments.Integer(0);
    // Negating in unsigned arithmetic avoids a signed overflow. The smallest integer, -2147483648,
    // has no positive counterpart and comes back unchanged.
    return number < 0 ? static_cast<int32_t>(0 - static_cast<uint32_t>(number)) : number;
}

ScriptValue Sign(const CallArguments& arguments) {
    double number = arguments.Real(0);
    // A value that is not a number fails both comparisons and gives 0.
    return number > 0 ? 1 : number < 0 ? -1 : 0;
}

ScriptValue Round(const CallArguments& arguments) {
    constexpr int32_t kMostPlaces = 308;  // powers of ten beyond this are no numbers
    double number = arguments.Real(0);
    double scale = std::pow(10.0, std::clamp(arguments.Integer(1), -kMostPlaces, kMostPlaces));
    double scaled = number * scale;
    if (!std::isfinite(scaled)) return number;  // has no decimals to lose
    // Halves go away from zero: 2.5 becomes 3 and -2.5 becomes -3. A negative number of places
    // rounds before the decimal point: 1234 with -2 is scaled to 12.34, cut to 12 after adding
    // 0.5, and ends as 1200.
    return std::trunc(scaled + (scaled > 0 ? 0.5 : -0.5)) / scale;
}

ScriptValue Mod(const CallArguments& arguments) {
    // One real argument is enough to calculate in reals. Both ways the result takes the sign of
    // the first argument, so MOD(-7, 3) is -1, and a divisor of 0 gives 0.
    if (arguments[0].IsReal() || arguments[1].IsReal()) {
        double divisor = arguments.Real(1);
        return divisor == 0 ? 0.0 : std::fmod(arguments.Real(0), divisor);
    }
    int32_t divisor = arguments.Integer(1);
    // The smallest integer divided by -1 would be none.
    return divisor == 0 || divisor == -1 ? 0 : arguments.Integer(0) % divisor;
}

ScriptValue Random(const CallArguments& arguments) {
    double low = arguments.Real(0), high = arguments.Real(1), step = std::fabs(arguments.Real(2));
    if (high < low) std::swap(low, high);
    // NextRandom goes up to kRandomLimit - 1, so dividing by just that lets the upper end itself
    // come up.
    if (step == 0) return low + (high - low) * NextRandom() / (kRandomLimit - 1);
    // The upper end is lowered to the last value that whole steps reach. Random(1, 10, 4) gets 9
    // here; the next line then spreads the draw over three equal parts and gives 1, 5 or 9.
    high = low + step * std::trunc((high - low) / step);
    double value = low + step * std::trunc((high - low + step) * NextRandom() / kRandomLimit / step);
    // Whole numbers go back to scripts as integers. The range is tested before the cast, which
    // would be undefined for a value that does not fit.
    bool isInteger = std::fabs(value) < 2147483647 && value == std::trunc(value);
    return isInteger ? ScriptValue(static_cast<int32_t>(value)) : ScriptValue(value);
}

// --- Of a list's values, or of the arguments ---

// The last entry of a list comes first.
template <class Visit>
void ForEachNumber(const CallArguments& arguments, Visit visit) {
    // A list is opened only when it is the sole argument; among several arguments it is passed on
    // as one value.
    const ScriptObject* list = arguments.count() == 1 ? arguments.Object(0) : nullptr;
    if (list != nullptr) {
        for (int32_t i = list->ElementCount(); i >= 1; --i) visit(ObjectValueAt(*list, i));
    } else {
        for (int i = 0; i < arguments.count(); ++i) visit(arguments[i]);
    }
}

// Of equal numbers the one that is met first.
template <int kSign>
ScriptValue Extreme(const CallArguments& arguments) {
    // The sign turns the search for the smallest into one for the largest: for Min(4, 2) it
    // compares -4 with -2 and keeps the 2. The value is returned as it was given, not as the real
    // number used to compare. Without values the result is 0.
    ScriptValue best = 0;
    double bestNumber = 0;
    bool isFirst = true;
    ForEachNumber(arguments, [&](const ScriptValue& value) {
        double number = ValueToReal(value) * kSign;
        // The first value is taken whatever it is; otherwise Max(-5, -3) would never get above the
        // 0 that bestNumber starts with.
        if (!isFirst && number <= bestNumber) return;
        best = value;
        bestNumber = number;
        isFirst = false;
    });
    return best;
}

struct Total {
    // Unsigned, because overflow of a signed sum would be undefined.
    uint32_t sum = 0;  // wraps
    int32_t count = 0;
};
Total TotalOf(const CallArguments& arguments) {
    Total total;
    ForEachNumber(arguments, [&total](const ScriptValue& value) {
        // Each value is made an integer before it is added, so fractions of several values do not
        // add up to a whole.
        total.sum += static_cast<uint32_t>(ValueToInteger(value));
        ++total.count;
    });
    return total;
}

ScriptValue Sum(const CallArguments& arguments) { return static_cast<int32_t>(TotalOf(arguments).sum); }

ScriptValue Average(const CallArguments& arguments) {
    Total total = TotalOf(arguments);
    // This is an integer division that drops the fraction: the average of 1 and 2 is 1. An empty
    // list gives 0 instead of a division by zero.
    return total.count == 0 ? 0 : static_cast<int32_t>(total.sum) / total.count;
}

// SQRT drops the sign first, so SQRT(-4) is 2. RGB keeps the lowest eight bits of each argument
// and puts the first argument into the lowest byte: RGB(1, 2, 3) is 1 + 512 + 196608 = 197121.
constexpr FunctionHandler kHandlers[] = {
    FUNCTION_ROW("ATAN", std::atan(arguments.Real(0))),
    FUNCTION_ROW("COS", std::cos(arguments.Real(0))),
    FUNCTION_ROW("SIN", std::sin(arguments.Real(0))),
    FUNCTION_ROW("TAN", std::tan(arguments.Real(0))),
    FUNCTION_ROW("ASIN", std::asin(arguments.Real(0))),
    FUNCTION_ROW("ACOS", std::acos(arguments.Real(0))),
    FUNCTION_ROW("EXP", std::exp(arguments.Real(0))),
    FUNCTION_ROW("LN", std::log(arguments.Real(0))),
    FUNCTION_ROW("EXP10", std::pow(10.0, arguments.Real(0))),
    FUNCTION_ROW("LOG10", std::log10(arguments.Real(0))),
    FUNCTION_ROW("SQRT", std::sqrt(std::fabs(arguments.Real(0)))),
    FUNCTION_ROW("Fraction", arguments.Real(0) - std::trunc(arguments.Real(0))),

    {FunctionId("ABS"), Abs},
    FUNCTION_ROW("INT", arguments.Integer(0)),
    {FunctionId("Sign"), Sign},
    {FunctionId("Round"), Round},
    {FunctionId("MOD"), Mod},
    {FunctionId("Random"), Random},
    FUNCTION_ROW("RGB", (arguments.Integer(0) & 0xFF) | (arguments.Integer(1) & 0xFF) << 8 |
                            (arguments.Integer(2) & 0xFF) << 16),

    {FunctionId("Min"), Extreme<-1>},
    {FunctionId("Max"), Extreme<1>},
    {FunctionId("Sum"), Sum},
    {FunctionId("Average"), Average},
};

}  // namespace

void SeedRandom(uint32_t seed) { generator.seed(seed); }
// The shift leaves a number that fits an int, so the remainder is never negative and lies between
// 0 and kRandomLimit - 1.
int NextRandom() { return static_cast<int>(generator() >> 8) % kRandomLimit; }

void StartMathFunctions() { SetFunctionHandlers(kHandlers); }

}  // namespace player
