// Shows a picture of 32 bits at another size. Each shown pixel is the mean of what it covers: at whole steps
// every pixel becomes a square, at other sizes only the edges between pixels are mixed and no row drops out.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/drawing/surface.h"

namespace platform {

class Magnifier {
 public:
    Magnifier() = default;
    Magnifier(Size picture, Size shown);

    // Draws all that an area of the picture has a part in, and returns where that is.
    Rect Draw(const Surface& picture, const Rect& area, uint8_t* firstRow, int pitch) const;

 private:
    // What one shown column or row is made of: those of the picture from `first` on, in 256ths.
    struct Mix {
        int first = 0;
        std::vector<uint32_t> shares;
        friend bool operator==(const Mix&, const Mix&) = default;
    };
    static std::vector<Mix> MixesOf(int whole, int shown);

    std::vector<Mix> columns_;
    std::vector<Mix> rows_;
};

}  // namespace platform
