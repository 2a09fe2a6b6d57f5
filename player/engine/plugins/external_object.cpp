/*
 * Lets a procedure of an outside library act as a display object: drawing, mouse, window and save
 * requests become numbered calls with a filled Q6ObjectCall. Create makes an object from a
 * request, and Restore fills one that the maker from StartExternalObjects has supplied. Both get
 * the procedure through Bind, which also keeps hold of the library in library_. While procedure_
 * is null, Call answers 0, and the other methods have to cope with that answer.
 */
#include "player/engine/plugins/external_object.h"

#include "platform/windows/windows.h"
#include "player/core/str.h"
#include "player/engine/presentation/icon_objects.h"
#include "player/engine/showing/function_picture.h"
#include "player/media/drivers/external_functions.h"
#include "player/media/drivers/outside_services.h"

namespace player {

namespace {

enum CreateFailure : int32_t { kNoLibrary = 0, kNoEntry = -1, kNoValidPath = -2, kTooMuchData = -3 };

constexpr size_t kLongestEntryName = 63, kLongestName = 255;

intptr_t Packed(Point point) { return platform::MakeLParam(point.x, point.y); }

template <class Record>
intptr_t AddressOf(const Record* record) {
    return reinterpret_cast<intptr_t>(record);
}

}  // namespace

int32_t ExternalObject::Create(const Q6NewObject& request, NodeId icon) {
    if (request.dataSize > kQ6LargestObjectData) return kTooMuchData;
    if (request.library == nullptr) return kNoLibrary;
    if (request.entry == nullptr || std::strlen(request.entry) > kLongestEntryName) return kNoEntry;
    if (!FileSpecIsValid(FileSpec(request.library))) return kNoValidPath;

    auto object = std::make_shared<ExternalObject>();
    object->icon_ = icon;
    object->path_ = request.library;
    object->entryName_ = request.entry;
    if (request.kind == kQ6NamedObject && request.name != nullptr)
        object->name_ = std::string_view(request.name).substr(0, kLongestName);
    // The new bytes are zero, so a request with a size but no data starts with that many zeros.
    object->data_.resize(request.dataSize);
    if (request.data != nullptr)
        std::copy_n(static_cast<const uint8_t*>(request.data), request.dataSize, object->data_.begin());
    object->bounds = object->natural = RectFromOutside(request.bounds);

    // Held in a local until the object is in the picture. If adding fails, procedure_ is still
    // null, and the destructor does not report the end of an object whose creation was never
    // reported.
    Q6ObjectProcedure* procedure = object->Bind();
    if (procedure == nullptr) return object->library_ ? kNoEntry : kNoLibrary;
    DrawPass drawPass = request.mode == kQ6InForeground     ? kMiddlePass
                        : request.mode == kQ6DirectToScreen ? kWindowPass
                                                            : kBottomPass;
    if (!AddToFunctionPicture(icon, object, drawPass, drawPass == kBottomPass ? 0 : 1)) return kNoLibrary;
    object->procedure_ = procedure;
    object->Call(kQ6ObjectCreated);
    return static_cast<int32_t>(object->id);
}

Q6ObjectProcedure* ExternalObject::Bind() {
    LoadedLibrary loaded = UserCodeLoadLibrary(FileSpec(path_));
    if (!loaded) return nullptr;
    // Set before the entry is looked up, so that Create can tell a library that did not load from
    // one without the entry.
    library_ = *loaded;
    return library_->Entry<Q6ObjectProcedure>(entryName_);
}

// The record is built anew for each call, so what the procedure changes in its fields is dropped.
// What it writes into the data stays, since the pointer leads to data_ itself.
intptr_t ExternalObject::Call(uint16_t code, intptr_t longArgument, uint16_t shortArgument) const {
    if (procedure_ == nullptr) return 0;
    Q6ObjectCall call = {.size = sizeof(Q6ObjectCall),
                         .id = static_cast<int32_t>(id),
                         .icon = NumberOf(icon_),
                         .window = platform::GetMainWindow(),
                         .shortArgument = shortArgument,
                         .longArgument = longArgument,
                         .bounds = OutsideRect(bounds),
                         .data = data_.data(),
                         .dataSize = static_cast<uint32_t>(data_.size()),
                         .name = name_.c_str(),
                         .reserved = 0};
    return procedure_(&call, code);
}

std::shared_ptr<ExternalObject> ExternalObject::Find(uint32_t id) {
    auto object = std::dynamic_pointer_cast<ExternalObject>(PresentationDisplayList().Find(id));
    return object && !object->erased ? object : nullptr;
}

void ExternalObject::MoveTo(const Rect& rect) {
    // The old place is invalidated before the bounds change and the new one after. The picture's
    // bounds only grow here: one reaching to 100 reaches 200 after a move to 150 to 200, and stays
    // so when the object moves back.
    InvalidateBelow();
    bounds = natural = rect;
    InvalidateSelf();
    if (DisplayObjectPtr picture = FindIconObject(ObjectKind::kFunctionPicture, icon_))
        picture->bounds = Union(picture->bounds, rect);
}

// Runs before the members go, so the procedure can still be reached and data_ read.
ExternalObject::~ExternalObject() { Call(kQ6ObjectDestroyed); }

void ExternalObject::Draw(Canvas& canvas, DrawPasses) {
    if (redrawSelf.SelectClip(bounds, canvas)) Call(kQ6ObjectDraw, AddressOf(LendCanvas(canvas)));
}

bool ExternalObject::HitTest(Point point) {
    // The procedure answers 0 for a hit. An unbound object would get that same 0 from Call, so
    // procedure_ is tested first.
    return procedure_ != nullptr && !erased && bounds.Contains(point) &&
           Call(kQ6ObjectHitTest, Packed(point)) == 0;
}

bool ExternalObject::MouseDown(Point point, bool doubleClick) {
    return Call(doubleClick ? kQ6ObjectPressedTwice : kQ6ObjectPressed, Packed(point)) != 0;
}

void ExternalObject::MouseDragged(Point point) { Call(kQ6ObjectDragged, Packed(point)); }

void ExternalObject::MouseUp(Point point) { Call(kQ6ObjectReleased, Packed(point)); }

void ExternalObject::AnswerWindowRequest(WindowRequest& request) {
    if (erased || StrCompareNoCase(name_, request.window) != 0) return;
    Q6Property property = {request.window.c_str(), request.property.c_str(), nullptr};
    switch (request.kind) {
        case WindowRequest::Kind::kSetProperty:
            property.value = request.value ? request.value->c_str() : "";
            Call(kQ6ObjectSetProperty, AddressOf(&property));
            break;
        case WindowRequest::Kind::kGetProperty:
            // A value already given is kept; a 0 from the procedure leaves it unset, so another
            // object can still give one.
            if (request.value) break;
            if (intptr_t block = Call(kQ6ObjectGetProperty, AddressOf(&property)))
                request.value = AcceptReturnedBlock(reinterpret_cast<const void*>(block), entryName_);
            break;
        case WindowRequest::Kind::kClose:
            // An answer of 0 lets the object go, so one without a procedure can be closed too.
            if (Call(kQ6ObjectClose, id) == 0) MarkObjectErased(*this);
            break;
    }
}

void ExternalObject::Save(ByteWriter& out) const {
    // Here the library may hand over its present state; otherwise data_ is written, which for an
    // unbound object still holds what Restore read.
    std::optional<Bytes> state = TakeOutsideBlock(reinterpret_cast<const void*>(Call(kQ6ObjectSave)));
    const Bytes& data = state ? *state : data_;
    DisplayObject::Save(out);
    // Restore reads the fields in this same order, so the two must change together.
    out.U32(icon_);
    for (const std::string& text : {path_, entryName_, name_}) out.ZeroEnded(text);
    out.U32(static_cast<uint32_t>(data.size()));
    out.Raw(data);
}

bool ExternalObject::Restore(ByteReader& in) {
    if (!DisplayObject::Restore(in)) return false;
    icon_ = in.U32();
    for (std::string* text : {&path_, &entryName_, &name_}) *text = in.ZeroEnded();
    std::span<const uint8_t> data = in.Span(in.U32());
    if (!in.ok()) return false;
    data_.assign(data.begin(), data.end());
    // A failed Bind is no failure of Restore: the object stays in place with its data, and the
    // call that follows does nothing.
    procedure_ = Bind();
    Call(kQ6ObjectRestored);
    return true;
}

void StartExternalObjects() {
    SetObjectMaker(ObjectClass::kExternal,
                   []() -> DisplayObjectPtr { return std::make_shared<ExternalObject>(); });
}

}  // namespace player
