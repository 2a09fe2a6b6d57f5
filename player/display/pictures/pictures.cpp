/*
 * Sets up the bitmap cache, then gives the record cache the functions that measure and trim it;
 * between pieces it clears that cache and the palette.
 */
#include "player/display/pictures/pictures.h"

#include "player/display/drawing/bitmap_cache.h"
#include "player/display/drawing/piece_palette.h"
#include "player/display/pictures/picture_swap.h"
#include "player/store/records/record_cache.h"

namespace player {

void StartPictures() {
    InitBitmapCache(kBitmapCacheEntries);
    GetRecordCache().SetNeighbour(RecordCache::kPictures, {BitmapCacheBytes, TrimBitmapCache});
    StartPictureConversion();
}

void ForgetPiecePictures() {
    FlushBitmapCache();
    DeletePiecePalette();
}

}  // namespace player
