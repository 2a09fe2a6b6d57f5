// The machine's one printer. A page is one picture, which goes as a PDF to the system's print command `lp`, never
// through a shell. The line `device=NAME,DRIVER,PORT` in the section [windows] of WIN.INI names another of the system's
// printers than its default one; a line that lacks a part means that there is none.
//
// A rehearsal prints nothing: it writes page-1.pdf, page-2.pdf ... beside its steps.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "platform/printing/pdf_page.h"

namespace platform {

bool HasPrintCommand();
// Its name, empty for the system's default one. Nothing when there is no printer or no print command.
std::optional<std::string> FindPrinter();

struct PrinterSettings {
    bool landscape = false;
    bool letterPaper = false;  // else A4
};
// The printer's own dialog; nothing when the learner cancels.
std::optional<PrinterSettings> AskPrinterSettings(WindowId owner, const PrinterSettings& settings);

constexpr int kPrinterDotsPerInch = 300;
Size PrintableSize(const PrinterSettings& settings);  // in dots

struct PrintJob {
    std::string printer;
    PrinterSettings settings;
    std::string title;
    Size pictureSize;  // in dots, from the top-left corner of what is printable
    // Asked again and again until the system has the page, and may take a moment; false gives up.
    std::function<bool()> goesOn;
};
enum class [[nodiscard]] Printed{kDone, kCancelled, kNoPrinter, kRefused, kNoSpoolSpace, kNoSpoolMemory};
Printed PrintPage(const PrintJob& job, const Surface& picture);

}  // namespace platform
