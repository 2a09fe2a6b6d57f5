// A live object of another program, loaded by the OLE libraries into a storage of its own. It is merely loaded, open
// in its server's window, or active in place; one of those that are active in place may be UI-active, and then has
// the menu bar and the title.
//
// Every call into the object may call back through its site, so callers hold the shared pointer. Whoever opened it
// closes it, at the latest when the document closes; a closed one does nothing.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/drawing/canvas.h"
#include "platform/windows/messages.h"
#include "player/core/bytes.h"
#include "player/media/ole/ole_site.h"

namespace player {

struct OleVerb {
    int32_t id;
    std::string name;  // as it stands in a menu
};

class OleEmbeddedObject : public std::enable_shared_from_this<OleEmbeddedObject> {
 public:
    // Where it shows, in the presentation's coordinates.
    struct View {
        std::function<platform::Rect()> rect;
        std::function<void(const platform::Rect&)> setRect;
        std::function<void()> redraw;
    };
    // Null when it does not load. `document` is the moniker of the piece.
    static std::shared_ptr<OleEmbeddedObject> Open(const Bytes& data, OleRef<ole::IMoniker> document,
                                                   View view);
    void Close();
    std::optional<Bytes> Save() const;

    void Draw(platform::Canvas& canvas, const platform::Rect& rect) const;
    std::vector<OleVerb> Verbs() const;
    void OleObjectDoVerb(int32_t verb) const;
    void Iconize(bool iconic);  // it takes the size of what it shows then
    void SetAutoUpdate(bool automatic) const;
    void UpdateNow() const;
    void Deactivate();

    bool isIconic() const { return aspect_ == ole::kIcon; }
    bool isOpenInWindow() const { return isOpenInWindow_; }
    bool isInPlace() const { return static_cast<bool>(inPlace_); }
    bool isUiActive() const;

    // --- For its site ---
    void Redraw() const;
    Q6Rect Position() const;  // in the client area
    bool SaveToOwnStorage() const;
    OleRef<ole::IMoniker> GetMoniker(uint32_t assignment, uint32_t which);
    void SetOpenInWindow(bool open);
    bool BeginInPlace();
    void EndInPlace();
    bool MoveInPlace(const platform::Rect& position);
    void OleSetUIActive(bool active);

    // --- For the main window ---
    platform::WindowId InPlaceWindow() const;
    void ResizeBorder() const;

 private:
    bool Load(const Bytes& data);
    bool SetUp();
    bool SaveTo(ole::IStorage* storage, bool sameAsLoad) const;
    OleRef<ole::IMoniker> RelativeMoniker(uint32_t assignment);
    std::optional<platform::Size> OleObjectExtent() const;

    View view_;
    OleRef<ole::IMoniker> document_;
    OleRef<ole::IStorage> storage_;
    OleRef<OleClientSiteObject> site_;
    OleRef<ole::IOleObject> object_;
    OleRef<ole::IOleInPlaceObject> inPlace_;
    std::string itemName_;
    uint32_t aspect_ = ole::kContent;
    uint32_t connection_ = 0;
    bool isLink_ = false;
    bool isOpenInWindow_ = false;
    bool hasMoniker_ = false;
};

// --- The UI-active object; without one they do nothing ---
bool OleObjectIsInPlace();  // whether there is one
void OleDeactivateInPlace();
void OleResizeInPlaceBorder();
// What it must hear of the main window's messages; true when the message is done with.
bool OleTakesMessage(platform::MessageNumber message, platform::WParam wParam, platform::LParam lParam);

}  // namespace player
