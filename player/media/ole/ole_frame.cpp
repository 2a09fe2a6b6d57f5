#include "player/media/ole/ole_frame.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "platform/controls/menus.h"
#include "player/core/resources.h"
#include "player/ui/player_window.h"

namespace player {

using namespace platform;

namespace {

constexpr int kFileMenuTitle = 7007;
constexpr unsigned kObjectCommand = 0x20000;  // so that an object's numbers never mean commands of ours

struct KeptTitle {
    WindowId window;
    std::string text;
};
std::optional<KeptTitle> keptTitle;

struct Sharing {
    std::shared_ptr<Menu> own;  // null: the window had no bar
    std::shared_ptr<Menu> shared;
    WindowId active;
};
std::optional<Sharing> sharing;

std::span<const ole::Accelerator> accelerators;

std::shared_ptr<Menu> OwnBar() {
    const std::shared_ptr<Menu> bar = GetMenu(GetMainWindow());
    return sharing && sharing->shared == bar ? sharing->own : bar;
}

// The first with a text: the system menu may stand before it as a picture.
std::shared_ptr<Menu> OwnFileMenu() {
    const std::shared_ptr<Menu> bar = OwnBar();
    if (!bar) return nullptr;
    const auto found =
        std::ranges::find_if(bar->items, [](const MenuItem& item) { return !item.text.empty(); });
    return found == bar->items.end() ? nullptr : found->popup;
}

MenuItem ItemTitled(const char* text) {
    MenuItem item;
    item.text = text ? text : "";
    item.separator = text == nullptr;
    return item;
}

std::shared_ptr<Menu> PopupOf(const ole::Menu& menu) {
    if (menu.isContainers) return OwnFileMenu();
    const auto popup = std::make_shared<Menu>();
    for (const ole::MenuItem& item : std::span(menu.items, menu.count))
        popup->items.emplace_back(ItemTitled(item.text)).id = kObjectCommand | item.command;
    return popup;
}

}  // namespace

WindowId OleObjectWindow() {
    return ActivePlayerWindow() != kNoWindow ? ActivePlayerWindow() : GetMainWindow();
}

void OleKeepTitle() {
    if (!keptTitle) keptTitle = {OleObjectWindow(), GetWindowText(OleObjectWindow())};
}

void OleRestoreTitle() {
    if (const auto kept = std::exchange(keptTitle, std::nullopt)) SetWindowText(kept->window, kept->text);
}

ole::Result OleInsertMenus(ole::SharedMenu& shared, ole::MenuGroupWidths& widths) {
    if (shared.count >= ole::SharedMenu::kMost) return ole::kFailed;
    shared.menus[shared.count++] = {LoadResString(kFileMenuTitle).c_str(), nullptr, 0, true};
    widths = {{1}};
    return ole::kOk;
}

void OleShareMenu(const ole::SharedMenu& shared, WindowId active) {
    const auto bar = std::make_shared<Menu>();
    for (const ole::Menu& menu : std::span(shared.menus, std::min(shared.count, ole::SharedMenu::kMost))) {
        // A piece without a bar has no File menu to show.
        if (const auto popup = PopupOf(menu)) bar->items.emplace_back(ItemTitled(menu.title)).popup = popup;
    }
    sharing = {OwnBar(), bar, active};
    SetMenu(GetMainWindow(), bar);
}

// A piece that has shown or hidden its bar meanwhile has had the last word.
void OleRestoreMenu() {
    const auto ended = std::exchange(sharing, std::nullopt);
    if (ended && GetMenu(GetMainWindow()) == ended->shared) SetMenu(GetMainWindow(), ended->own);
}

bool OleForwardCommand(WParam command) {
    if ((command & kObjectCommand) == 0) return false;
    if (sharing) SendMessage(sharing->active, kWmCommand, CommandOf(command), 0);
    return true;
}

void SetOleAccelerators(std::span<const ole::Accelerator> lasting) { accelerators = lasting; }

ole::FrameInfo OleFrameInfo() {
    return {false, GetMainWindow(), accelerators.data(), static_cast<uint32_t>(accelerators.size())};
}

bool OleTranslateAccelerator(const ole::Message& message) {
    if (message.message != kWmKeyDown) return false;
    const auto found = std::ranges::find_if(accelerators, [&](const ole::Accelerator& key) {
        return key.virtualKey == message.wParam && key.control == (GetKeyState(kVkControl) < 0);
    });
    return found != accelerators.end() && PostMessage(GetMainWindow(), kWmCommand, found->command, 0);
}

}  // namespace player
