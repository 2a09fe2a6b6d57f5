// The block of the run state: u16 record, u16 whether the bar shows, 2 bytes. The record is an IdSet of the menus in
// their order: kFileMenu, kSystemMenu, or the number of an interaction, with kEscaped where it equals one of those.
// Behind it follows a LongArray of the items of interactions: their commands, with kGrayed where one is.
#include "player/engine/responses/menus.h"

#include <algorithm>
#include <map>
#include <utility>

#include "platform/controls/menus.h"
#include "platform/windows/windows.h"
#include "player/core/id_set.h"
#include "player/core/resources.h"
#include "player/core/str.h"
#include "player/display/objects/screen_pass.h"
#include "player/display/presentation_window.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/responses/arming.h"
#include "player/engine/responses/hot_keys.h"
#include "player/engine/responses/interaction.h"
#include "player/engine/responses/state_record.h"
#include "player/engine/state/run_state.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/walk/piece_jumps.h"
#include "player/script/language/function_table.h"
#include "player/script/values/text_pattern.h"
#include "player/ui/about_window.h"
#include "player/ui/system_menu.h"

namespace player {

namespace {

using platform::GetMainWindow;
using platform::Menu;
using platform::MenuItem;

// Interaction menus carry kResponseCommand in their ids, so in the bar they can't be mistaken for
// these two. The clash arises only in the record, which keeps 16 bits of each id; there kEscaped
// tells them apart.
constexpr uint16_t kFileMenu = 30000, kSystemMenu = 0x7FFF, kEscaped = 0x8000;
// One bit above kResponseCommand, so that number, kind and state fit in one value: item 0x10005 is
// stored as 0x30005 while it is gray.
constexpr uint32_t kGrayed = 0x20000;
constexpr int kFileText = 51, kQuitText = 52;

struct State {
    std::shared_ptr<Menu> bar = std::make_shared<Menu>();
    // Entries stay when their items go, until the state is replaced. MenuShortcut therefore starts
    // from the items in the bar and looks up their keys, not the other way round.
    std::map<unsigned, KeyCode> shortcuts;  // by command
    bool visible = false;                   // as the run wants it
    StateRecord record{0};
} state;

// Kept outside State because the window keeps its size when a new run replaces the state.
// MenuShowBar compares with it to know whether the height of the bar is already counted in.
bool isShown = false;              // as the window was last sized
std::shared_ptr<Menu> systemMenu;  // kept from start-up: a window without a caption has none to ask for

unsigned CommandOfIcon(NodeId icon) { return kResponseCommand | NumberOf(icon); }

// The pointer leads into the vector, so it holds only until a menu or item is added or removed
// there.
MenuItem* FindIn(Menu& menu, unsigned id) {
    auto found = std::ranges::find(menu.items, id, &MenuItem::id);
    return found == menu.items.end() ? nullptr : &*found;
}

// --- Items ---

MenuItem MakeItem(unsigned id, std::string_view text, KeyCode shortcut = 0) {
    constexpr size_t kTextSize = 60, kLongestWithKey = 54;
    MenuItem item;
    item.id = id;
    item.text = StrCopyBounded(text, kTextSize);
    // A leading "(" grays an item, as SetEnabled does, so "(-" has to be recognised as a separator
    // too.
    item.separator = text.starts_with("-") || text.starts_with("(-");
    if (shortcut == 0) return item;
    // Noted before the length is looked at: a text of more than 54 characters goes without the
    // name of its key, but the key still works.
    state.shortcuts[id] = shortcut;
    if (item.text.size() <= kLongestWithKey)
        StrAppendBounded(item.text, "\t" + FormatKeyName(kKeyNameWithPlus, shortcut), kTextSize);
    return item;
}

void AppendMenu(MenuItem title, std::shared_ptr<Menu> popup) {
    // MakeItem takes a leading "-" for a separator. In the bar the same text is the title of a
    // menu and has to open one.
    title.separator = false;
    title.popup = std::move(popup);
    // Each caller passes a popup that exists. The loops over the bar rely on this and follow
    // menu.popup without a test.
    state.bar->items.push_back(std::move(title));
}

bool RemoveMenu(unsigned id) {
    return std::erase_if(state.bar->items, [id](const MenuItem& item) { return item.id == id; }) != 0;
}

void AddFileMenu() {
    auto popup = std::make_shared<Menu>();
    popup->items.push_back(MakeItem(kQuitCommand, LoadResString(kQuitText), kKeyCtrl | 'Q'));
    AppendMenu(MakeItem(kFileMenu, LoadResString(kFileText)), popup);
}

void AddSystemMenu() {
    MenuItem box = MakeItem(kSystemMenu, "");
    box.picture = SystemMenuPicture();
    // The popup is the window's own system menu, shared and not copied. Without one, no box is
    // added, and SystemMenuItemWidth gives 0.
    if (systemMenu) AppendMenu(box, systemMenu);
}

// --- Those of responses ---

void ForEachMenuResponse(NodeId interaction, const std::function<void(NodeId)>& callback) {
    NodeForEachChild(interaction, NodeWalk::kChildren, [&](NodeId response) {
        if (NodeGetKind(response) == kPullDownMenuResponse) callback(response);
        return true;
    });
}

std::string MenuText(NodeId icon) { return PreparePattern(NodeGetName(icon)); }

// A letter alone would be taken from the learner's typing, so it gets Ctrl: P becomes Ctrl+P. Tab
// and Enter stay as they are, and 0 still means that there is no shortcut.
KeyCode ShortcutOf(NodeId response) {
    const KeyCode key = ParseKeyName(KeyNamesOf(response));
    const bool isPlain = key == KeyCharacter(key);  // a key that types nothing, as F2, serves by itself
    return isPlain && key != 0 && key != '\t' && key != '\r' ? key | kKeyCtrl : key;
}

// A text that begins with "(" stays gray whatever its response says, so each change of the gray
// state of a response's item outside a restore goes through here.
void SetEnabled(MenuItem& item, bool enabled) { item.grayed = !enabled || item.text.starts_with("("); }

// Builds the popup aside and leaves the menus in the bar alone, though MakeItem already notes the
// shortcuts. Items follow the order of the responses below the interaction.
std::shared_ptr<Menu> FillMenu(NodeId interaction, bool all) {
    auto popup = std::make_shared<Menu>();
    ForEachMenuResponse(interaction, [&](NodeId response) {
        if (!all && !ResponseIsPerpetual(response)) return;
        MenuItem item = MakeItem(CommandOfIcon(response), MenuText(response), ShortcutOf(response));
        SetEnabled(item, ResponseIsActive(response));
        popup->items.push_back(std::move(item));
    });
    return popup;
}

void EnableMenuResponse(NodeId response, bool enabled) {
    MenuItem* menu = FindIn(*state.bar, CommandOfIcon(NodeGetParent(response)));
    // Either may be missing: the interaction may have no menu now, or a menu filled with its
    // perpetual responses alone. Then there is nothing to gray.
    if (MenuItem* item = menu ? FindIn(*menu->popup, CommandOfIcon(response)) : nullptr)
        SetEnabled(*item, enabled);
}

bool HandleMenuResponse(NodeId response, const ResponseMessage& message) {
    switch (message.code) {
        // The input names the response that was chosen, so identity decides, and two items with
        // the same text are not confused.
        case ResponseMsg::kMatchTest: return message.input->target == response;
        case ResponseMsg::kArm:
            SetResponseArmed(response, true);
            WatchActiveCondition(response);
            break;
        case ResponseMsg::kDisarm: DropResponseTriggers(response); break;
        case ResponseMsg::kDisable: EnableMenuResponse(response, false); break;
        case ResponseMsg::kRearm:
        // The condition is asked again here, whereas kDisable grays the item without asking.
        case ResponseMsg::kReshow: EnableMenuResponse(response, ResponseIsActive(response)); break;
        case ResponseMsg::kActivate:
        case ResponseMsg::kDeactivate:
            // A condition that comes true while the interaction neither waits nor has this
            // response as a perpetual one must not enable the item, since nobody would take the
            // choice.
            if (IsInPerpetualList(response) || WaitingInteraction() == NodeGetParent(response))
                EnableMenuResponse(response, message.code == ResponseMsg::kActivate);
            break;
        default: break;
    }
    return false;
}

// --- Showing the bar ---

void Attach(bool attached) {
    std::shared_ptr<Menu> bar = attached ? state.bar : nullptr;
    // Bars are compared by identity. Each new state has a new bar, so the one of the run before is
    // replaced even when the window shows a bar throughout.
    if (platform::GetMenu(GetMainWindow()) != bar) platform::SetMenu(GetMainWindow(), bar);
}

// With `overlay` the bar covers the top of the presentation; else the window grows and shrinks with it.
void MenuShowBar(bool visible, bool overlay) {
    const platform::WindowId window = GetMainWindow();
    if (window == platform::kNoWindow) return;
    // The bar pushes the drawing area down by its height. Moving the origin by as much keeps the
    // picture in its place on the screen, with its top covered.
    ScreenSetScrollOrigin({0, visible && overlay ? GetMenuBarHeight() : 0});
    Attach(visible);
    // The exchange stands first so that isShown is noted with an overlay too. A second call with
    // the same value stops here; otherwise the window would grow by another bar each time.
    if (std::exchange(isShown, visible) == visible || overlay) return;
    const Rect frame = platform::GetWindowRect(window);
    // With a bar of 20, a frame 600 high becomes 620 when the bar appears and 600 again when it
    // goes. Position and order are passed below but ignored because of the flags.
    const int height = frame.height() + (visible ? GetMenuBarHeight() : -GetMenuBarHeight());
    platform::SetWindowPos(window, platform::kInsertAtTop, {0, 0, frame.width(), height},
                           platform::kSwpNoMove | platform::kSwpNoZOrder | platform::kSwpNoActivate);
}

void ShowBarOfRun() { MenuShowBar(state.visible, Setting(kRootIcon, kPieceMenuOverlays)); }

ScriptValue ShowMenuBar(const CallArguments& arguments) {
    // Set before the bar is shown, because ShowBarOfRun reads it, and Save stores it with the run.
    state.visible = arguments.Integer(0) != 0;
    ShowBarOfRun();
    HoldPresentationOnScreen();
    return 0;
}

constexpr FunctionHandler kFunctions[] = {{FunctionId("ShowMenuBar"), ShowMenuBar}};

// --- The run state ---

constexpr size_t kVisibleAt = 2;

void ForEachResponseMenu(const std::function<void(Menu&)>& callback) {
    for (const MenuItem& menu : state.bar->items) {
        // File and the system menu lack this bit. Their items are made anew on restoring and have
        // no place in the list.
        if ((menu.id & kResponseCommand) != 0) callback(*menu.popup);
    }
}

LongArray ResponseItems() {
    LongArray items;
    ForEachResponseMenu([&](Menu& popup) {
        for (const MenuItem& item : popup.items) items.Add(item.id | (item.grayed ? kGrayed : 0));
    });
    return items;
}

// An interaction that was left has only its perpetual items, and one whose response runs has gray ones.
void RestoreResponseItems(const LongArray& items) {
    ForEachResponseMenu([&](Menu& popup) {
        // FillMenu has put in every response, with its gray state of now. The record overrules
        // both: with 0x30005 stored, item 0x10005 turns gray, and an item found in neither form is
        // removed.
        std::erase_if(popup.items, [&](MenuItem& item) {
            item.grayed = items.Contains(item.id | kGrayed);
            return !item.grayed && !items.Contains(item.id);
        });
    });
}

ErrorCode StartNew(bool) {
    state = {};
    state.visible = Setting(kRootIcon, kPieceHasMenuBar);
    // Added before File, as the order of adding is the order in the bar. Only the height has to
    // fill the screen here.
    if (!PieceKeepsCaption() && WindowFillsScreen(true, false)) AddSystemMenu();
    AddFileMenu();
    ShowBarOfRun();
    return state.record.Make();
}

ErrorCode Restore(std::span<const uint8_t> block) {
    state = {};
    state.visible = LoadU16(&block[kVisibleAt]) != 0;
    std::optional<Bytes> stored = state.record.Load(block);
    // The state has been emptied by now, so a record that can't be loaded leaves a bar without
    // menus.
    if (!stored) return ErrorCode::kWrongSize;
    const IdSet menus(*stored);
    for (uint16_t id : menus.values()) {
        if (id == kFileMenu) {
            AddFileMenu();
        } else if (id == kSystemMenu) {
            AddSystemMenu();
        } else {
            AddInteractionMenu(MakeId(kPieceSlot, id & ~kEscaped));
        }
    }
    // The set is stored again just to learn its length, which is where the list of items begins.
    // The list is applied last, since it can only trim menus that have been filled.
    const size_t itemsAt = menus.Stored().size();
    if (stored->size() > itemsAt) RestoreResponseItems(LongArray(std::span(*stored).subspan(itemsAt)));
    ShowBarOfRun();
    return ErrorCode::kOk;
}

ErrorCode Save(std::span<uint8_t> block) {
    StoreU16(&block[kVisibleAt], state.visible);
    IdSet menus;
    for (const MenuItem& menu : state.bar->items) {
        const auto number = static_cast<uint16_t>(menu.id);
        // An interaction numbered 30000 has the id 0x17530, which cut to 16 bits reads as File. It
        // is stored as 0xF530, and Restore takes the bit off again.
        const bool clashes = menu.id != number && (number == kFileMenu || number == kSystemMenu);
        menus.Add(clashes ? number | kEscaped : number);
    }
    Bytes stored = menus.Stored();
    const Bytes items = ResponseItems().Stored();
    stored.insert(stored.end(), items.begin(), items.end());
    return state.record.Save(block, std::move(stored));
}

void TakeEvent(RunStateEvent event) {
    // The window has been sized by the piece's settings, of which a script may have thought otherwise.
    bool appears = event == RunStateEvent::kShown || event == RunStateEvent::kActivate;
    // Without a difference nothing is done, so the usual showing of a window costs no second
    // sizing.
    if (appears && state.visible != isShown) {
        ShowBarOfRun();
        HoldPresentationOnScreen();
    }
    // Takes the bar off without MenuShowBar, so the closing window is not resized first.
    if (event == RunStateEvent::kWindowClosing) Attach(false);
}

}  // namespace

void AddInteractionMenu(NodeId interaction) {
    if (FindIn(*state.bar, CommandOfIcon(interaction))) return;
    const std::string title = MenuText(interaction);
    // Compared with the loaded text, not with a fixed word, and without regard to case. Our Quit
    // item goes with the menu, and as Save lists what the bar holds, a restored run does without
    // it as well.
    if (StrCompareNoCase(title, LoadResString(kFileText)) == 0) RemoveMenu(kFileMenu);
    AppendMenu(MakeItem(CommandOfIcon(interaction), title), FillMenu(interaction, true));
    platform::DrawMenuBar(GetMainWindow());
}

bool RefreshInteractionMenu(NodeId interaction, bool all) {
    if (!FindIn(*state.bar, CommandOfIcon(interaction))) return false;
    std::shared_ptr<Menu> popup = FillMenu(interaction, all);  // evaluates conditions, which may do anything
    // Looked up again because a script run by a condition may have changed the bar, which would
    // leave an earlier pointer dangling. If the menu has gone meanwhile, the new popup is dropped.
    if (MenuItem* menu = FindIn(*state.bar, CommandOfIcon(interaction))) menu->popup = std::move(popup);
    return true;
}

void RemoveInteractionMenu(NodeId interaction) {
    if (RemoveMenu(CommandOfIcon(interaction))) platform::DrawMenuBar(GetMainWindow());
    // Done even when there was no menu, since the responses may have been armed all the same.
    ForEachMenuResponse(interaction, DropResponseTriggers);
}

bool MenuCommand(unsigned command) {
    // Larger numbers without the bit belong to others, such as SC_CLOSE, 0xF060, which Windows
    // sends for its system menu.
    if (command > INT16_MAX && (command & kResponseCommand) == 0) return false;
    if (RecordSessionIsActive() && RunIsPaused()) return false;
    const NodeId icon = MakeId(kPieceSlot, static_cast<uint16_t>(command));
    // The whole command is compared, not its low half: the response numbered 30001 arrives as
    // 0x17531 and is chosen, while plain 30001 quits.
    if (command == kQuitCommand) {
        ForgetDisplayTransition();  // whoever leaves need not wait for it
        RequestQuit();
    } else if (command == kAboutCommand) {
        ShowAboutWindow();
    } else if (NodeIsValid(icon)) {
        TakeClickedResponse(icon);
    }
    return true;
}

bool MenuShortcut(KeyCode key) {
    for (const MenuItem& menu : state.bar->items) {
        for (const MenuItem& item : menu.popup->items) {
            auto shortcut = state.shortcuts.find(item.id);
            // Gray items are passed over, not stopped at, so a later item with the same key can
            // still take it.
            if (item.grayed || shortcut == state.shortcuts.end() ||
                !KeyCharsEqualNoCase(shortcut->second, key))
                continue;
            MenuCommand(item.id);
            // Leaves both loops at once, as the command may change the bar they run over. The key
            // counts as used even if MenuCommand ignored it.
            return true;
        }
    }
    return false;
}

int SystemMenuItemWidth() {
    const MenuItem* box = FindIn(*state.bar, kSystemMenu);
    return box ? box->picture->width() : 0;
}

bool WindowFillsScreen(bool checkHeight, bool checkWidth) {
    using platform::GetSystemMetrics, platform::Metric;
    // Callers may ask before a piece or a window exists; the answer is then no, as it is when
    // neither direction is to be checked.
    if (!WorldSlotIsOpen(kPieceSlot) || GetMainWindow() == platform::kNoWindow ||
        (!checkHeight && !checkWidth))
        return false;
    const platform::Size size = GetPresentationSize();
    return (!checkHeight || size.height >= GetSystemMetrics(Metric::kScreenHeight)) &&
           (!checkWidth || size.width >= GetSystemMetrics(Metric::kScreenWidth));
}

void StartMenus() {
    systemMenu = platform::GetSystemMenu(GetMainWindow());
    SetResponseHandler(kPullDownMenuResponse, HandleMenuResponse);
    SetFunctionHandlers(kFunctions);
    SetMenuBarShower(MenuShowBar);
    // Release gives up the whole state, while reset drops the stored record and leaves the bar as
    // it is.
    SetRunStateHandler(RunStateModule::kMenus, {.startNew = StartNew,
                                                .restore = Restore,
                                                .save = Save,
                                                .release = [] { state = {}; },
                                                .reset = [] { state.record.Drop(); },
                                                .event = TakeEvent});
}

}  // namespace player
