/*
 * Answers the calls that an embedded object makes to the program around it. A Site owns one
 * SiteState and five small parts, one for each interface; the parts share that state by reference
 * and pass their counting to the Site, so all live and end together. What concerns the object goes
 * through WithObject to OleEmbeddedObject, while menus, borders and keys go to the Ole functions
 * of the player. Detach cuts the link to the object, and from then on WithObject answers kFailed.
 * The item container stands apart: it has no state but its count, and all sites hand out the same
 * one.
 */
#include "player/media/ole/ole_site.h"

#include "player/media/drivers/outside_services.h"
#include "player/media/ole/ole_embedded.h"
#include "player/media/ole/ole_frame.h"

namespace player {

using ole::kFailed, ole::kOk, ole::Result;
using platform::GetMainWindow;

namespace {

// Reports success with a null result, so the caller has to test the pointer and not just the code.
// The pointer is cleared since the caller's variable may hold anything before the call.
template <class Pointer>
Result GiveNothing(Pointer** out) {
    if (out) *out = nullptr;
    return kOk;
}

// The caller gets a count of its own and must release it. A null found leaves null in out and
// answers kNoInterface, so callers can pass the outcome of their test straight in.
Result GiveInterface(ole::IUnknown* found, void** out) {
    *out = OleRef<ole::IUnknown>::Keep(found).HandOver();
    return found ? kOk : ole::kNoInterface;
}

// The window is written even when it is kNoWindow; only the result tells the object that there is
// none.
Result GiveWindow(platform::WindowId window, Q6Window* out) {
    *out = window;
    return window != platform::kNoWindow ? kOk : kFailed;
}

// Read anew at each call, so it is right after the main window has changed its size.
Q6Rect Border() { return OutsideRect(platform::GetClientRect(GetMainWindow())); }

// Nobody links to the objects of a piece, so it has nothing to look up.
class OleItemContainer final : public ole::IOleItemContainer {
 public:
    Result QueryInterface(const ole::Id* id, void** found) override {
        // These four interfaces form one line of descent, so the same pointer serves for each of
        // them.
        const bool offers = IsIdOf<IUnknown>(id) || IsIdOf<IParseDisplayName>(id) ||
                            IsIdOf<IOleContainer>(id) || IsIdOf<IOleItemContainer>(id);
        return GiveInterface(offers ? this : nullptr, found);
    }
    uint32_t AddRef() override { return ++count_; }
    // Never deletes: the container is a static object that outlives its counts, and the count is
    // kept only because the interface demands a result.
    uint32_t Release() override { return --count_; }

    Result ParseDisplayName(IUnknown*, const char*, uint32_t*, ole::IMoniker** out) override {
        return GiveNothing(out);
    }
    Result EnumObjects(uint32_t, IUnknown** out) override { return GiveNothing(out); }
    Result LockContainer(bool) override { return kOk; }
    Result GetObject(const char*, uint32_t, IUnknown*, const ole::Id*, void** out) override {
        return GiveNothing(out);
    }
    Result GetObjectStorage(const char*, IUnknown*, const ole::Id*, void** out) override {
        return GiveNothing(out);
    }
    Result IsRunning(const char*) override { return kOk; }

 private:
    uint32_t count_ = 1;
} container;

// What the five interfaces have in common.
struct SiteState {
    // The Site that contains this state, so the reference holds as long as the state does.
    ole::IUnknown& outer;
    OleEmbeddedObject* object;  // null once it has closed
    // Set by Frame::SetActiveObject and used by ResizeBorder. It is a counted reference, so Detach
    // has to drop it, or a site that is kept by its object could keep that object in turn.
    OleRef<ole::IOleInPlaceActiveObject> activeObject = {};
};

// Base of the five parts. A count taken on a part is a count on the whole site, so an object that
// holds just one interface keeps the state and the other parts alive too. The parts are members of
// Site and are never deleted on their own, hence the protected destructor.
template <class Interface>
class Nested : public Interface {
 public:
    explicit Nested(SiteState& site) : site_(site) {}
    Result QueryInterface(const ole::Id* id, void** found) override {
        return IsIdOf<ole::IUnknown>(id) ? GiveInterface(this, found) : site_.outer.QueryInterface(id, found);
    }
    uint32_t AddRef() override { return site_.outer.AddRef(); }
    uint32_t Release() override { return site_.outer.Release(); }

 protected:
    ~Nested() = default;

    // Holds the object meanwhile, since what it does may end it.
    template <class Work>
    Result WithObject(Work work) const {
        if (!site_.object) return kFailed;
        // Needs an object that a shared_ptr already owns; shared_from_this throws otherwise. So
        // nothing may call back through the site while the object is still being constructed.
        const std::shared_ptr<OleEmbeddedObject> held = site_.object->shared_from_this();
        // Work without a result counts as done; work with one decides by it between kOk and
        // kFailed.
        if constexpr (std::is_void_v<decltype(work(*held))>) {
            work(*held);
            return kOk;
        } else {
            return work(*held) ? kOk : kFailed;
        }
    }

