// Records a metafile: draw on the recorder's canvas as on any other, then call Finish. The metafile's window is
// the given size and its units are pixels. Shapes and text stay what they are, so that they scale well.
//
// The canvas also draws, on a white surface of that size (at most kLargestSide each way), so clips and reading
// of pixels work as always. What is written straight into that surface is not recorded.
// The canvas tells its recorder of each call: a new drawing call must do so too.
#pragma once

#include <initializer_list>
#include <span>
#include <string_view>
#include <vector>

#include "platform/drawing/metafile.h"
#include "platform/drawing/metafile_format.h"

namespace platform {

class MetafileRecorder {
 public:
    static constexpr int kLargestSide = 8192;

    explicit MetafileRecorder(Size size);
    MetafileRecorder(const MetafileRecorder&) = delete;
    MetafileRecorder& operator=(const MetafileRecorder&) = delete;

    Canvas& canvas() { return canvas_; }
    Metafile Finish();  // once

    // --- The canvas's side: what it draws with its present state, in pixels of its surface ---
    void Shape(MetaKind kind, const Rect& box, std::initializer_list<Point> more = {});
    void Lines(MetaKind kind, std::span<const std::vector<Point>> lines);  // kPolyline or kPolyPolygon
    void Fill(const Region& area, const Brush& brush, uint8_t truthTable);
    void Copy(const Surface& picture, const Rect& target, RasterOp op);
    void Text(const Region& clip, Point at, std::string_view text, const Font& font,
              std::span<const int> advances);

 private:
    class Call;
    using Words = std::vector<int>;
    void Add(MetaKind kind, const Words& arguments, std::span<const uint8_t> bytes = {},
             const Words& behind = {});
    void Put(const Words& words);

    Surface surface_;
    Canvas canvas_;
    std::vector<uint8_t> records_;
    size_t longest_ = 0;  // record, in words
};

}  // namespace platform
