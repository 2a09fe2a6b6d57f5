// A PDF document of one page with one picture on it.
#pragma once

#include <string>

#include "platform/drawing/surface.h"

namespace platform {

// In points, 72 to the inch.
struct PdfLayout {
    Size paper;
    double left, top, width, height;  // of the picture, from the paper's top-left corner
};
std::string MakePdfPage(const Surface& picture, const PdfLayout& layout);

}  // namespace platform