    SiteState& site_;
};

class ClientSite final : public Nested<ole::IOleClientSite> {
 public:
    using Nested::Nested;
    Result SaveObject() override {
        return WithObject([](OleEmbeddedObject& object) { return object.SaveToOwnStorage(); });
    }
    Result GetMoniker(uint32_t assignment, uint32_t which, ole::IMoniker** moniker) override {
        *moniker = nullptr;
        // The moniker was set to null first, so a detached site leaves no stray pointer. An object
        // that has no moniker to give fails as well.
        return WithObject([&](OleEmbeddedObject& object) {
            *moniker = object.GetMoniker(assignment, which).HandOver();
            return *moniker != nullptr;
        });
    }
    Result GetContainer(ole::IOleContainer** out) override {
        *out = OleRef<ole::IOleContainer>::Keep(&container).HandOver();
        return kOk;
    }
    Result ShowObject() override {
        OleResizeInPlaceBorder();
        return kOk;
    }
    Result OnShowWindow(bool shows) override {
        return WithObject([&](OleEmbeddedObject& object) { object.SetOpenInWindow(shows); });
    }
    Result RequestNewObjectLayout() override { return ole::kNotImplemented; }
};

// Every save asks the object anew, so only a change of its look matters.
class AdviseSink final : public Nested<ole::IAdviseSink> {
 public:
    using Nested::Nested;
    void OnDataChange() override {}
    // There is no result to fail with, so a change that is announced after Detach is just dropped.
    void OnViewChange(uint32_t) override {
        if (site_.object) site_.object->Redraw();
    }
    void OnRename(ole::IMoniker*) override {}
    void OnSave() override {}
    void OnClose() override {}
};

// Neither the frame nor the document's window keeps an object from taking room at its borders.
template <class Interface>
class BorderedWindow : public Nested<Interface> {
 public:
    using Nested<Interface>::Nested;
    Result ContextSensitiveHelp(bool) override { return kOk; }
    Result RequestBorderSpace(const Q6Rect*) override { return kOk; }
    Result SetBorderSpace(const Q6Rect*) override { return kOk; }

 protected:
    ~BorderedWindow() = default;
};

class DocumentWindow final : public BorderedWindow<ole::IOleInPlaceUIWindow> {
 public:
    using BorderedWindow::BorderedWindow;
    Result GetWindow(Q6Window* window) override { return GiveWindow(OleObjectWindow(), window); }
    Result GetBorder(Q6Rect*) override { return kOk; }
    // Ignored here, since the frame is told too and its SetActiveObject is the one that keeps the
    // reference.
    Result SetActiveObject(ole::IOleInPlaceActiveObject*, const char*) override { return kOk; }
};

class Frame final : public BorderedWindow<ole::IOleInPlaceFrame> {
 public:
    using BorderedWindow::BorderedWindow;
    // The frame is the main window, whereas the document and the in-place site both name
    // OleObjectWindow.
    Result GetWindow(Q6Window* window) override { return GiveWindow(GetMainWindow(), window); }
    Result GetBorder(Q6Rect* border) override {
        *border = Border();
        return kOk;
    }
    // OLE passes null for active when an object stops being the active one; that clears the
    // reference. Without a name the title stays as it is.
    Result SetActiveObject(ole::IOleInPlaceActiveObject* active, const char* name) override {
        return WithObject([&](OleEmbeddedObject& object) {
            site_.activeObject = OleRef<ole::IOleInPlaceActiveObject>::Keep(active);
            // Only then will the title be put back.
            if (name && object.isUiActive()) platform::SetWindowText(OleObjectWindow(), name);
        });
    }
    Result InsertMenus(ole::SharedMenu* menu, ole::MenuGroupWidths* widths) override {
        return OleInsertMenus(*menu, *widths);
    }
    Result SetMenu(const ole::SharedMenu* menu, void* descriptor, Q6Window active) override {
        // Both are needed to share the menu. If either is null the player's menu is restored,
        // which is what OnUIDeactivate relies on when it passes nulls.
        const bool shares = menu && descriptor;
        shares ? OleShareMenu(*menu, active) : OleRestoreMenu();
        return Ole().setMenuDescriptor(descriptor, shares ? GetMainWindow() : platform::kNoWindow, active,
                                       nullptr, nullptr);
    }
    Result RemoveMenus(ole::SharedMenu* menu) override {
        menu->count = 0;
        return kOk;
    }
    Result SetStatusText(const char*) override { return kFailed; }
    Result EnableModeless(bool) override { return kOk; }
    // kOk tells the object that the key has been used up; kNo leaves the key to it.
    Result TranslateAccelerator(const ole::Message* message) override {
        return OleTranslateAccelerator(*message) ? kOk : ole::kNo;
    }
};

class InPlaceSite final : public Nested<ole::IOleInPlaceSite> {
 public:
    InPlaceSite(SiteState& site, Frame& frame) : Nested(site), frame_(frame) {}
    Result GetWindow(Q6Window* window) override { return GiveWindow(OleObjectWindow(), window); }
    Result ContextSensitiveHelp(bool) override { return kOk; }
    // Answers kNo and not kFailed, as this is a refusal and no error. An object shown as an icon
    // has no picture in the piece to be edited in place.
    Result CanInPlaceActivate() override {
        return site_.object && !site_.object->isIconic() ? kOk : ole::kNo;
    }
    Result OnInPlaceActivate() override {
        return WithObject([](OleEmbeddedObject& object) { return object.BeginInPlace(); });
    }
    Result OnUIActivate() override {
        return WithObject([](OleEmbeddedObject& object) { object.OleSetUIActive(true); });
    }
    Result GetWindowContext(ole::IOleInPlaceFrame** frame, ole::IOleInPlaceUIWindow** document,
                            Q6Rect* position, Q6Rect* clip, ole::FrameInfo* info) override {
        *frame = nullptr;
        *document = nullptr;
        // The frame is handed over with a count for the object. The document stays null, which in
        // OLE means that there is no separate document window to deal with. The clip reaches from
        // 0 to 32767 both ways, so it cuts nothing off to the right or below.
        return WithObject([&](OleEmbeddedObject& object) {
            *frame = OleRef<ole::IOleInPlaceFrame>::Keep(&frame_).HandOver();
            *position = object.Position();
            *clip = {0, 0, INT16_MAX, INT16_MAX};
            *info = OleFrameInfo();
        });
    }
    Result Scroll(ole::Size) override { return kOk; }
    Result OnUIDeactivate(bool) override {
        WithObject([&](OleEmbeddedObject& object) {
            // The menu goes back first, while the object still counts as active; only then is it
            // marked inactive. A detached site does neither.
            frame_.SetMenu(nullptr, nullptr, platform::kNoWindow);
            object.OleSetUIActive(false);
        });
        return kFailed;  // objects go on all the same
    }
    Result OnInPlaceDeactivate() override {
        return WithObject([](OleEmbeddedObject& object) { object.EndInPlace(); });
    }
    Result DiscardUndoState() override { return kOk; }
    // No undo state is kept, as DiscardUndoState shows, so all that remains to be done is to
    // deactivate.
    Result DeactivateAndUndo() override {
        return WithObject([](OleEmbeddedObject& object) { object.Deactivate(); });
    }
    // The object proposes its new place in OLE's own kind of rectangle; when MoveInPlace declines,
    // the object learns it from kFailed.
    Result OnPosRectChange(const Q6Rect* position) override {
        return WithObject(
            [&](OleEmbeddedObject& object) { return object.MoveInPlace(RectFromOutside(*position)); });
    }

