#include "player/store/files/file_spec_table.h"

#include <algorithm>
#include <deque>
#include <optional>

namespace player {
namespace {

std::deque<std::optional<FileSpec>> table;  // number n stands at n - 1

}  // namespace

FileSpecHandle NewFileSpec(FileSpec spec) {
    auto place = std::find(table.begin(), table.end(), std::nullopt);
    if (place == table.end()) place = table.insert(place, std::nullopt);
    *place = std::move(spec);
    return static_cast<FileSpecHandle>(place - table.begin() + 1);
}

void FreeFileSpec(FileSpecHandle handle) {
    if (HandleToFileSpec(handle)) table[handle - 1].reset();
}

FileSpec* HandleToFileSpec(FileSpecHandle handle) {
    if (handle == 0 || handle > table.size() || !table[handle - 1]) return nullptr;
    return &*table[handle - 1];
}

void FreeFileSpecTable() { table.clear(); }

}  // namespace player
