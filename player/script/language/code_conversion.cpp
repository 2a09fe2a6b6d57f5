// Compiled code and its dependencies in pieces of the other byte order.
#include "player/core/bytes.h"
#include "player/core/keys.h"
#include "player/script/language/code.h"
#include "player/script/language/engine_event.h"
#include "player/store/records/record_swap.h"

namespace player {

namespace {

// A damaged block stays as it is: it gives the empty value when it runs, and the icon's other data are fine.
void ConvertCode(uint16_t, ByteSwapper& data) {
    ExprSwapCode(data.bytes(), data.direction() == SwapDirection::kToNative);
}

// compiler.h tells the layout. Entries about keys hold key numbers, which differ between platforms.
void ConvertDependencies(uint16_t, ByteSwapper& data) {
    constexpr size_t kHead = 12, kEntry = 10;
    constexpr int kOurs = 1, kTheirs = 2;
    data.Longs(0, 3);
    bool toNative = data.direction() == SwapDirection::kToNative;
    for (size_t at = kHead; at + kEntry <= data.size(); at += kEntry) {
        bool isKey = IsKeyEvent(EngineEvent{data.Short(at)});
        uint8_t* parameter = &data.bytes()[at + 2];
        if (isKey && !toNative) StoreU32(parameter, MapKeyToPlatform(LoadU32(parameter), kOurs, kTheirs));
        data.Longs(at + 2, 2);
        if (isKey && toNative) StoreU32(parameter, MapKeyToPlatform(LoadU32(parameter), kTheirs, kOurs));
    }
}

}  // namespace

void StartCodeConversion() {
    SetSwapConverter(SwapPart::kCompiledCode, ConvertCode);
    SetSwapConverter(SwapPart::kEngineItem, ConvertDependencies);
}

}  // namespace player
