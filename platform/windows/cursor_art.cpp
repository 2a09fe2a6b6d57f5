// The pointer's shapes: resources/cursors/NUMBER.txt, read on first use.
#include <map>
#include <string>

#include "platform/drawing/art.h"
#include "platform/windows/cursors.h"

namespace platform {

namespace {

// Turns a picture into the two masks. Pixels beyond a smaller picture become transparent, and what
// exceeds the masks' size is cut off.
std::shared_ptr<const Cursor> CursorFromArt(const Art& art) {
    auto cursor = std::make_shared<Cursor>();
    cursor->hotSpot = art.hotSpot;
    for (int y = 0; y < cursor->keep.height(); ++y) {
        for (int x = 0; x < cursor->keep.width(); ++x) {
            bool inside = x < art.picture.width() && y < art.picture.height();
            uint32_t value = inside ? art.picture.PixelAt(x, y) : 0;
            // As (keep, flip): transparent is (1, 0), inverting (1, 1), white (0, 1), and every
            // other colour (0, 0), which is black.
            bool isColor = value != 0 && value != kArtInvert;
            bool isWhite = isColor && art.picture.ColorAt(x, y) == kWhite;
            cursor->keep.SetPixelAt(x, y, isColor ? 0 : 1);
            cursor->flip.SetPixelAt(x, y, isWhite || value == kArtInvert ? 1 : 0);
        }
    }
    return cursor;
}

}  // namespace

std::shared_ptr<const Cursor> LoadCursor(int number) {
    static std::map<int, std::shared_ptr<const Cursor>> loaded;
    auto found = loaded.find(number);
    if (found != loaded.end()) return found->second;
    std::optional<Art> art = LoadArt("cursors/" + std::to_string(number) + ".txt");
    std::shared_ptr<const Cursor> cursor = art ? CursorFromArt(*art) : nullptr;
    // A failed load is remembered as null too, so a missing file is looked for once. Later calls
    // share the same cursor.
    loaded.emplace(number, cursor);
    return cursor;
}

}  // namespace platform
