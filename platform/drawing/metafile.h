// Metafiles: drawings kept as a list of drawing calls (metafile_format.h). A Metafile owns the stored bytes, without
// the "placeable" header that files may have before them, and reads them anew at each playing.
//
// Nothing in them is trusted. Playing ends at the first record that is too short or passes the end; records that
// are unknown, and escapes, are skipped.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "platform/drawing/canvas.h"

namespace platform {

class Metafile {
 public:
    // Nothing without a metafile's header.
    static std::optional<Metafile> FromBytes(std::vector<uint8_t> bytes);

    // The canvas's window is the picture's frame: it is the metafile's window until that sets one of its own,
    // and whichever it sets is laid on the frame. Drawing starts with the usual pen, brush and modes and stays
    // within the canvas's clip. The canvas's state is the same afterwards.
    void Play(Canvas& canvas) const;

    std::span<const uint8_t> bytes() const { return bytes_; }

 private:
    friend class MetafileRecorder;
    explicit Metafile(std::vector<uint8_t> bytes) : bytes_(std::move(bytes)) {}

    std::vector<uint8_t> bytes_;
};

}  // namespace platform
