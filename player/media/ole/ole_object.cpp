#include "player/media/ole/ole_object.h"

#include <algorithm>

#include "platform/system/codepage.h"
#include "platform/windows/cursors.h"
#include "player/core/str.h"
#include "player/display/drawing/dib_tools.h"
#include "player/store/pieces/piece_file.h"

namespace player {

namespace {

struct OleDocument {
    OleRef<ole::IMoniker> moniker;
};
std::optional<OleDocument> document;

// All that exist. It is never destroyed, since the presentation's may outlive any other variable.
std::vector<OleDisplayObject*>& objects = *new std::vector<OleDisplayObject*>;

class BusyCursor {
 public:
    BusyCursor() { platform::SetCursor(platform::LoadCursor(platform::kCursorWait)); }
    ~BusyCursor() { platform::SetCursor(before_); }

 private:
    std::shared_ptr<const platform::Cursor> before_ = platform::GetCursor();
};

// --- Names of verbs ---

constexpr size_t kVerbNameSize = 40;

std::string CleanVerbName(std::string_view name) {
    std::string clean;
    while (!name.empty()) {
        const size_t closing = name[0] == '(' ? StrFindChar(name, ')') : name.npos;
        if (closing != name.npos) {
            name.remove_prefix(closing + 1);
            continue;
        }
        if (name[0] == '&') name.remove_prefix(1);
        const size_t length = StrCharLength(name, 0);
        clean += name.substr(0, length);
        name.remove_prefix(length);
    }
    return clean;
}

std::string ShortVerbName(const OleVerb& verb) {
    return CleanVerbName(StrCopyBounded(verb.name, kVerbNameSize));
}

bool SameVerbName(std::string_view one, std::string_view other) {
    const auto letters = [](std::string_view name) {
        std::string lower = platform::AnsiLower(StrCopyBounded(name, kVerbNameSize));
        std::erase(lower, '&');
        return lower;
    };
    return letters(one) == letters(other);
}

// --- Pictures ---

void DrawStoredPicture(Canvas& canvas, const Rect& rect, const Bytes& picture) {
    const std::optional<platform::DibView> dib = platform::ParseDib(picture);
    if (!dib || LoadU32(picture.data()) != kDibHeaderSize) return;
    const Rect part(0, 0, std::min(rect.width(), dib->width), std::min(rect.height(), dib->height));
    if (!rect.empty()) canvas.DrawDib(part.Offset(rect.left, rect.top), *dib, part);
}

Bytes OleMakePicture(const OleEmbeddedObject& object, const Rect& rect) {
    constexpr int kLongestSide = 4096;
    if (rect.empty() || std::max(rect.width(), rect.height()) > kLongestSide) return {};
    platform::Surface picture(rect.width(), rect.height(), 32);
    Canvas canvas(picture);
    canvas.PatBlt(picture.bounds(), platform::kWhiteness);
    object.Draw(canvas, picture.bounds());
    return platform::MakeDib(picture, 24);
}

}  // namespace

// --- The document ---

void OleCreateDocument() {
    if (!OleIsAvailable() || document) return;
    Ole().createItemMoniker("\\", GetPieceFileTitle().c_str(), document.emplace().moniker.Out());
    for (size_t i = 0; i < objects.size(); ++i) {
        if (objects[i]->erased) continue;
        objects[i]->OleObjectOpen();
        objects[i]->InvalidateBelow();
    }
}

void OleCloseDocument() {
    for (size_t i = 0; i < objects.size(); ++i) objects[i]->OleObjectClose();
    document.reset();
}

// --- Life ---

OleDisplayObject::OleDisplayObject() { objects.push_back(this); }

OleDisplayObject::~OleDisplayObject() {
    std::erase(objects, this);
    OleObjectClose();
}

bool OleDisplayObject::OleObjectLoadRecord(std::span<const uint8_t> stored) {
    record_ = LoadOleObjectRecord(stored);
    if (!record_) return false;
    bounds = record_->rect;
    OleObjectOpen();
    return true;
}

void OleDisplayObject::OleObjectOpen() {
    if (!document || !record_ || live_) return;
    const BusyCursor busy;
    // One that is drawn only once, from a picture, has no shared owner and no place on the screen.
    const auto redraw = [this] {
        if (!erased && !weak_from_this().expired()) InvalidateBelow();
    };
    const auto setRect = [this, redraw](const Rect& rect) {
        if (rect == bounds) return;
        redraw();
        bounds = rect;
        redraw();
        Resized();
    };
    live_ = OleEmbeddedObject::Open(record_->data, document->moniker,
                                    {[this] { return bounds; }, setRect, redraw});
    OleObjectIconize(record_->iconic != 0);
}

void OleDisplayObject::OleObjectClose() {
    if (const auto live = std::exchange(live_, nullptr)) live->Close();
}

void OleDisplayObject::Erase() {
    if (const auto live = live_) live->Deactivate();
    DisplayObject::Erase();
}

// --- The learner's records ---

OleObjectRecord OleDisplayObject::OleObjectSaveRecord() const {
    OleObjectRecord record = *record_;
    if (const auto live = live_) {
        const BusyCursor busy;
        live->Deactivate();
        record.iconic = live->isIconic();
        // One that cannot save itself keeps what it was loaded from.
        if (std::optional<Bytes> data = live->Save()) {
            record.data = std::move(*data);
            record.picture = OleMakePicture(*live, bounds);
        }
    }
    record.rect = bounds;
    return record;
}

void OleDisplayObject::Save(ByteWriter& out) const {
    DisplayObject::Save(out);
    if (record_) out.Raw(SaveOleObjectRecord(OleObjectSaveRecord()));
}

bool OleDisplayObject::Restore(ByteReader& in) {
    return DisplayObject::Restore(in) && (in.left() == 0 || OleObjectLoadRecord(in.Span(in.left())));
}

// --- On the screen ---

void OleDisplayObject::OleObjectDraw(Canvas& canvas, const Rect& rect) const {
    if (!record_ || OleObjectIsInPlace()) return;
    const auto live = live_;
    live ? live->Draw(canvas, rect) : DrawStoredPicture(canvas, rect, record_->picture);
}

void OleDisplayObject::Draw(Canvas& canvas, DrawPasses) {
    if (redrawSelf.SelectClip(bounds, canvas)) OleObjectDraw(canvas, bounds);
}

bool OleDisplayObject::HitTest(Point point) {
    return !erased && bounds.Contains(point) && !(live_ && (live_->isInPlace() || live_->isOpenInWindow()));
}

bool OleDisplayObject::MouseDown(Point point, bool doubleClick) {
    if (!record_ || !bounds.Contains(point) ||
        record_->trigger != (doubleClick ? kOleOnDoubleClick : kOleOnClick))
        return false;
    if (const auto live = live_) live->OleObjectDoVerb(record_->triggerVerb);
    return true;
}

// --- For scripts ---

std::vector<OleVerb> OleDisplayObject::Verbs() const {
    const auto live = live_;
    return live ? live->Verbs() : std::vector<OleVerb>();
}

std::vector<std::string> OleDisplayObject::OleObjectVerbNames() const {
    std::vector<std::string> names;
    for (const OleVerb& verb : Verbs())
        names.push_back(CleanVerbName(StrCopyBounded(verb.name, kVerbNameSize + 1)));
    return names;
}

void OleDisplayObject::OleObjectDoVerbByName(std::string_view name) const {
    const std::vector<OleVerb> verbs = Verbs();
    const auto found = std::ranges::find_if(verbs, [&](const OleVerb& verb) {
        return !name.empty() && StrCompareNoCase(ShortVerbName(verb), name) == 0;
    });
    if (const auto live = live_) live->OleObjectDoVerb(found == verbs.end() ? ole::kPrimaryVerb : found->id);
}

void OleDisplayObject::OleObjectIconize(bool iconic) const {
    if (const auto live = live_) live->Iconize(iconic);
}

void OleDisplayObject::OleObjectSetAutoUpdate(bool automatic) const {
    if (const auto live = live_) live->SetAutoUpdate(automatic);
}

void OleDisplayObject::OleObjectUpdateNow() const {
    if (const auto live = live_) live->UpdateNow();
}

void OleDisplayObject::OleObjectSetTrigger(uint16_t trigger) {
    if (live_) record_->trigger = trigger;
}

uint16_t OleDisplayObject::OleObjectGetTrigger() const {
    return live_ ? record_->trigger : uint16_t{kOleNoTrigger};
}

void OleDisplayObject::OleObjectSetTriggerVerb(std::string_view name) {
    if (live_ && name.empty()) record_->triggerVerb = ole::kPrimaryVerb;
    if (name.empty()) return;
    const std::vector<OleVerb> verbs = Verbs();
    const auto found =
        std::ranges::find_if(verbs, [&](const OleVerb& verb) { return SameVerbName(verb.name, name); });
    if (found != verbs.end()) record_->triggerVerb = found->id;
}

std::string OleDisplayObject::OleObjectGetTriggerVerb() const {
    for (const OleVerb& verb : Verbs()) {
        if (verb.id == record_->triggerVerb) return ShortVerbName(verb);
    }
    return {};
}

}  // namespace player
