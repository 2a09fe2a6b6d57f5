/*
 * Reads `button_look` and `cursor_look` statements and turns each into an item of a tagged list
 * that all looks of its kind share. A button's words fill a ButtonDef, its block becomes the
 * picture of an icon outside the tree, and Stored lays the definition out as bytes. A cursor's
 * rows become two bit masks. Both readers hand their bytes to AddItem, which picks the id, and
 * then enter a number under the look's name. Size and frames must be known before the strip is
 * read, because its height follows from them.
 */
#include "tools/piece/button_lines.h"

#include <algorithm>

#include "player/display/objects/object_codec.h"
#include "player/engine/buttons/button_definitions.h"
#include "player/engine/buttons/cursors.h"
#include "player/store/records/record_types.h"
#include "tools/piece/media_lines.h"

namespace piece {
namespace {

using namespace player;

// Under the lowest free id from `first` on, in the file's one record of that type.
uint16_t AddItem(Making& making, int16_t type, uint16_t first, const Bytes& data) {
    FileRecords& records = making.piece.records;
    auto found = std::ranges::find_if(records, [type](const auto& each) { return each.second.type == type; });
    // The first item of a type creates the record; later ones join the list in it.
    Bytes& stored = records[found != records.end() ? found->first : making.AddRecord(type, {})].bytes;
    // An id counts as free while its item has length 0. If `first` and the id after it are in use,
    // the new item gets first + 2.
    TaggedItemList list(stored);
    while (ItemGetLength(list, first) != 0) ++first;
    ItemSet(list, first, data, true);
    stored = list.bytes();
    return first;
}

Bytes Stored(const ButtonDef& def) {
    ByteWriter out;
    out.U16(def.flags);
    SavePoint({def.width, def.height}, out);
    out.U16(def.source);
    out.U16(def.mediaRecord);
    for (const ButtonStateEntry& entry : def.states) {
        out.U8(entry.flags);
        out.U8(entry.frame);
        // Narrowed to a byte first, so that a negative alignment does not fill the upper half: -1
        // is written as 0x00FF, not 0xFFFF.
        out.U16(static_cast<uint8_t>(entry.labelAlign));
        SaveRect(entry.labelRect, out);
        SavePoint(entry.pictureOffset, out);
        out.I16(entry.labelStyle);
    }
    return out.Take();
}

bool TakeFlag(PictureWords& words, ButtonDef& def) {
    constexpr std::pair<std::string_view, ButtonFlags> kFlags[] = {{"toggles", kButtonToggles},
                                                                   {"sinks", kLabelSinks},
                                                                   {"holes", kButtonHasHoles},
                                                                   {"see_through", kCheckOrRadio}};
    // The test itself consumes the word, and the search stops at the first hit, so one call takes
    // one flag at most.
    const auto* flag = std::ranges::find_if(kFlags, [&](const auto& each) { return words.Take(each.first); });
    if (flag != std::end(kFlags)) def.flags |= flag->second;
    return flag != std::end(kFlags);
}

// The order of the words numbers the frames: `up over down checked` gives frames 0, 1, 2 and 3 to
// states 0, 1, 2 and 4. The first word that is no state ends the list and is left for the caller.
// The order of kStates must stay that of def.states, since the position is used as the index.
int TakeFrames(PictureWords& words, ButtonDef& def) {
    constexpr std::string_view kStates[] = {"up",      "over",         "down",         "disabled",
                                            "checked", "checked_over", "checked_down", "checked_disabled"};
    for (uint8_t frame = 0;; ++frame) {
        const auto* state =
            std::ranges::find_if(kStates, [&](std::string_view word) { return words.Take(word); });
        if (state == std::end(kStates)) return frame;
        def.states[static_cast<size_t>(state - kStates)].OwnFrame(frame);
    }
}

void AddDownSound(const StoredSound& sound, ButtonDef& def, Making& making) {
    constexpr auto kDown = static_cast<uint16_t>(ButtonState::kDown);
    TaggedItemList items;
    ItemSet(items, kFirstSoundListItem + kDown, sound.records);
    if (!sound.media.empty()) ItemSet(items, kFirstSoundMediaItem + kDown, sound.media);
    def.mediaRecord = making.AddRecord(kButtonSoundsRecord, items.bytes());
    // The borrowed bit has to go when the owned one comes, or the state would claim both for its
    // sound.
    uint8_t& flags = def[ButtonState::kDown].flags;
    flags =
        static_cast<uint8_t>((flags & ~BorrowedBit(ButtonAspect::kSound)) | OwnedBit(ButtonAspect::kSound));
}

// The lines below the statement, as the picture of an icon that is not in the tree.
uint16_t ReadStrip(const Statement& statement, Making& making, Point size) {
    Icon strip;
    // Takes the next icon number, so that no later icon counted from lastNumber gets the same one;
    // the button refers to its picture by it.
    strip.number = ++making.piece.lastNumber;
    std::vector<Line> lines = statement.line().block;
    // The block is read as if it ended with this line. For two frames of 60,40 it is `frame 0,0
    // 60,81`.
    lines.push_back(ParseLines("frame 0,0 " + std::to_string(size.x) + "," + std::to_string(size.y)).front());
    for (const Line& line : lines) {
        if (Statement part(line); !part.empty()) ReadLine(part, kOfDisplay, strip, making);
    }
    return strip.number;
}

}  // namespace

void ReadButtonLook(const Statement& statement, Icon&, Making& making) {
    PictureWords words(statement);
    const std::string& name = words.TakeText();
    ButtonDef def = BorrowingButton(kPictureButton);
    Point size;
    int frames = 0;
    while (!words.atEnd()) {
        if (words.Take("size")) {
            size = words.TakePoint();
        } else if (words.Take("frames")) {
            frames = TakeFrames(words, def);
        } else if (words.Take("label")) {
            def[ButtonState::kUp].flags |= OwnedBit(ButtonAspect::kLabel);
            if (words.Take("smooth")) def[ButtonState::kUp].flags |= kLabelIsSmooth;
        } else if (words.Take("audio")) {
            AddDownSound(TakeStoredSound(statement, words, making), def, making);
        } else if (!TakeFlag(words, def)) {
            words.FailAtNext();
        }
    }
    // Checked only here because the words behind the name may come in any order.
    if (size.x <= 0 || size.y <= 0 || frames == 0) statement.Fail("a button needs its size and its frames");
    def.width = size.x;
    def.height = size.y;
    def.source = ReadStrip(statement, making, {size.x, frames * size.y + 1});

    const uint16_t number = AddItem(making, kButtonsRecord, kLastBuiltinButton + 1, Stored(def));
    // Only the first button of a piece gets this id, so the version item is added once. A second
    // call would find its id taken and add another copy behind it.
    if (number == kLastBuiltinButton + 1)
        AddItem(making, kButtonsRecord, kButtonVersionItem, {kButtonVersion, 0, 0, 0});
    making.names.records[name] = number;
}

void ReadCursorLook(const Statement& statement, Icon&, Making& making) {
    constexpr size_t kSide = 32, kMaskSize = kSide * kSide / 8;
    PictureWords words(statement);
    const std::string& name = words.TakeText();
    ByteWriter out;
    out.U16(0);
    SavePoint(words.Take("hot") ? words.TakePoint() : Point(), out);
    if (!words.atEnd()) words.FailAtNext();
    SavePoint({kSide, kSide}, out);
    out.U16(0);

    // Ones in `keep` and zeros in `flip` let the screen through, so short rows and rows left out
    // are transparent.
    Bytes keep(kMaskSize, 0xFF), flip(kMaskSize);
    size_t y = 0;
    for (const Line& line : statement.line().block) {
        // The row ends at the first blank or #, so a remark may follow it. A row with nothing
        // before that is skipped and does not count towards the 32.
        const std::string_view row = std::string_view(line.text).substr(0, line.text.find_first_of(" #"));
        if (row.empty()) continue;
        if (row.size() > kSide || y == kSide || row.find_first_not_of("Xo!.") != row.npos)
            throw TextError{line.number, "a cursor has up to 32 rows of up to 32 of X, o, ! and ."};
        for (size_t x = 0; x < row.size(); ++x) {
            // The leftmost pixel is the highest bit: x = 10 gives 0x20 in the second byte of its
            // row.
            const auto bit = static_cast<uint8_t>(0x80 >> x % 8);
            // Each pixel is visited once, so the first XOR clears a bit and the second sets one. X
            // ends as keep 0, flip 0; o as 0, 1; ! as 1, 1; and a dot stays 1, 0.
            if (row[x] == 'X' || row[x] == 'o') keep[(y * kSide + x) / 8] ^= bit;
            if (row[x] == 'o' || row[x] == '!') flip[(y * kSide + x) / 8] ^= bit;
        }
        ++y;
    }
    out.Raw(keep);
    out.Raw(flip);
    // Item ids start at 1, so the first cursor is known as kLastPlainCursor + 1, whereas a button
    // is known by its item id itself.
    making.names.records[name] = kLastPlainCursor + AddItem(making, kCursorsRecord, 1, out.bytes());
}

}  // namespace piece
