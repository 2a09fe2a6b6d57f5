// One image or sound of an icon, from its stored record to the plug-in that draws or plays it. It is loaded, then
// started; an image is then drawn wherever its owner says, and a sound plays. A picture's member, a picture that is
// drawn once and the sound channel each own one.
#pragma once

#include <optional>

#include "player/display/drawing/draw_style.h"
#include "player/host/assets/modlet_asset.h"
#include "player/media/import/media_import.h"
#include "player/media/import/old_sound.h"

namespace player {

constexpr int32_t kOwnPlayRate = 0x10000;

struct MediaPlay {
    int32_t preroll = 0;  // bytes that must have arrived first
    int32_t rate = kOwnPlayRate;
    int32_t count = 1;  // 0: for ever
};

// Which part of an image comes to lie where.
struct MediaPlace {
    Rect source;
    Rect destination;
    friend bool operator==(const MediaPlace&, const MediaPlace&) = default;
};
std::optional<MediaPlace> PlaceMedia(const Rect& natural, const Rect& frame, MediaPlacement placement,
                                     uint8_t alignment);

class MediaObject {
 public:
    ErrorCode Load(NodeId icon, std::span<const uint8_t> stored);
    const MediaRecord& record() const { return record_; }

    MediaImport importer;
    std::optional<Rect> sourceRect;  // the part of the image that counts

    // --- The plug-in. Both drop an earlier one; after a failure there is none. ---
    ErrorCode OpenAsset();  // reads the media, only to be asked about them
    ErrorCode CreateAsset(const MediaPlay& play, ModletSprite::View view = {});
    bool hasAsset() const { return asset_ != nullptr; }

    // --- Images ---
    // A frame without a size, or of an image in its own size, becomes the rectangle that the image covers.
    Rect FitFrame(Rect frame) const;
    // In the style's ink; an image of two colours takes those of its fill.
    ErrorCode Draw(Canvas& canvas, const Rect& frame, const DrawStyle& style,
                   platform::WindowId window) const;
    bool ContainsPoint(const Rect& frame, const DrawStyle& style, Point point) const;

    // --- Sounds ---
    SoundInfo GetMediaInfo() const;
    void SetAssetPlayRate(int32_t rate) const;

 private:
    std::optional<MediaPlace> Place(const Rect& frame) const;

    MediaRecord record_;
    ModletAssetPtr asset_;
    ModletSpritePtr sprite_;
};

}  // namespace player
