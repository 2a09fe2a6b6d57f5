// Finds numbers by names of a fixed table, without regard to ASCII case.
#pragma once

#include <string_view>
#include <unordered_map>

#include "player/core/hash_name.h"
#include "player/core/str.h"

namespace player {

class NameIndex {
 public:
    // Rows with a member `name`; empty names cannot be found. Row 0 has the number `first`.
    template <class Row, size_t count>
    NameIndex(const Row (&rows)[count], uint16_t first) {
        for (size_t i = 0; i < count; ++i) {
            if (!rows[i].name.empty()) numbers_.emplace(rows[i].name, static_cast<uint16_t>(first + i));
        }
    }
    uint16_t Find(std::string_view name) const {  // 0: none
        auto found = numbers_.find(name);
        return found == numbers_.end() ? uint16_t{0} : found->second;
    }

 private:
    struct Hash {
        size_t operator()(std::string_view name) const { return HashNameNoCase(name); }
    };
    struct Equal {
        bool operator()(std::string_view a, std::string_view b) const {
            return a.size() == b.size() && StrCompareNoCaseAscii(a, b) == 0;
        }
    };
    std::unordered_map<std::string_view, uint16_t, Hash, Equal> numbers_;
};

}  // namespace player
