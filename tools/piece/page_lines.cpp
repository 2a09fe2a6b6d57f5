/*
 * Reads and prints links, keywords and word indexes. A link's words become spans that share one
 * start: a target or an expression if one is named, then a number that packs the destination and
 * the switches. LinkWords gathers the spans of a start and turns them back into words; the setting
 * table tells both directions where an option's bits lie. A word index is built from the texts
 * already in the icon's picture, so these must be written before it.
 */
#include "tools/piece/page_lines.h"

#include <algorithm>
#include <cstdio>
#include <set>

#include "platform/system/codepage.h"
#include "player/display/pictures/picture_stream.h"
#include "player/store/pieces/index_slices.h"
#include "player/store/records/record_types.h"
#include "player/text/editing/packed_text.h"
#include "player/text/search/word_index.h"
#include "tools/piece/piece_view.h"
#include "tools/piece/text_lines.h"

namespace piece {

using namespace player;

namespace {

// A link's options are the two bytes of a navigate icon's settings that begin with its destination.
const SettingName& Destination() { return *FindSetting("destination", kOfNavigate); }

// An even id and the odd one behind it become equal with `| 1`, so this accepts switches in either
// byte of the destination's pair.
bool IsLinkSwitch(const SettingName& setting) {
    return (setting.owners & kOfNavigate) != 0 && setting.type == "bool" &&
           (setting.id | 1) == (Destination().id | 1);
}

// A selector's low byte is a mask within the setting's byte, its high byte the shift down to bit
// 0. Selector 0x0430 in the byte behind the destination gives 4 + 8 = 12.
int ShiftInOptions(const SettingName& setting) {
    return (setting.selector >> 8) + 8 * (setting.id - Destination().id);
}

std::string OptionWords(uint32_t options) {
    auto valueOf = [options](const SettingName& setting) {
        // The mask moves down like the value: 0x30 >> 4 is 3, so bits 12 and 13 come out as 0 to
        // 3.
        return static_cast<uint16_t>(options >> ShiftInOptions(setting) &
                                     (setting.selector & 0xFF) >> (setting.selector >> 8));
    };
    std::string words;
    for (const SettingName& setting : SettingNames()) {
        if (IsLinkSwitch(setting) && valueOf(setting) != 0) words.append(" ").append(setting.word);
    }
    // LinkSpans leaves the kind at 0 when a link names no destination, as with a page title, so 0
    // gets no word.
    const uint16_t kind = valueOf(Destination());
    return kind == 0 ? words : words + ' ' + WordOfValue(Destination(), kind);
}

}  // namespace

// Each keyword ends in a zero, and one more zero ends the list: "a" "bc" becomes a 0 b c 0 0.
// PrintSearchData stops at that empty entry.
void ReadKeywords(const Statement& statement, Icon& icon, Making&) {
    ByteWriter list;
    for (size_t i = 1; i < statement.size(); ++i) {
        list.Text(statement.Name(i));
        list.U8(0);
    }
    list.U8(0);
    icon.keywords = list.Take();
}

Bytes EncodeWordIndex(std::string_view text) {
    // The set drops repeated signatures and keeps the rest ascending, so that values of one group
    // are neighbours below.
    std::set<uint32_t> values;
    for (const std::string& word : SplitStemmedWords(text))
        values.insert(WordSignature(word) % kSignatureValues);
    if (values.empty()) return Bytes(2);

    const auto count = static_cast<uint32_t>(values.size());
    const IndexCoding coding(count);
    // Once the grouped form would need at least one bit per possible value, a plain bitmap is
    // written, which caps the size.
    const bool isBitmap = coding.bits >= kSignatureValues;
    Bytes block(kIndexHeadSize + (std::min(coding.bits, kSignatureValues) + 7) / 8 + 1);
    StoreU16(&block[0], static_cast<uint16_t>(block.size()));
    block[2] = static_cast<uint8_t>(count >> 16 | (isBitmap ? kIndexIsBitmap : 0));
    block[3] = static_cast<uint8_t>(count >> 8);
    block[4] = static_cast<uint8_t>(count);
    // Bits count from the highest of each byte: bit 10 is 0x20 in the second byte.
    auto set = [&block](uint32_t bit) {
        block[kIndexHeadSize + bit / 8] |= static_cast<uint8_t>(0x80 >> bit % 8);
    };
    if (isBitmap) {
        std::ranges::for_each(values, set);
        return block;
    }
    // `groups` is one past the last real group, so the first value never looks like a repeat.
    uint32_t word = 0, lastGroup = coding.groups;
    for (uint32_t value : values) {
        // A group's first value sets the group's bit; a further one sets the flag of the value
        // before it. The places follow, highest bit first. With 4 groups of width 8, 3 place bits
        // and the values 5, 7, 20: 5 sets bit 0 and place 101 in bits 7 to 9; 7 sets flag bit 4
        // and fills bits 10 to 12; 20 sets bit 2 and, for place 4, bit 13.
        uint32_t group = value / coding.groupWidth;
        set(group == lastGroup ? coding.groups + word - 1 : group);
        lastGroup = group;
        uint32_t lastBit = coding.groups + count + ++word * coding.placeBits - 1;
        for (uint32_t place = value % coding.groupWidth; place != 0; place >>= 1, --lastBit) {
            if ((place & 1) != 0) set(lastBit);
        }
    }
    return block;
}

void ReadWordIndex(const Statement& statement, Icon& icon, Making& making) {
    auto picture = making.piece.records.find(icon.number);
    if (picture == making.piece.records.end()) statement.Fail("the word index comes behind the texts");
    std::string all;
    ForEachPictureItem({picture->second.bytes, kPieceSlot}, [&all](const PictureItem& item) {
        // The space keeps the last word of one text apart from the first of the next.
        if (item.opcode == kPigText) all.append(TextRecordChunkStart(item.body).value_or("")).push_back(' ');
        return PigResult::kOk;
    });
    icon.wordIndex = EncodeWordIndex(all);
}

std::vector<TextSpan> LinkSpans(const Statement& statement, const std::string& words, int start, Icon& icon,
                                Making& making) {
    const SettingName& destination = Destination();
    std::vector<TextSpan> spans;
    uint32_t options = 0;
    auto set = [&](const SettingName& setting, uint32_t value) {
        options |= value << ShiftInOptions(setting);
    };
    bool takesExpression = false;
    for (const Token& token : ParseTokens({statement.line().number, 0, platform::Utf8FromAnsi(words), {}})) {
        if (token.kind == Token::Kind::kText && takesExpression) {
            // Behind a destination word a text is an expression; without one before it, it is a
            // page's title.
            spans.push_back({start, 0, AddTextExpression(statement, token.text, icon, making),
                             SpanKind::kLinkExpression});
        } else if (token.kind == Token::Kind::kText) {
            auto page = making.names.icons.find(token.text);
            if (page == making.names.icons.end())
                statement.Fail("no icon has the title \"" + token.text + '"');
            spans.push_back({start, 0, page->second, SpanKind::kLinkTarget});
        } else if (std::optional<uint16_t> kind = ValueOfWord(destination, token.text)) {
            set(destination, *kind);
            takesExpression = true;
        } else if (const SettingName* option = FindSetting(token.text, kOfNavigate);
                   option != nullptr && IsLinkSwitch(*option)) {
            set(*option, 1);
        } else {
            statement.Fail("a link cannot be \"" + token.text + '"');
        }
    }
    // Added even when no option is set, and last, since the words before it fill the number.
    spans.push_back({start, 0, options, SpanKind::kLinkOptions});
    return spans;
}

std::string LinkWords(const TextEditState& text, int start) {
    std::string options, target;
    for (const TextSpan& span : text.spans) {
        if (span.start != start) continue;
        if (span.kind == SpanKind::kLinkOptions) options = OptionWords(span.value);
        if (span.kind == SpanKind::kLinkTarget) target += " icon " + std::to_string(span.value);
        if (span.kind == SpanKind::kLinkExpression) target += " item " + std::to_string(span.value);
    }
    return options + target;
}

void PrintSearchData(NodeId icon) {
    const std::string list = LoadMappedStringList(icon);
    std::string keywords;
    // Each view runs to the next zero, and the step skips that zero too.
    for (size_t at = 0; at < list.size() && list[at] != 0;) {
        const std::string_view keyword = &list[at];
        keywords += ' ' + Quoted(keyword);
        at += keyword.size() + 1;
    }
    if (!keywords.empty()) std::printf("keywords%s\n", keywords.c_str());

    const Bytes index = LoadIndexSlice(icon, kWordIndexPageRecord);
    if (index.size() < kIndexHeadSize) return;
    std::printf("word_index  # %d words in %zu bytes\n",
                (index[2] & ~kIndexIsBitmap) << 16 | index[3] << 8 | index[4], index.size());
}

}  // namespace piece
