// Styles for tests of texts, in the piece's slot. All are of one face whose characters are 12 pixels wide and whose
// lines are 24 high.
#pragma once

#include <string_view>
#include <vector>

#include "player/store/records/record_id.h"
#include "player/text/editing/text_layout.h"
#include "tools/piece/text_styles.h"

// 15 points of Courier New are 20 pixels high, and its characters are 0.6 of that wide, which
// gives 12.
constexpr int kCell = 12, kRow = 24;

// Style numbers count from one. Number 1 is the base style and has no name here, so the names
// start at 2.
enum TestStyle {
    kPlainStyle = 2,
    kCenteredStyle,
    kRightStyle,
    kJustifiedStyle,
    kTabStyle,
    kIndentStyle,
    kRaisedStyle,
    kHotStyle
};

// Makes nine styles, numbers 1 to 9, as copies of the plain one and then changes one trait in most
// of them. Tabs, indents and attributes are set without being marked as defined.
inline std::vector<piece::NamedStyle> TestStyles() {
    using namespace player;
    piece::NamedStyle plain = {"", "Courier New", {}};
    plain.style.defined = kStyleFace | kStylePointSize | kStyleAlignment;
    plain.style.pointSize = 15;
    std::vector<piece::NamedStyle> styles(kHotStyle, plain);
    auto style = [&styles](int number) -> TextStyle& { return styles[number - 1].style; };
    style(kCenteredStyle).alignment = TextAlignment::kCenter;
    style(kRightStyle).alignment = TextAlignment::kRight;
    style(kJustifiedStyle).alignment = TextAlignment::kJustified;
    style(kTabStyle).tabs = {30, -90};
    style(kIndentStyle).leftIndent = 12;
    style(kIndentStyle).firstIndent = 24;
    style(kRaisedStyle).attributes = kTextSuperscript;
    style(kHotStyle).defined |= kStyleHotText;
    return styles;
}

inline void LoadTestStyles() {
    // The result is dropped, so a record that fails to load shows up only in what a test expects
    // afterwards.
    static_cast<void>(player::ReadStyleRecord(piece::EncodeStyleRecord(TestStyles()), player::kPieceSlot));
}

// Laid out, ten characters wide, from the corner 0,0.
inline player::TextEditState MakeText(std::string_view characters, int style = kPlainStyle) {
    player::TextEditState text({0, 0, 10 * kCell, 4 * kRow}, player::kPieceSlot);
    // The first run gets its style before the insertion, so that the new characters take it. The
    // layout comes last, as it needs the text.
    text.runs[0].style = style;
    TextEditInsertText(text, characters);
    static_cast<void>(LayoutTextEdit(text));
    return text;
}
