// Buffered reading and writing of a file, for streams that plug-ins use byte by byte.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/system/files.h"
#include "player/core/bytes.h"
#include "zel/stream.h"

namespace player {

class ZelFileStream {
 public:
    explicit ZelFileStream(int32_t bufferSize = 0);
    ZelFileStream(const ZelFileStream&) = delete;
    ZelFileStream& operator=(const ZelFileStream&) = delete;
    ~ZelFileStream() { (void)Close(); }

    ZelError Open(const std::string& path, ZelStreamMode mode);  // never empties a file
    ZelError Close();  // kInputOutput when the last bytes could not be written
    // `done` gets the number of bytes. Fewer than asked for: kEndOfData.
    ZelError Read(void* buffer, int32_t count, int32_t& done);
    ZelError Write(const void* buffer, int32_t count, int32_t& done);
    ZelError SetPosition(int64_t position);
    ZelError Flush();
    bool isOpen() const { return file_.has_value(); }
    int64_t position() const { return position_; }
    int64_t end() const;  // bytes that wait to be written included

 private:
    static constexpr size_t kSmallestBuffer = 4096;

    const size_t bufferSize_;
    std::optional<platform::File> file_;
    ZelStreamMode mode_ = ZelStreamMode::kRead;
    int64_t position_ = 0;
    Bytes buffer_;             // what was read ahead, or waits to be written
    int64_t bufferStart_ = 0;  // its place in the file
    bool isWaiting_ = false;   // to be written
};

}  // namespace player
