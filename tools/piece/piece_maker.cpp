#include "tools/piece/piece_maker.h"

#include <algorithm>

#include "player/store/records/record_file.h"
#include "player/store/records/record_store.h"
#include "tools/piece/piece_data.h"
#include "tools/piece/piece_model.h"

namespace piece {
namespace {

using namespace player;

constexpr uint16_t kScriptItem = 1001;
constexpr uint16_t kTitleItem = 20;
constexpr uint16_t kDependencyOffset = 2000;
constexpr size_t kTypeAreaSize = 16;
constexpr int16_t kPictureRecord = 52;
constexpr const char* kBeginning = "a piece begins with: piece \"TITLE\"";

// By type; the first is no icon.
constexpr std::string_view kIconTypes[] = {
    "none",        "display", "motion", "erase", "interaction", "decision", "map",    "wait",
    "calculation", "movie",   "sound",  "video", "framework",   "navigate", "sprite", "mentorix"};

uint8_t IconTypeOf(std::string_view word) {
    auto type = std::find(std::begin(kIconTypes) + 1, std::end(kIconTypes), word);
    return type == std::end(kIconTypes) ? uint8_t{kNoIcon}
                                        : static_cast<uint8_t>(type - std::begin(kIconTypes));
}

// One line's words. Asking for what isn't there is a mistake of the text.
class Statement {
 public:
    explicit Statement(const Line& line) : line_(line), tokens_(ParseTokens(line)) {}

    bool empty() const { return tokens_.empty(); }
    size_t size() const { return tokens_.size(); }
    const Line& line() const { return line_; }
    std::string_view Word() const { return tokens_[0].text; }
    bool Is(std::string_view word) const { return !tokens_.empty() && tokens_[0].text == word; }
    const std::string& Name(size_t n) const { return Need(n, Token::Kind::kText, "a text in quotes").text; }
    uint16_t Number(size_t n) const {
        return static_cast<uint16_t>(Need(n, Token::Kind::kNumber, "a number").number);
    }
    const Token& At(size_t n) const { return tokens_[n]; }
    [[noreturn]] void Fail(const std::string& text) const { throw TextError{line_.number, text}; }

 private:
    const Token& Need(size_t n, Token::Kind kind, const std::string& what) const {
        if (n >= tokens_.size() || tokens_[n].kind != kind)
            Fail(what + " is missing behind \"" + tokens_[0].text + '"');
        return tokens_[n];
    }

    const Line& line_;
    std::vector<Token> tokens_;
};

class Maker {
 public:
    Maker(const std::vector<Line>& lines, const MakeOptions& options) : lines_(lines), options_(options) {
        names_.readFile = options.readFile;
    }

    Piece Make() {
        // All names first: data and scripts may use what comes later.
        PlanFile();
        PlanBranches(lines_, piece_.root);
        piece_.lastNumber = static_cast<uint16_t>(piece_.icons.size());
        for (const Line& line : lines_) PlanNames(Statement(line));
        for (const Line& line : lines_) ReadRecord(Statement(line));
        ReadSettings(piece_.icons[piece_.root - 1u]);
        for (size_t i = kFirstIcon - 1; i < piece_.icons.size(); ++i) ReadSettings(piece_.icons[i]);
        AddFileRecords(piece_);
        return std::move(piece_);
    }

 private:
    void PlanFile() {
        auto first = std::ranges::find_if(lines_, [](const Line& line) { return !Statement(line).empty(); });
        if (first == lines_.end()) throw TextError{1, kBeginning};
        Statement file(*first);
        if (!file.Is("piece") && !file.Is("library")) file.Fail(kBeginning);
        if (file.Is("library")) {
            piece_.form.type = kLibraryFile;
            piece_.root = 2;
        }
        for (unsigned number = 1; number < kFirstIcon; ++number) AddIcon(*first, kMapIcon, 0);
        ItemSetString(piece_.icons[piece_.root - 1u].items, kTitleItem, file.Name(1));
    }

    Icon& AddIcon(const Line& line, uint8_t type, uint8_t kind) {
        if (piece_.icons.size() + 1 >= kPageCount * kNodesOnPage)
            throw TextError{line.number, "too many icons"};
        Icon& icon = piece_.icons.emplace_back();
        icon.line = &line;
        icon.number = static_cast<uint16_t>(piece_.icons.size());
        icon.node.type = type;
        icon.node.kind = kind;
        icon.kindArea.resize(kKindAreaSizes[kind]);
        icon.typeArea.resize(kTypeAreaSize);
        return icon;
    }

    // The icons among the lines, and what hangs on them. Gives the first.
    uint16_t PlanSiblings(const std::vector<Line>& lines, uint16_t parent) {
        uint16_t first = 0;
        Icon* previous = nullptr;
        for (const Line& line : lines) {
            Statement statement(line);
            uint8_t type = statement.empty() ? uint8_t{kNoIcon} : IconTypeOf(statement.Word());
            if (type == kNoIcon) continue;
            uint8_t kind = statement.size() > 2 ? static_cast<uint8_t>(statement.Number(3) & 15) : uint8_t{0};
            Icon& icon = AddIcon(line, type, kind);
            icon.node.parent = parent;
            if (statement.size() > 1) icon.title = statement.Name(1);
            if (!icon.title.empty()) names_.icons.emplace(icon.title, icon.number);
            (previous ? previous->node.nextSibling : first) = icon.number;
            previous = &icon;
            PlanBranches(line.block, icon.number);
        }
        return first;
    }

