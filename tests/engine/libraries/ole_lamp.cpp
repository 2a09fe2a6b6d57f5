// The tests' OLE2.DLL, whose one kind of object is a lamp. Its storage says "on" or "off"; it is green or red, and blue
// as an icon. "Edit" makes it active in place, with a white window and a menu; "Switch" switches it; "Open" says that it
// is open in a window. It is a link, and switches when it is updated. What the container answers goes to the log.
#include "tests/engine/libraries/ole_kit.h"

using namespace ole;

namespace {

// Makes lamps from a storage's text and lets a container drive them. ordinal_12 reads the state,
// Lamp keeps it in isOn, ordinal_58 paints it, and ordinal_13 writes it back and commits. DoVerb
// switches the lamp, reports an open window or runs Activate, which takes the site's in-place
// side, makes a window and adds a menu; InPlaceDeactivate takes that down again. The code shares
// the services, which q6_attach must set first, and the pointer by which the window procedure
// finds its lamp.
const Q6Services* services;

// Puts a space before each edge, the first one too, so that callers can append it straight to a
// word: "placed" becomes "placed 1 2 3 4".
std::string Text(const Q6Rect& rect) {
    std::string text;
    for (int edge : {rect.left, rect.top, rect.right, rect.bottom}) text += ' ' + std::to_string(edge);
    return text;
}

struct Moniker final : Counted<IMoniker> {
    explicit Moniker(std::string text) : name(std::move(text)) {}
    // The cast is unchecked, so it holds only for monikers that ordinal_27 or ordinal_29 made.
    static const std::string& Of(IMoniker* moniker) { return static_cast<Moniker*>(moniker)->name; }
    std::string name;
};

struct LockBytes final : Counted<ITextBytes> {
    ~LockBytes() override { services->freeBlock(block); }
    std::string& text() override { return bytes; }
    std::string bytes;
    // What ordinal_55 handed out last. It belongs to this object and goes with the last Release.
    void* block = nullptr;
};

// These are the numbers that DoVerb gets, not positions in kAll: "Switch" is second in the list
// but has the number 5.
enum : int32_t { kEdit = 0, kSwitch = 5, kOpen = 6 };

struct Verbs final : Counted<IEnumOLEVERB> {
    static constexpr Verb kAll[] = {{kEdit, "&Edit"}, {kSwitch, "S&witch(on or off)"}, {kOpen, "&Open"}};
    Result Next(Verb* verb) override {
        // After the third verb each further call says kNo and leaves the output alone, until
        // Reset.
        if (next == std::size(kAll)) return kNo;
        *verb = kAll[next++];
        return kOk;
    }
    Result Reset() override { return next = 0, kOk; }
    size_t next = 0;
};

class Lamp;
// Procedure is a plain callback that gets a window but no lamp, so Activate leaves the lamp here
// for it.
Lamp* edited;

class Lamp final : public Counted<IOleObject, IViewObject, IPersistStorage, IOleLink, IOleInPlaceObject,
                                  IOleInPlaceActiveObject> {
 public:
    Lamp(IOleClientSite* site, bool on) : isOn(on), site_(site) { site_->AddRef(); }
    ~Lamp() override {
        site_->Release();
        Log("released");
    }
    bool isOn;

    // Each base has its own address within the lamp, so the cast to the requested interface must
    // come before the pointer turns into a void*. The void* in the last arm gives the chain its
    // common type. A found interface carries a new reference, which the caller has to release.
    // Interfaces that aren't in the chain, IOleObject among them, are refused.
    Result QueryInterface(const Id* id, void** found) override {
        *found = Is<IViewObject>(id)         ? static_cast<IViewObject*>(this)
                 : Is<IPersistStorage>(id)   ? static_cast<IPersistStorage*>(this)
                 : Is<IOleLink>(id)          ? static_cast<IOleLink*>(this)
                 : Is<IOleInPlaceObject>(id) ? static_cast<IOleInPlaceObject*>(this)
                                             : static_cast<void*>(nullptr);
        return *found ? (AddRef(), kOk) : kNoInterface;
    }

    Result SetHostNames(const char* application, const char* document) override {
        return Note(std::string("hosted by ") + application + " in " + document);
    }
    Result SetMoniker(uint32_t, IMoniker* moniker) override { return Note("named " + Moniker::Of(moniker)); }
    Result DoVerb(int32_t verb, const Message*, IOleClientSite*, int32_t, Q6Window,
                  const Q6Rect* position) override {
        Log("verb " + std::to_string(verb) + Text(*position));
        // Switching needs no window and goes the same way as an update of the link.
        if (verb == kSwitch) return Update();
        // "Edit" falls back to the open window when the site refuses activation in place. A verb
        // with an unknown number is logged and otherwise ignored.
        if (verb == kOpen || (verb == kEdit && !Activate())) site_->OnShowWindow(true);
        return kOk;
    }
    Result EnumVerbs(IEnumOLEVERB** verbs) override { return *verbs = new Verbs, kOk; }
    // Flips the state before it tells the sink, so that a container that redraws at once sees the
    // new colour. SetAdvise must have come first, as there is no sink until then.
    Result Update() override {
        isOn = !isOn;
        sink_->OnViewChange(kContent);
        return kOk;
    }
    // With the companion's ordinal_8 the lamp comes to 96 by 48 pixels and its icon to 24 by 24.
    Result GetExtent(uint32_t aspect, Size* extent) override {
        *extent = aspect == kIcon ? Size{635, 635} : Size{2540, 1270};
        return kOk;
    }
    // Keeps no sink: changes go to the one from SetAdvise. The fixed number lets the log show
    // whether the container gives the same one back, as "unadvised 9".
    Result Advise(IAdviseSink*, uint32_t* connection) override { return *connection = 9, kOk; }
    Result Unadvise(uint32_t connection) override { return Note("unadvised " + std::to_string(connection)); }
    Result GetMiscStatus(uint32_t, uint32_t* status) override { return *status = kIsLink, kOk; }
    // Takes no reference; the one that the lamp holds on its site has to keep the sink alive.
    Result SetAdvise(uint32_t, uint32_t, IAdviseSink* sink) override { return sink_ = sink, kOk; }
    Result SetUpdateOptions(uint32_t option) override { return Note("updates " + std::to_string(option)); }

    Result GetWindow(Q6Window* window) override { return *window = window_, kOk; }
    Result ContextSensitiveHelp(bool) override { return kOk; }
    Result ResizeBorder(const Q6Rect* border, IOleInPlaceUIWindow*, bool) override {
        return Note("border" + Text(*border));
    }
    Result SetObjectRects(const Q6Rect* position, const Q6Rect* clip) override {
        return Note("placed" + Text(*position) + " clipped" + Text(*clip));
    }
    // Goes backwards through what Activate set up: the active object and the menus are withdrawn
    // while the window still exists, and only then is it destroyed. The frame and the place are
    // called until the end, so their references are given up last.
    Result InPlaceDeactivate() override {
        frame_->SetActiveObject(nullptr, nullptr);
        place_->OnUIDeactivate(false);
        frame_->RemoveMenus(&menu_);
        services->destroyWindow(window_);
        place_->OnInPlaceDeactivate();
        frame_->Release();
        place_->Release();
        return kOk;
    }

 private:
    static Result Note(const std::string& line) { return Log(line), kOk; }

    // Handles menu commands only and leaves other messages to the default procedure. Choosing
    // "Widen" logs "command 7", switches the lamp and asks the container for a wider place.
    static intptr_t Procedure(Q6Window window, uint32_t message, uintptr_t wParam, intptr_t lParam) {
        constexpr uint32_t kCommand = 0x111;
        if (message != kCommand) return services->defaultWindowProcedure(window, message, wParam, lParam);
        Log("command " + std::to_string(wParam));
        // 490 wide and 50 high. This is a request: the window isn't moved here.
        const Q6Rect wider = {10, 10, 500, 60};
        edited->Update();
        return edited->place_->OnPosRectChange(&wider);
    }

    // Asks the same question before and after the forced one, so that the log shows whether
    // forcing left a name behind. A moniker that was handed out is released here, after its text
    // has been logged.
    void AskForNames() {
        for (uint32_t assignment : {kOnlyIfThere, kForceAssign, kOnlyIfThere}) {
            IMoniker* moniker = nullptr;
            Log(site_->GetMoniker(assignment, kFullMoniker, &moniker) == kOk ? Moniker::Of(moniker)
                                                                             : "no name");
            if (moniker) moniker->Release();
        }
    }

    // Returns false, with the place released again, when the site doesn't want activation. On
    // success the references to the place and the frame stay with the lamp until
    // InPlaceDeactivate.
    bool Activate() {
        static constexpr MenuItem kItems[] = {{"&Widen", 7}};
        void* found = nullptr;
        if (site_->QueryInterface(&IOleLink::kId, &found) != kNoInterface) Log("the site is no link");
        site_->QueryInterface(&IOleInPlaceSite::kId, &found);
        place_ = static_cast<IOleInPlaceSite*>(found);
        if (place_->CanInPlaceActivate() != kOk) return place_->Release(), false;
        // Must be set before createWindow, since messages may reach Procedure from then on.
        edited = this;
        AskForNames();
        place_->OnInPlaceActivate();
        place_->OnUIActivate();
        IOleInPlaceUIWindow* document = nullptr;
        Q6Rect position = {}, clip = {};
        FrameInfo info = {};
        Q6Window parent = 0;
        place_->GetWindow(&parent);
        // Fills in the frame and the position, which the window and the menu calls below depend
        // on.
        place_->GetWindowContext(&frame_, &document, &position, &clip, &info);
        window_ = services->createWindow("Lamp", "", 0x50000000, position, parent, Procedure);
        MenuGroupWidths widths = {};
        // The container puts its own menus in first. The log line follows before the lamp adds its
        // menu, so the count there is the container's alone.
        frame_->InsertMenus(&menu_, &widths);
        Log("menus " + std::to_string(menu_.count) + ' ' + menu_.menus[0].title + ' ' +
            std::to_string(widths.widths[0]));
        // Goes behind the container's menus, at the index that was the count, and raises the count
        // by one. It has to happen before SetMenu shows the whole.
        menu_.menus[menu_.count++] = {"&Lamp", kItems, 1, false};
        frame_->SetMenu(&menu_, this, window_);
        frame_->SetActiveObject(this, "A lamp");
        site_->ShowObject();
        return true;
    }

    IOleClientSite* site_;
    IAdviseSink* sink_ = nullptr;  // a part of the site
    IOleInPlaceSite* place_ = nullptr;
    IOleInPlaceFrame* frame_ = nullptr;
    Q6Window window_ = 0;
    SharedMenu menu_ = {};
};

}  // namespace

