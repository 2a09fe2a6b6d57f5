/*
 * Keeps the font map of the running piece as two tables, one for each platform that a face can
 * come from, and looks faces up in them. LoadPieceFontMap appends the entries of the stored
 * record, then loads the character map, then reads FONTMAP.TXT. ReadFontMapText splits each line
 * into tokens with LineTokens and puts the new font entries in front. MapFontName takes the first
 * entry that fits, so the order in a table is its priority. The tables and the loaded flag are
 * shared by all calls until ResetFontMap clears them.
 */
#include "player/text/styles/font_map.h"

#include <algorithm>
#include <array>
#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "platform/drawing/font.h"
#include "player/core/grow_buf.h"
#include "player/core/resources.h"
#include "player/core/str.h"
#include "player/store/files/file_layer.h"
#include "player/store/icons/char_map_tables.h"
#include "player/store/icons/node_world.h"
#include "player/store/records/record_items.h"
#include "player/store/records/record_types.h"

namespace player {

namespace {

// One row for one source size. A mapping of a face is all the rows with the same source and
// target; they need not stand next to each other.
struct MapEntry {
    std::optional<std::string> source;  // nothing: every face without an entry of its own
    std::string target;
    int sourceSize = 0;  // 0: every size
    int targetSize = 0;  // 0: as it is
    bool mapsCharacters = true;

    bool JoinsSameFaces(const MapEntry& other) const {
        return source == other.source && target == other.target;
    }
};
using MapTable = std::vector<MapEntry>;
using MapTables = std::array<MapTable, 2>;  // from the Macintosh, from Windows

MapTables tables;
bool loaded = false;

// Whatever is not the Macintosh counts as Windows, so a platform of 0 must be caught by the
// caller.
size_t TableFrom(int platform) { return platform == kPlatformMac ? 0 : 1; }

// --- The stored map ---
// Items: a head of four longs, the names, and for each table entries of
//     { u32 source name, u32 target name, i16 source size, i16 target size, u32 flags }

constexpr uint16_t kHeadItem = 1, kNamesItem = 2, kNameIndexItem = 3, kFirstTableItem = 100,
                   kLastTableItem = 199;
constexpr size_t kHeadSize = 16, kEntrySize = 16, kEntryFlagsAt = 12;
constexpr uint32_t kDefaultName = 0xFFFFFFFE;
constexpr uint32_t kKeepsCharacters = 0x02, kTargetChecked = 0x1C;

void LoadStoredMap(RecordId record) {
    // A head of another size means a layout this reader does not know, and nothing is taken from
    // the record.
    if (GetRecordItemLength(record, kHeadItem) != kHeadSize) return;
    std::optional<GrowBuf> names = GrowBuf::Attach(fg_get_hand_g(record, kNamesItem).value_or(Bytes()));
    if (!names) return;
    auto nameAt = [&names](uint32_t offset) {
        // Cut to the same length as the names in TakeName, so that stored names and names from
        // text compare equal.
        return StrCopyBounded(names->ReadString(offset), kFaceNameSize);
    };
    uint16_t item = kFirstTableItem;
    for (MapTable& table : tables) {
        // Item 100 fills the table from the Macintosh and item 101 the one from Windows.
        RecordItem stored = GetRecordItemPtr(record, item++);
        for (ByteReader in(stored.data); in.left() >= kEntrySize;) {
            MapEntry& entry = table.emplace_back();
            // The long is read whether or not it is the default name. These reads must keep the
            // order of the stored fields, since each one moves the reader on.
            if (uint32_t source = in.U32(); source != kDefaultName) entry.source = nameAt(source);
            entry.target = nameAt(in.U32());
            entry.sourceSize = in.I16();
            entry.targetSize = in.I16();
            entry.mapsCharacters = (in.U32() & kKeepsCharacters) == 0;
        }
    }
}

// --- The text ---

// Up to kIgnored in the order of their spellings in the string table.
enum class Token {
    kMac,
    kWin,
    kDefault,
    kMap,
    kAll,
    kNone,
    kColon,
    kArrow,
    kQuote,
    kApostrophe,
    kSemicolon,
    kDashes,
    kIgnored,
    // This token and those after it have no string in the table, so they must not be passed to
    // Spelling.
    kName,
    kNumber,
    kLineEnd
};

const std::string& Spelling(Token token) {
    constexpr int kFirstSpelling = 7938;
    return LoadResString(static_cast<int>(token), kFirstSpelling);
}

// The tokens of one line; one is always looked at.
class LineTokens {
 public:
    explicit LineTokens(std::string_view line) : rest_(line) { Advance(); }

