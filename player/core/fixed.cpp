/*
 * Arithmetic on signed numbers with 16 fraction bits, where 65536 stands for 1.0, and on angles in
 * radians of the same form. Products and quotients are mostly worked out on unsigned magnitudes
 * and get their sign last, so they round towards zero. Sines come from a small table, arc tangents
 * and roots from the floating-point library.
 */
#include "player/core/fixed.h"

#include <cmath>

namespace player {

namespace {

// Sine of k/16 radian. Some entries lie a little low; pieces were laid out with them.
constexpr int32_t kSines[26] = {0,     4093,  8170,  12216, 16213, 20148, 24004, 27766, 31419,
                                34950, 38344, 41589, 44671, 47579, 50301, 52827, 55146, 57250,
                                59130, 60780, 62192, 63361, 64283, 64953, 65370, 65532};

constexpr double kRealLimit = 32767.99998474121;

uint32_t Magnitude(Fixed value) {
    // Negating as unsigned also covers INT32_MIN, whose magnitude does not fit a signed value.
    return value < 0 ? 0U - static_cast<uint32_t>(value) : static_cast<uint32_t>(value);
}
Fixed WithSign(uint32_t magnitude, bool isNegative) {
    return static_cast<Fixed>(isNegative ? 0U - magnitude : magnitude);
}

Fixed FixAtan2(int32_t y, int32_t x) { return FixFromReal(std::atan2(y, x)); }

}  // namespace

Fixed FixMul(Fixed a, Fixed b) {
    uint64_t product = uint64_t{Magnitude(a)} * Magnitude(b) >> 16;
    // 256.0 * 256.0 would need 65536.0 and is held at kFixedMax; with unlike signs the result is
    // -kFixedMax.
    if (product > static_cast<uint64_t>(kFixedMax)) product = kFixedMax;
    return WithSign(static_cast<uint32_t>(product), (a < 0) != (b < 0));
}

Fixed FixDiv(Fixed a, Fixed b) {
    if (b == 0) return a >= 0 ? kFixedMax : INT32_MIN;
    // Dividends from -0.5 to just below 0.5 keep full precision in 64 bits.
    if (a == static_cast<int16_t>(a)) return static_cast<Fixed>(int64_t{a} * kFixedOne / b);
    // A larger dividend leaves no room for all 16 bits, so the divisor gives up some of its own.
    uint32_t dividend = Magnitude(a);
    uint32_t divisor = Magnitude(b);
    // Below 256.0 the dividend can move up 8 bits within 32: 3.0 / 2.0 is 0x3000000 / 0x200 =
    // 0x18000, or 1.5. From there on only the divisor's whole part counts, so 300.0 / 2.5 is
    // worked out as 300 / 2.
    if (dividend < 1U << 24) {
        dividend <<= 8;
        divisor >>= 8;
    } else {
        divisor >>= 16;
    }
    return WithSign(divisor == 0 ? kFixedMax : dividend / divisor, (a < 0) != (b < 0));
}

Fixed FixFromReal(double real) {
    if (std::isnan(real)) return 0;
    if (real >= kRealLimit) return kFixedMax;
    if (real <= -kRealLimit) return -kFixedMax;
    return static_cast<Fixed>(real * kFixedOne);
}

Fixed FixSin(Fixed angle) {
    angle %= kFullTurn;
    bool isNegative = angle < 0;
    if (isNegative) angle = -angle;
    if (angle > kHalfTurn) {
        angle -= kHalfTurn;
        isNegative = !isNegative;
    }
    if (angle > kQuarterTurn) angle = kHalfTurn - angle;
    int32_t sine = kFixedOne;
    if (angle != kQuarterTurn) {
        // From the table's entry along the slope there (which is the cosine), less a correction for the bend.
        int32_t step = angle >> 12;
        int32_t rest = angle & 0x0FFF;
        // A quarter turn is just over 25 steps of 1/16, so the cosine is read from the mirrored
        // entry; for step 0 that would be entry 26, past the table. Angle 0x8800 has step 8, rest
        // 2048 and slope 59130: straight is 33266, bend 2079, sine 33218.
        int32_t slope = step == 0 ? kFixedOne : kSines[26 - step];
        int32_t straight = kSines[step] + (rest * slope >> 16);
        int32_t bend = (rest * rest >> 10) * straight >> 16;
        sine = straight - (bend * 192 >> 13);
    }
    return isNegative ? -sine : sine;
}

// The x distance goes in as y, so 0 points along positive y and a quarter turn along positive x.
Fixed FixAngleBetween(platform::Point p, platform::Point q) { return FixAtan2(q.x - p.x, q.y - p.y); }

Fixed FixNormalizeAngle(Fixed angle, Fixed reference) {
    // Rounds a distance to whole turns; 64 bits keep the sums near the ends of the range from
    // overflowing.
    auto turns = [](int64_t distance) { return (distance + kHalfTurn - 1) / kFullTurn * kFullTurn; };
    int64_t moved = angle;
    if (moved < int64_t{reference} - kHalfTurn) moved += turns(reference - moved);
    if (moved > int64_t{reference} + kHalfTurn) moved -= turns(moved - reference);
    return static_cast<Fixed>(moved);
}

int32_t IntSqrt(int32_t value) { return value <= 0 ? 0 : static_cast<int32_t>(std::sqrt(value)); }

}  // namespace player
