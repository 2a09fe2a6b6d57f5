/*
 * Reads text styles, texts and field styles from a piece's lines into their stored form, and
 * prints the stored form back as words. Styles live in one sheet per piece, whose record is
 * encoded anew after each style line; texts refer to them by number, counted from 1. For a text,
 * ReadText first collects the settings, then TextComposer turns the tagged source into characters,
 * style runs and spans, and the packed result becomes a picture item. The printers at the end go
 * the other way, with TaggedText as the counterpart of TextComposer.
 */
#include "tools/piece/text_lines.h"

#include <algorithm>
#include <cstdio>

#include "platform/system/codepage.h"
#include "player/store/icons/icon_items.h"
#include "player/store/records/record_types.h"
#include "player/text/editing/packed_text.h"
#include "player/text/editing/text_scroll.h"
#include "tools/piece/page_lines.h"
#include "tools/piece/picture_lines.h"
#include "tools/piece/picture_words.h"
#include "tools/piece/piece_view.h"

namespace piece {

using namespace player;

namespace {

constexpr PictureWord<TextAttribute> kAttributeWords[] = {{"bold", kTextBold},
                                                          {"italic", kTextItalic},
                                                          {"underline", kTextUnderline},
                                                          {"superscript", kTextSuperscript},
                                                          {"subscript", kTextSubscript}};
constexpr PictureWord<TextAlignment> kAlignmentWords[] = {{"left", TextAlignment::kLeft},
                                                          {"center", TextAlignment::kCenter},
                                                          {"right", TextAlignment::kRight},
                                                          {"justified", TextAlignment::kJustified}};
constexpr PictureWord<HotTrigger> kTriggerWords[] = {
    {"click", HotTrigger::kClick}, {"double", HotTrigger::kDoubleClick}, {"rollover", HotTrigger::kRollover}};
// The values are pointers to members, so one branch in TakeLooks and one loop in StyleWords serve
// all three indents.
constexpr PictureWord<int16_t TextStyle::*> kIndentWords[] = {{"indent", &TextStyle::leftIndent},
                                                              {"first", &TextStyle::firstIndent},
                                                              {"right_indent", &TextStyle::rightIndent}};

// What the base style defines. Styles start as copies of a style in the sheet, so they carry these
// bits too; hot text, highlights, cursor and link add theirs when they are named.
constexpr uint32_t kAlwaysDefined = uint32_t{kAllTextAttributes} | kStyleFace | kStylePointSize |
                                    kStyleAlignment | kStyleNumberFormat | kStyleColor | kStyleLeftIndent |
                                    kStyleRightIndent | kStyleFirstIndent | kStyleTabs;
constexpr uint32_t kFixedDecimals = 0x0880, kDecimalsMask = 0x1F, kThousands = 0x8000,
                   kTwoDecimalsAtMost = 0x0802;
constexpr uint16_t kFirstEmbeddedItem = 2000;

template <class Value, size_t count>
std::optional<Value> TakeOneOf(PictureWords& words, const PictureWord<Value> (&names)[count]) {
    // Without a match the result is empty, so a caller can go on to its next choice or fall back
    // to a default.
    for (const auto& [word, value] : names) {
        if (words.Take(word)) return value;
    }
    return std::nullopt;
}

// --- Styles ---

// The first call gives the piece its base style and its default one.
std::vector<NamedStyle>& StylesOf(Making& making) {
    StyleSheet& sheet = making.textStyles;
    // An empty sheet means that nothing has asked for styles yet. Both first styles are copies of
    // the plain one, and just the one at kNewTextStyle gets the name by which lines can refer to
    // it. The record is added here, so sheet.record may be used only after a call of this
    // function.
    if (sheet.styles.empty()) {
        NamedStyle plain;
        plain.style.defined = kAlwaysDefined;
        plain.style.pointSize = 12;
        plain.style.numberFormat = kTwoDecimalsAtMost;
        sheet.styles = {plain, plain};
        sheet.styles[kNewTextStyle - 1].name = "default";
        sheet.record = making.AddRecord(kTextStylesRecord, EncodeStyleRecord(sheet.styles));
    }
    return sheet.styles;
}

int StyleNumber(const Statement& statement, const std::string& name, Making& making) {
    std::vector<NamedStyle>& styles = StylesOf(making);
    auto found = std::ranges::find(styles, name, &NamedStyle::name);
    if (found == styles.end()) statement.Fail("there is no style \"" + name + '"');
    // The position in the vector is the number that runs store, less one: the first style is
    // number 1. Styles must therefore not be moved or removed once a text uses them.
    return static_cast<int>(found - styles.begin()) + 1;
}

bool TakeLooks(PictureWords& words, NamedStyle& named) {
    TextStyle& style = named.style;
    if (auto attribute = TakeOneOf(words, kAttributeWords)) {
        // Attributes add up, so "bold italic" sets both, while an alignment replaces the one
        // before. "plain" is the way to drop attributes that came with "like".
        style.attributes |= *attribute;
    } else if (auto alignment = TakeOneOf(words, kAlignmentWords)) {
        style.alignment = *alignment;
    } else if (auto indent = TakeOneOf(words, kIndentWords)) {
        // `*indent` takes the member pointer out of the optional, and `.*` applies it to the
        // style.
        style.** indent = static_cast<int16_t>(words.TakeNumber());
    } else if (words.Take("plain")) {
        style.attributes = 0;
    } else if (words.Take("font")) {
        named.face = words.TakeText();
    } else if (words.Take("size")) {
        style.pointSize = words.TakeNumber();
    } else if (words.Take("color")) {
        style.color = words.TakeColor();
    } else if (words.Take("tabs")) {
        // The new list replaces inherited tabs; "tabs" without numbers leaves none.
        style.tabs.clear();
        while (words.NextIs(Token::Kind::kNumber))
            style.tabs.push_back(static_cast<int16_t>(words.TakeNumber()));
    } else if (words.Take("format")) {
        style.numberFormat = static_cast<uint16_t>(words.TakeNumber());
    } else if (words.Take("decimals")) {
        // The low five bits hold the count. From the default 0x0802, "decimals 3" clears the 2,
        // sets the flags and gives 0x0883; "thousands" after it gives 0x8883.
        style.numberFormat =
            (style.numberFormat & ~kDecimalsMask) | kFixedDecimals | (words.TakeNumber() & kDecimalsMask);
    } else if (words.Take("thousands")) {
        style.numberFormat |= kThousands;
    } else {
        // No word of this group came next. The caller then tries TakeHotText, and fails when that
        // refuses too.
        return false;
    }
    return true;
}

bool TakeHotText(const Statement& statement, PictureWords& words, TextStyle& style, const DataNames& names) {
    if (words.Take("hot")) {
        style.defined |= kStyleHotText;
        // A bare "hot" means a click.
        style.hotTrigger = TakeOneOf(words, kTriggerWords).value_or(HotTrigger::kClick);
    } else if (words.Take("highlights")) {
        style.defined |= kStyleHighlights;
    } else if (words.Take("cursor")) {
        style.defined |= kStyleCursor;
        style.cursor = static_cast<int16_t>(words.TakeNumber());
    } else if (words.Take("link")) {
        auto icon = names.icons.find(words.TakeText());
        // The title is resolved to an icon id now, so the icon must already be in the names when
        // the style is read.
        if (icon == names.icons.end()) statement.Fail("no icon has the title that the link names");
        style.defined |= kStyleLink;
        style.link = icon->second;
    } else {
        return false;
    }
    return true;
}

// --- Texts ---

bool TakeInk(PictureWords& words, TextEditState& text) {
    if (words.Take("ground")) {
        text.background = words.TakeColor();
    } else if (words.Take("ink")) {
        std::optional<InkMode> mode = TakeOneOf(words, kInkWords);
        if (!mode) words.FailAtNext();
        // The ink is stored under its InkMode number; PrintStyledText casts it back to find the
        // word.
        text.drawMode = static_cast<TextDrawMode>(*mode);
    } else {
        return false;
    }
    return true;
}

// Empty lines between them count; the parser has left only their numbers.
std::string Paragraphs(const std::vector<Line>& lines) {
    std::string source;
    for (size_t i = 0; i < lines.size(); ++i) {
        // Counts the backslashes at the end of what is collected so far. When there are none but
        // backslashes, find_last_not_of gives npos, and npos + 1 is 0, so the whole length counts.
        // An odd count means that the last one is not itself escaped: it is taken away and the
        // next line joins on without a break. An even count is made of escaped pairs, and the
        // break stays.
        size_t backslashes = source.size() - (source.find_last_not_of('\\') + 1);
        if (backslashes % 2 == 1) {
            source.pop_back();
        } else if (i > 0) {
            // Lines numbered 3 and 6 get three returns between them: one ends the paragraph and
            // two stand for the empty lines.
            source.append(static_cast<size_t>(lines[i].number - lines[i - 1].number), '\r');
        }
        // A line with a block has deeper lines below it, which would otherwise be lost from the
        // text.
        if (!lines[i].block.empty())
            throw TextError{lines[i].number + 1, "the lines of a text stand below each other"};
        source += lines[i].text;
    }
    return platform::AnsiFromUtf8(source);
}

// Turns text with tags and expressions into characters, runs and spans.
class TextComposer {
 public:
    TextComposer(const Statement& statement, Icon& icon, Making& making, TextEditState& text)
        : statement_(statement), icon_(icon), making_(making), text_(text) {}

