/*
 * Draws an image, one colour or the inverse of the background through an 8-bit alpha picture.
 * AlphaBlendToDC lets Steps choose a source pixel for each visible column and row, then works down
 * the target in bands: it copies the canvas into a surface, mixes each row with BlendRow and
 * copies the band back. The canvas itself is never read or written pixel by pixel.
 */
#include "modlets/viewer/services/blending.h"

#include <cstring>
#include <vector>

using namespace platform;

namespace {

constexpr int kBandHeight =
    16;  // so many rows stay in the processor's cache between fetching and putting back

// (alpha x over + (255 - alpha) x under) / 256 for each colour, but exact at both ends. Four pixels at a time.
void BlendRow(uint8_t* row, const uint32_t* over, const uint32_t* alpha, size_t count, bool inverts) {
    using EightHalves [[gnu::vector_size(16)]] = uint16_t;
    for (size_t x = 0; x < count; x += 4) {
        // Always whole groups of four, so all three rows must have room up to the next multiple of
        // four. memcpy, because they need not be aligned for vectors.
        FourWords below, above, share;
        std::memcpy(&below, row + 4 * x, sizeof below);
        std::memcpy(&above, over + x, sizeof above);
        std::memcpy(&share, alpha + x, sizeof share);
        if (inverts) above = below ^ 0xFFFFFF;
        // Puts the alpha into both halves of each pixel, since `mixed` handles two bytes of a
        // pixel at once: bytes 0 and 2 with shift 0, 1 and 3 with shift 8. A sum is at most 255 x
        // 255 = 65025 and fits 16 bits. 200 over 100 with alpha 128 gives 25600 + 12700 = 38300,
        // and 149 after the shift.
        const auto weight = EightHalves(share | share << 16);
        const auto mixed = [&](int shift) {
            const EightHalves sum = (EightHalves(above) >> shift & 255) * weight +
                                    (EightHalves(below) >> shift & 255) * (255 - weight);
            return FourWords(sum >> 8 << shift);
        };
        // The ends are picked and not calculated: 255 at full alpha would come out as 65025 / 256
        // = 254.
        const FourWords result = share == 0 ? below : share == 255 ? above : mixed(0) | mixed(8);
        std::memcpy(row + 4 * x, &result, sizeof result);
    }
}

// Along one axis: the source pixel under the middle of each target pixel from `first` to `end`. Targets whose
// pixel lies outside the source are left out, which moves `first`.
std::vector<int> Steps(int& first, int end, int to, int64_t toSize, int from, int64_t fromSize,
                       int sourceSize) {
    std::vector<int> steps;
    for (int at = first; at < end; ++at) {
        // The 2 and the + 1 aim at the middle of the target pixel: four targets over eight source
        // pixels take 1, 3, 5 and 7. The steps never go down, so those left out lie at the two
        // ends, and steps[i] belongs to target `first` + i.
        const int step = from + static_cast<int>((2 * (at - to) + 1) * fromSize / (2 * toSize));
        if (step < 0)
            ++first;
        else if (step < sourceSize)
            steps.push_back(step);
    }
    return steps;
}

}  // namespace

bool AlphaBlendToDC(Canvas& canvas, const Rect& to, const Rect& from, const BlendSource& source) {
    if (std::min({to.width(), to.height(), from.width(), from.height()}) < 0) return false;
    // An empty source leaves nothing visible, which ends below as a success with nothing drawn.
    const Rect visible = from.empty() ? Rect() : Intersect(to, canvas.ClipBox());
    int left = visible.left, top = visible.top;
    const std::vector<int> columns =
        Steps(left, visible.right, to.left, to.width(), from.left, from.width(), source.alpha.width);
    const std::vector<int> rows =
        Steps(top, visible.bottom, to.top, to.height(), from.top, from.height(), source.alpha.height);
    if (columns.empty() || rows.empty()) return true;

    const int width = static_cast<int>(columns.size()), height = static_cast<int>(rows.size());
    // BlendRow takes four pixels at a time: 5 columns need room for 8. The surplus is mixed in the
    // band but never copied to the canvas.
    const size_t padded = (columns.size() + 3) / 4 * 4;
    Surface band(static_cast<int>(padded), std::min(height, kBandHeight), 32);
    if (band.width() < width) return false;
    // For kColor this filling is all that `over` ever gets. For kImage each row replaces it, and
    // for kInverse BlendRow works out its own.
    std::vector<uint32_t> over(padded, TrueValue(source.color)), alpha(padded), line;
    const auto fetch = [&](const PixelView& view, int y, std::vector<uint32_t>& values) {
        // At equal widths the steps follow each other without gaps, so the row can be read
        // straight into place. Otherwise the whole stretch from the first to the last column is
        // read once and picked from.
        if (from.width() == to.width())
            return ReadSource(view, y, columns[0], {values.data(), columns.size()});
        line.resize(static_cast<size_t>(columns.back() - columns[0] + 1));
        ReadSource(view, y, columns[0], line);
        for (size_t x = 0; x < columns.size(); ++x)
            values[x] = line[static_cast<size_t>(columns[x] - columns[0])];
    };

    Canvas capture(band);
    for (int done = 0; done < height; done += kBandHeight) {
        const Rect part(0, 0, width, std::min(height - done, kBandHeight));
        capture.Blt(part, canvas, {left, top + done});
        for (int y = 0; y < part.bottom; ++y) {
            const int row = rows[static_cast<size_t>(done + y)];
            fetch(source.alpha, row, alpha);
            if (source.kind == BlendSource::Kind::kImage) fetch(source.image, row, over);
            BlendRow(band.Row(y), over.data(), alpha.data(), padded,
                     source.kind == BlendSource::Kind::kInverse);
        }
        canvas.Blt(part.Offset(left, top + done), band, {});
    }
    return true;
}
