// The families that uncover the new picture in many small pieces at once.
#include <bit>

#include "modlets/transitions/effect.h"

namespace transitions {

namespace {

Box Transposed(const Box& box) { return {box.y, box.x, box.height, box.width}; }

// Visits every cell of a grid once, in an order that looks random: a shift register of full period runs through all
// numbers but 0, and each is read as a row and a column. Cell 0, 0 comes first.
class CellOrder {
 public:
    CellOrder(int columns, int rows)
        : columns_(static_cast<uint32_t>(columns)),
          rows_(static_cast<uint32_t>(rows)),
          columnBits_(static_cast<int>(std::bit_width(columns_ - 1))),
          rowBits_(static_cast<int>(std::bit_width(rows_ - 1))),
          taps_(kTaps[std::max(columnBits_ + rowBits_, 2) - 2]) {}

    int x() const { return static_cast<int>(x_); }
    int y() const { return static_cast<int>(y_); }
    void Next() {
        do {
            state_ = state_ >> 1 ^ ((state_ & 1) != 0 ? taps_ : 0);
            x_ = state_ & ((1U << columnBits_) - 1);
            y_ = state_ >> columnBits_ & ((1U << rowBits_) - 1);
        } while (x_ >= columns_ || y_ >= rows_);
    }

 private:
    static constexpr uint32_t kTaps[] = {  // for 2 to 32 bits
        0x3,       0x6,       0xC,       0x14,       0x30,       0x60,       0xB8,      0x110,
        0x240,     0x500,     0xCA0,     0x1B00,     0x3500,     0x6000,     0xB400,    0x12000,
        0x20400,   0x72000,   0x90000,   0x140000,   0x300000,   0x420000,   0xD80000,  0x1200000,
        0x3880000, 0x7200000, 0x9000000, 0x14000000, 0x32800000, 0x48000000, 0xA3000000};

    uint32_t columns_, rows_;
    int columnBits_, rowBits_;
    uint32_t taps_;
    uint32_t state_ = 1, x_ = 0, y_ = 0;
};

// The pixels whose place in the ordered dither of 8 x 8 is at most `level`.
std::array<uint8_t, 8> DitherPattern(int level) {
    std::array<uint8_t, 8> pattern = {};
    for (int y = 0; y < 8; ++y) {
        for (int x = 0; x < 8; ++x) {
            int place = 0;
            for (int bit = 0; bit < 3; ++bit) place = place << 2 | ((x ^ y) >> bit & 1) << 1 | (y >> bit & 1);
            if (place <= level) pattern[static_cast<size_t>(y)] |= static_cast<uint8_t>(0x80 >> x);
        }
    }
    return pattern;
}

}  // namespace

// Each strip lags behind the one before it. They run until the last has arrived; the units only plan the steps.
Effect Strips(const Order& order, bool areRows) {
    constexpr int kStrips = 16;
    const int length = areRows ? order.width : order.height, span = areRows ? order.height : order.width;
    const bool growsBack = order.Goes(areRows ? kLeft : kUp), buildsBack = order.Goes(areRows ? kUp : kLeft);
    const int lag = RoundedUp(length, kStrips), breadth = RoundedUp(span, kStrips), chunk = order.chunk;
    const Front front = {length % chunk - chunk / 2, chunk};
    return {order.height / chunk + order.width / chunk + 2, [=](const Scene& scene, int unit) {
                for (int tip = front.At(unit), side = 0;; tip -= lag, side += breadth) {
                    const Box band = {growsBack ? length - tip : tip - lag,
                                      buildsBack ? span - side - breadth : side, chunk, breadth};
                    scene.Uncover(areRows ? band : Transposed(band));
                    if (tip + (growsBack ? 0 : chunk) <= 0 || side >= span) return tip < length;
                }
            }};
}

Effect Blinds(const Order& order) {
    constexpr int kSlats = 12;
    const bool areRows = order.Goes(kSideways);
    const int length = areRows ? order.width : order.height, span = areRows ? order.height : order.width;
    const int slat = span / kSlats;
    const Front front = {slat % order.chunk, order.chunk};
    return Counted(slat / order.chunk, [=](const Scene& scene, int unit) {
        for (int at = front.At(unit - 1); at < span; at += slat) {
            const Box band = {0, at, length, front.At(unit) - front.At(unit - 1)};
            scene.Uncover(areRows ? band : Transposed(band));
        }
    });
}

// The front goes down by two squares: first through those of one colour, then through the others.
Effect Checkerboard(const Order& order) {
    const int square = std::max(order.width / 16, 2 * order.chunk);
    const Front front = {square % order.chunk, order.chunk};
    return Counted(2 * square / order.chunk, [=](const Scene& scene, int unit) {
        const int height = front.At(unit) - front.At(unit - 1);
        int first = square;
        for (int y = front.At(unit - 1) - square; y < order.height; y += square, first = square - first) {
            for (int x = first; y >= 0 && x < order.width; x += 2 * square)
                scene.Uncover({x, y, square, height});
        }
    });
}

Effect Cells(const Order& order, int cellWidth, int cellHeight) {
    const int columns = RoundedUp(order.width, cellWidth), rows = RoundedUp(order.height, cellHeight);
    return Counted(
        std::max(columns, rows), [=, cell = CellOrder(columns, rows)](const Scene& scene, int) mutable {
            for (int left = std::min(columns, rows); left > 0; --left, cell.Next())
                scene.Uncover({cell.x() * cellWidth, cell.y() * cellHeight, cellWidth, cellHeight});
        });
}

// Cells of the area's own shape.
Effect BoxyRectangles(const Order& order) {
    if (order.height <= order.width)
        return Cells(order, order.width / UnitsIn(order.height, order.chunk), order.chunk);
    return Cells(order, order.chunk, order.height / UnitsIn(order.width, order.chunk));
}

// Large areas and short times get larger cells.
Effect Bits(const Order& order, int shortestStep) {
    constexpr int kMiddlingArea = 64 * 64, kLargeArea = 256 * 256, kShortTime = 500;
    const int64_t pixels = int64_t{order.width} * order.height;
    const int least = 1 + (pixels >= kMiddlingArea) + (pixels >= kLargeArea);
    const int side = std::max(order.chunk, least) * (order.duration < kShortTime ? 2 : 1);
    Effect effect = Cells(order, side, side);
    effect.shortestStep = shortestStep;
    return effect;
}

Effect Patterns(const Order& order) {
    constexpr int kLevels = 64;
    const int increment = (order.chunk + 1) / 2;
    const auto draw = [=](const Scene& scene, int unit) {
        const int level = (unit - 1) * increment;
        if (level < kLevels) scene.UncoverThrough(DitherPattern(level));
        return level < kLevels;
    };
    return {.units = UnitsIn(kLevels, increment), .draw = draw, .shortestStep = 0, .unitsAtCue = 1};
}

}  // namespace transitions
