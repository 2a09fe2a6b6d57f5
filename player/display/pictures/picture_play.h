// Drawing pictures: plainly, through the bitmap cache, as a silhouette, or into a bitmap of their own; and loading
// them ahead. Every call leaves the canvas's state as it found it. What was drawn before an error stays.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>

#include "platform/drawing/metafile.h"
#include "player/display/pictures/picture_stream.h"

namespace player {

// Asked with the rectangle of each shape and bitmap, in the picture's coordinates; false leaves it out. It may make the
// rectangle smaller, and a bitmap whose rows scale evenly is then cut to it. What lies outside the canvas's clip is
// left out without any hook.
using PictureHook = std::function<bool(Rect& rect)>;

// Draws a text, OLE or media record. The canvas is in the picture's coordinates: its window origin has been moved by
// the frame's top-left corner minus the landing point.
using PictureItemDrawer = std::function<PigResult(Canvas& canvas, const PictureItem& item)>;

struct PictPlayRequest {
    std::optional<Point> landing;         // of the frame's top-left corner; nothing: the picture's own place
    Color background = platform::kWhite;  // for shapes in ink mode kErase
    PictureHook hook;
    PictureItemDrawer drawItem;  // without one they are left out
};

PigResult PigDrawPicture(Canvas& canvas, const Picture& picture, const PictPlayRequest& request);
// The same through the bitmap cache. With makeBitmaps, bitmaps that are not there yet are put in.
PigResult RunPictContext(Canvas& canvas, RecordId picture, const PictPlayRequest& request, bool makeBitmaps);

// For pictures that are strips of frames: the part `clip` of the picture comes to lie at `destination`.
// Nothing in the player uses this.
PigResult PlayPictInRect(Canvas& canvas, const Picture& picture, const Rect& destination, const Rect& clip,
                         PictPlayRequest request);
PigResult PlayPictClipped(Canvas& canvas, RecordId picture, const Rect& destination, const Rect& clip,
                          PictPlayRequest request, bool makeBitmaps);

// The picture's silhouette, moved by the offset: inverts what its shapes, bitmaps and items cover.
PigResult PlayPictAtOffset(Canvas& canvas, const Picture& picture, Point offset, NodeId icon);

// --- Loading ahead ---
// Brings the picture, its bitmap records and its media into memory and takes their sizes from the budget; with
// makeBitmaps it makes cached bitmaps in place of the bitmap records. kOverBudget when the budget does not suffice.
PigResult PreloadPicture(RecordId picture, NodeId icon, int32_t& budget, bool makeBitmaps);
PigResult UnloadPictureMedia(RecordId picture, NodeId icon);

// --- Items as their own rooms draw them, where no display object holds them ---
struct PictureOwner {
    static constexpr int kEmbedModeWithoutIcon = 2;
    NodeId icon = 0;                        // for which embedded expressions and media are worked out
    int embedMode = kEmbedModeWithoutIcon;  // how texts show those expressions
};

struct PictureItemHandlers {
    PigResult (*draw)(Canvas& canvas, const PictureItem& item, const PictureOwner& owner) = nullptr;
    PigResult (*preload)(const PictureItem& item, NodeId icon, int32_t& budget) = nullptr;
    PigResult (*unload)(const PictureItem& item, NodeId icon) = nullptr;
};
void SetPictureItemHandlers(PigOpcode opcode, PictureItemHandlers handlers);  // at start-up

// The ink modes with which media are told to draw their silhouette.
constexpr InkMode kMattedSilhouette{0x64};
constexpr InkMode kTransparentSilhouette{0x65};

PictureItemDrawer StandardItemDrawer(PictureOwner owner);
PigResult PlayPictStandard(Canvas& canvas, const Picture& picture, std::optional<Point> landing,
                           PictureOwner owner, Color background = platform::kWhite);

bool FitsABitmap(const Rect& rect);  // a stored rectangle may ask for thousands of megabytes
// On white, of the frame's size. Nothing when drawing fails or the frame is empty or absurdly large.
std::optional<platform::Surface> PictToBitmap(const Picture& picture, PictureOwner owner);
Bytes PictToDib(const Picture& picture, PictureOwner owner);  // empty then
// The same as drawing calls, with the frame's top-left corner at 0,0. Texts are left out.
std::optional<platform::Metafile> PictToMetafile(const Picture& picture, PictureOwner owner);
// Stretches the part `source` of the picture, drawn on white, over the destination. Nothing in the player uses this.
PigResult PictToMemoryDC(Canvas& canvas, const Picture& picture, const Rect& destination, const Rect& source);

}  // namespace player
