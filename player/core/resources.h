// What the player shows, by number: the string table, the message texts and the dialog templates. They stand
// as text files under resources/ (each tells its own form at its top) and are read once, on first use.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "platform/controls/dialogs.h"

namespace player {

// Text number base + index of the string table; empty when there is none.
const std::string& LoadResString(int index, int base = 0);

struct MessageResource {
    platform::BoxIcon kind = platform::BoxIcon::kInformation;
    std::array<std::string, 3> buttons;  // labels as stored; empty: no such button
    std::string text;
    std::vector<std::string> subTexts;
};
const MessageResource* FindMessageResource(int number);  // null when there is none

const platform::DialogTemplate* FindDialogTemplate(int id);  // null when there is none

}  // namespace player
