#include "player/engine/responses/keys.h"

#include <algorithm>
#include <deque>
#include <utility>

#include "player/core/str.h"
#include "player/display/objects/display_list.h"
#include "player/engine/buttons/menus.h"
#include "player/engine/responses/hot_keys.h"
#include "player/engine/responses/interaction.h"
#include "player/engine/showing/presentation.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/kernel.h"

namespace player {

namespace {

using Kind = KeyEvent::Kind;

constexpr size_t kMostRecords = 400;
constexpr KeyCode kPlainKey = kKeyVirtual | 0xFFFF;  // without modifiers

std::deque<KeyEvent> queue;
KeyCode lastKey = 0;

// --- The queue ---

void Append(const KeyEvent& record) {
    if (queue.size() < kMostRecords) queue.push_back(record);
}

// The two bytes of a character come in two messages.
struct DoubleByteInput {
    KeyEvent lastDown;
    std::optional<KeyEvent> lead;
} doubleByte;

bool IsLeadByte(KeyCode character) {
    return StrCharLength(std::string{static_cast<char>(character), '`'}, 0) == 2;
}

void EnqueuePair(const KeyEvent& lead, const KeyEvent& trail) {
    KeyCode modifiers = doubleByte.lastDown.key & ~kPlainKey;
    if ((GetModifierState() & kKeyAlt) == 0) modifiers &= ~kKeyAlt;
    KeyCode key = modifiers | KeyCharacter(lead.key | trail.key << 8);
    if (key != doubleByte.lastDown.key) Append({Kind::kDown, key, doubleByte.lastDown.repeat});
    for (const KeyEvent& record : {lead, trail, KeyEvent{Kind::kUp, key}}) Append(record);
}

void EnqueueKey(const KeyEvent& record) {
    if (record.kind == Kind::kDown) doubleByte.lastDown = record;
    if (record.kind != Kind::kCharacter) return Append(record);
    if (std::optional<KeyEvent> lead = std::exchange(doubleByte.lead, std::nullopt))
        return EnqueuePair(*lead, record);
    if (!IsLeadByte(record.key)) return Append(record);
    doubleByte.lead = record;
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

bool DispatchKey(KeyCode key, bool usedByObject) {
    if (MenuShortcut(key) || JudgeHotKey(key) || (IsQuitKey(key) && MenuCommand(kQuitCommand))) return true;
    bool spriteKeepsTab = usedByObject && NodeGetType(GetActiveIconObject().icon) == kSpriteIcon;
    if ((key & kPlainKey) == '\t' && !spriteKeepsTab && MoveFocus()) return true;
    return KernelSendInput(key) != 0 || usedByObject || KernelReleaseHold(true) || TakeRepeatKey() ||
           KernelResumeHeld(key) || KernelIsEnded();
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

}  // namespace

KeyCode NormalKey(KeyCode key) {
    key &= ~(kKeyCapsLock | kKeyCapsLock << 1);
    return IsTypingChar(key) ? key & ~kKeyShift : key;
}

void QueueKeyRecord(const KeyEvent& event) {
    if (event.kind != Kind::kDown) return EnqueueKey(event);
    if (event.key != 0) EnqueueKey({event.kind, NormalKey(event.key), event.repeat});
}

void PostKey(KeyCode key) {
    QueueKeyRecord({Kind::kDown, key});
    if (CharIfKeyDown(key) == key) {
        for (KeyCode rest = key; rest != 0; rest >>= 8) Append({Kind::kCharacter, rest & 0xFF});
    }
    Append({Kind::kUp, key & kPlainKey});
}

void FlushKeys() {
    queue.clear();
    doubleByte = {};
}

bool KeyIsWaiting() { return !queue.empty(); }

bool ProcessKeyQueue() {
    if (queue.empty() || !KernelCanInterrupt()) return false;
    KeyEvent record = queue.front();
    queue.pop_front();
    if (record.kind == Kind::kDown) {
        if (TakeKeyDown(record)) return true;
        queue.push_front(record);
        return false;
    }
    bool used = OfferToFocus(record);
    if (record.kind == Kind::kCharacter && !used && IsLeadByte(record.key)) DropTypedCharacter();
    if (record.kind == Kind::kUp && IsControlKeyCode(record.key))
        RaiseEvent(EngineEvent::kKey, record.key & kPlainKey);
    return true;
}

void DropTypedCharacter() {
    if (!queue.empty() && queue.front().kind == Kind::kCharacter) queue.pop_front();
}

KeyCode LastKey() { return lastKey; }

// Not with Alt: AltGr counts as both, and types a character with this key on some keyboards.
bool IsQuitKey(KeyCode key) { return KeyCharsEqualNoCase(key, kKeyCtrl | 'Q'); }

}  // namespace player
