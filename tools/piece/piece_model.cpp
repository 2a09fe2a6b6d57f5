/*
 * Adds to a Piece the records that describe its icons, titles, variables and library links, and
 * the node table by which they are found. A FileRecordMaker works once over the Piece it refers
 * to: its steps encode a part, store it in piece_.records through AddOnce and leave the record's
 * number in nodeTable_. Titles are laid out before the pages, because encoding a page copies the
 * title places. The node table itself is stored last, when the other numbers are known.
 */
#include "tools/piece/piece_model.h"

#include <algorithm>

#include "player/store/files/file_spec_list.h"

namespace piece {
namespace {

using namespace player;

class FileRecordMaker {
 public:
    explicit FileRecordMaker(Piece& piece) : piece_(piece), nodeTable_(kNodeTableSize) {}

    // Titles() has to run before the first AddPage, since it writes titleAt into the nodes that
    // AddPage encodes. The count is one more than the icons because number 0 is counted though no
    // icon has it: 5 icons give 6.
    void Add() {
        Bytes titles = Titles();
        StoreU16(&nodeTable_[kNodeCountWord], static_cast<uint16_t>(piece_.icons.size() + 1));
        AddPage(0);
        AddOnce(kTitlesRecord, std::move(titles));
        if (!HasType(kTextStylesRecord)) AddOnce(kTextStylesRecord, EmptyTextStyles());
        AddVariables();
        if (piece_.hashed) AddOnce(kTitleHashesRecord, TitleHashes());
        AddLinks();
        AddLinkNames();
        // Page 0 begins with the unused number 0, so kNodesOnPage - 1 icons fill it and one more
        // opens page 1. Hence the comparison with `<=`: the last icon's number equals
        // icons.size().
        for (size_t page = 1; page * kNodesOnPage <= piece_.icons.size(); ++page) AddPage(page);

        // Records are visited by rising number, so where several share a type that has a word, the
        // highest number stays in it. This also enters records that the piece's text gave, not
        // just those made here.
        for (const auto& [number, record] : piece_.records) {
            if (size_t word = NodeTableWord(record.type)) StoreU16(&nodeTable_[word], number);
        }
        // Words set by the text come after the computed ones and so replace them.
        for (auto [at, value] : piece_.words) StoreU16(&nodeTable_[at], value);
        piece_.records[kNodeTableNumber] = {kNodeTableRecord, std::move(nodeTable_)};
    }

 private:
    // Numbers of icons name their pictures, so other records take those of the roots or lie behind all icons.
    uint16_t AddOnce(int16_t type, Bytes bytes) {
        // The free numbers 2 to 6 are used up first, then those after lastNumber. With a picture
        // at 2, the first record made here gets 3; once 2 to 6 are taken and lastNumber is 12, the
        // next gets 13. lastNumber must therefore already cover the numbers of icons and named
        // records, or the assignment below would replace one of them.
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
        // Entry i of a page stands for number first + i, whose icon is at index first + i - 1.
        // Page 0 leaves its entry 0 blank, which also keeps that index from falling below zero.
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
        StoreU16(&nodeTable_[PageTableWord(page, kNodePageRecord)],
                 AddOnce(kNodePageRecord, EncodeNodePage(nodes)));
        AddSlices(page, count, kWordIndexPageRecord, &Icon::wordIndex);
        AddSlices(page, count, kKeywordPageRecord, &Icon::keywords);
        // A page whose icons have no items gets no data record, and its word keeps its initial
        // value. The slices are added before this return because they don't depend on items.
        if (std::ranges::all_of(lists, &TaggedItemList::empty)) return;
        StoreU16(&nodeTable_[PageTableWord(page, kDataPageRecord)],
                 AddOnce(kDataPageRecord, EncodeDataPage(lists)));
    }

