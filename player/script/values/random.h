// The random numbers of scripts and of decisions that choose their path by chance (written in
// functions/math_functions.cpp).
#pragma once

#include <cstdint>

namespace player {

constexpr int kRandomLimit = 32768;

void SeedRandom(uint32_t seed);  // the same seed gives the same numbers
int NextRandom();                // 0 to kRandomLimit - 1

}  // namespace player
