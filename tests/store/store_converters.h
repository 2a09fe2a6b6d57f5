// The store's own converters of byte order. Those of the rooms above do nothing here: they have tests of their own.
#pragma once

#include "player/store/icons/node_swap.h"
#include "player/store/records/record_swap.h"

inline void StartStoreConverters() {
    for (int part = 0; part < static_cast<int>(player::SwapPart::kCount); ++part)
        player::SetSwapConverter(static_cast<player::SwapPart>(part), [](uint16_t, player::ByteSwapper&) {});
    player::StartNodeConversion();
}
