#include "player/engine/responses/keys.h"

#include <algorithm>
#include <deque>
#include <utility>

#include "platform/system/codepage.h"
#include "platform/windows/long_work.h"
#include "player/core/str.h"
#include "player/display/objects/display_list.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/responses/hot_keys.h"
#include "player/engine/responses/interaction.h"
#include "player/engine/responses/menus.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/kernel.h"

namespace player {

namespace {

using Kind = KeyEvent::Kind;

constexpr size_t kMostRecords = 400;
constexpr KeyCode kPlainKey = kKeyVirtual | 0xFFFF;  // without modifiers

std::deque<KeyEvent> queue;
std::deque<KeyEvent> refused;            // offered in vain; their turn comes first, as a field may have come
bool newestIsRefused = false;            // then what else that key sends waits with it
std::deque<KeyEvent>* offered = &queue;  // the one whose first key is being offered
KeyCode lastKey = 0;

// --- The queue ---

void Append(const KeyEvent& record) {
    if (refused.size() + queue.size() < kMostRecords) queue.push_back(record);
}

// A held key that the flowline cannot take yet counts once more, and not for as long as it is held.
void AppendOnce(const KeyEvent& record) {
    const auto isIn = [&record](const auto& records) {
        return std::ranges::find(records, record) != records.end();
    };
    if (!record.repeat || (!isIn(queue) && !isIn(refused))) Append(record);
}

std::optional<KeyEvent> leadByte;  // of a character whose bytes come in two messages
bool keyMayType = false;           // the next character belongs to the key that was pressed last

// What no key has typed, but the input method or a dead key, counts as a key of its own: one without modifiers, as its
// name has none.
void EnqueueCharacter(const KeyEvent& record) {
    const bool isOfKey = std::exchange(keyMayType, false);
    const std::optional<KeyEvent> lead = std::exchange(leadByte, std::nullopt);
    if (!lead && IsLeadByte(record.key)) {
        leadByte = record;
    } else if (!lead && isOfKey) {
        AppendOnce(record);
    } else {
        const KeyCode key = lead ? KeyCharacter(lead->key | record.key << 8) : record.key;
        Append({Kind::kDown, key, record.repeat});
        if (lead) Append(*lead);
        Append(record);
        Append({Kind::kUp, key});
    }
}

// --- Who gets a key ---

DisplayObjectPtr FocusObject() {
    IconObjectRef focus = GetActiveIconObject();
    return FindIconObject(focus.kind, focus.icon);
}

bool OfferToFocus(const KeyEvent& record) {
    DisplayObjectPtr object = FocusObject();
    if (!object) return false;
    ObjectKey key;
    if (record.kind != Kind::kDown)
        key.kind = record.kind == Kind::kUp ? ObjectKey::Kind::kUp : ObjectKey::Kind::kCharacter;
    ((record.key & kKeyVirtual) != 0 ? key.virtualKey : key.character) = KeyCharacter(record.key);
    key.shift = (record.key & kKeyShift) != 0;
    key.control = (record.key & kKeyCtrl) != 0;
    key.alt = (record.key & kKeyAlt) != 0;
    return object->Key(key);
}

// To the next object that accepts the keyboard; false when there is none at all.
bool MoveFocus() {
    std::vector<DisplayObjectPtr> objects = PresentationDisplayList().Snapshot();
    if (auto focus = std::ranges::find(objects, FocusObject()); focus != objects.end()) {
        std::ranges::rotate(objects, focus + 1);
    }
    return std::ranges::any_of(objects, [](const DisplayObjectPtr& object) {
        return IsIconObject(*object) && SetActiveIconObject(TrailerOf(*object).kind, TrailerOf(*object).icon);
    });
}

// With Ctrl or Alt a key counts by its Latin letter, but a piece may name it by the one that it types in another alphabet.
KeyCode ByTypedLetter(KeyCode key) {
    const KeyCode letter = KeyCharacter(key);
    if ((key & (kKeyCtrl | kKeyAlt)) == 0 || letter < 'A' || letter > 'Z') return key;
    return key - letter + platform::AnsiUpper(platform::CharacterOfKey(static_cast<int>(letter), false));
}

bool TakeShortcut(KeyCode key) { return MenuShortcut(key) || JudgeHotKey(key); }

bool DispatchKey(KeyCode key, bool usedByObject) {
    const KeyCode typed = ByTypedLetter(key);
    if (TakeShortcut(key) || (typed != key && TakeShortcut(typed))) return true;
    if (IsQuitKey(key) && MenuCommand(kQuitCommand)) return true;
    bool spriteKeepsTab = usedByObject && NodeGetType(GetActiveIconObject().icon) == kSpriteIcon;
    if ((key & kPlainKey) == '\t' && !spriteKeepsTab && MoveFocus()) return true;
    return KernelSendInput(key) != 0 || usedByObject || KernelReleaseHold(true) || TakeRepeatKey() ||
           KernelResumeHeld(key) || KernelIsEnded();
}

bool IsWayOut(const KeyEvent& record) {
    return record.kind == Kind::kDown && IsQuitKey(record.key) && !IsHotKey(record.key);
}

bool TakeKeyDown(const KeyEvent& record) {
    bool isModifier = IsModifierKey(record.key);
    if (!isModifier) lastKey = record.key;
    if (record.key == '\r' && TakeDefaultButton()) return true;
    bool usedByObject = OfferToFocus(record);
    if (!isModifier && !DispatchKey(record.key, usedByObject)) return false;
    if (!record.repeat) {
        RaiseEvent(EngineEvent::kKey, record.key & kPlainKey);
        RaiseEvent(EngineEvent::kActiveObject, record.key & kPlainKey);
    }
    return true;
}

// False for a key that nobody wants yet.
bool TakeFirst(std::deque<KeyEvent>& records) {
    const KeyEvent record = records.front();
    records.pop_front();
    offered = &records;
    if (record.kind == Kind::kDown) return TakeKeyDown(record);
    bool used = OfferToFocus(record);
    if (record.kind == Kind::kCharacter && !used && IsLeadByte(record.key)) DropTypedCharacter();
    if (record.kind == Kind::kUp && IsControlKeyCode(record.key))
        RaiseEvent(EngineEvent::kKey, record.key & kPlainKey);
    return true;
}

// Offered again and again, it never counts as a newer key than those behind it.
bool TakeRefused() {
    const KeyEvent first = refused.front();
    const KeyCode newestKey = lastKey;
    if (TakeFirst(refused)) return true;
    refused.push_front(first);
    lastKey = newestKey;
    return false;
}

bool TakeNew() {
    const KeyEvent first = queue.front();
    if (first.kind != Kind::kDown && newestIsRefused && !refused.empty()) {
        queue.pop_front();
    } else if (TakeFirst(queue)) {
        newestIsRefused = false;
        return true;
    }
    newestIsRefused = true;
    refused.push_back(first);
    return false;
}

}  // namespace

KeyCode NormalKey(KeyCode key) {
    key &= ~(kKeyCapsLock | kKeyCapsLock << 1);
    return IsTypingChar(key) ? key & ~kKeyShift : key;
}

void QueueKeyRecord(const KeyEvent& event) {
    if (event.kind == Kind::kCharacter) return EnqueueCharacter(event);
    keyMayType = event.kind == Kind::kDown && !IsModifierKey(event.key);
    if (event.kind == Kind::kUp) return AppendOnce(event);
    const KeyEvent record = {event.kind, NormalKey(event.key), event.repeat};
    if (record.key == 0) return;
    if (!IsWayOut(record)) return AppendOnce(record);
    refused.push_front(record);  // never blocked by a key that nobody takes, nor by a script that waits
}

void PostKey(KeyCode key) {
    QueueKeyRecord({Kind::kDown, key});
    if (CharIfKeyDown(key) == key) {
        for (KeyCode rest = key; rest != 0; rest >>= 8) Append({Kind::kCharacter, rest & 0xFF});
    }
    QueueKeyRecord({Kind::kUp, key & kPlainKey});
}

void FlushKeys() {
    queue.clear();
    refused.clear();
    leadByte.reset();
}

bool KeyIsWaiting() { return !refused.empty() || !queue.empty(); }

bool ProcessKeyQueue() {
    const bool leavesWait = KernelState() == kStateSyncWait && !refused.empty() && IsWayOut(refused.front());
    if (!leavesWait && !KernelCanInterrupt()) return false;
    if (!refused.empty() && TakeRefused()) return true;
    while (!queue.empty() && KernelCanInterrupt()) {
        if (TakeNew()) return true;
    }
    return false;
}

void DropTypedCharacter() {
    if (!offered->empty() && offered->front().kind == Kind::kCharacter) offered->pop_front();
}

KeyCode LastKey() { return lastKey; }

// Not with Alt: AltGr counts as both, and types a character with this key on some keyboards.
bool IsQuitKey(KeyCode key) { return KeyCharsEqualNoCase(key, kKeyCtrl | 'Q'); }

bool QuitKeyIsPressed() {
    return platform::ControlKeyWaits('Q') && !IsHotKey(kKeyCtrl | 'q') && !IsHotKey(kKeyCtrl | 'Q');
}

}  // namespace player
