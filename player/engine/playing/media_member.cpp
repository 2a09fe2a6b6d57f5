/*
 * Puts imported images on the screen, either as lasting objects of the presentation or drawn once
 * from a picture's items. Both ways load the item's record first and create the asset from it
 * afterwards. A lasting member saves and restores itself, and makes its asset anew when the
 * expression that names its file changes. The rest describes media for scripts and keeps the
 * preroll, which is read each time a member creates its asset. StartMediaMembers has to run before
 * any of this can be reached, as it registers the makers and handlers.
 */
#include "player/engine/playing/media_member.h"

#include "player/core/str.h"
#include "player/display/objects/object_codec.h"
#include "player/display/objects/screen_pass.h"
#include "player/display/pictures/picture_play.h"
#include "player/engine/playing/sound_channel.h"
#include "player/engine/showing/display_functions.h"
#include "player/engine/showing/display_icon.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/script_host.h"
#include "player/script/language/embedded_value.h"
#include "player/script/language/variable_table.h"
#include "player/store/icons/node_record.h"
#include "player/store/pieces/library_links.h"

namespace player {

namespace {

ErrorCode LoadItem(const PictureItem& item, NodeId icon, MediaObject& media) {
    // A picture without an icon, as a button's, still has its records in its own file.
    const ErrorCode error = media.Load(icon != 0 ? icon : MakeId(item.slot, kPieceRootNumber), item.body);
    // The source rectangle is taken only if the item has one and the record's header is at least
    // kHeader; otherwise sourceRect stays as it was.
    if (item.hasSource && media.record().header >= MediaRecord::kHeader) media.sourceRect = item.source;
    return error;
}

// --- On the presentation ---

class MediaMember final : public DisplayObject {
 public:
    // A missing file is no failure here: the member is made without its image and can still get it
    // when the file's expression changes. Any other error gives the member up. The number counts
    // from 1, since 0 stands for not known.
    ErrorCode Create(const MemberSource& source) {
        pass = source.pass;
        bounds = source.rect;
        style_ = source.style;
        number_ = source.index + 1;
        ErrorCode error = LoadItem(source, source.icon, media_);
        if (error == ErrorCode::kOk) error = CreateAsset();
        if (error != ErrorCode::kOk && error != ErrorCode::kNoSuchFile) return error;
        if (source.updatesVariables) WatchMediaFile(media_.importer);
        return ErrorCode::kOk;
    }

    void Draw(Canvas& canvas, DrawPasses) override {
        if (!redrawSelf.SelectClip(bounds, canvas)) return;
        (void)media_.Draw(canvas, bounds, style_, pass == kWindowPass ? ScreenWindow() : platform::kNoWindow);
    }
    bool HitTest(Point point) override { return !erased && media_.ContainsPoint(bounds, style_, point); }
    std::optional<ObjectCursor> CursorAt(Point point) override {
        return HitTest(point) ? std::optional(ObjectCursor()) : std::nullopt;
    }

    // The new value itself is not used; it only says that the asset must be made again.
    // CreateAsset may change the bounds, so the area is invalidated before it for the old place
    // and after it for the new one.
    void ExpressionChanged(uint16_t item, const ScriptValue&) override {
        const MediaSource& source = media_.importer.source();
        if (source.kind != MediaKind::kFile || source.property != item) return;
        InvalidateBelow();
        (void)CreateAsset();
        InvalidateBelow();
    }
    void Erase() override {
        RescanTriggers(TriggerKind::kMediaObject, media_.importer.icon());
        DisplayObject::Erase();
    }

    ObjectClass objectClass() const override { return ObjectClass::kMedia; }
    // Restore reads in this same order. The source rectangle is written even when there is none,
    // after a flag that tells, so the fields behind it keep their places.
    void Save(ByteWriter& out) const override {
        DisplayObject::Save(out);
        out.U32(media_.importer.icon());
        SaveDrawStyle(style_, out);
        out.U8(media_.sourceRect.has_value());
        SaveRect(media_.sourceRect.value_or(Rect()), out);
        out.Raw(SaveMediaRecord(media_.record()));
        out.I32(number_);  // older records end before it
    }
    bool Restore(ByteReader& in) override {
        if (!DisplayObject::Restore(in)) return false;
        const NodeId icon = in.U32();
        style_ = RestoreDrawStyle(in);
        const bool hasSource = in.U8() != 0;
        if (const Rect source = RestoreRect(in); hasSource) media_.sourceRect = source;
        // The length of the media record is not stored, so all that is left goes to Load, and the
        // record is measured afterwards.
        const std::span<const uint8_t> stored = in.Span(in.left());
        if (!in.ok() || media_.Load(icon, stored) != ErrorCode::kOk) return false;
        // Saving the loaded record again tells how many bytes it took, and the number follows
        // them. If 60 bytes are left and the record takes 56, the last 4 are the number. The
        // smaller size is used so that subspan stays within the stored bytes.
        const size_t length = std::min(SaveMediaRecord(media_.record()).size(), stored.size());
        number_ = ByteReader(stored.subspan(length)).I32();
        // This must come before CreateAsset, which builds the asset from whatever record is loaded
        // by then.
        if (NodeGetLibraryLink(icon) != 0) LoadFromPicture(icon);
        (void)CreateAsset();  // its file may have gone since
        return true;
    }

