#include "player/engine/responses/keys.h"

#include <deque>

#include "platform/windows/messages.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/state/triggers.h"

namespace player {

namespace {

constexpr size_t kMostKeys = 400;

std::deque<KeyEvent> queue;

bool DispatchKey(KeyCode key) {
    return KernelSendInput(key) != 0 || KernelReleaseHold(true) || TakeRepeatKey() || KernelResumeHeld(key) ||
           KernelIsEnded();
}

}  // namespace

bool OfferClick(platform::Point point) {
    auto place = static_cast<uint32_t>(platform::MakeLParam(point.x, point.y));
    return KernelSendClick() != 0 || KernelSendInput(place) != 0 || KernelReleaseHold(false) ||
           TakeRepeatKey();
}

void QueueKeyRecord(const KeyEvent& event) {
    if (event.kind != KeyEvent::Kind::kDown || event.key == 0 || queue.size() >= kMostKeys) return;
    KeyEvent record = event;
    record.key &= ~(kKeyCapsLock | kKeyCapsLock << 1);
    if (IsTypingChar(record.key)) record.key &= ~kKeyShift;
    queue.push_back(record);
}

void FlushKeys() { queue.clear(); }

bool KeyIsWaiting() { return !queue.empty(); }

bool ProcessKeyQueue() {
    constexpr KeyCode kPlainKey = 0x1FFFF;
    if (queue.empty() || !KernelCanInterrupt()) return false;
    KeyEvent record = queue.front();
    queue.pop_front();
    if (!IsModifierKey(record.key) && !DispatchKey(record.key)) {
        queue.push_front(record);
        return false;
    }
    if (!record.repeat) {
        RaiseEvent(EngineEvent::kKey, record.key & kPlainKey);
        RaiseEvent(EngineEvent::kActiveObject, record.key & kPlainKey);
    }
    return true;
}

}  // namespace player
