// Key texts of dictionaries, each kept once, as long as the session or any dictionary lives. So dictionaries compare keys by
// address. Plug-ins get these addresses too and may give them back as keys.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace player {

class ZelStringPool : public std::enable_shared_from_this<ZelStringPool> {
 public:
    static constexpr size_t kBuckets = 71;  // the order of texts in the cache file follows from it
    static constexpr size_t kLongestText = 259;

    struct Text {
        const std::string text;
        const uint32_t order;  // texts are numbered as they come; dictionaries sort by it
        int32_t storedId = 0;  // in the cache file that is being written
    };

    Text* Intern(std::string_view text);  // null when it is too long
    const std::array<std::vector<std::unique_ptr<Text>>, kBuckets>& buckets() const { return buckets_; }

 private:
    std::array<std::vector<std::unique_ptr<Text>>, kBuckets> buckets_;  // the newest last
    uint32_t count_ = 0;
};

}  // namespace player