 private:
    // A library that has changed since has its images in other records.
    void LoadFromPicture(NodeId icon) {
        const RecordId picture = ResolveIconRef(icon);
        const RecordPtr record = picture != 0 ? LoadRecord(picture) : RecordPtr();
        // Without a picture the record from the saved run stays in use.
        if (!record) return;
        int number = 0;
        ForEachPictureItem({record->bytes, SlotOf(picture)}, [&](const PictureItem& item) {
            // Only media items are counted, so the second image has number 2 even if other items
            // lie before it. The count starts at 1, so a number_ of 0 matches none and the stored
            // record stays.
            if (item.opcode == kPigMedia && ++number == number_) (void)LoadItem(item, icon, media_);
            return PigResult::kOk;
        });
    }
    ErrorCode CreateAsset() {
        // The callback holds the member weakly: a strong pointer would let the member's own media
        // keep it alive, and a call that comes after its end must find nothing. For this the
        // member has to be owned by a shared pointer, as both makers see to.
        const auto redraw = [self = weak_from_this()] {
            if (const DisplayObjectPtr member = self.lock()) member->InvalidateBelow();
            return ZelError::kOk;
        };
        const ErrorCode error =
            media_.CreateAsset({.preroll = PrerollOf(media_.importer.icon())}, {redraw, redraw});
        // The frame is fitted whatever the result, also when the file is missing.
        bounds = media_.FitFrame(bounds);
        return error;
    }