    void Compose(std::string_view source) {
        // The style that the text had before any tag; an empty tag name returns to it.
        const int ownStyle = text_.runs.front().style;
        while (!source.empty()) {
            // Characters are taken whole, since the second byte of a double-byte character can
            // have the value of a backslash or another sign that is special here.
            std::string_view whole = source.substr(0, platform::AnsiCharLength(source, 0));
            char character = whole.front();
            source.remove_prefix(whole.size());
            if (whole.size() > 1) {
                text_.text += whole;
            } else if (character == '<') {
                std::string name = TakeUpTo('>', source);
                // A new tag ends the link of the last one, and this must come before link_ is
                // overwritten, while the text still has the length at which that link ends.
                EndLink();
                if (size_t colon = name.find(':'); colon != name.npos) {
                    link_ = LinkSpans(statement_, name.substr(colon + 1), text_.length(), icon_, making_);
                    name.resize(colon);
                }
                // The name may be empty with a link after the colon; the linked text then has the
                // text's own style.
                BeginRun(name.empty() ? ownStyle : StyleNumber(statement_, name, making_));
            } else if (character == '{') {
                Embed(TakeUpTo('}', source));
            } else if (character == '\\' && !source.empty()) {
                whole = source.substr(0, platform::AnsiCharLength(source, 0));
                // Only t and r have a meaning of their own. Any other character after a backslash
                // stands for itself, which is how "<", "{" and the backslash get into a text. A
                // backslash that ends the source has nothing to escape and is kept by the last
                // branch.
                text_.text += whole == "t" ? "\t" : whole == "r" ? "\r" : whole;
                source.remove_prefix(whole.size());
            } else {
                text_.text += character;
            }
        }
        if (text_.length() > kLongestText) statement_.Fail("the text is too long");
        // A tag or an expression at the very end leaves a run without characters, which is
        // dropped. The first run stays even when the text is empty, because it carries the style.
        if (text_.runs.size() > 1 && text_.runs.back().start == text_.length()) text_.runs.pop_back();
        // The last link reaches to the end of the text. Hot text is marked after the empty run has
        // gone, so that it gets no span.
        EndLink();
        MarkHotText();
    }

