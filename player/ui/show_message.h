// Messages to the learner: numbered texts of the resources, shown in a modal dialog with up to three buttons.
// Callers decide what to do by the number of the button pressed.
#pragma once

#include <functional>
#include <span>

#include "platform/controls/dialogs.h"
#include "player/core/format.h"

namespace player {

// The arguments: first one number for each "%m" of the text (the sub-text it stands for), in their order, then
// those of the "%s", "%d" and so on. Returns the button's number, 1 to 3, as the resource counts them.
//
// A message that does not exist shows message 207 instead, whose Quit ends the run and whose Continue answers 1.
int ShowMessageV(int number, std::span<const FormatArgument> arguments);

template <class... Arguments>
int ShowMessage(int number, const Arguments&... arguments) {
    const FormatArgument list[] = {FormatArgument(0), FormatArgument(arguments)...};
    return ShowMessageV(number, std::span(list).subspan(1));
}

// What falls silent before a message beeps: handed in by the room that plays sounds.
void SetSoundStopper(std::function<void()> stop);

// The text of a message with its arguments, as the dialog shows it.
std::string MessageText(int number, std::span<const FormatArgument> arguments);

}  // namespace player
