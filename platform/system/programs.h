// Other programs, as pieces start them. Nothing goes through a shell: a program gets a document's name as one
// argument, whatever characters it holds.
//
// Windows programs cannot run here; one is looked for by its name among those of this machine (NOTEPAD.EXE is
// `notepad`). A file that this machine can run is started itself. In a rehearsal nothing starts: what names an
// existing file, or a program without a folder, counts as started, and a line on standard output tells it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

// The old numbers, which messages show; above 32 it was started.
enum class [[nodiscard]] Launch : uint16_t{kNotFound = 2, kAccessDenied = 5, kNoProgram = 31, kStarted = 33};

// By player path. An empty document is none; the program starts in the folder, or in the current one.
Launch StartProgram(std::string_view program, std::string_view document, std::string_view folder);

// With the program that the desktop has for it; kNoProgram when there is no desktop or no printing to ask, or when
// that refuses within a second. Nothing is awaited for longer.
Launch OpenDocument(std::string_view document);
Launch PrintDocument(std::string_view document);

// One of this machine's own programs, by its full host path.
std::optional<std::string> FindHostProgram(const std::string& name);

}  // namespace platform
