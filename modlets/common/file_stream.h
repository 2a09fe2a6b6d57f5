// The bytes of an open file, for streams that are used byte by byte. Reading goes through a buffer; what is
// written is in the file when the call returns.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/system/files.h"
#include "zel/stream.h"

class ZelFileStream {
 public:
    explicit ZelFileStream(int32_t bufferSize = 0);

    ZelError Open(const std::string& path, ZelStreamMode mode);  // never empties a file
    void Close();

    // Of an open file. Fewer bytes are read only at its end.
    ZelError ReadAt(int64_t position, std::span<uint8_t> into, int32_t& done);
    ZelError WriteAt(int64_t position, std::span<const uint8_t> bytes);
    int64_t size() const { return static_cast<int64_t>(file_->size()); }

 private:
    const size_t bufferSize_;
    std::optional<platform::File> file_;
    std::vector<uint8_t> buffer_;  // what was read ahead
    int64_t bufferStart_ = 0;      // its place in the file
};