Q6_EXPORT void q6_attach(const Q6Services* lent) { services = lent; }

Q6_EXPORT Result ordinal_2(void*) { return Log("initialised"), kOk; }
Q6_EXPORT void ordinal_3() { Log("uninitialised"); }

// Accepts exactly "on" or "off". Any other text, an empty one included, fails before a lamp is
// made and leaves the output as it was. The new lamp starts with one reference, which is the
// caller's.
Q6_EXPORT Result ordinal_12(IStorage* storage, const Id*, IOleClientSite* site, void** object) {
    const std::string& state = TextStorage::Of(storage);
    if (state != "on" && state != "off") return kFailed;
    *object = static_cast<IOleObject*>(new Lamp(site, state == "on"));
    return kOk;
}

// Sets the text first, because Commit writes what the storage holds at that moment: a lit lamp on
// lock bytes leaves "FILEon" in them.
Q6_EXPORT Result ordinal_13(IPersistStorage* object, IStorage* storage, bool) {
    TextStorage::Of(storage) = static_cast<Lamp*>(object)->isOn ? "on" : "off";
    return storage->Commit();
}

// The delimiter becomes part of the name: "!" and "Lamp" give "!Lamp", which ordinal_29 can append
// to "A.DOC" as "A.DOC!Lamp".
Q6_EXPORT Result ordinal_27(const char* delimiter, const char* item, IMoniker** moniker) {
    return *moniker = new Moniker(std::string(delimiter) + item), kOk;
}

