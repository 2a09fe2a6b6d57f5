// Any bytes as a packed text, a style record or a font map, by the first of them. What is accepted is then drawn, edited
// and stored again.
#include "platform/windows/messages.h"
#include "player/text/editing/embedded_text.h"
#include "player/text/editing/packed_text.h"
#include "player/text/editing/text_input.h"
#include "player/text/editing/text_paint.h"
#include "player/text/editing/text_scroll.h"
#include "player/text/styles/font_map.h"
#include "tests/japanese_texts.h"
#include "tests/text/test_styles.h"

using namespace player;

namespace {

// Works on its own copy of the state. The click and the drag come first, so that there may be a
// selection to pack and delete.
void Use(TextEditState text) {
    static platform::Surface surface(64, 64, 32);
    platform::Canvas canvas(surface);
    TextEditPaint(text, canvas, surface.bounds());
    TextEditHitInfo(text, {20, 20});
    TextEditClick(text, {30, 10}, false, true);
    TextEditDrag(text, {10, 50});
    TextEditGetInfo(text);
    TextScrollPage(text, 1);
    // Taken before the selection is deleted and put back in further down. Bytes that PackTextEdit
    // wrote itself have to unpack again, or the program ends.
    Bytes selected = PackTextEdit(text, text.selection);
    EmbedEvalAt(text, 2000, 12345);
    TextEditDeleteSelection(text);
    EmbedRefreshAll(text, 0, EmbedMode::kBlank);
    if (!UnpackTextToEdit(selected, text)) std::abort();
    TextEditActivate(text, true);
    TextEditPaint(text, canvas, surface.bounds());
    if (!UnpackTextToState(PackTextEdit(text), kPieceSlot)) std::abort();
}

// Converts a copy, because the caller still reads the bytes in their first order afterwards.
void Swap(std::span<const uint8_t> bytes, void (*convert)(ByteSwapper&)) {
    Bytes copy(bytes.begin(), bytes.end());
    ByteSwapper swapper(copy, SwapDirection::kToFile);
    convert(swapper);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    if (size == 0) return 0;
    std::span<const uint8_t> bytes(data + 1, size - 1);
    std::optional<JapaneseTexts> japanese;
    // Bit 2 of the first byte is independent of the two low bits that choose the kind: 5 means a
    // style record with the Japanese texts, 1 the same without them. The object lives until the
    // function returns.
    if ((data[0] & 4) != 0) japanese.emplace();
    // The style list and the font map outlive a call. Cleared here, they don't carry what one
    // input left over to the next.
    FreeStyleList(kPieceSlot);
    ResetFontMap();
    if (data[0] % 4 == 0) {
        ReadFontMapText(std::string(bytes.begin(), bytes.end()));
        MapFontName("Geneva", 10, kPlatformMac, kPlatformWin);
        Swap(bytes, [](ByteSwapper& item) { SwapFontMapItem(100, item); });
    } else if (data[0] % 4 == 1) {
        Swap(bytes, SwapStyleRecords);
        // A style record brings no text of its own, so a fixed one with a tab and a carriage
        // return is used.
        if (ReadStyleRecord(bytes, kPieceSlot) == ErrorCode::kOk) Use(MakeText("a b\tc.d efg hij\rk"));
    } else {
        Swap(bytes, TextEdSwapRecord);
        // The styles were freed above, so they have to be loaded again before a packed text is
        // unpacked and used.
        LoadTestStyles();
        if (auto text = UnpackTextToState(bytes, kPieceSlot)) Use(*text);
    }
    return 0;
}
