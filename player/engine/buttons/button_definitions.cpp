/*
 * Turns a button's number into its definition and answers which state lends a picture, label or
 * sound to another. Low numbers are put together from tables here, higher ones are read from the
 * file's record of buttons. The converters bring stored items into the machine's byte order and
 * note damage in a shared variable, which the check at a file's opening clears, lets the loading
 * fill and then reports. Sounds go out through a function pointer that has to be set first.
 * StartButtonDefinitions must run before files are opened, or neither conversion nor check takes
 * place.
 */
#include "player/engine/buttons/button_definitions.h"

#include <utility>

#include "player/display/objects/object_codec.h"
#include "player/store/icons/icon_items.h"
#include "player/store/records/record_swap.h"
#include "player/store/records/record_types.h"
#include "player/ui/show_message.h"

namespace player {

namespace {

using enum ButtonState;
using enum ButtonAspect;

// While this is null, PlayButtonStateSound does nothing.
void (*soundPlayer)(IconRecordList, Bytes) = nullptr;

// --- The built-in ones ---

struct StandardButton {
    ButtonStyle style;
    int16_t box;  // the side of a check box or radio button; 0: a push button
};
// The index is the button's number, so rows must keep their places: number 2 is the Win31 check
// box with a side of 13. The order is not that of ButtonStyle.
constexpr StandardButton kStandardButtons[] = {
    {ButtonStyle::kWin31Push, 0},   {ButtonStyle::kMacPush, 0},       {ButtonStyle::kWin31Check, 13},
    {ButtonStyle::kMacCheck, 12},   {ButtonStyle::kWin31Radio, 13},   {ButtonStyle::kMacRadio, 12},
    {ButtonStyle::kWindowsPush, 0}, {ButtonStyle::kWindowsCheck, 13}, {ButtonStyle::kWindowsRadio, 12},
    {ButtonStyle::kNativePush, 0},  {ButtonStyle::kNativeCheck, 13},  {ButtonStyle::kNativeRadio, 13},
};
// Numbers 15 to 23 show symbols 215 to 223. The unused numbers around them, 12 to 14 and 24 to 51,
// get an empty definition.
constexpr uint16_t kFirstBitmapButton = 15, kLastBitmapButton = 23, kBitmapButtonSymbols = 200;

// The given states own frames 0, 1, 2 and so on.
ButtonDef MakeButton(uint8_t flags, platform::Size size, int source,
                     std::initializer_list<ButtonState> owners) {
    ButtonDef def = BorrowingButton(flags);
    def.width = static_cast<int16_t>(size.width);
    def.height = static_cast<int16_t>(size.height);
    def.source = static_cast<uint16_t>(source);
    uint8_t frame = 0;
    // States that are not listed go on borrowing. A bitmap button lists kUp, kDown, kCheckedUp and
    // kDisabled as frames 0 to 3, so kCheckedDown resolves to kDown and shows frame 1, while
    // kCheckedOver finds kOver borrowing too and shows frame 2 of kCheckedUp.
    for (ButtonState owner : owners) def[owner].OwnFrame(frame++);
    return def;
}

ButtonDef MakeStandardButton(StandardButton row) {
    const int style = static_cast<int>(row.style);
    ButtonDef def;
    if (row.box == 0) {
        def = MakeButton(kSystemButton, {}, style,
                         {kUp, kDown, kDisabled, kCheckedUp, kCheckedDown, kCheckedDisabled});
        if (row.style != ButtonStyle::kMacPush) def.flags |= kLabelSinks;
    } else {
        def = MakeButton(
            kSystemButton | kButtonToggles | kBoxBesideLabel | kButtonHasHoles, {row.box, row.box}, style,
            {kUp, kOver, kDown, kDisabled, kCheckedUp, kCheckedOver, kCheckedDown, kCheckedDisabled});
        def[kUp].labelAlign = LabelAlign::kLeft;
    }
    // The other seven states borrow the label, so the text and its alignment need setting in kUp
    // alone.
    def[kUp].flags |= OwnedBit(kLabel);
    return def;
}

ButtonDef BuiltinButton(uint16_t number) {
    if (number < std::size(kStandardButtons)) return MakeStandardButton(kStandardButtons[number]);
    if (number < kFirstBitmapButton || number > kLastBitmapButton) return {};
    return MakeButton(kBitmapButton, {24, 22}, kBitmapButtonSymbols + number,
                      {kUp, kDown, kCheckedUp, kDisabled});
}

// --- Those of files ---

std::optional<ButtonDef> ReadButtonDef(std::span<const uint8_t> stored) {
    ByteReader in(stored);
    ButtonDef def;
    def.flags = in.U8();
    in.Skip(1);
    def.width = in.I16();
    def.height = in.I16();
    def.source = in.U16();
    def.mediaRecord = in.U16();
    for (ButtonStateEntry& entry : def.states) {
        entry.flags = in.U8();
        entry.frame = in.U8();
        entry.labelAlign = static_cast<LabelAlign>(in.U8());
        in.Skip(1);
        entry.labelRect = RestoreRect(in);
        entry.pictureOffset = RestorePoint(in);
        entry.labelStyle = in.I16();
    }
    // Asked once, after all reads: an item that ends too early gives no definition at all instead
    // of one filled in halfway.
    return in.ok() ? std::optional(def) : std::nullopt;
}

// Found while the record is converted, and told when that is over: a message runs a loop of its own.
enum class Damage { kNone, kDefinition, kVersion };
Damage damage = Damage::kNone;

void SwapButtonItem(uint16_t id, ByteSwapper& item) {
    // The version item has two shorts, and both need converting. The first is compared after its
    // conversion, and only if the size fits, so that nothing is touched beyond a shorter item.
    if (id == kButtonVersionItem) {
        bool fits = item.size() == 4;
        if (fits) item.Short(2);
        if (!fits || item.Short(0) != kButtonVersion) damage = Damage::kVersion;
    } else if (item.size() == kButtonDefSize) {
        item.StructArray(item.Struct(0, "2. 4s"), "4. 2l l s", kButtonStates);
    } else {
        damage = Damage::kDefinition;
    }
}

// What authors keep beside each definition; the player never reads it.
void SwapButtonPicture(uint16_t id, ByteSwapper& item) {
    if (id != kButtonVersionItem) item.StructArray(item.Struct(0, "2. s 80. l"), "2. 2s l", kButtonStates);
}

ErrorCode CheckButtonLibrary(uint16_t slot) {
    constexpr int kOldestVersion = 4, kDamagedMessage = 117, kOldMessage = 122;
    // Cleared before the item is fetched, since the fetch may convert the record and so set it
    // anew. Cleared later, the finding would be lost.
    damage = Damage::kNone;
    RecordId library = WorldRecordOfType(slot, kButtonsRecord);
    Bytes item = library == 0 ? Bytes() : fg_get_hand_g(library, kButtonVersionItem).value_or(Bytes());
    // An item of two bytes counts as version 1 and brings the message about old files. A missing
    // record or item counts as the current version and brings none.
    int version = item.size() == 2 ? 1 : item.size() == 4 ? LoadU16(item.data()) : kButtonVersion;
    if (damage != Damage::kNone) ShowMessage(kDamagedMessage, static_cast<int>(damage));
    if (version < kOldestVersion) ShowMessage(kOldMessage, 1);
    // The file opens in any case; the messages merely inform.
    return ErrorCode::kOk;
}

}  // namespace

std::optional<ButtonDef> GetButtonDef(ButtonRef button) {
    // Built-in numbers never look at the slot. Since they reach up to 51, the version in item 1
    // cannot be asked for as a definition.
    if (button.number <= kLastBuiltinButton) return BuiltinButton(button.number);
    RecordId library = WorldRecordOfType(button.slot, kButtonsRecord);
    if (library == 0 || button.number > INT16_MAX) return std::nullopt;
    return ReadButtonDef(GetRecordItemPtr(library, button.number).data);
}

ButtonRef DefaultButtonOfFile(uint16_t slot) {
    ButtonRef button = {
        slot, ByteReader(WorldGetNodeItemPtr(MakeId(slot, kPieceRootNumber), kDefaultButtonItem)).U16()};
    // Button 0 is built in and so has a definition whatever the file holds.
    return GetButtonDef(button) ? button : ButtonRef{slot, 0};
}

ButtonStyle ButtonStyleOf(const ButtonDef& def) {
    // In other kinds of button `source` is the number of a symbol or picture and must not be taken
    // for a style.
    if (!def.Has(kSystemButton)) return ButtonStyle::kNone;
    switch (auto style = static_cast<ButtonStyle>(def.source)) {
        case ButtonStyle::kNativePush: return ButtonStyle::kWin31Push;
        case ButtonStyle::kNativeCheck: return ButtonStyle::kWin31Check;
        case ButtonStyle::kNativeRadio: return ButtonStyle::kWin31Radio;
        default: return style;
    }
}

// Up to kCheckedUp a borrower turns straight to kUp. The later states try their unchecked
// counterpart, then kCheckedUp, then kUp. A lender that borrows itself is passed over, not
// followed, so there are no loops. The result may still own nothing, which callers have to test
// with Owns.
ButtonState ResolveState(const ButtonDef& def, ButtonState state, ButtonAspect aspect) {
    if (!def[state].Borrows(aspect)) return state;
    if (state <= kCheckedUp) return kUp;
    for (ButtonState lender : {WithCheck(state, false), kCheckedUp}) {
        if (!def[lender].Borrows(aspect)) return lender;
    }
    return kUp;
}

void PlayButtonStateSound(ButtonRef button, ButtonState state) {
    std::optional<ButtonDef> def = GetButtonDef(button);
    if (!def || soundPlayer == nullptr) return;
    ButtonState owner = ResolveState(*def, state, kSound);
    if (!(*def)[owner].Owns(kSound)) return;
    // The items go by the state that owns the sound, not by the one entered: a sound owned by
    // kDown, state 2, has its list in item 3 and its media in item 10.
    auto item = [&](uint16_t first) {
        return fg_get_hand_g(MakeId(button.slot, def->mediaRecord),
                             static_cast<uint16_t>(first + static_cast<int>(owner)));
    };
    std::optional<Bytes> list = item(kFirstSoundListItem), media = item(kFirstSoundMediaItem);
    // Without a list there is nothing to play, whereas missing media is passed on as empty bytes.
    if (!list) return;
    IconRecordList records(*list);
    IconRecordListSetHead(records, MakeId(button.slot, 0));
    soundPlayer(std::move(records), media.value_or(Bytes()));
}

void SetButtonSoundPlayer(void (*play)(IconRecordList, Bytes)) { soundPlayer = play; }

void StartButtonConversion() {
    SetSwapConverter(SwapPart::kButtonItem, SwapButtonItem);
    SetSwapConverter(SwapPart::kButtonPicture, SwapButtonPicture);
}

void StartButtonDefinitions() {
    StartButtonConversion();
    SetWorldModule(WorldModule::kButtons, {.opened = CheckButtonLibrary});
}

}  // namespace player