    void PlanBranches(const std::vector<Line>& lines, uint16_t number) {
        uint16_t first = PlanSiblings(lines, number);
        Icon& icon = piece_.icons[number - 1u];
        icon.node.firstChild = first;
        for (const Line& line : lines) {
            Statement list(line);
            if (!list.Is("list")) continue;
            uint16_t which = list.Number(1);
            if (icon.node.type != kFrameworkIcon || (which != 3 && which != 4)) {
                list.Fail("only a framework has lists, 3 and 4");
            }
            StoreU16(&icon.typeArea[which == 3 ? 0 : 2], PlanSiblings(line.block, number));
        }
    }

    void PlanNames(const Statement& statement) {
        if (statement.Is("record")) names_.records[statement.Name(1)] = ++piece_.lastNumber;
        if (statement.Is("variable")) {
            if (statement.size() < 2) statement.Fail("the variable's name is missing");
            scriptNames_.variables.push_back(statement.At(1).text);
        }
    }

    void ReadRecord(const Statement& statement) {
        if (statement.Is("data")) {
            names_.data[statement.Name(1)] = ParseData(statement.line(), names_);
        } else if (statement.Is("variable")) {
            piece_.variables.push_back({statement.At(1).text, InitialValue(statement)});
        } else if (statement.Is("record")) {
            auto type = static_cast<int16_t>(statement.Number(3));
            piece_.records[names_.records[statement.Name(1)]] = {type, RecordData(statement)};
        }
    }

    Bytes RecordData(const Statement& statement) const {
        if (statement.size() > 4) return ParseData(statement.line(), names_);
        TaggedItemList list;
        for (const Line& line : statement.line().block) {
            Statement item(line);
            if (!item.empty() && !ItemSet(list, item.Number(1), ParseData(line, names_), true))
                item.Fail("no item");
        }
        return list.bytes();
    }

    // A script value as files keep it: its type in the second byte, texts of up to 7 characters at 8, longer ones in
    // a record of their own.
    Bytes InitialValue(const Statement& statement) {
        constexpr uint8_t kTextInRecord = 2;
        Bytes cell(16);
        cell[1] = 1;
        if (statement.size() < 4) return cell;
        const Token& value = statement.At(3);
        if (value.kind == Token::Kind::kNumber) {
            StoreU32(&cell[2], static_cast<uint32_t>(value.number));
            return cell;
        }
        if (value.kind == Token::Kind::kReal) {
            ByteWriter real;
            real.F64(value.real);
            cell[1] = 2;
            std::ranges::copy(real.bytes(), cell.begin() + 2);
            return cell;
        }
        bool typed = value.kind == Token::Kind::kWord;
        const std::string& text = statement.Name(typed ? 4 : 3);
        cell[1] = !typed ? 0 : value.text == "list" ? 19 : 20;
        StoreU32(&cell[4], static_cast<uint32_t>(text.size() + 1));
        if (text.size() < 8) {
            std::ranges::copy(text, cell.begin() + 8);
            return cell;
        }
        Bytes record(text.begin(), text.end());
        record.push_back(0);
        cell[2] = kTextInRecord;
        StoreU16(&cell[8], ++piece_.lastNumber);
        piece_.records[piece_.lastNumber] = {kAnyRecordType, std::move(record)};
        return cell;
    }

    void ReadSettings(Icon& icon) {
        for (const Line& line : icon.line->block) {
            Statement statement(line);
            if (statement.empty() || statement.Is("list") || IconTypeOf(statement.Word()) != kNoIcon)
                continue;
            bool isFile = icon.number == piece_.root && ReadFileSetting(statement);
            if (!isFile && !ReadSetting(statement, icon)) {
                statement.Fail("what is \"" + std::string(statement.Word()) + "\"?");
            }
        }
    }

    bool ReadFileSetting(const Statement& statement) {
        if (statement.Is("order")) {
            piece_.form.order =
                statement.size() == 2 && statement.At(1).text == "big" ? ByteOrder::kBig : ByteOrder::kLittle;
        } else if (statement.Is("packed")) {
            piece_.form.packed = true;
        } else if (statement.Is("writable")) {
            piece_.form.writable = true;
        } else if (statement.Is("unhashed")) {
            piece_.hashed = false;
        } else if (statement.Is("word")) {
            piece_.words[std::min<size_t>(statement.Number(1), kNodeTableSize - 2)] =
                static_cast<uint16_t>(ParseNumber(statement.line(), names_));
        } else {
            return false;
        }
        return true;
    }

