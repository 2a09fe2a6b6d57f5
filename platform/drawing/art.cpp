/*
 * Reads pictures written as text and draws them on a canvas. ReadArt goes through the text once:
 * the legend gives each character a value, and the rows after the empty line are turned into
 * pixels with it. DrawArt later gives those values their meaning, so both must agree that 0 is
 * see-through and kArtInvert inverts.
 */
#include "platform/drawing/art.h"

#include <array>
#include <charconv>
#include <string>
#include <vector>

#include "resources/resources.h"

namespace platform {

namespace {

constexpr int kNotInLegend = -1;
constexpr size_t kLargestSide = 1024;

std::string_view TakeLine(std::string_view& text) {
    size_t end = text.find('\n');
    std::string_view line = text.substr(0, end);
    // A last line without a line break takes all that is left, so loops that run until the text is
    // empty come to an end.
    text.remove_prefix(end == std::string_view::npos ? text.size() : end + 1);
    if (line.ends_with('\r')) line.remove_suffix(1);
    return line;
}

std::optional<Color> ParseColor(std::string_view digits) {
    uint32_t value = 0;
    auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value, 16);
    // All six digits must be used up: "000080" gives 0, 0, 128, while "80" or "00008g" is refused.
    if (digits.size() != 6 || error != std::errc() || end != digits.data() + digits.size()) return {};
    return Rgb(static_cast<int>(value >> 16), static_cast<int>(value >> 8 & 255),
               static_cast<int>(value & 255));
}

std::optional<Point> ParsePoint(std::string_view text) {
    int x = 0;
    int y = 0;
    const char* end = text.data() + text.size();
    auto [afterX, errorX] = std::from_chars(text.data(), end, x);
    // The test for the end must precede the look at the comma, which would otherwise read past the
    // text.
    if (errorX != std::errc() || afterX == end || *afterX != ',') return {};
    auto [afterY, errorY] = std::from_chars(afterX + 1, end, y);
    if (errorY != std::errc() || afterY != end) return {};
    return Point(x, y);
}

}  // namespace

std::optional<Art> ReadArt(std::string_view text) {
    std::array<int, 256> legend;
    legend.fill(kNotInLegend);
    // Black takes place 0, which is see-through, so that the first colour of the legend gets the
    // value 1.
    std::vector<Color> colors = {kBlack};
    Point hotSpot;

    while (!text.empty()) {
        std::string_view line = TakeLine(text);
        if (line.empty()) break;
        if (line.starts_with("# ")) continue;
        if (line.starts_with("hot ")) {
            std::optional<Point> point = ParsePoint(line.substr(4));
            if (!point) return {};
            hotSpot = *point;
            continue;
        }
        // The shortest entry has five characters: the key, " = " and at least one of meaning. The
        // key may itself be a space.
        if (line.size() < 5 || line.substr(1, 3) != " = ") return {};
        int& entry = legend[static_cast<uint8_t>(line[0])];
        std::string_view meaning = line.substr(4);
        if (meaning == "none") {
            entry = 0;
        } else if (meaning == "invert") {
            entry = kArtInvert;
        } else {
            std::optional<Color> color = ParseColor(meaning);
            // Values 1 to 254 are left for colours, since 255 is kArtInvert; a 255th colour makes
            // the whole text invalid.
            if (!color || colors.size() >= kArtInvert) return {};
            entry = static_cast<int>(colors.size());
            colors.push_back(*color);
        }
    }

    // The rows point into the caller's text and are measured first, because the surface needs its
    // width before any pixel is set.
    std::vector<std::string_view> rows;
    size_t width = 0;
    while (!text.empty()) {
        rows.push_back(TakeLine(text));
        width = std::max(width, rows.back().size());
    }
    if (width == 0 || width > kLargestSide || rows.size() > kLargestSide) return {};

    Art art{Surface(static_cast<int>(width), static_cast<int>(rows.size()), 8), hotSpot};
    std::copy(colors.begin(), colors.end(), art.picture.colors().begin());
    for (size_t y = 0; y < rows.size(); ++y) {
        for (size_t x = 0; x < rows[y].size(); ++x) {
            int value = legend[static_cast<uint8_t>(rows[y][x])];
            if (value == kNotInLegend) return {};
            art.picture.SetPixelAt(static_cast<int>(x), static_cast<int>(y), static_cast<uint32_t>(value));
        }
    }
    return art;
}

std::optional<Art> LoadArt(std::string_view file) { return ReadArt(resources::File(file)); }

void DrawArt(Canvas& canvas, Point at, const Surface& picture) {
    for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width();) {
            uint32_t value = picture.PixelAt(x, y);
            // Equal neighbours are drawn as one rectangle: in the row "..oo.." the run from 2 to 4
            // takes a single call.
            int end = x + 1;
            while (end < picture.width() && picture.PixelAt(end, y) == value) ++end;
            Rect run(at.x + x, at.y + y, at.x + end, at.y + y + 1);
            if (value == kArtInvert) {
                canvas.InvertRect(run);
            } else if (value != 0) {
                canvas.FillRect(run, picture.ColorAt(x, y));
            }
            x = end;
        }
    }
}

}  // namespace platform