    bool At(Token token) const { return token_ == token; }
    // Takes nothing when another token stands there, so callers can try one after the other. The
    // word is saved first because Advance may overwrite it.
    bool Take(Token token) {
        if (!At(token)) return false;
        taken_ = word_;
        Advance();
        return true;
    }
    int TakePlatform() { return Take(Token::kMac) ? kPlatformMac : Take(Token::kWin) ? kPlatformWin : 0; }
    std::optional<std::string> TakeName() {
        if (!Take(Token::kName)) return std::nullopt;
        return StrCopyBounded(taken_, kFaceNameSize);
    }
    // number => number
    std::optional<std::pair<int, int>> TakePair() {
        if (!Take(Token::kNumber)) return std::nullopt;
        // Read at once, because the next Take replaces taken_.
        int first = StrScanNumber(taken_);
        if (Take(Token::kArrow) && Take(Token::kNumber)) return std::pair(first, StrScanNumber(taken_));
        // A number without its partner is a fault, while a missing first number just ends the
        // list. ParseFontLine drops the whole line for the former; ParseCharMapLine simply stops.
        broken_ = true;
        return std::nullopt;
    }
    bool broken() const { return broken_; }

 private:
    // The ignored mark begins like a comment, so it is tried first.
    std::optional<Token> SymbolAt(size_t at) const {
        for (Token symbol : {Token::kIgnored, Token::kColon, Token::kArrow, Token::kQuote, Token::kApostrophe,
                             Token::kSemicolon, Token::kDashes}) {
            if (rest_.substr(at).starts_with(Spelling(symbol))) return symbol;
        }
        return std::nullopt;
    }
    bool BlankAt(size_t at) const {
        return static_cast<uint8_t>(rest_[at]) <= ' ' || GetCharClass(rest_, at) == kCharWideBlank;
    }
    // Steps over whole characters, so that the second byte of a wide one is not taken for a mark.
    // At least one byte, or the loops would not end.
    size_t StepAt(size_t at) const { return std::max<size_t>(StrCharLength(rest_, at), 1); }
    std::string_view Cut(size_t count) {
        // substr limits the count, so npos takes all that is left.
        std::string_view front = rest_.substr(0, count);
        rest_.remove_prefix(front.size());
        return front;
    }

    void Advance() {
        while (!rest_.empty() && (BlankAt(0) || SymbolAt(0) == Token::kIgnored)) {
            Cut(BlankAt(0) ? StepAt(0) : Spelling(Token::kIgnored).size());
        }
        std::optional<Token> symbol = SymbolAt(0);
        // The mark stays in rest_, so every further Advance ends here again and a comment is not
        // read.
        if (rest_.empty() || symbol == Token::kSemicolon || symbol == Token::kDashes) {
            token_ = Token::kLineEnd;
        } else if (!symbol) {
            ReadWord();
        } else {
            token_ = *symbol;
            std::string_view mark = Cut(Spelling(token_).size());
            if (!At(Token::kQuote) && !At(Token::kApostrophe)) return;
            // What stands in quotes is a name even if it is spelled like a keyword or a number.
            // The other kind of quote may stand inside. Without a closing mark the name runs to
            // the end of the line.
            token_ = Token::kName;
            word_ = Cut(rest_.find(mark));
            Cut(mark.size());
        }
    }
    void ReadWord() {
        size_t end = 0;
        while (end < rest_.size() && !BlankAt(end) && !SymbolAt(end)) end += StepAt(end);
        word_ = Cut(end);
        token_ = word_.find_first_not_of("0123456789") == word_.npos ? Token::kNumber : Token::kName;
        for (Token word :
             {Token::kMac, Token::kWin, Token::kDefault, Token::kMap, Token::kAll, Token::kNone}) {
            // Keywords win over names, in whatever case they are written.
            if (StrCompareNoCase(word_, Spelling(word)) == 0) token_ = word;
        }
    }

