/*
 * Keeps bitmaps in one map, ordered by picture and then variant, with a counter that stamps an
 * entry when it is added or looked up. The entry with the lowest stamp goes first, both when an
 * add exceeds the capacity and when memory is trimmed. Nothing is stored until InitBitmapCache has
 * set a capacity above 0.
 */
#include "player/display/drawing/bitmap_cache.h"

#include <algorithm>
#include <map>

namespace player {

namespace {

struct Entry {
    std::shared_ptr<const CachedBitmap> bitmap;
    uint64_t lastUse = 0;
};

using Key = std::pair<RecordId, int>;
std::map<Key, Entry> entries;
size_t capacity = 0;
uint64_t uses = 0;

// Needs at least one entry, since it dereferences the minimum; both callers see to that.
uint64_t DropOldest() {
    auto oldest =
        std::ranges::min_element(entries, {}, [](const auto& entry) { return entry.second.lastUse; });
    const uint64_t bytes = oldest->second.bitmap->bytes();
    entries.erase(oldest);
    return bytes;
}

uint64_t BytesOf(const std::optional<platform::Surface>& surface) {
    return surface ? static_cast<uint64_t>(surface->stride()) * static_cast<uint64_t>(surface->height()) : 0;
}

}  // namespace

uint64_t CachedBitmap::bytes() const { return BytesOf(image) + BytesOf(mask); }

void InitBitmapCache(int count) {
    entries.clear();
    capacity = static_cast<size_t>(std::max(count, 0));
}

bool BitmapCacheReady() { return capacity > 0; }

bool AddToBitmapCache(RecordId picture, int variant, CachedBitmap bitmap) {
    if (!BitmapCacheReady()) return false;
    entries[{picture, variant}] = {std::make_shared<const CachedBitmap>(std::move(bitmap)), ++uses};
    // An add grows the map by one at most, so one drop is enough, and its newest stamp protects
    // the entry just added.
    if (entries.size() > capacity) DropOldest();
    return true;
}

std::shared_ptr<const CachedBitmap> LookupBitmapCache(RecordId picture, int variant) {
    auto found = entries.find({picture, variant});
    if (found == entries.end()) return nullptr;
    found->second.lastUse = ++uses;
    return found->second.bitmap;
}

void RemoveFromBitmapCache(RecordId picture) {
    std::erase_if(entries, [&](const auto& entry) { return entry.first.first == picture; });
}

void ForgetCachedPicture(RecordId picture) {
    entries.erase({picture, kWholePicture});
    // Finds the lowest variant left: of 0, 1 and 2, the old 0 goes, 1 becomes 0 and 2 stays. The
    // stamp moves along, so this does not count as a use.
    auto first = entries.lower_bound({picture, kWholePicture});
    if (first == entries.end() || first->first.first != picture) return;
    Entry entry = std::move(first->second);
    entries.erase(first);
    entries[{picture, kWholePicture}] = std::move(entry);
}

uint64_t BitmapCacheBytes() {
    uint64_t bytes = 0;
    for (const auto& [key, entry] : entries) bytes += entry.bitmap->bytes();
    return bytes;
}

uint64_t TrimBitmapCache(uint64_t bytes) {
    uint64_t dropped = 0;
    while (dropped < bytes && !entries.empty()) dropped += DropOldest();
    return dropped;
}

// The capacity stays, so bitmaps can be added again at once.
bool FlushBitmapCache() { return !std::exchange(entries, {}).empty(); }

}  // namespace player
