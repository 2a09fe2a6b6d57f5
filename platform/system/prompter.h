// What the rest of the machine asks of a running rehearsal (desktops/rehearsal.h) and tells it. The rehearsal
// hands itself in as the prompter; outside one there is none.
#pragma once

#include <string>
#include <string_view>

#include "platform/system/types.h"

namespace platform {

bool IsRehearsal();

// One line (text of the player's own code page) on standard output for everything a learner would have
// noticed: messages and sounds. Nothing outside a rehearsal.
void ReportToRehearsal(std::string_view line);

// Asked by the loop of a modal dialog whenever no message is left: what the steps say to it.
struct ModalAnswer {
    enum Kind { kNotYet, kDefault, kButton, kFile };
    Kind kind = kNotYet;
    std::string text;  // the button's text without '&', or the file's path
};
ModalAnswer AskRehearsal(WindowId dialog, bool isFileDialog);

// The host file for the sound that begins now; empty while nobody listens.
std::string NextHeardFile();
std::string NextPrintedFile();  // the same for a page that is printed

// Ends the run with status 3: a step that cannot be done, such as an answer that names no button.
[[noreturn]] void FailRehearsal(std::string_view why);

class Prompter {
 public:
    virtual ~Prompter() = default;
    virtual ModalAnswer Ask(WindowId dialog, bool isFileDialog) = 0;
    virtual std::string NextHeardFile() = 0;
    virtual std::string NextPrintedFile() { return {}; }
    virtual void Fail(std::string_view why) = 0;  // does not return
};
void SetPrompter(Prompter* prompter);

}  // namespace platform