    std::string_view rest_;
    Token token_ = Token::kLineEnd;
    std::string_view word_;
    std::string_view taken_;
    bool broken_ = false;
};

// The other platform and its colon; 0 when something else stands there.
int TakeTarget(LineTokens& line, int from) {
    int to = line.TakePlatform();
    return to != 0 && to != from && line.Take(Token::kColon) ? to : 0;
}

// The pairs before a fault stay.
void ParseCharMapLine(LineTokens& line, int from) {
    int to = TakeTarget(line, from);
    if (to == 0) return;
    while (auto pair = line.TakePair()) {
        // Takes effect at once in the shared character map, unlike font lines, which are gathered
        // first.
        GetCharMap().SetPair(from, to, static_cast<uint8_t>(pair->first), static_cast<uint8_t>(pair->second));
    }
}

void ParseFontLine(LineTokens& line, int from, MapTable& table) {
    MapEntry entry;
    entry.source = line.TakeName();
    // With the default keyword the source stays empty, which makes the entry fit every face.
    if (!entry.source && !line.Take(Token::kDefault)) return;
    if (!line.Take(Token::kArrow) || TakeTarget(line, from) == 0) return;
    entry.target = line.TakeName().value_or("");
    if (line.Take(Token::kMap)) {
        entry.mapsCharacters = !line.Take(Token::kNone);
        if (entry.mapsCharacters && !line.Take(Token::kAll)) return;
    }
    // The row for size 0 carries the faces when a line has no pairs. "Helvetica => Win:Arial
    // 10=>9" thus gives the rows 0=>0 and 10=>9.
    std::map<int, int> sizes = {{0, 0}};
    while (auto pair = line.TakePair()) sizes[pair->first] = pair->second;
    bool known =
        std::ranges::any_of(table, [&entry](const MapEntry& old) { return old.JoinsSameFaces(entry); });
    // The table holds the lines of this text alone, so of two lines for the same faces the first
    // stays, whatever the stored map says.
    if (line.broken() || entry.target.empty() || known) return;
    for (auto [sourceSize, targetSize] : sizes) {
        entry.sourceSize = sourceSize;
        entry.targetSize = targetSize;
        table.push_back(entry);
    }
}

ErrorCode ReadFontMapFile() {
    constexpr uint64_t kLargestFile = 1 << 20;
    FileSpec spec = PieceFile();
    // A piece without the file is the normal case and no error; a failed read is one.
    if (spec.Path().empty() || spec.SetName("FONTMAP.TXT") != ErrorCode::kOk) return ErrorCode::kOk;
    OpenedFile file = OpenFileSpec(spec, FileMode::kReadShared);
    if (!file) return ErrorCode::kOk;
    Bytes bytes(std::min((*file)->size(), kLargestFile));
    if (auto count = (*file)->ReadAt(0, bytes); !count) return count.error();
    ReadFontMapText(std::string(bytes.begin(), bytes.end()));
    return ErrorCode::kOk;
}

}  // namespace

MappedFont MapFontName(std::string_view name, int size, int fromPlatform, int toPlatform) {
    const MapTable& table = tables[TableFrom(fromPlatform)];
    // The face's own entries come first, those for every face second. An own entry whose target is
    // not installed does not block the default.
    for (const std::optional<std::string>& source :
         {std::optional(std::string(name)), std::optional<std::string>()}) {
        auto usable = std::ranges::find_if(table, [&source](const MapEntry& entry) {
            return entry.source == source && platform::IsFaceInstalled(entry.target);
        });
        if (usable == table.end() || fromPlatform == toPlatform) continue;
        // With the rows 0=>0 and 10=>9, size 10 becomes 9 and size 12 stays. Size 0 asks for the
        // face alone and comes back as 0.
        auto sized = std::ranges::find_if(table, [&](const MapEntry& entry) {
            return entry.JoinsSameFaces(*usable) && entry.sourceSize == size;
        });
        bool changesSize = size != 0 && sized != table.end() && sized->targetSize != 0;
        return {usable->target, changesSize ? sized->targetSize : size, usable->mapsCharacters};
    }
    return {std::string(name), size};
}

void ReadFontMapText(std::string_view text) {
    MapTables read;
    while (!text.empty()) {
        // CR and LF each end a line. The empty line between the two of a pair has no platform and
        // is skipped.
        size_t end = std::min(text.find_first_of("\r\n"), text.size());
        LineTokens line(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
        int from = line.TakePlatform();
        if (from == 0 || !line.Take(Token::kColon)) continue;
        // An arrow right after the platform's colon, where a face would stand, marks a line of
        // characters.
        if (line.Take(Token::kArrow)) {
            ParseCharMapLine(line, from);
        } else {
            ParseFontLine(line, from, read[TableFrom(from)]);
        }
    }
    // Inserted as one block, so the lines keep their order among themselves and come before the
    // older entries.
    for (size_t i = 0; i < tables.size(); ++i)
        tables[i].insert(tables[i].begin(), read[i].begin(), read[i].end());
}

ErrorCode LoadPieceFontMap(uint16_t slot) {
    // The flag is set before anything is read, so a failed load is reported once and not tried
    // again until ResetFontMap.
    if (std::exchange(loaded, true)) return ErrorCode::kOk;
    LoadStoredMap(WorldRecordOfType(slot, kFontMapRecord));
    LoadCharMapTables(slot);
    return ReadFontMapFile();
}

void ResetFontMap() {
    tables = {};
    loaded = false;
    GetCharMap().Reset();
}

void SwapFontMapItem(uint16_t item, ByteSwapper& data) {
    if (item == kHeadItem || item == kNameIndexItem) data.Longs(0, data.size() / 4);
    // Only the two longs at the start are numbers; the names behind them are text and must not be
    // swapped.
    if (item == kNamesItem) data.Longs(0, 2);
    if (item < kFirstTableItem || item > kLastTableItem) return;
    data.Structs("2l 2s l", kEntrySize);
    // Found after the swap: the low byte of the flags is at 12 in native order, at 15 in the
    // other. Clearing it leaves kKeepsCharacters alone, which LoadStoredMap needs.
    size_t lowByte = kEntryFlagsAt + (data.direction() == SwapDirection::kToNative ? 0 : 3);
    for (size_t at = 0; at + kEntrySize <= data.size(); at += kEntrySize)
        data.bytes()[at + lowByte] &= ~kTargetChecked;
}

}  // namespace player
