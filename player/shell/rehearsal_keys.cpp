/*
 * Lets rehearsals use the key names of pieces: ReadKey turns a name into a virtual key and the
 * modifiers held with it.
 */
#include "player/shell/rehearsal_keys.h"

#include "platform/desktops/rehearsal.h"
#include "platform/windows/keyboard_layout.h"
#include "platform/windows/messages.h"
#include "player/core/keys.h"

namespace player {

namespace {

std::optional<platform::RehearsalKey> ReadKey(std::string_view name) {
    KeyCode key = ParseKeyName(name);
    if (key == 0) return std::nullopt;
    platform::RehearsalKey read;
    read.virtualKey = KeyCharacter(key);
    read.shift = (key & kKeyShift) != 0;
    read.control = (key & kKeyCtrl) != 0;
    read.alt = (key & kKeyAlt) != 0;
    // Space, Enter (13) and Tab (9) have equal character and virtual-key codes. Higher characters
    // need the keyboard layout.
    if ((key & kKeyVirtual) == 0 && read.virtualKey > ' ') {
        std::optional<platform::KeyPress> press =
            platform::KeyOfCharacter(static_cast<uint8_t>(read.virtualKey));
        if (!press) return std::nullopt;
        read.virtualKey = press->virtualKey;
        // A capital brings its own Shift, but with Ctrl or Alt only a Shift that was named counts.
        read.shift |= press->shift && !read.control && !read.alt;
    }
    // Windows reports Ctrl+Pause as the Cancel key.
    if (read.virtualKey == platform::kVkPause && read.control) read.virtualKey = platform::kVkCancel;
    return read;
}

}  // namespace

void StartRehearsalKeys() { platform::SetRehearsalKeyParser(ReadKey); }

}  // namespace player