 private:
    std::string TakeUpTo(char closing, std::string_view& source) const {
        size_t end = platform::AnsiFind(source, {&closing, 1});
        // An opening sign without its closing one is an error, not plain text; a literal one needs
        // a backslash.
        if (end == source.npos) statement_.Fail(std::string("a closing ") + closing + " is missing");
        std::string inside(source.substr(0, end));
        source.remove_prefix(end + 1);
        return inside;
    }

    void EndLink() {
        for (const TextSpan& span : link_)
            text_.spans.push_back({span.start, text_.length(), span.value, span.kind});
        // Clearing the list makes a second call harmless, as when a text ends without an open
        // link.
        link_.clear();
    }

    void BeginRun(int style) {
        // A run that has no characters yet is replaced, so no two runs start at the same place. A
        // tag at the start of the text replaces the first run in this way.
        if (text_.runs.back().start == text_.length()) text_.runs.pop_back();
        text_.runs.push_back({text_.length(), 0, style});
    }

    void Embed(const std::string& expression) {
        uint16_t item = AddTextExpression(statement_, expression, icon_, making_);
        // The style is read before BeginRun, which may remove the run that holds it.
        int style = text_.runs.back().style;
        BeginRun(style);
        // One character stands for the value, in a run and a span of its own. For "a{X}b" the runs
        // start at 0, 1 and 2, and the span goes from 1 to 2 with the number of the icon's item
        // that holds the code.
        text_.spans.push_back({text_.length(), text_.length() + 1, item, SpanKind::kEmbedded});
        text_.text += '{';
        BeginRun(style);
    }

