/*
 * Checks the texts FormatNumber makes from a number and a format word, including rounding and
 * numbers too large to show.
 */
#include "player/script/values/number_format.h"

#include <gtest/gtest.h>

namespace player {
namespace {

TEST(NumberFormat, EachBitOfTheFormat) {
    // Rounding comes before signs and grouping: -999.996 becomes 1000 and so gets its comma, and
    // -0.001 rounds to zero and loses its minus.
    const struct {
        double number;
        uint32_t format;
        const char* text;
    } cases[] = {
        {1234.5, 0x880B, "1,234.5"},
        {1234567.5, 0x9A82, "1.234.567,50"},
        {0.25, 0, "0"},
        {2.5, 0x0002, "3"},
        {0.25, 0x0802, ".25"},
        {0.001, 0x0802, "0"},
        {-0.001, 0x0882, ".00"},
        {-999.996, 0x8802, "-1,000"},
        {3, 0x00220000, "003"},
        {1e300, 0x0802, "#"},
        // 15 digits at most, counted from the first one that is no zero.
        {1000.0 / 3, 0x0814, "333.333333333333"},
        {1.0 / 3000, 0x0814, ".000333333333333333"},
        {1e-300, 0x0890, ".0000000000000000"},
    };
    for (const auto& each : cases) EXPECT_EQ(FormatNumber(each.number, each.format), each.text);
}

}  // namespace
}  // namespace player
