// Conditions that the player's own code holds for impossible. There is no way back from one: it is logged,
// shown, and then thrown to the one place in the life cycle that catches it, after which the player shuts down.
#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace player {

// Nobody but the life cycle catches this, and nothing swallows it with catch (...).
struct InternalError {
    std::string report;  // "main2_w, 245"
};

// `module` is the short name that stands in the log, `line` a number that is fixed for each place.
[[noreturn]] void ReportInternalError(std::string_view module, int line);

// Appends an entry to Q6W.LOG in the Windows folder when the setting [Debug] ShowErrors asks for it; false when
// it does not. An entry of kind "trace" is its text alone.
bool WriteErrorLog(std::string_view kind, std::string_view text);

// Which files the log names: handed in by whoever opens them; empty texts are left out.
struct OpenFileNames {
    std::string piece;
    std::string records;
};
void SetErrorLogFiles(std::function<OpenFileNames()> files);

}  // namespace player
