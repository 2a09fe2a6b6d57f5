// The data of items and records in a piece's text: widths and values, from one place of a line to its end and on in
// the lines below it.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>

#include "player/core/bytes.h"
#include "tools/piece/piece_text.h"

namespace piece {

struct DataNames {
    std::map<std::string, player::Bytes> data;
    std::map<std::string, uint16_t> records;
    std::map<std::string, uint16_t> icons;
    std::function<std::optional<player::Bytes>(const std::string&)> readFile;
};

// The data behind the line's first "=".
player::Bytes ParseData(const Line& line, const DataNames& names);
// The one number behind it.
uint32_t ParseNumber(const Line& line, const DataNames& names);

}  // namespace piece
