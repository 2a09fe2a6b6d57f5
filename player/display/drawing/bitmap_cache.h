// Bitmaps of pictures, kept as the screen needs them: stretched, of its depth, with their masks. The cache holds a
// fixed number of them and drops the one that was used longest ago; the record cache has it trimmed when memory is
// short. An entry is shared with whoever draws it, so it may be dropped at any time.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "platform/drawing/canvas.h"
#include "player/core/geometry.h"
#include "player/store/records/record_id.h"

namespace player {

struct CachedBitmap {
    std::optional<platform::Surface> mask;   // its ones turn white before the image is drawn
    std::optional<platform::Surface> image;  // one of the two is always there
    platform::RasterOp operation = platform::kSrcCopy;
    Rect destination;        // in the picture's coordinates
    bool cutsToHook = true;  // see PictureHook
    Rect frame;              // the picture's, which lets it be drawn without its record

    uint64_t bytes() const;
};

// A picture's bitmaps are its variants 1, 2 and so on. This one stands for a picture that holds nothing else.
constexpr int kWholePicture = 0;
constexpr int kBitmapCacheEntries = 40;

void InitBitmapCache(int entries);  // empties it; 0 or less: nothing is cached
bool BitmapCacheReady();

bool AddToBitmapCache(RecordId picture, int variant, CachedBitmap bitmap);  // replaces one of the same key
std::shared_ptr<const CachedBitmap> LookupBitmapCache(RecordId picture, int variant);
void RemoveFromBitmapCache(RecordId picture);
// Forgets what stood for the whole picture, and lets its first bitmap do so.
void ForgetCachedPicture(RecordId picture);

uint64_t BitmapCacheBytes();
uint64_t TrimBitmapCache(uint64_t bytes);  // drops at least so many if it can; tells how many it dropped
bool FlushBitmapCache();                   // true when there was something to drop

}  // namespace player