    MediaObject media_;
    DrawStyle style_;
    int32_t number_ = 0;  // among the images of its picture; 0: not known
};

// On an error, made is left untouched and the new member goes away with its last pointer.
ErrorCode MakeMember(const MemberSource& source, DisplayObjectPtr& made) {
    const auto member = std::make_shared<MediaMember>();
    const ErrorCode error = member->Create(source);
    if (error == ErrorCode::kOk) made = member;
    return error;
}

// A sound icon has no member to tell, so the change starts it again. For other icons the object
// now on display is told, and if there is none, nothing happens.
void MediaTriggerFired(NodeId icon, uint16_t property, const ScriptValue& value, uint32_t) {
    if (NodeGetType(icon) == kSoundIcon) return StartSoundIcon(icon);
    if (const DisplayObjectPtr object = FindIconObject(ObjectKind::kDisplay, icon))
        object->ExpressionChanged(property, value);
}

// --- Elsewhere ---

PigResult ResultOf(ErrorCode error) {
    switch (error) {
        case ErrorCode::kOk: return PigResult::kOk;
        case ErrorCode::kNoSuchFile: return PigResult::kMediaFileMissing;
        case ErrorCode::kPluginFailure: return PigResult::kMediaPluginFailed;
        case ErrorCode::kNoPlugin: return PigResult::kMediaUnusable;
        default: return PigResult::kCannotDraw;
    }
}

PigResult DrawItem(Canvas& canvas, const PictureItem& item, const PictureOwner& owner) {
    // This object lasts only for the one drawing, so the asset is created without preroll or
    // redraw callbacks.
    MediaObject media;
    ErrorCode error = LoadItem(item, owner.icon, media);
    if (error == ErrorCode::kOk) error = media.CreateAsset({});
    if (error == ErrorCode::kOk)
        (void)media.Draw(canvas, media.FitFrame(item.rect), item.style, platform::kNoWindow);
    // As on the presentation, a silhouette only lacks the image.
    const bool isSilhouette =
        item.style.mode == kMattedSilhouette || item.style.mode == kTransparentSilhouette;
    return isSilhouette && error == ErrorCode::kNoSuchFile ? PigResult::kOk : ResultOf(error);
}

PigResult PreloadItem(const PictureItem& item, NodeId icon, int32_t&) {
    MediaObject media;
    const ErrorCode error = LoadItem(item, icon, media);
    // Preloading is tried only with a loaded record; otherwise the loading error is what gets
    // reported.
    return ResultOf(error == ErrorCode::kOk ? media.importer.Preload(true) : error);
}

PigResult UnloadItem(const PictureItem& item, NodeId icon) {
    MediaObject media;
    const ErrorCode error = LoadItem(item, icon, media);
    // Unloading is tried even if the record did not load, while the result tells only about the
    // loading.
    media.importer.Unload();
    return ResultOf(error);
}

// --- Scripts ---

MediaDescription DescribeMedia(NodeId icon, const PictureItem* item) {
    constexpr size_t kPathSize = 145;
    MediaObject media;
    const bool isImported =
        media.Load(icon, item ? item->body : WorldGetNodeItemPtr(icon, kMediaItem)) == ErrorCode::kOk;
    // For an item of a picture the property comes from its own record, for an icon from its first
    // file expression.
    const uint16_t property = item ? media.importer.source().property : FirstFileExpression(icon);
    // Where no record loads but an expression names a file, an import is put together from that
    // property, so that the steps below can describe it too.
    if (!isImported && property != 0) media.importer = MediaImport(icon, {MediaKind::kFile, property});

    MediaDescription description;
    description.isExternal =
        media.importer.source().kind == MediaKind::kFile || (!item && NodeHasItem73(icon));
    if (const std::optional<FileSpec> file =
            property != 0 ? IconFileSpec(icon, property).Resolve() : std::nullopt)
        description.file = StrCopyBounded(file->Path(), kPathSize);
    if (media.importer.source().kind == MediaKind::kNone) return description;
    const std::string format = media.importer.GetFormat();
    // Only what follows the first underscore is kept: "A_PNG" becomes "PNG", and a name without an
    // underscore becomes "UNK".
    description.format = format.find('_') == format.npos ? "UNK" : format.substr(format.find('_') + 1);
    return description;
}

constexpr uint16_t kPreroll = VariableId("Preroll");

// An icon without a place for the variable answers 0, which PrerollOf takes as no value of its
// own.
int32_t GetIconPreroll(NodeId icon) {
    const VariablePlace* place = RunVariables().FindPlace(icon, icon, kPreroll);
    return place == nullptr ? 0 : ValueToInteger(place->value);
}

void SetIconPreroll(NodeId icon, const ScriptValue& value) {
    if (VariablePlace* place = RunVariables().FindPlace(icon, icon, kPreroll)) place->value = value;
    RaiseEvent(EngineEvent::kVariableChanged, kPreroll);
}

constexpr VariableHandler kVariables[] = {
    ASSIGNABLE_ROW("Preroll", GetIconPreroll(call.icon), SetIconPreroll(call.icon, value))};

}  // namespace

// With 5 at the icon the result is 5, whatever the global value. With 0 the global one applies, so
// an icon cannot use 0 to override it.
int32_t PrerollOf(NodeId icon) {
    const int32_t own = GetIconPreroll(icon);
    return own != 0 ? own : ValueToInteger(GetKeptVariable(VariableId("GlobalPreroll")));
}

// Only media whose file is named by an expression are watched. The present value is stored just
// when the trigger was attached.
void WatchMediaFile(const MediaImport& importer) {
    const NodeId icon = importer.icon();
    const uint16_t property = importer.source().property;
    if (importer.source().kind == MediaKind::kFile &&
        AttachIconTrigger(TriggerKind::kMediaObject, icon, property))
        SetTriggerValue(icon, property, EmbedEvaluate(icon, property));  // only a change counts
}

void StartMediaMembers() {
    SetMemberMaker(MemberKind::kMedia, MakeMember);
    // The first maker builds a member from a picture's item. This one gives an empty member, which
    // gets its content from Restore.
    SetObjectMaker(ObjectClass::kMedia, []() -> DisplayObjectPtr { return std::make_shared<MediaMember>(); });
    SetTriggerHandler(TriggerKind::kMediaObject, MediaTriggerFired);
    SetPictureItemHandlers(kPigMedia, {DrawItem, PreloadItem, UnloadItem});
    SetMediaDescriber(DescribeMedia);
    SetVariableHandlers(kVariables);
}

}  // namespace player