    bool ReadSetting(const Statement& statement, Icon& icon) {
        const Line& line = statement.line();
        if (statement.Is("property")) {
            auto value = static_cast<uint16_t>(ParseNumber(line, names_));
            SetProperty(icon, statement.Number(1), statement.Number(2), value);
        } else if (statement.Is("item")) {
            SetItem(statement, icon, statement.Number(1), ParseData(line, names_));
        } else if (statement.Is("picture")) {
            piece_.records[icon.number] = {kPictureRecord, ParseData(line, names_)};
        } else if (statement.Is("script")) {
            Compile(statement, icon, kScriptItem, BlockText(line), false);
            icon.node.flagA = true;  // it runs when the icon is entered
        } else if (statement.Is("expression")) {
            Compile(statement, icon, statement.Number(1), statement.Name(3), true);
        } else if (statement.Is("link")) {
            AddLink(statement, icon);
        } else if (statement.Is("known")) {
            icon.linkName = statement.Name(1);
        } else {
            return false;
        }
        return true;
    }

    static void SetProperty(Icon& icon, uint16_t id, uint16_t spec, uint16_t value) {
        if (id == 0 && spec == 1) icon.node.flagA = value & 1;
        if (id == 0 && spec == 9) icon.node.flagB = value & 1;
        bool inTypeArea = id >> 8 == 2 || id >> 8 == 4;
        if (inTypeArea) icon.typeArea.resize(std::max<size_t>(icon.typeArea.size(), (id & 0xFF) + size_t{2}));
        icon.node.kindArea = icon.kindArea;
        icon.node.typeArea = icon.typeArea;
        NodeSetProperty(icon.node, id, spec, value);
    }

    static void SetItem(const Statement& statement, Icon& icon, uint16_t item, const Bytes& data) {
        if (!ItemSet(icon.items, item, data)) statement.Fail("the icon's data grow too large");
    }

    void Compile(const Statement& statement, Icon& icon, uint16_t item, const std::string& source,
                 bool expression) {
        if (!options_.compile) statement.Fail("no compiler for scripts is at hand");
        if (scriptNames_.icons.empty()) {
            for (const Icon& each : piece_.icons) {
                if (!each.title.empty())
                    scriptNames_.icons.push_back({MakeId(kPieceSlot, each.number), each.title});
            }
        }
        auto script = options_.compile(scriptNames_, MakeId(kPieceSlot, icon.number), source, expression);
        if (!script) statement.Fail(script.error());
        SetItem(statement, icon, item, script->code);
        if (!script->dependencies.empty()) {
            SetItem(statement, icon, static_cast<uint16_t>(item + kDependencyOffset), script->dependencies);
        }
    }

    void AddLink(const Statement& statement, Icon& icon) {
        uint8_t type = icon.node.type;
        if (type != kDisplayIcon && type != kInteractionIcon && type != kCalculationIcon &&
            type != kMovieIcon && type != kSoundIcon) {
            statement.Fail("an icon of this type cannot live in a library");
        }
        auto library = std::ranges::find(piece_.libraries, statement.Name(1));
        if (library == piece_.libraries.end()) library = piece_.libraries.insert(library, statement.Name(1));
        ByteWriter link;
        link.U32(1);  // in use
        link.U16(static_cast<uint16_t>(library - piece_.libraries.begin() + 1));
        link.U16(statement.Number(2));
        link.U16(type);
        link.U16(0);
        link.U32(statement.size() > 3 ? piece_.linkedNames.AppendString(statement.Name(3)) : 0);
        piece_.links.push_back(link.Take());
        SetProperty(icon, 0x400, 2, static_cast<uint16_t>(piece_.links.size()));
    }

    const std::vector<Line>& lines_;
    const MakeOptions& options_;
    Piece piece_;
    DataNames names_;
    PieceNames scriptNames_;
};

// What the store reads back must be what went in.
void CompareWithStore(const Piece& piece, const Bytes& file) {
    auto records = RecordFile::Open(std::make_unique<MemoryFile>(file), {.type = piece.form.type});
    for (const auto& [number, record] : piece.records) {
        ErrorCode error = records ? ErrorCode::kOk : records.error();
        std::optional<Bytes> read = records ? (*records)->LoadCopy(number, error) : std::nullopt;
        if (read.value_or(Bytes()) != record.bytes) {
            throw TextError{0, "record " + std::to_string(number) + " does not read back, error " +
                                   std::to_string(Number(error))};
        }
    }
}

}  // namespace

platform::Result<Bytes, TextError> MakePiece(std::string_view text, const MakeOptions& options) {
    try {
        std::vector<Line> lines = ParseLines(text);
        Piece piece = Maker(lines, options).Make();
        Bytes file;
        ErrorCode error = EncodeRecordFile(piece.records, piece.form, file);
        if (error != ErrorCode::kOk) {
            return TextError{1, "a record has no big-endian form, error " + std::to_string(Number(error))};
        }
        CompareWithStore(piece, file);
        return file;
    } catch (const TextError& error) {
        return error;
    }
}

}  // namespace piece