    void MarkHotText() {
        for (size_t i = 0; i < text_.runs.size(); ++i) {
            int style = text_.runs[i].style;
            // Runs store style numbers from 1, hence the index less one. A style counts as hot
            // here when it has hot text or a link.
            if ((StylesOf(making_)[style - 1].style.defined & (kStyleHotText | kStyleLink)) == 0) continue;
            // Neighbouring runs of one style, such as Embed leaves around a value, share a span.
            // The first run opens it and the later ones just move its end. spans.back() is the
            // right span, since this loop adds no others and a run that continues a hot style
            // follows the one that opened it.
            if (i == 0 || text_.runs[i - 1].style != style) {
                text_.spans.push_back(
                    {text_.runs[i].start, 0, static_cast<uint32_t>(style), SpanKind::kStyle});
            }
            text_.spans.back().end = TextRunEnd(text_, i);
        }
    }

    const Statement& statement_;
    Icon& icon_;
    Making& making_;
    TextEditState& text_;
    std::vector<TextSpan> link_;  // of the last tag; their ends are not known yet
};

// --- The viewer's words ---

template <class Value, size_t count>
std::string WordOf(const PictureWord<Value> (&names)[count], Value value) {
    auto found = std::ranges::find(names, value, &PictureWord<Value>::second);
    // A value without a word is shown as its number. The space in front lets callers append words
    // without caring about separators.
    return ' ' +
           (found == std::end(names) ? std::to_string(static_cast<int>(value)) : std::string(found->first));
}

std::string Numbered(std::string_view word, int number) {
    return ' ' + std::string(word) + ' ' + std::to_string(number);
}

std::string InHex(std::string_view word, uint32_t number) {
    char digits[16];
    std::snprintf(digits, sizeof digits, " 0x%06X", number);
    return ' ' + std::string(word) + digits;
}

std::string StyleWords(const TextStyle& style) {
    std::string words;
    if (style.Defines(kStyleFace)) words += " font " + Quoted(GetFontName(style.fontName).winName);
    if (style.Defines(kStylePointSize)) words += Numbered("size", style.pointSize);
    // Turns the byte order round for reading: 0x00332211 reversed is 0x11223300, and the shift
    // leaves 0x112233. Black is taken as the usual case and left out, like left alignment and zero
    // indents below.
    if (style.color != platform::kBlack) words += InHex("color", ReversedBytes(style.color) >> 8);
    for (auto [word, attribute] : kAttributeWords) {
        if ((style.attributes & attribute) != 0) words += WordOf(kAttributeWords, attribute);
    }
    if (style.alignment != TextAlignment::kLeft) words += WordOf(kAlignmentWords, style.alignment);
    for (auto [word, indent] : kIndentWords) {
        if (style.*indent != 0) words += Numbered(word, style.*indent);
    }
    if (!style.tabs.empty()) words += " tabs";
    for (int tab : style.tabs) words += ' ' + std::to_string(tab);
    if (style.Defines(kStyleNumberFormat)) words += InHex("format", style.numberFormat);
    if (style.Defines(kStyleHotText)) words += " hot" + WordOf(kTriggerWords, style.hotTrigger);
    if (style.Defines(kStyleHighlights)) words += " highlights";
    if (style.Defines(kStyleCursor)) words += Numbered("cursor", style.cursor);
    if (style.Defines(kStyleLink)) words += Numbered("link", style.link);
    return words;
}

std::string TaggedText(const TextEditState& text) {
    std::string tagged;
    // No run has style 0, so the first character gets a tag even when the whole text has one
    // style.
    int style = 0;
    for (int at = 0; at < text.length(); ++at) {
        int here = text.runs[TextRunAt(text, at)].style;
        const std::string link = LinkWords(text, at);
        // The exchange must stand first in the condition: it has to run for each character, and
        // the tag below prints the style it has just stored. Tags show style numbers, not names.
        if (std::exchange(style, here) != here || !link.empty())
            tagged += '<' + std::to_string(style) + (link.empty() ? "" : ':' + link) + '>';
        auto embedded = std::ranges::find_if(text.spans, [at](const TextSpan& span) {
            return span.kind == SpanKind::kEmbedded && span.start == at && span.end > at;
        });
        std::string_view character(&text.text[at], platform::AnsiCharLength(text.text, at));
        if (embedded != text.spans.end()) {
            tagged += "{item " + std::to_string(embedded->value) + '}';
            // Moves to the last character of the placeholder; the loop's own step then goes past
            // it.
            at = embedded->end - 1;
        } else {
            // Escapes the signs that TextComposer would take as special, and writes a tab as \t. A
            // double-byte character is searched for as a whole, so its second byte is not mistaken
            // for one of them. Returns pass unchanged, because PrintStyledText splits the lines
            // there.
            if (std::string_view("\t<{\\").find(character) != std::string_view::npos) tagged += '\\';
            tagged += character == "\t" ? "t" : character;
            at += static_cast<int>(character.size()) - 1;
        }
    }
    return tagged;
}

void PrintLine(std::string_view line, int indent) {
    std::printf("%*s%s\n", indent, "", platform::Utf8FromAnsi(line).c_str());
}

}  // namespace

uint16_t AddTextExpression(const Statement& statement, std::string_view source, Icon& icon, Making& making) {
    // Takes the first free item from 2000 up: the first expression of an icon gets 2000, the next
    // one 2001.
    uint16_t item = kFirstEmbeddedItem;
    while (ItemGetLength(icon.items, item) != 0) ++item;
    SetCode(statement, icon, item, making.Compile(statement, icon, source, true));
    return item;
}

void ReadTextStyle(const Statement& statement, Icon&, Making& making) {
    std::vector<NamedStyle>& styles = StylesOf(making);
    PictureWords words(statement);
    const std::string& name = words.TakeText();
    // A copy, so the words that follow leave the model style as it is, and growing the vector
    // below cannot disturb it.
    NamedStyle named =
        styles[(words.Take("like") ? StyleNumber(statement, words.TakeText(), making) : kNewTextStyle) - 1];
    named.name = name;
    while (!words.atEnd()) {
        if (!TakeLooks(words, named) && !TakeHotText(statement, words, named.style, making.names))
            words.FailAtNext();
    }
    // A style that is defined again keeps its place and so its number, and texts that were read
    // earlier take on the new look.
    auto known = std::ranges::find(styles, name, &NamedStyle::name);
    (known == styles.end() ? styles.emplace_back() : *known) = named;
    making.piece.records[making.textStyles.record].bytes = EncodeStyleRecord(styles);
}

void ReadText(const Statement& statement, Icon& icon, Making& making) {
    // Makes sure that the piece has its style record, even if this text names no style.
    StylesOf(making);
    PictureWords words(statement);
    PictureItem item;
    item.rect = words.TakeRect();
    item.style.mode = InkMode::kMatted;
    TextEditState text(item.rect, kPieceSlot);
    text.drawMode = TextDrawMode::kTransparent;
    // The lines below the statement are the source, unless a quoted text in the statement replaces
    // them.
    std::string source = Paragraphs(statement.line().block);
    while (!words.atEnd()) {
        if (words.NextIs(Token::Kind::kText)) {
            source = words.TakeText();
        } else if (words.Take("style")) {
            text.runs.front().style = StyleNumber(statement, words.TakeText(), making);
        } else if (words.Take("spacing")) {
            text.lineSpacing = words.TakeNumber();
        } else if (words.Take("half_lines")) {
            // Counts in half lines: 2 gives kSingleSpacing and 3 gives one more. PrintStyledText
            // turns this round.
            text.lineSpacing = kSingleSpacing + words.TakeNumber() - 2;
        } else if (words.Take("scrolls")) {
            text.wantsScrollBar = true;
            // The text gives up the width of the bar, and does so before the scroll is attached.
            text.viewRect.right = text.layoutRect.right =
                static_cast<int16_t>(item.rect.right - kScrollBarWidth);
            AttachTextScroll(text);
        } else if (words.Take("smooth")) {
            text.antialiased = true;
        } else if (words.Take("framed")) {
            text.frameStyle = 2;
        } else if (!TakeInk(words, text)) {
            words.FailAtNext();
        }
    }
    // Composing waits until all words are read, since "style" may come after the text and sets the
    // first run, from which Compose takes the text's own style.
    TextComposer(statement, icon, making, text).Compose(source);
    Bytes packed = PackTextEdit(text);
    item.body = packed;
    AddPictureItem(making, icon, item);
}

void ReadFieldStyle(const Statement& statement, Icon& icon, Making& making) {
    PictureWords words(statement);
    // A field's style is stored as a packed text without characters, whose first run and inks are
    // what counts.
    TextEditState text({}, kPieceSlot);
    text.runs.front().style = StyleNumber(statement, words.TakeText(), making);
    while (!words.atEnd()) {
        if (!TakeInk(words, text)) words.FailAtNext();
    }
    SetItem(statement, icon, kFieldTextItem, PackTextEdit(text));
}

bool PrintTextStyles(uint32_t record, std::span<const uint8_t> bytes, int indent) {
    // Reading the record fills the styles of its slot, from which GetStyle then takes them one by
    // one.
    if (ReadStyleRecord(bytes, SlotOf(record)) != ErrorCode::kOk) return false;
    // The counter is an int because a uint16_t could never pass UINT16_MAX. Numbers may have gaps,
    // which show as styles that define nothing.
    for (int number = 1; number <= UINT16_MAX; ++number) {
        const TextStyle& style = GetStyle(number, SlotOf(record));
        if (style.defined == 0) continue;
        std::printf("%*sstyle %d%s\n", indent, "", number, StyleWords(style).c_str());
    }
    return true;
}

bool PrintStyledText(uint32_t owner, std::span<const uint8_t> bytes, int indent) {
    std::optional<TextEditState> text = UnpackTextToState(bytes, SlotOf(owner));
    if (!text) return false;
    std::string words = "# ink" + WordOf(kInkWords, static_cast<InkMode>(text->drawMode));
    if (text->IsOpaque()) words += InHex("ground", ReversedBytes(text->background) >> 8);
    if (text->lineSpacing < kSingleSpacing) words += Numbered("spacing", text->lineSpacing);
    if (text->lineSpacing > kSingleSpacing)
        words += Numbered("half_lines", text->lineSpacing - kSingleSpacing + 2);
    if (text->wantsScrollBar) words += " scrolls";
    if (text->antialiased) words += " smooth";
    if (text->frameStyle > 1) words += " framed";
    // An empty text has no character to carry a tag, so its style is named here.
    if (text->text.empty()) words += Numbered("style", text->runs.front().style);
    PrintLine(words, indent);
    std::string tagged = TaggedText(*text);
    // Empty paragraphs print as empty lines: "a\r\rb" gives three. A return at the very end adds
    // no further line, as start has then reached the size.
    for (size_t start = 0, end = 0; start < tagged.size(); start = end + 1) {
        end = std::min(tagged.find('\r', start), tagged.size());
        PrintLine(std::string_view(tagged).substr(start, end - start), indent);
    }
    return true;
}

}  // namespace piece
