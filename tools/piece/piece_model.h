// A piece on its way from text to file: its icons as the player knows them, and what belongs to the file as a whole.
#pragma once

#include <deque>
#include <map>
#include <string>
#include <vector>

#include "player/core/grow_buf.h"
#include "player/core/item_list.h"
#include "player/store/icons/node_page.h"
#include "tools/piece/piece_records.h"
#include "tools/piece/piece_text.h"

namespace piece {

constexpr unsigned kFirstIcon = 7;  // the numbers below belong to roots

struct Icon {
    const Line* line = nullptr;
    uint16_t number = 0;
    std::string title;
    std::string linkName;     // by which links of other files find it
    player::NodeRecord node;  // without its areas, which are here:
    player::Bytes kindArea;
    player::Bytes typeArea;
    player::TaggedItemList items;
    player::Bytes wordIndex;
    player::Bytes keywords;
};

struct Variable {
    std::string name;
    player::Bytes initialValue;  // 16 bytes
};

struct Piece {
    FileForm form;
    uint16_t root = 1;  // 2 in a library
    bool hashed = true;
    std::deque<Icon> icons;  // number n stands at n - 1
    std::vector<Variable> variables;
    std::map<size_t, uint16_t> words;  // of the node table, by place
    FileRecords records;               // pictures, and what the text gives
    uint16_t lastNumber = 0;           // taken by an icon or a named record

    // Links to icons of libraries
    std::vector<std::string> libraries;  // their files
    std::vector<player::Bytes> links;    // 16 bytes each
    player::GrowBuf linkedNames;
};

// Adds everything that a file has beside its pictures: the node table and the records that it names.
void AddFileRecords(Piece& piece);

}  // namespace piece
