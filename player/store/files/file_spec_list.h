// FileSpecList: how a piece stores the name of a file that it needs (a library, a movie, another piece).
// Pieces are made on two kinds of machines, so the name may stand there in up to five forms, of which the
// player takes the first that it can use: an internet address, a path, one of two paths, or a name from the
// other machine.
//
//     { u32 version 1, u32 places n } then for each place { u32 length (0: empty), that many bytes }
//       place 0  path with its zero
//       place 1  { u32 length, path with its zero } twice; the second may be empty
//       place 2  the other machine's file; its numbers are big-endian:
//                { u32 value, u16 1, path with its zero, divided by colons }
//                { u32 value, u16 0, u16 volume, u32 folder, name with its zero in 64 bytes }
//       place 3  internet address with its zero
//       place 4  bytes that mean nothing here
//
// Older pieces hold up to three texts, for places 0 to 2: { u32 length } three times, then the texts; or each
// length right before its text.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <utility>

#include "platform/system/result.h"
#include "player/core/bytes.h"
#include "player/core/error_code.h"
#include "player/store/files/file_spec.h"

namespace player {

// A file as the other machine's file system knows it.
struct ForeignFile {
    uint32_t value = 0;
    std::string path;  // divided by colons; without one, the next three
    uint16_t volume = 0;
    uint32_t folder = 0;
    std::string name;
};

struct FilePathPair {
    std::string first;
    std::string second;
};

class FileSpecList {
 public:
    FileSpecList() = default;
    static platform::Result<FileSpecList, ErrorCode> Load(std::span<const uint8_t> stored);
    Bytes Store() const;

    // Puts the name into the place for its kind; the others stay.
    void SetFromSpec(const FileSpec& spec);
    // Nothing when no form is usable.
    std::optional<FileSpec> Resolve() const;
    // Whether the list came from an older piece; true once.
    // Nothing in the player uses this.
    bool TakeOlderLayout() { return std::exchange(isOlderLayout_, false); }

    // The five places; empty ones hold nothing.
    std::optional<std::string> path;
    std::optional<FilePathPair> pair;
    std::optional<ForeignFile> foreign;
    std::optional<std::string> address;
    std::optional<Bytes> raw;

 private:
    static platform::Result<FileSpecList, ErrorCode> LoadOlder(std::span<const uint8_t> stored);
    ErrorCode LoadPlace(uint32_t place, std::span<const uint8_t> bytes);

    uint32_t places_ = 0;  // as many as were loaded are stored again
    bool isOlderLayout_ = false;
};

}  // namespace player
