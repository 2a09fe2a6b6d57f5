/*
 * Turns the cursor numbers of pieces into pointers and keeps track of which one shows. A number
 * becomes a CursorRef, which is either built in or names an item that was read when its file was
 * loaded. Two references are kept apart: the cursor that scripts chose and the one last shown,
 * which may belong to whatever lies under the pointer. Scripts change the first, and the second
 * follows only if it was showing the piece's cursor.
 */
#include "player/engine/buttons/cursors.h"

#include <algorithm>
#include <map>
#include <utility>

#include "platform/windows/cursors.h"
#include "player/script/language/function_table.h"
#include "player/store/icons/icon_settings.h"
#include "player/store/records/record_items.h"
#include "player/store/records/record_types.h"

namespace player {

namespace {

using CursorPtr = std::shared_ptr<const platform::Cursor>;

// Arrow, text, cross-hair, thick cross, blank, hourglass, hand.
constexpr int kBuiltinResources[] = {
    platform::kCursorArrow, platform::kCursorIBeam, 123, 122, 120, platform::kCursorWait, 121};
constexpr int kBuiltinCursors = std::size(kBuiltinResources);

CursorRef current;
CursorRef pieceCursor;
bool isHidden = false;
std::map<uint16_t, std::map<int, CursorPtr>> customCursors;  // by slot and number

void Show(const CursorPtr& cursor) {
    // A null cursor leaves the pointer alone, and one that already shows isn't set again.
    if (cursor && cursor != platform::GetCursor()) platform::SetCursor(cursor);
}

// --- Those of files ---

// Whether the item is a cursor to the byte, so that no word can stand before it.
bool IsBareCursor(std::span<const uint8_t> stored) {
    constexpr size_t kWidthAt = 4, kMasksAt = 10;
    // The size tells the two forms apart. A bare cursor of 32 by 32 has 10 + 2 * 32 * 4 = 266
    // bytes, and the same one with a word before it has 268.
    ByteReader in(stored);
    in.Seek(kWidthAt);
    const size_t width = in.U16(), height = in.U16();
    return stored.size() == kMasksAt + 2 * height * (width / 8);
}

CursorPtr ReadCursor(std::span<const uint8_t> stored) {
    constexpr int kLargestSide = 256;
    ByteReader in(stored);
    if (!IsBareCursor(stored)) in.Skip(2);
    // Braces evaluate their contents from left to right, so x is read before y, and further down
    // the AND mask before the XOR mask.
    const platform::Point hotSpot = {in.I16(), in.I16()};
    const int width = in.I16(), height = in.I16();
    in.Skip(2);
    // Checked before the masks are made, because these numbers from the file decide how much
    // memory they take.
    if (width < 1 || width > kLargestSide || height < 1 || height > kLargestSide) return nullptr;
    auto readMask = [&] {
        // Rows are stored as width / 8 whole bytes, so a width that isn't a multiple of 8 is cut
        // down: 20 becomes 16.
        platform::Surface mask(width / 8 * 8, height, 1);
        for (int y = 0; y < height; ++y)
            std::ranges::copy(in.Span(static_cast<size_t>(width / 8)), mask.Row(y));
        return mask;
    };
    platform::Cursor cursor = {hotSpot, readMask(), readMask()};
    // The single reads aren't checked, so data that ends too early is noticed only here.
    return in.ok() ? std::make_shared<platform::Cursor>(std::move(cursor)) : nullptr;
}

ErrorCode LoadFileCursors(uint16_t slot) {
    if (RecordId record = WorldRecordOfType(slot, kCursorsRecord)) {
        ForEachRecordItem(record, [slot](uint16_t item, std::span<uint8_t> data, bool&) {
            // An item that can't be read is kept as a null pointer and doesn't make the loading of
            // the file fail.
            customCursors[slot][item] = ReadCursor(data);
            return true;
        });
    }
    return ErrorCode::kOk;
}

void FreePieceCursors(uint16_t slot) {
    customCursors.erase(slot);
    // The cursor last shown may be one of those just freed, so its reference goes back to the
    // default.
    if (slot == kPieceSlot) current = {};
}

// --- Scripts ---

ScriptValue ChoosePieceCursor(const CallArguments& arguments) {
    // Clamped first, since a large number cut to 16 bits would name some other cursor.
    const CursorRef chosen =
        MakeCursorRef(kPieceSlot, std::clamp<int>(arguments.Integer(0), INT16_MIN, INT16_MAX));
    // The cursor of whatever the pointer rests on stays until it leaves.
    if (std::exchange(pieceCursor, chosen) == current) ShowCursorRef(chosen);
    return 0;
}

ScriptValue ShowPointer(const CallArguments& arguments) {
    const bool hides = arguments.Integer(0) == 0;
    // This is a flag and not a counter like the system's own: hiding twice needs only one call to
    // show the pointer again.
    if (std::exchange(isHidden, hides) != hides) RestorePieceCursor();
    return 0;
}

constexpr FunctionHandler kFunctions[] = {
    {FunctionId("SetCursor"), ChoosePieceCursor},
    {FunctionId("ShowCursor"), ShowPointer},
};

}  // namespace

CursorRef MakeCursorRef(uint16_t slot, int number) {
    // Number 51 becomes item 1, and PackCursorRef adds the 50 again. Numbers from 7 to 50 name
    // nothing and become the arrow, while negative ones are kept as they are.
    if (number > kLastPlainCursor) return {true, static_cast<int16_t>(number - kLastPlainCursor), slot};
    return {false, static_cast<int16_t>(number < kBuiltinCursors ? number : kNoCursorOfItsOwn), 0};
}

int16_t PackCursorRef(CursorRef cursor) {
    return static_cast<int16_t>(cursor.number + (cursor.isCustom ? kLastPlainCursor : 0));
}

CursorRef CursorRefOfIcon(NodeId icon) {
    const unsigned kind = NodeGetKind(icon);
    if (kind != kHotSpotResponse && kind != kButtonResponse && kind != kHotObjectResponse) return {};
    // The cast brings back the sign of a stored word: 65535 becomes -1, which is kNoCursorAsked.
    return MakeCursorRef(SlotOf(icon), static_cast<int16_t>(Setting(icon, kResponseCursor)));
}

int SetCursorById(int number) {
    Show(platform::LoadCursor(number >= 0 && number < kBuiltinCursors ? kBuiltinResources[number] : number));
    return PackCursorRef(std::exchange(current, MakeCursorRef(kPieceSlot, number)));
}

void ShowCursorRef(CursorRef cursor) {
    // A custom cursor that is missing or couldn't be read is null here and goes on under its
    // packed number, such as 52 for item 2. Looking up an unknown one adds an empty entry to the
    // map.
    if (CursorPtr custom = cursor.isCustom ? customCursors[cursor.slot][cursor.number] : nullptr) {
        Show(custom);
    } else {
        SetCursorById(PackCursorRef(cursor));
    }
    // SetCursorById has recorded the cursor under the piece's own slot, so the full reference is
    // put back here.
    current = cursor;
}

CursorRef CurrentCursorRef() { return current; }

CursorRef GetPieceCursor() { return pieceCursor; }

void RestorePieceCursor() {
    if (!isHidden) return ShowCursorRef(pieceCursor);
    platform::SetCursor(nullptr);
    // Recorded although nothing shows, so that ChoosePieceCursor still finds the piece's cursor to
    // be the current one.
    current = pieceCursor;
}

void ResetPieceCursor() {
    pieceCursor = {};
    ShowCursorRef(pieceCursor);
}

void StartCursors() {
    SetWorldModule(WorldModule::kCursors, {LoadFileCursors, FreePieceCursors});
    SetFunctionHandlers(kFunctions);
}

}  // namespace player
