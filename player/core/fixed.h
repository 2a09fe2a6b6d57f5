// 16.16 fixed-point numbers, for angles, fractions along a path and scales. 65536 is 1.0. Angles are radians;
// one of 0 points down the screen, a quarter turn to the right: a vector of length r is (r sin a, r cos a).
#pragma once

#include <cstdint>

#include "platform/system/types.h"

namespace player {

using Fixed = int32_t;

constexpr Fixed kFixedOne = 65536;
constexpr Fixed kFixedMax = 0x7FFFFFFF;
constexpr Fixed kFullTurn = 411776;
constexpr Fixed kHalfTurn = 205888;
constexpr Fixed kQuarterTurn = 102944;

Fixed FixMul(Fixed a, Fixed b);  // too large: plus or minus 0x7FFFFFFF
Fixed FixDiv(Fixed a, Fixed b);  // loses precision when a is above 32767
Fixed FixFromReal(double real);  // cut toward zero; not a number gives 0
Fixed FixSin(Fixed angle);       // from a table; the cosine is the sine a quarter turn later
Fixed FixAngleBetween(platform::Point p, platform::Point q);  // the direction from p to q
Fixed FixNormalizeAngle(Fixed angle, Fixed reference);        // by whole turns to within half a turn

// Nothing in the player uses this.
int32_t IntSqrt(int32_t value);  // 0 below 0

}  // namespace player
