/*
 * Hashes a key text to find its bucket and hands out its one shared copy.
 */
#include "player/host/runtime/string_pool.h"

namespace player {

ZelStringPool::Text* ZelStringPool::Intern(std::string_view text) {
    if (text.size() > kLongestText) return nullptr;
    uint32_t hash = 0;
    for (const char character : text) hash = hash * 33 + static_cast<uint8_t>(character);
    hash *= 33;  // the zero at the end counts
    auto& bucket = buckets_[hash % kBuckets];
    for (const auto& known : bucket)
        if (known->text == text) return known.get();
    // The bucket may grow and move its pointers, but the Text itself stays put.
    bucket.push_back(std::make_unique<Text>(Text{std::string(text), count_++}));
    return bucket.back().get();
}

}  // namespace player
