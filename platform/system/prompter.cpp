/*
 * Keeps the one pointer to the rehearsal's prompter and passes questions on to it. Without a
 * prompter, questions get empty answers and reports are dropped.
 */
#include "platform/system/prompter.h"

#include <cstdio>
#include <stdexcept>

#include "platform/system/codepage.h"

namespace platform {

namespace {

// Not owned: whoever sets it must clear it before the prompter is gone.
Prompter* running = nullptr;

}  // namespace

void SetPrompter(Prompter* prompter) { running = prompter; }

bool IsRehearsal() { return running != nullptr; }

std::string NextHeardFile() { return running != nullptr ? running->NextHeardFile() : std::string(); }

std::string NextPrintedFile() { return running != nullptr ? running->NextPrintedFile() : std::string(); }

ModalAnswer AskRehearsal(WindowId dialog, bool isFileDialog) {
    return running != nullptr ? running->Ask(dialog, isFileDialog) : ModalAnswer{};
}

void FailRehearsal(std::string_view why) {
    if (running != nullptr) running->Fail(why);
    // Reached when no prompter is set or its Fail returns, so that this function never does.
    throw std::logic_error(std::string(why));
}

void ReportToRehearsal(std::string_view line) {
    if (running == nullptr) return;
    std::string text = Utf8FromAnsi(line);
    // Line breaks become spaces so that one report stays one line.
    for (char& character : text) {
        if (character == '\r' || character == '\n') character = ' ';
    }
    std::puts(text.c_str());
    std::fflush(stdout);
}

}  // namespace platform
