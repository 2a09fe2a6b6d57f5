#include "player/media/ole/ole_embedded.h"

#include <algorithm>

#include "player/core/resources.h"
#include "player/display/objects/screen_pass.h"
#include "player/media/drivers/outside_services.h"
#include "player/media/ole/ole_frame.h"
#include "player/store/pieces/piece_file.h"
#include "player/ui/player_window.h"

namespace player {

using namespace platform;

namespace {

constexpr int kApplicationName = 7017;
constexpr size_t kMostVerbs = 1000;  // an enumerator that never ends must not hold the player

std::weak_ptr<OleEmbeddedObject> uiActive;

bool CopyCompoundFile(void* block, ole::IStorage* into) {
    OleRef<ole::ILockBytes> bytes;
    OleRef<ole::IStorage> file;
    return Ole().createLockBytes(block, false, bytes.Out()) >= 0 &&
           Ole().openCompoundFile(bytes.get(), nullptr, ole::kOpenMode, nullptr, 0, file.Out()) >= 0 &&
           file && file->CopyTo(into) >= 0 && into->Commit() >= 0;
}

}  // namespace

// --- Life ---

std::shared_ptr<OleEmbeddedObject> OleEmbeddedObject::Open(const Bytes& data, OleRef<ole::IMoniker> document,
                                                           View view) {
    static uint32_t opened = 0;
    const auto made = std::make_shared<OleEmbeddedObject>();
    made->view_ = std::move(view);
    made->document_ = document;
    made->itemName_ = "Object " + std::to_string(++opened);
    made->site_ = OleClientSiteObject::Create(*made);
    made->storage_ = OleRef(Ole().createTemporaryStorage(1, ole::kCreateMode));
    if (made->storage_ && made->Load(data) && made->SetUp()) return made;
    made->Close();
    return nullptr;
}

bool OleEmbeddedObject::Load(const Bytes& data) {
    void* block = NewOutsideBlock(data);
    const bool isCopied = CopyCompoundFile(block, storage_.get());
    TakeOutsideBlock(block);
    void* loaded = nullptr;
    if (!isCopied || Ole().load(storage_.get(), &ole::IOleObject::kId, site_->clientSite(), &loaded) < 0)
        return false;
    object_ = OleRef(static_cast<ole::IOleObject*>(loaded));
    uint32_t status = 0;
    if (!object_ || object_->GetMiscStatus(ole::kContent, &status) < 0) return false;
    isLink_ = (status & ole::kIsLink) != 0;
    return true;
}

bool OleEmbeddedObject::SetUp() {
    const auto view = OleRef<ole::IViewObject>::Of(object_.get());
    return view && view->SetAdvise(aspect_, ole::kAdviseAtOnce, site_->adviseSink()) >= 0 &&
           object_->Advise(site_->adviseSink(), &connection_) >= 0 &&
           object_->SetHostNames(LoadResString(kApplicationName).c_str(), GetPieceFileTitle().c_str()) >= 0 &&
           Ole().setContainedObject(object_.get(), true) >= 0;
}

void OleEmbeddedObject::Close() {
    if (!site_) return;
    Deactivate();
    if (object_ && connection_ != 0) object_->Unadvise(connection_);
    site_->Detach();
    view_ = {};
    object_ = {};
    site_ = {};
    storage_ = {};
    document_ = {};
}

// --- Saving ---

bool OleEmbeddedObject::SaveTo(ole::IStorage* storage, bool sameAsLoad) const {
    const auto persistent = OleRef<ole::IPersistStorage>::Of(object_.get());
    return persistent && Ole().save(persistent.get(), storage, sameAsLoad) >= 0;
}

bool OleEmbeddedObject::SaveToOwnStorage() const { return SaveTo(storage_.get(), true); }

std::optional<Bytes> OleEmbeddedObject::Save() const {
    OleRef<ole::ILockBytes> bytes;
    OleRef<ole::IStorage> file;
    void* block = nullptr;
    const bool isSaved = object_ && Ole().createLockBytes(nullptr, true, bytes.Out()) >= 0 &&
                         Ole().createCompoundFile(bytes.get(), ole::kCreateMode, 0, file.Out()) >= 0 &&
                         SaveTo(file.get(), false) && Ole().getBlockOfLockBytes(bytes.get(), &block) >= 0;
    const Bytes* saved = isSaved ? FindOutsideBlock(block) : nullptr;
    return saved ? std::optional(*saved) : std::nullopt;
}

// --- Its look ---

void OleEmbeddedObject::Draw(Canvas& canvas, const Rect& rect) const {
    const Q6Rect place = OutsideRect(rect);
    if (const auto object = object_) Ole().draw(object.get(), aspect_, LendCanvas(canvas), &place);
    if (isOpenInWindow_) Ole().drawShading(&place, LendCanvas(canvas), 0, 1, 0);
}

void OleEmbeddedObject::Redraw() const {
    if (view_.redraw) view_.redraw();
}

Q6Rect OleEmbeddedObject::Position() const {
    const Point origin = ScreenGetScrollOrigin();
    return OutsideRect(view_.rect().Offset(-origin.x, -origin.y));
}

std::optional<Size> OleEmbeddedObject::OleObjectExtent() const {
    ole::Size extent = {}, pixels = {};
    if (!object_ || OleObjectWindow() == kNoWindow || object_->GetExtent(aspect_, &extent) < 0)
        return std::nullopt;
    Canvas canvas = WindowCanvas(OleObjectWindow());
    Ole().extentToPixels(LendCanvas(canvas), &extent, &pixels);
    return Size{std::clamp(pixels.width, 0, Surface::kLargestSide),
                std::clamp(pixels.height, 0, Surface::kLargestSide)};
}

void OleEmbeddedObject::Iconize(bool iconic) {
    if (!object_ || iconic == isIconic()) return;
    const uint32_t wanted = iconic ? ole::kIcon : ole::kContent;
    uint32_t aspect = aspect_;
    bool mustUpdate = false;
    if (Ole().switchAspect(object_.get(), &aspect, wanted, nullptr, false, true, site_->adviseSink(),
                           &mustUpdate) < 0)
        return;
    aspect_ = wanted;
    if (const std::optional<Size> size = OleObjectExtent()) {
        const Point corner = view_.rect().origin();
        view_.setRect(Rect(0, 0, size->width, size->height).Offset(corner.x, corner.y));
    }
    Redraw();
}

void OleEmbeddedObject::SetOpenInWindow(bool open) {
    isOpenInWindow_ = open;
    Redraw();
}

// --- Verbs and links ---

std::vector<OleVerb> OleEmbeddedObject::Verbs() const {
    std::vector<OleVerb> verbs;
    OleRef<ole::IEnumOLEVERB> list;
    if (!object_ || object_->EnumVerbs(list.Out()) < 0 || !list) return verbs;
    list->Reset();
    for (ole::Verb verb = {}; verbs.size() < kMostVerbs && list->Next(&verb) == ole::kOk;)
        verbs.push_back({verb.id, verb.name ? verb.name : ""});
    return verbs;
}

void OleEmbeddedObject::OleObjectDoVerb(int32_t verb) const {
    const auto object = object_;
    const auto site = site_;
    if (!object || OleObjectWindow() == kNoWindow) return;
    const Q6Rect position = Position();
    object->DoVerb(verb, nullptr, site->clientSite(), 0, OleObjectWindow(), &position);
}

void OleEmbeddedObject::SetAutoUpdate(bool automatic) const {
    if (const auto link = OleRef<ole::IOleLink>::Of(isLink_ ? object_.get() : nullptr))
        link->SetUpdateOptions(automatic ? ole::kAutomatic : ole::kManual);
}

void OleEmbeddedObject::UpdateNow() const {
    if (const auto object = object_; object && isLink_) object->Update();
    Redraw();
}

// --- Monikers ---

OleRef<ole::IMoniker> OleEmbeddedObject::RelativeMoniker(uint32_t assignment) {
    if (assignment == ole::kUnassign) hasMoniker_ = false;
    OleRef<ole::IMoniker> moniker;
    if (assignment == ole::kForceAssign || assignment == ole::kTemporary ||
        (assignment == ole::kOnlyIfThere && hasMoniker_))
        Ole().createItemMoniker("\\", itemName_.c_str(), moniker.Out());
    if (moniker && assignment == ole::kForceAssign && !std::exchange(hasMoniker_, true) && object_)
        object_->SetMoniker(ole::kRelativeMoniker, moniker.get());
    return moniker;
}

OleRef<ole::IMoniker> OleEmbeddedObject::GetMoniker(uint32_t assignment, uint32_t which) {
    if (which < ole::kContainerMoniker || which > ole::kFullMoniker) return {};
    const OleRef<ole::IMoniker> relative = RelativeMoniker(assignment);
    if (which == ole::kRelativeMoniker) return relative;
    OleRef<ole::IMoniker> full;
    if (document_ && relative) Ole().composeMonikers(document_.get(), relative.get(), full.Out());
    return full;
}

// --- In place ---

bool OleEmbeddedObject::BeginInPlace() {
    inPlace_ = OleRef<ole::IOleInPlaceObject>::Of(object_.get());
    return isInPlace();
}

void OleEmbeddedObject::EndInPlace() {
    inPlace_ = {};
    OleObjectDoVerb(ole::kDiscardUndoVerb);
}

// An object that does not say that it has let go keeps nothing of the player's.
void OleEmbeddedObject::Deactivate() {
    if (const auto inPlace = inPlace_) inPlace->InPlaceDeactivate();
    inPlace_ = {};
    OleSetUIActive(false);
}

bool OleEmbeddedObject::MoveInPlace(const Rect& position) {
    const auto inPlace = inPlace_;
    if (!inPlace || position.empty()) return false;
    view_.setRect(ScreenOffsetRect(position));
    const Q6Rect whole = OutsideRect(position);
    const Q6Rect visible = OutsideRect(Intersect(position, GetClientRect(OleObjectWindow())));
    return inPlace->SetObjectRects(&whole, &visible) >= 0;
}

bool OleEmbeddedObject::isUiActive() const { return uiActive.lock().get() == this; }

void OleEmbeddedObject::OleSetUIActive(bool active) {
    if (active == isUiActive()) return;
    if (active) {
        OleDeactivateInPlace();
        OleKeepTitle();
        uiActive = weak_from_this();
    } else {
        uiActive.reset();
        OleRestoreMenu();
        OleRestoreTitle();
        // No object was drawn meanwhile.
        ScreenInvalidateRect(ClientRect(), kBottomPass);
    }
    Redraw();
}

WindowId OleEmbeddedObject::InPlaceWindow() const {
    Q6Window window = kNoWindow;
    return inPlace_ && inPlace_->GetWindow(&window) >= 0 ? window : kNoWindow;
}

void OleEmbeddedObject::ResizeBorder() const {
    if (const auto site = site_) site->ResizeBorder();
}

// --- The UI-active object ---

bool OleObjectIsInPlace() { return !uiActive.expired(); }

void OleDeactivateInPlace() {
    if (const auto object = uiActive.lock()) object->Deactivate();
}

void OleResizeInPlaceBorder() {
    if (const auto object = uiActive.lock()) object->ResizeBorder();
}

bool OleTakesMessage(MessageNumber message, WParam wParam, LParam lParam) {
    if (message == kWmCommand) return OleForwardCommand(wParam);
    if (message == kWmSize) OleResizeInPlaceBorder();
    if (message != kWmSetFocus && message != kWmPaletteChanged) return false;
    const auto object = uiActive.lock();
    const WindowId window = object ? object->InPlaceWindow() : kNoWindow;
    if (!IsWindow(window)) return false;
    if (message == kWmSetFocus) {
        SetFocusTracked(window);
    } else {
        SendMessage(window, message, wParam, lParam);
    }
    return true;
}

}  // namespace player