    // A table of offsets, and each node's slice behind it.
    void AddSlices(size_t page, size_t count, int16_t type, Bytes Icon::*slice) {
        // The table has one offset more than a page has nodes, so slice i ends where offset i + 1
        // points. If node 1 alone has 5 bytes, offsets 0 and 1 are kTableSize and the later ones
        // kTableSize + 5. Entries past the last icon repeat the end, and nothing is stored when no
        // icon has a slice.
        constexpr size_t kTableSize = (kNodesOnPage + 1) * sizeof(uint32_t);
        ByteWriter record, slices;
        for (size_t i = 0; i <= kNodesOnPage; ++i) {
            record.U32(static_cast<uint32_t>(kTableSize + slices.size()));
            size_t number = page * kNodesOnPage + i;
            if (number != 0 && i < count) slices.Raw(piece_.icons[number - 1].*slice);
        }
        if (slices.size() == 0) return;
        record.Raw(slices.bytes());
        StoreU16(&nodeTable_[PageTableWord(page, type)], AddOnce(type, record.Take()));
    }

    Bytes Titles() {
        // Leaves in the node of each titled icon the place that AppendString returns for its
        // title; a node without a title is not touched.
        GrowBuf titles;
        for (Icon& icon : piece_.icons) {
            if (!icon.title.empty()) icon.node.titleAt = titles.AppendString(icon.title);
        }
        return titles.Detach();
    }

    Bytes TitleHashes() const {
        // The leading zero stands for number 0, so the hash of icon n is the word at byte 2n.
        // Untitled icons get a zero to keep the later ones in place.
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
        // Ids count from 1 in the order of declaration, as they do in PieceNames, and a variable
        // has the same id in both lists. Reordering the variables would make compiled scripts
        // refer to others.
        if (piece_.variables.empty()) return;
        TaggedItemList names;
        TaggedItemList values;
        uint16_t id = 0;
        for (const Variable& variable : piece_.variables) {
            ++id;
            ItemSetString(names, id, variable.name, true);
            ItemSet(values, id, variable.initialValue, true);
        }
        AddOnce(kVariableNamesRecord, names.bytes());
        AddOnce(kVariableValuesRecord, values.bytes());
    }

    // An array whose first element counts the others.
    static Bytes Array(const std::vector<Bytes>& elements, size_t elementSize) {
        // The counting element takes 10 bytes before its padding, so elementSize must be at least
        // 10 and no element may be longer than it; the subtractions are unsigned. Three links of
        // 16 bytes give 4 * 16 = 64 bytes.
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
        // Without links none of the four records is written, even if libraries are listed. A
        // library's number is its position from 1; it is the id of its file in the list and also
        // its element in the array, since element 0 holds the count.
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
        AddOnce(kLinksRecord, Array(piece_.links, 16));
        AddOnce(kLinkedNamesRecord, piece_.linkedNames.Detach());
        AddOnce(kLibrariesRecord, Array(libraries, 512));
        AddOnce(kLibraryFilesRecord, files.bytes());
    }

    void AddLinkNames() {
        // The index has 4 bytes for each number, 0 included. A name's place is stored above a zero
        // low byte: place 5 becomes 0x500. Icons without a link name get 0.
        if (std::ranges::all_of(piece_.icons, [](const Icon& icon) { return icon.linkName.empty(); })) return;
        GrowBuf names;
        ByteWriter index;
        index.U32(0);
        for (const Icon& icon : piece_.icons) {
            index.U32(icon.linkName.empty() ? 0 : names.AppendString(icon.linkName) << 8);
        }
        AddOnce(kLinkNameIndexRecord, index.Take());
        AddOnce(kLinkNamesRecord, names.Detach());
    }

    Piece& piece_;
    Bytes nodeTable_;
};

}  // namespace

// Expects the pictures and the records of the text to be in place already. It is meant to run once
// per piece: a second run would store further copies under new numbers.
void AddFileRecords(Piece& piece) { FileRecordMaker(piece).Add(); }

}  // namespace piece
