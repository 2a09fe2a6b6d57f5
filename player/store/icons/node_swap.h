// Pages of icons and of their data in files of the other byte order. A new setting of 16 bits, or a new item that
// holds numbers, needs its line in node_swap.cpp.
#pragma once

namespace player {

void StartNodeConversion();  // hands the record store its converters

}  // namespace player
