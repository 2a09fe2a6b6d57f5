/*
 * Connects text and its styles to the modules that load files, convert byte order and draw
 * pictures, by registering functions with them. StartText does all of it and includes
 * StartTextConversion, which registers the converters alone. Text items in pictures are unpacked,
 * laid out and painted anew at each draw, and no state is kept between draws.
 */
#include "player/text/text.h"

#include "player/display/pictures/picture_play.h"
#include "player/display/pictures/picture_swap.h"
#include "player/script/values/text_pattern.h"
#include "player/store/icons/node_world.h"
#include "player/store/records/record_swap.h"
#include "player/text/editing/embedded_text.h"
#include "player/text/editing/packed_text.h"
#include "player/text/editing/text_layout.h"
#include "player/text/editing/text_paint.h"
#include "player/text/editing/word_breaks.h"
#include "player/text/search/hyperlinks.h"
#include "player/text/styles/font_map.h"

namespace player {

namespace {

PigResult DrawPictureText(Canvas& canvas, const PictureItem& item, const PictureOwner& owner) {
    std::optional<TextEditState> text = UnpackTextToState(item.body, item.slot);
    if (!text) return PigResult::kCannotDraw;
    // Embedded values are refreshed before the layout, since new values can change line lengths,
    // and the view can be fitted only to lines already laid out.
    EmbedRefreshAll(*text, owner.icon, static_cast<EmbedMode>(owner.embedMode));
    static_cast<void>(LayoutTextEdit(*text));
    if (!text->wantsScrollBar) FitViewToText(*text);
    TextEditPaint(*text, canvas, TextVisibleRect(*text));
    return PigResult::kOk;
}

void CloseStyles(uint16_t slot) {
    FreeStyleList(slot);
    // The font map belongs to the piece, so closing any other file leaves it in place.
    if (slot == kPieceSlot) ResetFontMap();
}

}  // namespace

void StartTextConversion() {
    SetSwapConverter(SwapPart::kTextStyles, [](uint16_t, ByteSwapper& record) { SwapStyleRecords(record); });
    SetSwapConverter(SwapPart::kStyledText, [](uint16_t, ByteSwapper& item) { TextEdSwapRecord(item); });
    SetSwapConverter(SwapPart::kFontMap, SwapFontMapItem);
    SetPictureItemConverter(kPigText, TextEdSwapRecord);
}

void StartText() {
    StartTextConversion();
    SetWorldModule(WorldModule::kTextStyles, {LoadTextStyles, CloseStyles});
    SetPictureItemHandlers(kPigText, {.draw = DrawPictureText});
    nodeTitleHooks.linkText = FormatLinkText;
    SetWideWordEnd([](std::string_view text) {
        return static_cast<size_t>(TextWordEnd(text, 0, kByWordClass | kJoinPunctuation));
    });
}

}  // namespace player
