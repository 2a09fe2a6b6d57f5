/*
 * Gives each kind of line in a piece's text its effect on the icon or the piece being made.
 * ReadLine looks for the line's word in kLineKinds, then among the settings, then among the items,
 * and takes only what may stand at the given place. The readers pick their tokens by position, get
 * data through ParseData and scripts through Making::Compile, and store the results with SetItem,
 * SetProperty or AddRecord. They rely on icons and named records having been numbered before, and
 * report mistakes by throwing TextError with the line's number.
 */
#include "tools/piece/piece_lines.h"

#include <algorithm>

#include "player/store/icons/icon_items.h"
#include "player/store/records/record_store.h"
#include "tools/piece/button_lines.h"
#include "tools/piece/function_lines.h"
#include "tools/piece/media_lines.h"
#include "tools/piece/motion_lines.h"
#include "tools/piece/movie_lines.h"
#include "tools/piece/ole_lines.h"
#include "tools/piece/page_lines.h"
#include "tools/piece/picture_lines.h"
#include "tools/piece/sprite_lines.h"
#include "tools/piece/text_lines.h"
#include "tools/piece/transition_lines.h"

namespace piece {
namespace {

using namespace player;

// --- The file as a whole ---

void ReadData(const Statement& statement, Icon&, Making& making) {
    // Unlike icons and records, data get their names only when their line is read, so a block can
    // be used only by lines that are read after it.
    making.names.data[statement.Name(1)] = ParseData(statement.line(), making.names);
}

Bytes RecordData(const Statement& statement, const DataNames& names) {
    // With more than four tokens the record's data stand behind the "=". Otherwise each line of
    // the block is an item, with its number as the second token and its own data behind its own
    // "=".
    if (statement.size() > 4) return ParseData(statement.line(), names);
    TaggedItemList list;
    for (const Line& line : statement.line().block) {
        Statement item(line);
        if (!item.empty() && !ItemSet(list, item.Number(1), ParseData(line, names), true))
            item.Fail("no item");
    }
    return list.bytes();
}

void ReadRecord(const Statement& statement, Icon&, Making& making) {
    int16_t type = RecordTypeOfWord(statement.At(3).text);
    // A type without a word is given as a number, which is kept as signed 16 bits: 65535 becomes
    // -1.
    if (type == 0) type = static_cast<int16_t>(statement.Number(3));
    // The name already has its number from the planning pass, so that lines above this one could
    // refer to it.
    making.piece.records[making.names.records[statement.Name(1)]] = {type,
                                                                     RecordData(statement, making.names)};
}

// A script value as files keep it: its type in the second byte, texts of up to 7 characters at 8, longer ones in
// a record of their own.
Bytes InitialValue(const Statement& statement, Making& making) {
    constexpr uint8_t kText = 0, kInteger = 1, kReal = 2, kListAsText = 19, kSymbolAsText = 20;
    constexpr uint8_t kTextInRecord = 2;
    Bytes cell(16);
    cell[1] = kInteger;
    // A variable without a value starts as the integer 0, since the other bytes of the cell are
    // zero.
    if (statement.size() < 4) return cell;
    const Token& value = statement.At(3);
    if (value.kind == Token::Kind::kNumber) {
        StoreU32(&cell[2], static_cast<uint32_t>(value.number));
        return cell;
    }
    if (value.kind == Token::Kind::kReal) {
        ByteWriter real;
        real.F64(value.real);
        cell[1] = kReal;
        // The 8 bytes of the real fill the cell from byte 2 to byte 9.
        std::ranges::copy(real.bytes(), cell.begin() + 2);
        return cell;
    }
    // A word may stand before the text to give its type, which moves the text one token on. A word
    // other than "list" makes it a symbol.
    bool typed = value.kind == Token::Kind::kWord;
    const std::string& text = statement.Name(typed ? 4 : 3);
    cell[1] = !typed ? kText : value.text == "list" ? kListAsText : kSymbolAsText;
    // The length includes the ending zero: "abc" is stored as 4.
    StoreU32(&cell[4], static_cast<uint32_t>(text.size() + 1));
    // Seven characters and their ending zero just fill bytes 8 to 15. The zero is already there,
    // as the cell was made of zeros.
    if (text.size() < 8) {
        std::ranges::copy(text, cell.begin() + 8);
        return cell;
    }
    Bytes record(text.begin(), text.end());
    record.push_back(0);
    cell[2] = kTextInRecord;
    // Bytes 8 and 9 now hold the record's number instead of characters, and the mark in byte 2
    // tells the two forms apart.
    StoreU16(&cell[8], making.AddRecord(kAnyRecordType, std::move(record)));
    return cell;
}

void ReadVariable(const Statement& statement, Icon&, Making& making) {
    // The values are added in the order of the lines, the same order in which PlanNames handed the
    // names to the script compiler.
    making.piece.variables.push_back({statement.At(1).text, InitialValue(statement, making)});
}

void ReadOrder(const Statement& statement, Icon&, Making& making) {
    making.piece.form.order = statement.Is(1, "big") ? ByteOrder::kBig : ByteOrder::kLittle;
}

void ReadTableWord(const Statement& statement, Icon&, Making& making) {
    // An index beyond the table is pulled back to kNodeTableSize - 2, so the write stays within
    // that limit.
    making.piece.words[std::min<size_t>(statement.Number(1), kNodeTableSize - 2)] =
        static_cast<uint16_t>(ParseNumber(statement.line(), making.names));
}

// --- Icons ---

void ReadScript(const Statement& statement, Icon& icon, Making& making) {
    SetCode(statement, icon, kScriptItem,
            making.Compile(statement, icon, BlockText(statement.line()), false));
    // The code item alone isn't enough: this setting marks the icon as one that runs its script.
    making.Set(icon, kIconRunsScript, true);
}

void ReadProperty(const Statement& statement, Icon& icon, Making& making) {
    auto value = static_cast<uint16_t>(ParseNumber(statement.line(), making.names));
    making.SetProperty(icon, statement.Number(1), statement.Number(2), value);
}

void ReadItem(const Statement& statement, Icon& icon, Making& making) {
    SetItem(statement, icon, statement.Number(1), ParseData(statement.line(), making.names));
}

void ReadExpression(const Statement& statement, Icon& icon, Making& making) {
    // The source is the fourth token, behind the word, the item's number and the "=". In ReadLine,
    // where the word alone names the item, it is the third.
    SetCode(statement, icon, statement.Number(1), making.Compile(statement, icon, statement.Name(3), true));
}

void ReadArea(const Statement& statement, Icon& icon, Making& making) {
    // The four edges are separate 2-byte properties, at offsets 0, 2, 4 and 6 from
    // kResponseAreaData.
    for (uint16_t edge = 0; edge < 4; ++edge)
        making.SetProperty(icon, static_cast<uint16_t>(kResponseAreaData + 2 * edge), 2,
                           statement.Number(2U + edge));
}

void ReadKeys(const Statement& statement, Icon& icon, Making& making) {
    ByteWriter names;
    // Exactly three tokens mean a single text behind the "=", stored with an ending zero. With
    // another number of tokens the line is read as plain data with widths.
    if (statement.size() == 3) names.ZeroEnded(statement.Name(2));
    SetItem(statement, icon, kKeyNamesItem,
            statement.size() == 3 ? names.Take() : ParseData(statement.line(), making.names));
}

void ReadField(const Statement& statement, Icon& icon, Making& making) {
    // A line that names its width goes through ParseData, while four bare numbers are written as
    // 16 bits each. Both "= i16 1 2 3 4" and "= 1 2 3 4" give 8 bytes.
    if (statement.Is(2, "i16"))
        return SetItem(statement, icon, kFieldRectItem, ParseData(statement.line(), making.names));
    ByteWriter rect;
    for (size_t edge = 0; edge < 4; ++edge) rect.U16(statement.Number(2 + edge));
    SetItem(statement, icon, kFieldRectItem, rect.bytes());
}

// The displays of icons, by their titles.
template <uint16_t kItem>
void ReadObjects(const Statement& statement, Icon& icon, Making& making) {
    // Anything but a title behind the "=" means that the list is given as raw data.
    if (statement.At(2).kind != Token::Kind::kText)
        return SetItem(statement, icon, kItem, ParseData(statement.line(), making.names));
    ByteWriter objects;
    for (size_t n = 2; n < statement.size(); ++n) {
        // All titles were collected before lines are read, so an icon further down can be named
        // too. Each one found adds 4 bytes: its number and a zero.
        auto named = making.names.icons.find(statement.Name(n));
        if (named == making.names.icons.end())
            statement.Fail("no icon is called \"" + statement.Name(n) + "\"");
        objects.U16(named->second);
        objects.U16(0);
    }
    SetItem(statement, icon, kItem, objects.bytes());
}

void ReadPicture(const Statement& statement, Icon& icon, Making& making) {
    // The record takes the icon's own number. That can't clash with other records, whose numbers
    // start behind those of the icons.
    making.piece.records[icon.number] = {kPictureRecord, ParseData(statement.line(), making.names)};
}

void ReadLink(const Statement& statement, Icon& icon, Making& making) {
    if (!NodeTypeCanLink(icon.node.type)) statement.Fail("an icon of this type cannot live in a library");
    Piece& piece = making.piece;
    auto library = std::ranges::find(piece.libraries, statement.Name(1));
    // A library is entered once, at its first mention, and later links find it again. The position
    // is stored counting from 1, so the second library becomes 2.
    if (library == piece.libraries.end()) library = piece.libraries.insert(library, statement.Name(1));
    ByteWriter link;
    link.U32(1);  // in use
    link.U16(static_cast<uint16_t>(library - piece.libraries.begin() + 1));
    link.U16(statement.Number(2));
    link.U16(icon.node.type);
    link.U16(0);
    link.U32(statement.size() > 3 ? piece.linkedNames.AppendString(statement.Name(3)) : 0);
    piece.links.push_back(link.Take());
    // Taken after the link was added, the size is the link's own number, counting from 1.
    making.Set(icon, kLibraryLinkNumber, static_cast<uint16_t>(piece.links.size()));
}

struct LineKind {
    std::string_view word;
    // A set of bits: the line is accepted if it shares at least one bit with the place where it
    // stands.
    Owners place;
    void (*read)(const Statement& statement, Icon& icon, Making& making);
};

// A row here holds over a setting or an item of the same word.
constexpr LineKind kLineKinds[] = {
    {"data", kAtLeftEdge, ReadData},
    {"record", kAtLeftEdge, ReadRecord},
    {"variable", kAtLeftEdge, ReadVariable},
    {"function", kAtLeftEdge, ReadFunction},
    {"button_look", kAtLeftEdge, ReadButtonLook},
    {"cursor_look", kAtLeftEdge, ReadCursorLook},
    {"order", kOfPiece, ReadOrder},
    {"packed", kOfPiece, [](const Statement&, Icon&, Making& making) { making.piece.form.packed = true; }},
    {"writable", kOfPiece,
     [](const Statement&, Icon&, Making& making) { making.piece.form.writable = true; }},
    {"unhashed", kOfPiece, [](const Statement&, Icon&, Making& making) { making.piece.hashed = false; }},
    {"word", kOfPiece, ReadTableWord},
    {"script", kOfAny, ReadScript},
    {"property", kOfAny, ReadProperty},
    {"item", kOfAny, ReadItem},
    {"expression", kOfAny, ReadExpression},
    {"area", kOfHotSpot | kOfTargetArea | kOfButton | kOfHotObject, ReadArea},
    {"keys", kOfInteraction | kOfResponse, ReadKeys},
    {"field", kOfInteraction, ReadField},
    {"objects", kOfErase, ReadObjects<kEraseListItem>},
    {"hot_objects", kOfHotObject, ReadObjects<kHotObjectsItem>},
    {"drop_object", kOfTargetArea, ReadObjects<kDropObjectItem>},
    {"picture", kOfAny, ReadPicture},
    {"rectangle", kOfShowing, ReadShape},
    {"ellipse", kOfShowing, ReadShape},
    {"pie", kOfShowing, ReadShape},
    {"arc", kOfShowing, ReadShape},
    {"polygon", kOfShowing, ReadShape},
    {"line", kOfShowing, ReadShape},
    {"bitmap", kOfShowing, ReadBitmap},
    {"image", kOfShowing, ReadImage},
    {"ole", kOfShowing, ReadOleObject},
    {"audio", kOfSound, ReadAudio},
    {"frame", kOfShowing, ReadPictureFrame},
    {"modlet_transition", kOfAny, ReadModletTransition},
    {"modlet_erase_transition", kOfInteraction, ReadModletTransition},
    {"path", kOfMotion | kOfShowing, ReadPath},
    {"target", kOfMotion, ReadTarget},
    {"style", kAtLeftEdge, ReadTextStyle},
    {"text", kOfShowing, ReadText},
    {"field_style", kOfInteraction, ReadFieldStyle},
    {"frames", kOfMovie, ReadFrames},
    {"asset", kOfSprite, ReadAsset},
    {"media", kOfSprite, ReadAssetMedia},
    {"events", kOfEvent, ReadEvents},
    {"keywords", kOfAny, ReadKeywords},
    {"word_index", kOfShowing, ReadWordIndex},
    {"link", kOfAny, ReadLink},
    {"known", kOfAny,
     [](const Statement& statement, Icon& icon, Making&) { icon.linkName = statement.Name(1); }},
};

uint16_t SettingValue(const Statement& statement, const SettingName& setting, const DataNames& names) {
    // The bare word switches a yes-or-no setting on. Other types need a value, and At reports it
    // if it is missing.
    if (statement.size() == 1 && setting.type == "bool") return 1;
    const Token& value = statement.At(2);
    if (std::optional<uint16_t> named = ValueOfWord(setting, value.text)) return *named;
    // Only a lone word is refused here. A value such as icon "Title" makes four tokens and goes on
    // to ParseNumber, which looks up the number.
    if (value.kind == Token::Kind::kWord && statement.size() == 3)
        statement.Fail('"' + std::string(setting.word) + "\" cannot be \"" + value.text + '"');
    return static_cast<uint16_t>(ParseNumber(statement.line(), names));
}

}  // namespace

const Token& Statement::At(size_t n) const {
    // The message quotes the last token, so the line must not be empty. Those who read whole
    // blocks skip empty lines first.
    if (n >= tokens_.size()) Fail("something is missing behind \"" + tokens_.back().text + '"');
    return tokens_[n];
}

const Token& Statement::Need(size_t n, Token::Kind kind, const std::string& what) const {
    if (n >= tokens_.size() || tokens_[n].kind != kind)
        Fail(what + " is missing behind \"" + tokens_[0].text + '"');
    return tokens_[n];
}

uint16_t Making::AddRecord(int16_t type, Bytes bytes) {
    // Relies on lastNumber already being past the icons and the named records, so the new number
    // is free.
    piece.records[++piece.lastNumber] = {type, std::move(bytes)};
    return piece.lastNumber;
}

uint8_t Making::ParentType(const Icon& icon) const {
    // Icon numbers start at 1, and 0 means that there is no parent. The icon with number 1 is at
    // index 0.
    return icon.node.parent == 0 ? uint8_t{kNoIcon} : piece.icons[icon.node.parent - 1U].node.type;
}

void Making::SetProperty(Icon& icon, uint16_t id, uint16_t selector, uint16_t value) {
    bool inTypeArea = id >> 8 == 2 || id >> 8 == 4;
    // The low byte of the id is an offset into the type area, which must have room for 2 bytes
    // there. For 0x0212 the offset is 18, so the area grows to at least 20 bytes. It never
    // shrinks.
    if (inTypeArea) icon.typeArea.resize(std::max<size_t>(icon.typeArea.size(), (id & 0xFF) + size_t{2}));
    // The node is given both areas after the resize, so that the property is set with room for it.
    icon.node.kindArea = icon.kindArea;
    icon.node.typeArea = icon.typeArea;
    NodeSetProperty(icon.node, ParentType(icon), id, selector, value);
}

CompiledScript Making::Compile(const Statement& statement, const Icon& icon, std::string_view source,
                               bool expression) {
    if (!options.compile) statement.Fail("no compiler for scripts is at hand");
    auto script = options.compile(scriptNames, MakeId(kPieceSlot, icon.number), source, expression);
    // The compiler's message is thrown again as a mistake of this line, so the author of the text
    // sees where it belongs.
    if (!script) statement.Fail(script.error());
    return *script;
}

void SetItem(const Statement& statement, Icon& icon, uint16_t item, const Bytes& data) {
    if (!ItemSet(icon.items, item, data)) statement.Fail("the icon's data grow too large");
}

void SetRecordList(const Statement& statement, Icon& icon, const std::vector<uint16_t>& records) {
    ByteWriter list;
    // The count includes the zero entry that follows it: records 7 and 9 are written as 3, 0, 7,
    // 9.
    list.U32(static_cast<uint32_t>(1 + records.size()));
    list.U32(0);
    for (uint16_t record : records) list.U32(record);
    SetItem(statement, icon, kRecordListItem, list.bytes());
}

void SetCode(const Statement& statement, Icon& icon, uint16_t item, const CompiledScript& script) {
    SetItem(statement, icon, item, script.code);
    // What the code depends on goes into an item of its own, whose number follows from the code's
    // item. Without dependencies no such item is written.
    if (!script.dependencies.empty()) SetItem(statement, icon, DependencyItemOf(item), script.dependencies);
}

void ReadLine(const Statement& statement, Owners place, Icon& icon, Making& making) {
    for (const LineKind& kind : kLineKinds) {
        // A known word at a wrong place doesn't end the search, because a setting or an item may
        // have the same word there.
        if (statement.Is(kind.word) && (kind.place & place)) return kind.read(statement, icon, making);
    }
    if (const SettingName* setting = FindSetting(statement.Word(), place)) {
        making.SetProperty(icon, setting->id, setting->selector,
                           SettingValue(statement, *setting, making.names));
    } else if (const ItemName* item = FindItem(statement.Word(), place); !item) {
        statement.Fail("what is \"" + std::string(statement.Word()) + "\"?");
    } else if (item->isExpression) {
        SetCode(statement, icon, item->id, making.Compile(statement, icon, statement.Name(2), true));
    } else {
        SetItem(statement, icon, item->id, ParseData(statement.line(), making.names));
    }
}

}  // namespace piece