Q6_EXPORT Result ordinal_29(IMoniker* first, IMoniker* rest, IMoniker** composite) {
    return *composite = new Moniker(Moniker::Of(first) + Moniker::Of(rest)), kOk;
}

// A frame of 0 means that the menu is given back.
Q6_EXPORT Result ordinal_41(void*, Q6Window frame, Q6Window, void*, void*) {
    return Log(frame != 0 ? "menu shared" : "menu back"), kOk;
}

Q6_EXPORT Result ordinal_54(void* block, bool, ILockBytes** bytes) {
    auto* made = new LockBytes;
    // Copies the whole block, so the lock bytes don't depend on the caller's memory afterwards.
    // Without a block they start empty.
    if (block) made->bytes.assign(static_cast<const char*>(block), services->blockSize(block));
    return *bytes = made, kOk;
}

// Hands out a copy of the bytes as they are now; later commits don't show in it. The caller must
// not free it, as the destructor of the lock bytes does.
Q6_EXPORT Result ordinal_55(ILockBytes* bytes, void** block) {
    auto& own = *static_cast<LockBytes*>(bytes);
    *block = own.block = services->newBlock(own.bytes.size());
    own.bytes.copy(static_cast<char*>(own.block), own.bytes.size());
    return kOk;
}

Q6_EXPORT Result ordinal_58(IUnknown* object, uint32_t aspect, Q6Canvas* canvas, const Q6Rect* rect) {
    // Takes two steps because the lamp has several bases with an IUnknown each, and a direct cast
    // would be ambiguous. The object must be the IOleObject that ordinal_12 gave out.
    const bool isOn = static_cast<Lamp*>(static_cast<IOleObject*>(object))->isOn;
    // Blue is the high byte and red the low one. The icon's blue hides whether the lamp is on.
    services->fillRect(canvas, *rect, aspect == kIcon ? 0xFF0000 : isOn ? 0x00FF00 : 0x0000FF);
    return kOk;
}

Q6_EXPORT Result ordinal_86(IUnknown*, bool) { return kOk; }

// clang-format off
IDLE_ORDINAL(8) IDLE_ORDINAL(9) IDLE_ORDINAL(10) IDLE_ORDINAL(18) IDLE_ORDINAL(23) IDLE_ORDINAL(26) IDLE_ORDINAL(28)
IDLE_ORDINAL(35) IDLE_ORDINAL(36) IDLE_ORDINAL(49) IDLE_ORDINAL(50) IDLE_ORDINAL(67) IDLE_ORDINAL(68) IDLE_ORDINAL(74)
IDLE_ORDINAL(88)
