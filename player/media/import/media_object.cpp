#include "player/media/import/media_object.h"

#include <algorithm>

#include "player/core/resources.h"
#include "player/display/pictures/picture_play.h"
#include "player/host/runtime/error_map.h"
#include "player/host/services/change_collector.h"
#include "player/script/values/symbols.h"

namespace player {

namespace {

enum class AssetProperty {
    kPlayRate = 1,
    kSize = 2,
    kChannelCount = 4,
    kSampleSize = 5,
    kSampleRate = 6,
    kDataRate = 7,
    kPlayCount = 9,
};

int32_t SymbolOf(AssetProperty property) {
    constexpr int kNames = 8000;
    return SymbolId(LoadResString(static_cast<int>(property), kNames)).id;
}

void SetProperty(const ModletAssetRef& asset, AssetProperty property, int32_t value) {
    (void)ModletSetProperty(asset.asset(), SymbolOf(property), ScriptValue(value));
}

// --- Drawing ---

ZelInk InkOf(InkMode mode) {
    constexpr std::pair<InkMode, ZelInk> kInks[] = {{InkMode::kMatted, ZelInk::kMatte},
                                                    {InkMode::kTransparent, ZelInk::kBackgroundTransparent},
                                                    {InkMode::kInverse, ZelInk::kInverse},
                                                    {InkMode::kErase, ZelInk::kGhost},
                                                    {InkMode::kThroughAlpha, ZelInk::kAlpha},
                                                    {kMattedSilhouette, ZelInk::kInvertMatte},
                                                    {kTransparentSilhouette, ZelInk::kInvertTransparent}};
    const auto* known = std::ranges::find(kInks, mode, &std::pair<InkMode, ZelInk>::first);
    return known == std::end(kInks) ? ZelInk::kCopy : known->second;
}

ZelMMColorSpec SpecOf(Color color) {
    using namespace platform;
    return {static_cast<uint8_t>(Red(color)), static_cast<uint8_t>(Green(color)),
            static_cast<uint8_t>(Blue(color))};
}

// The sprite's info points into this.
struct Showing {
    Showing(const MediaPlace& place, const DrawStyle& style) : source(ZelRectFrom(place.source)) {
        info.bounds = ZelRectFrom(place.destination);
        info.layer = 0;
        info.ink = InkOf(style.mode);
        info.foreground = SpecOf(style.fillForeground);
        info.background = SpecOf(style.fillBackground);
        info.source = &source;
    }
    Showing(const Showing&) = delete;

    ZelRect source;
    ZelMMXSpriteInfo info;
};

// How far something moves into the room that it leaves free: at the start, in the middle or at the end.
Point Aligned(Point room, uint8_t alignment) {
    constexpr int kLastAlignment = 8;
    if (alignment > kLastAlignment) return {};
    return {room.x * (alignment % 3) / 2, room.y * (alignment / 3) / 2};
}

}  // namespace

std::optional<MediaPlace> PlaceMedia(const Rect& natural, const Rect& frame, MediaPlacement placement,
                                     uint8_t alignment) {
    if (placement == MediaPlacement::kScaled) return MediaPlace{natural, frame};
    if (placement > MediaPlacement::kOwnSize) return std::nullopt;
    const bool crops = placement == MediaPlacement::kCropped;
    const int width = crops ? std::min(natural.width(), frame.width()) : natural.width();
    const int height = crops ? std::min(natural.height(), frame.height()) : natural.height();
    const auto within = [&](const Rect& outer) {
        const Point by = Aligned({outer.width() - width, outer.height() - height}, alignment);
        return Rect(0, 0, width, height).Offset(outer.left + by.x, outer.top + by.y);
    };
    return MediaPlace{within(natural), within(frame)};
}

ErrorCode MediaObject::Load(NodeId icon, std::span<const uint8_t> stored) {
    const ErrorCode error = LoadMediaRecord(stored, record_);
    importer = MediaImport(icon, record_.source);
    return error;
}

// --- The plug-in ---

ErrorCode MediaObject::OpenAsset() {
    sprite_ = nullptr;
    asset_ = nullptr;
    ZelRef<IZelMMXAsset> viewer;
    if (const ErrorCode error = importer.Acquire(viewer); error != ErrorCode::kOk) return error;
    const auto asset = std::make_shared<ModletAssetRef>();
    ZelError error = asset->Attach(std::move(viewer));
    if (error == ZelError::kOk) error = asset->asset().StreamInMedia(nullptr);
    if (error == ZelError::kOk) asset_ = asset;
    // A server that is gone is like a file that is gone: the icon does without its medium.
    return !asset_ && importer.HasTransferFailed() ? ErrorCode::kNoSuchFile : ZelErrorToPlayer(error);
}

ErrorCode MediaObject::CreateAsset(const MediaPlay& play, ModletSprite::View view) {
    if (const ErrorCode error = OpenAsset(); error != ErrorCode::kOk) return error;
    if (play.preroll > 0) importer.SetPreroll(play.preroll);
    if (play.rate != kOwnPlayRate) SetAssetPlayRate(play.rate);
    if (play.count != 1) SetProperty(*asset_, AssetProperty::kPlayCount, play.count);
    if (const ZelError error = ModletSprite::Create(asset_, std::move(view), sprite_);
        error != ZelError::kOk) {
        asset_ = nullptr;
        return ZelErrorToPlayer(error);
    }
    if (sprite_->Wants(ZelMMXSpriteCaps::kWantsPause)) sprite_->SendEvent(ZelSpriteEvent::kShown);
    return ErrorCode::kOk;
}

// --- Images ---

std::optional<MediaPlace> MediaObject::Place(const Rect& frame) const {
    Rect natural = sourceRect.value_or(frame);
    if (!sourceRect && asset_) (void)asset_->ModletGetBounds(natural);
    return PlaceMedia(natural, frame, record_.placement, record_.alignment);
}

Rect MediaObject::FitFrame(Rect frame) const {
    if (!asset_) return frame;
    if (Rect own; frame.empty() && asset_->ModletGetBounds(own) == ZelError::kOk)
        frame = MoveRectTo(frame.origin(), own);
    return record_.placement == MediaPlacement::kOwnSize ? Place(frame)->destination : frame;
}

ErrorCode MediaObject::Draw(Canvas& canvas, const Rect& frame, const DrawStyle& style,
                            platform::WindowId window) const {
    const std::optional<MediaPlace> place = Place(frame);
    if (!sprite_ || !place) return ErrorCode::kOk;
    return ZelErrorToPlayer(sprite_->Draw(Showing(*place, style).info, canvas, window));
}

bool MediaObject::ContainsPoint(const Rect& frame, const DrawStyle& style, Point point) const {
    if (!frame.Contains(point)) return false;
    const std::optional<MediaPlace> place = Place(frame);
    return !sprite_ || (place && sprite_->ContainsPoint(Showing(*place, style).info, point));
}

// --- Sounds ---

SoundInfo MediaObject::GetMediaInfo() const {
    const auto read = [this](AssetProperty property) {
        ScriptValue value;
        if (asset_) (void)ModletGetProperty(asset_->asset(), SymbolOf(property), value);
        return ValueToInteger(value);
    };
    using enum AssetProperty;
    return {read(kSize), read(kChannelCount), read(kSampleSize), read(kSampleRate), read(kDataRate)};
}

void MediaObject::SetAssetPlayRate(int32_t rate) const {
    if (asset_) SetProperty(*asset_, AssetProperty::kPlayRate, rate);
}

}  // namespace player