 private:
    Frame& frame_;
};

class Site final : public OleClientSiteObject {
 public:
    // The state holds a bare pointer to the object, so Detach must be called before the object is
    // gone.
    explicit Site(OleEmbeddedObject& object) : state_{*this, &object} {}

    Result QueryInterface(const ole::Id* id, void** found) override {
        const std::pair<const ole::Id*, IUnknown*> offered[] = {
            {&IUnknown::kId, this}, {&ClientSite::kId, &clientSite_},   {&AdviseSink::kId, &adviseSink_},
            {&Frame::kId, &frame_}, {&DocumentWindow::kId, &document_}, {&InPlaceSite::kId, &inPlaceSite_}};
        for (const auto& [known, part] : offered) {
            if (Ole().isEqualId(id, known)) return GiveInterface(part, found);
        }
        return GiveInterface(nullptr, found);
    }
    uint32_t AddRef() override { return ++count_; }
    uint32_t Release() override {
        // The count is copied first, because after the delete count_ no longer exists.
        const uint32_t left = --count_;
        if (left == 0) delete this;
        return left;
    }

    ole::IOleClientSite* clientSite() override { return &clientSite_; }
    ole::IAdviseSink* adviseSink() override { return &adviseSink_; }
    void ResizeBorder() override {
        const Q6Rect border = Border();
        // The local copy holds the active object during the call, even if it makes the object
        // clear state_.activeObject. The true says that the border is that of the frame window.
        if (const auto active = state_.activeObject) active->ResizeBorder(&border, &frame_, true);
    }
    // The site itself lives on until the last count is released; it merely has no object to turn
    // to.
    void Detach() override {
        state_.object = nullptr;
        state_.activeObject = {};
    }

 private:
    uint32_t count_ = 1;
    // Stands before the parts so that it is built before them and destroyed after them. For the
    // same reason frame_ precedes inPlaceSite_, which refers to it.
    SiteState state_;
    ClientSite clientSite_{state_};
    AdviseSink adviseSink_{state_};
    Frame frame_{state_};
    DocumentWindow document_{state_};
    InPlaceSite inPlaceSite_{state_, frame_};
};

}  // namespace

// A new Site already counts 1, and that count belongs to the returned reference. Later it ends
// only through the Release that brings the count to 0.
OleRef<OleClientSiteObject> OleClientSiteObject::Create(OleEmbeddedObject& object) {
    return OleRef<OleClientSiteObject>(new Site(object));
}

}  // namespace player
