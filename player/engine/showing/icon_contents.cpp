// What an icon shows or plays, as a list for scripts.
#include "player/display/pictures/picture_bitmap.h"
#include "player/engine/showing/display_functions.h"
#include "player/engine/showing/positioning.h"
#include "player/script/values/list_object.h"
#include "player/script/values/symbols.h"
#include "player/store/icons/icon_items.h"
#include "player/store/pieces/library_links.h"
#include "player/store/records/record_store.h"
#include "player/text/editing/packed_text.h"

namespace player {

namespace {

// It is called without a test for null, so SetMediaDescriber must run before contents with media
// are asked for.
MediaDescriber describeMedia = nullptr;

std::string PlainText(const PictureItem& item) {
    std::optional<TextEditState> text = UnpackTextContent(item.body, item.slot);
    // Text that cannot be unpacked gives an empty string, and its entry stays in the list.
    return text ? std::move(text->text) : std::string();
}

// Builds the list entry by entry. Entry appends the property list while it is still empty, so this
// relies on entry_ and the list sharing one object: what Put adds later must show up in the list.
class Contents {
 public:
    // Begins an entry; the calls that follow add to it.
    Contents& Entry(std::string_view type) {
        entry_ = NewObjectValue(ValueType::kPropertyList);
        static_cast<void>(list_.object()->Append(entry_));  // a list that is full stays as it is
        return Put("type", SymbolId(type));
    }
    Contents& Put(std::string_view name, const ScriptValue& value) {
        // Needs an entry to add to, so Entry has to be called before Put, Place or Media.
        static_cast<void>(ObjectAddProperty(*entry_.object(), SymbolId(name), value));
        return *this;
    }
    Contents& Place(const Rect& rect) {
        return Put("rect", NewRectValue(rect.left, rect.top, rect.right, rect.bottom));
    }
    void Media(const MediaDescription& media) {
        Put("filename", media.file).Put("storage", SymbolId(media.isExternal ? "external" : "internal"));
        Put("Format", media.format);
    }
    const ScriptValue& list() const { return list_; }

 private:
    ScriptValue list_ = NewObjectValue(ValueType::kLinearList);
    ScriptValue entry_;
};

void DescribePicture(NodeId icon, Contents& contents) {
    RecordId id = ResolveIconRef(icon);
    RecordPtr picture = LoadRecord(id);
    if (!picture) return;
    std::optional<Point> position = ReadIconPoint(icon, kPositionItem);
    // The shift from the picture's own coordinates to where the icon shows it. Bounds that begin
    // at 10, 20 and a position of 110, 70 move each rectangle by 100, 50. Without a stored
    // position nothing is shifted.
    Point by = position ? *position - GetPictBounds(picture->bytes).origin() : Point();
    bool hasLineArt = false;
    PigRun(picture->bytes, [&](const PigRecord& record, const PigState& state) {
        // Shapes get no entries of their own. They are only noted here, and one entry without a
        // rectangle stands for them all at the end.
        hasLineArt |= record.isShape();
        if (record.isBitmap()) {
            Rect rect = PictureBitmap(record, SlotOf(id)).destination;
            contents.Entry("image").Place(rect.Offset(by.x, by.y)).Media({"", false, "BMP"});
        } else if (record.isItem()) {
            PictureItem item = ReadPictureItem(record, state, SlotOf(id));
            // Media items also count as images; the description added below tells them apart.
            contents.Entry(item.opcode == kPigText ? "text" : item.opcode == kPigOle ? "ole" : "image");
            contents.Place(item.rect.Offset(by.x, by.y));
            if (item.opcode == kPigText) contents.Put("text", PlainText(item));
            // The item tells the describer which medium of the picture is meant; for sound and
            // movie icons it gets null, since the icon itself is the medium.
            if (item.opcode == kPigMedia) contents.Media(describeMedia(icon, &item));
        }
        return PigResult::kOk;
    });
    if (hasLineArt) contents.Entry("lineArt");
}

Rect MovieRect(NodeId icon) {
    Point at = ReadIconPoint(icon, kPositionItem).value_or(Point());
    Point size = StoredDisplaySize(icon);
    // A movie of 320 by 240 at 50, 40 gives 50, 40, 370, 280. Without a stored position it is
    // placed at 0, 0.
    return MoveRectTo(at, {0, 0, size.x, size.y});
}

}  // namespace

void SetMediaDescriber(MediaDescriber describer) { describeMedia = describer; }

ScriptValue GetIconContents(NodeId icon) {
    Contents contents;
    uint8_t type = NodeGetType(icon);
    // Links are tested before the type, so a linked display icon is listed as a link and its
    // picture is not read. Types without a branch here give an empty list.
    if (NodeGetLibraryLink(icon) != 0) {
        if (NodeId linked = LibraryIconOf(icon); linked != 0) {
            contents.Entry("linkedIcon").Put("iconID", static_cast<int32_t>(linked));
        } else {
            contents.Entry("brokenlinkedIcon");
        }
    } else if (type == kDisplayIcon || type == kInteractionIcon) {
        DescribePicture(icon, contents);
    } else if (type == kSoundIcon) {
        contents.Entry("sound").Media(describeMedia(icon, nullptr));
    } else if (type == kMovieIcon) {
        contents.Entry("movie").Place(MovieRect(icon)).Media(describeMedia(icon, nullptr));
    }
    return contents.list();
}

}  // namespace player
