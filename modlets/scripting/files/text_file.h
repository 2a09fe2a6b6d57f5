// The one file that an object of the file plug-in works on. It keeps a position of its own, which may be set
// anywhere and is checked only when it is used, and the status of its last operation, which is how scripts learn
// of failures. A text that could not be read at all is no text, not an empty one.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "zel/file.h"

// The numbers are those that scripts compare with.
enum class FileStatus : int32_t {
    kOk = 0,
    kNoMemory = 1,
    kAtEnd = -1,
    kInputOutput = -36,
    kBadName = -37,
    kNotOpen = -38,
    kNotFound = -43,
    kHasOpenFile = -121,
    kExists = -122,
    kReadOnly = -123,
    kWriteOnly = -124,
};
const char* FileStatusText(int32_t code);

class TextFile {
 public:
    FileStatus status = FileStatus::kOk;
    int32_t position = 0;

    void Start(ZelRef<IZelFile> file);  // without one, nothing can be opened or made
    bool isOpen() const { return static_cast<bool>(stream_); }
    const std::string& name() const { return name_; }  // as the script gave it

    void Open(const std::string& name, const std::string& path,
              int32_t mode);               // 0 both, 1 to read, 2 to write
    void Create(const std::string& name);  // does not open it
    void Close();
    void Delete();  // the open one

    std::optional<int32_t> Length();
    void Write(std::string_view bytes);
    std::optional<std::string> ReadCharacter();
    std::optional<std::string> ReadRest();
    // Passes the characters of `skip`, then takes all up to one of `breaks`. That one belongs to the token when
    // nothing is to be skipped, else to the next one.
    std::optional<std::string> ReadToken(std::string_view skip, std::string_view breaks);

 private:
    bool Succeeds(ZelError error);
    bool IsAllowed(ZelStreamMode forbidding, FileStatus refusal);
    bool MayRead() { return IsAllowed(ZelStreamMode::kWrite, FileStatus::kWriteOnly); }
    bool TakePath(const std::string& path);
    std::string ReadUpTo(int32_t count);

    ZelRef<IZelFile> file_;
    ZelRef<IZelStream> stream_;  // open as long as it is here
    ZelStreamMode mode_ = ZelStreamMode::kRead;
    std::string name_;
};
