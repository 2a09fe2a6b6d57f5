#include "tools/piece/piece_model.h"

#include <algorithm>

#include "player/store/files/file_spec_list.h"

namespace piece {
namespace {

using namespace player;

constexpr int16_t kTitles = 2;
constexpr int16_t kLinkNameIndex = 4;
constexpr int16_t kLinks = 5;
constexpr int16_t kLinkedNames = 6;
constexpr int16_t kLibraries = 7;
constexpr int16_t kLinkNames = 9;
constexpr int16_t kLibraryFiles = 10;
constexpr int16_t kVariableNames = 11;
constexpr int16_t kInitialValues = 12;
constexpr int16_t kTextStyles = 25;
constexpr int16_t kTitleHashes = 28;

class FileRecordMaker {
 public:
    explicit FileRecordMaker(Piece& piece) : piece_(piece), nodeTable_(kNodeTableSize) {}

    void Add() {
        Bytes titles = Titles();
        StoreU16(nodeTable_.data(), static_cast<uint16_t>(piece_.icons.size() + 1));
        AddPage(0);
        AddOnce(kTitles, std::move(titles));
        if (!HasType(kTextStyles)) AddOnce(kTextStyles, EmptyTextStyles());
        AddVariables();
        if (piece_.hashed) AddOnce(kTitleHashes, TitleHashes());
        AddLinks();
        AddLinkNames();
        for (size_t page = 1; page * kNodesOnPage <= piece_.icons.size(); ++page) AddPage(page);

        for (const auto& [number, record] : piece_.records) {
            if (size_t word = NodeTableWord(record.type)) StoreU16(&nodeTable_[word], number);
        }
        for (auto [at, value] : piece_.words) StoreU16(&nodeTable_[at], value);
        piece_.records[1] = {1, std::move(nodeTable_)};
    }

 private:
    // Numbers of icons name their pictures, so other records take those of the roots or lie behind all icons.
    uint16_t AddOnce(int16_t type, Bytes bytes) {
        uint16_t number = 2;
        while (number < kFirstIcon && piece_.records.contains(number)) ++number;
        if (number == kFirstIcon) number = ++piece_.lastNumber;
        piece_.records[number] = {type, std::move(bytes)};
        return number;
    }

    bool HasType(int16_t type) const {
        return std::ranges::any_of(piece_.records,
                                   [type](const auto& each) { return each.second.type == type; });
    }

    void AddPage(size_t page) {
        size_t first = page * kNodesOnPage;
        size_t count = std::min(piece_.icons.size() + 1 - first, kNodesOnPage);
        std::vector<NodeRecord> nodes(count);
        std::vector<TaggedItemList> lists(count);
        for (size_t i = first == 0 ? 1 : 0; i < count; ++i) {
            Icon& icon = piece_.icons[first + i - 1];
            nodes[i] = icon.node;
            nodes[i].kindArea = icon.kindArea;
            nodes[i].typeArea = icon.typeArea;
            lists[i] = icon.items;
        }
        size_t entry = kPageEntries + page * 8;
        StoreU16(&nodeTable_[entry], AddOnce(kNodePageType, EncodeNodePage(nodes)));
        if (std::ranges::all_of(lists, &TaggedItemList::empty)) return;
        StoreU16(&nodeTable_[entry + 2], AddOnce(kDataPageType, EncodeDataPage(lists)));
    }

    Bytes Titles() {
        GrowBuf titles;
        for (Icon& icon : piece_.icons) {
            if (!icon.title.empty()) icon.node.titleAt = titles.AppendString(icon.title);
        }
        return titles.Detach();
    }

    Bytes TitleHashes() const {
        ByteWriter hashes;
        hashes.U16(0);
        for (const Icon& icon : piece_.icons)
            hashes.U16(icon.title.empty() ? uint16_t{0} : TitleHash(icon.title));
        return hashes.Take();
    }

    static Bytes EmptyTextStyles() {
        ByteWriter styles;
        styles.U16(19);
        styles.U32(0);
        styles.U32(24);
        styles.Zeros(14);
        return styles.Take();
    }

    void AddVariables() {
        if (piece_.variables.empty()) return;
        TaggedItemList names;
        TaggedItemList values;
        uint16_t id = 0;
        for (const Variable& variable : piece_.variables) {
            ++id;
            ItemSetString(names, id, variable.name, true);
            ItemSet(values, id, variable.initialValue, true);
        }
        AddOnce(kVariableNames, names.bytes());
        AddOnce(kInitialValues, values.bytes());
    }

    // An array whose first element counts the others.
    static Bytes Array(const std::vector<Bytes>& elements, size_t elementSize) {
        ByteWriter writer;
        writer.U16(0x8000);
        writer.Zeros(4);
        writer.U32(static_cast<uint32_t>(elements.size()));
        writer.Zeros(elementSize - writer.size());
        for (const Bytes& element : elements) {
            writer.Raw(element);
            writer.Zeros(elementSize - element.size());
        }
        return writer.Take();
    }

    void AddLinks() {
        if (piece_.links.empty()) return;
        std::vector<Bytes> libraries;
        TaggedItemList files;
        for (const std::string& file : piece_.libraries) {
            auto number = static_cast<uint16_t>(libraries.size() + 1);
            FileSpecList stored;
            stored.SetFromSpec(FileSpec(file));
            ItemSet(files, number, stored.Store());
            ByteWriter library;
            library.U16(1);  // in use
            library.U16(number);
            libraries.push_back(library.Take());
        }
        AddOnce(kLinks, Array(piece_.links, 16));
        AddOnce(kLinkedNames, piece_.linkedNames.Detach());
        AddOnce(kLibraries, Array(libraries, 512));
        AddOnce(kLibraryFiles, files.bytes());
    }

    void AddLinkNames() {
        if (std::ranges::all_of(piece_.icons, [](const Icon& icon) { return icon.linkName.empty(); })) return;
        GrowBuf names;
        ByteWriter index;
        index.U32(0);
        for (const Icon& icon : piece_.icons) {
            index.U32(icon.linkName.empty() ? 0 : names.AppendString(icon.linkName) << 8);
        }
        AddOnce(kLinkNameIndex, index.Take());
        AddOnce(kLinkNames, names.Detach());
    }

    Piece& piece_;
    Bytes nodeTable_;
};

}  // namespace

void AddFileRecords(Piece& piece) { FileRecordMaker(piece).Add(); }

}  // namespace piece
