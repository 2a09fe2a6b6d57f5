/*
 * Draws a picture into a window piece by piece over a set time. RunEffect looks up the function
 * for a kind in a table, and that function cuts the rectangle into strips, rings, cells or pattern
 * coats. Strips, rings and coats wait for their turn in InSteps, cells in Grid::Show. Both answer
 * false as soon as the learner ends the wait, and the answer goes straight up to the caller with
 * the rest still undrawn.
 */
#include "player/display/transitions/effects.h"

#include <algorithm>
#include <array>
#include <bit>
#include <random>
#include <utility>

#include "platform/system/clock.h"
#include "player/display/transitions/step_wait.h"

namespace player {

using platform::Rect;

namespace {

void Copy(const Reveal& reveal, const Rect& part) {
    // Clipping lets the effects hand in pieces that overlap or stick out of the rectangle. Window
    // and picture share their coordinates, so a piece lands where it was taken from.
    Rect inside = Intersect(part, reveal.rect);
    if (!inside.empty()) reveal.window.Blt(inside, reveal.picture, inside.origin());
}

// Draws steps 0 to steps - 1, of which `paced` fill the duration.
template <class Draw>
bool InSteps(const Reveal& reveal, int steps, int paced, Draw draw) {
    uint32_t start = platform::ClockMs();
    for (int step = 0; step < steps; ++step) {
        // Steps past `paced` share the due time of the last paced one: with 17 steps, 16 of them
        // paced, in 500 ms, the last two are both due at 500. The lower bound of 1 matters when
        // `paced` is 0, because a step number below 1 would not wait at all.
        if (!TransitionStepWait(start, reveal.duration, paced, std::min(step + 1, std::max(paced, 1))))
            return false;
        draw(step);
    }
    return true;
}

template <class Draw>
bool InSteps(const Reveal& reveal, int steps, Draw draw) {
    return InSteps(reveal, steps, steps, draw);
}

// Rounds to the nearest pixel and never gives 0, which the step counts divide by. 100 pixels in 30
// strips give (100 + 15) / 30 = 3 pixels each, so the real number of strips can differ from
// `chunk`.
int StripSize(int length, int chunk) { return std::max(1, (length + chunk / 2) / chunk); }

// --- Strips ---

enum Strips { kRows, kColumns };

int Across(const Rect& rect, Strips strips) { return strips == kRows ? rect.height() : rect.width(); }

// `from` counts from the top or the left edge.
void CopyStrip(const Reveal& reveal, Strips strips, int from, int size) {
    const Rect& all = reveal.rect;
    Copy(reveal, strips == kRows ? Rect(all.left, all.top + from, all.right, all.top + from + size)
                                 : Rect(all.left + from, all.top, all.left + from + size, all.bottom));
}

template <Strips strips, bool backwards>
bool Wipe(const Reveal& reveal) {
    int length = Across(reveal.rect, strips), size = StripSize(length, reveal.chunk);
    // The count is rounded up so that a narrower last strip is not lost. For 100 pixels in strips
    // of 3 it is 34; the last strip runs from 99 to 102, or backwards from -2 to 1, and Copy cuts
    // off what sticks out.
    return InSteps(reveal, (length + size - 1) / size, [&](int step) {
        CopyStrip(reveal, strips, backwards ? length - (step + 1) * size : step * size, size);
    });
}

template <Strips strips>
bool Blinds(const Reveal& reveal) {
    int length = Across(reveal.rect, strips), slat = StripSize(length, reveal.chunk);
    // There are as many steps as a slat has lines, and each step adds one line to every slat. 480
    // pixels with a chunk of 48 make slats of 10 lines, thus 10 steps.
    return InSteps(reveal, slat, [&](int step) {
        for (int line = step; line < length; line += slat) CopyStrip(reveal, strips, line, 1);
    });
}

void CopyBothSides(const Reveal& reveal, int fromEdge, int size) {
    CopyStrip(reveal, kColumns, fromEdge, size);
    CopyStrip(reveal, kColumns, reveal.rect.width() - fromEdge - size, size);
}

bool CloseFromSides(const Reveal& reveal) {
    int width = reveal.rect.width(), size = StripSize(width, reveal.chunk), steps = width / (2 * size);
    auto draw = [&](int step) { CopyBothSides(reveal, step * size, size); };
    // Only whole pairs of strips are steps; the middle that is left follows without a wait of its
    // own. With 11 pixels and strips of 3 there is one step but two are paced, so it is due at
    // half the duration.
    if (!InSteps(reveal, steps, (width + size / 2) / (2 * size), draw)) return false;
    Copy(reveal, reveal.rect.Inset(steps * size, 0));
    return true;
}

bool OpenFromCentre(const Reveal& reveal) {
    int width = reveal.rect.width(), size = StripSize(width, reveal.chunk),
        steps = (width + size / 2) / (2 * size);
    // The middle that the strips will not reach comes first, before the clock starts. Where the
    // step count was rounded up it is empty, and the innermost strips overlap, which does no harm
    // as both copy the same picture.
    Copy(reveal, reveal.rect.Inset(steps * size, 0));
    return InSteps(reveal, steps, [&](int step) { CopyBothSides(reveal, (steps - 1 - step) * size, size); });
}

// --- Boxes ---

void CopyFrame(const Reveal& reveal, const Rect& box, int thickness) {
    // The top and bottom parts take the full width, the other two only the height of the hole.
    // When the box is thinner than two sides of the frame, top and bottom overlap and still cover
    // it.
    Rect hole = box.Inset(thickness, thickness);
    Copy(reveal, {box.left, box.top, box.right, hole.top});
    Copy(reveal, {hole.right, hole.top, box.right, hole.bottom});
    Copy(reveal, {box.left, hole.bottom, box.right, box.bottom});
    Copy(reveal, {box.left, hole.top, hole.left, hole.bottom});
}

bool BoxIn(const Reveal& reveal) {
    int side = std::min(reveal.rect.width(), reveal.rect.height()), ring = StripSize(side, reveal.chunk);
    // The shorter side sets the count, rounded up so that the middle is filled. A side of 100 with
    // rings of 3 needs 17 rings, 16 of them paced.
    return InSteps(reveal, (side + 2 * ring - 1) / (2 * ring), (side + ring / 2) / (2 * ring),
                   [&](int step) { CopyFrame(reveal, reveal.rect.Inset(step * ring, step * ring), ring); });
}

// The rings fall short of the edges.
bool BoxOut(const Reveal& reveal) {
    int side = std::min(reveal.rect.width(), reveal.rect.height()), ring = StripSize(side, reveal.chunk);
    auto draw = [&](int step) {
        // Starts with a box about one ring thick around the middle and grows by a ring on each
        // side. A side of 11 with rings of 3 gives insets of 4 and 1, so the outermost line is
        // left to the full copy at the end.
        int inset = std::max((side - ring) / 2 - step * ring, 0);
        CopyFrame(reveal, reveal.rect.Inset(inset, inset), ring);
    };
    if (!InSteps(reveal, side / (2 * ring) + 1, draw)) return false;
    Copy(reveal, reveal.rect);
    return true;
}

// --- Cells ---

class Grid {
 public:
    Grid(const Reveal& reveal, int alongLongerSide)
        : columns(CellsAlong(reveal.rect.width(), reveal.rect, alongLongerSide)),
          rows(CellsAlong(reveal.rect.height(), reveal.rect, alongLongerSide)),
          reveal_(reveal),
          pace_(reveal.duration, columns * rows) {}

    // When it is due.
    bool Show(int column, int row) {
        if (!pace_.WaitForNext()) return false;
        const Rect& all = reveal_.rect;
        // Edges are computed from the whole length, not by adding up a cell size, so neighbours
        // meet exactly: 100 pixels in 3 columns are cut at 0, 33, 66 and 100.
        auto x = [&](int i) { return all.left + all.width() * i / columns; };
        auto y = [&](int i) { return all.top + all.height() * i / rows; };
        Copy(reveal_, {x(column), y(row), x(column + 1), y(row + 1)});
        return true;
    }

    // Must stay declared before `pace_`, whose initializer multiplies them.
    const int columns, rows;

 private:
    static int CellsAlong(int side, const Rect& rect, int most) {
        // Keeps cells roughly square: 16 along the longer side of 640 by 480 give 16 columns and
        // 12 rows.
        return std::max(1, most * side / std::max(rect.width(), rect.height()));
    }

    const Reveal& reveal_;
    CellPace pace_;
};

// Clockwise; each side of a ring is taken off the cells that are left.
bool Spiral(const Reveal& reveal) {
    Grid grid(reveal, reveal.chunk);
    // Starts one cell left of the grid, as each move comes before its draw.
    int column = -1, row = 0, right = 1, down = 0;
    // Lengths of rows and columns alternate, each one shorter than the last of its direction. 4
    // columns and 3 rows give legs of 4, 2, 3, 1 and 2, together the 12 cells.
    for (int side = grid.columns, nextSide = grid.rows - 1; side > 0;
         side = std::exchange(nextSide, side - 1)) {
        for (int i = 0; i < side; ++i) {
            if (!grid.Show(column += right, row += down)) return false;
        }
        // A quarter turn: right becomes down, down becomes left, left becomes up.
        right = -std::exchange(down, right);
    }
    return true;
}

// A shift register with these taps takes every value but 0 once. By half its bits, from 2 on.
constexpr std::array<unsigned, 7> kTapMasks = {0xC, 0x30, 0xB8, 0x240, 0xCA0, 0x3500, 0xB400};

bool Dissolve(const Reveal& reveal) {
    static std::minstd_rand chance;  // of its own: a script's numbers must not depend on what is shown
    // The cell count is a power of two, from 4 to 256 along the longer side, rounded down from
    // `chunk`: 100 gives 64.
    int bits = std::clamp(static_cast<int>(std::bit_width(static_cast<unsigned>(reveal.chunk))) - 1, 2, 8);
    unsigned side = 1U << bits, taps = kTapMasks[static_cast<size_t>(bits - 2)];
    Grid grid(reveal, static_cast<int>(side));
    auto first = static_cast<unsigned>(1 + chance() % (side * side - 1));
    unsigned value = first;
    do {
        // The upper half of the bits is the column, the lower half the row. With 2 bits each, 1 is
        // followed by 12 (column 3, row 0) and then 6 (column 1, row 2). Values outside the grid
        // are skipped without using up time.
        auto column = static_cast<int>(value >> bits), row = static_cast<int>(value & (side - 1));
        if (column < grid.columns && row < grid.rows && !grid.Show(column, row)) return false;
        value = (value >> 1) ^ ((value & 1) != 0 ? taps : 0);
    } while (value != first);
    // The register never holds 0, so the first cell has to be drawn by itself.
    return grid.Show(0, 0);
}

bool PatternDissolve(const Reveal& reveal) {
    constexpr uint8_t kRowPairs[][2] = {{0xAA, 0x00}, {0xAA, 0x55}, {0xFF, 0x55}, {0xFF, 0xFF}};
    // Brush, origin and colours are set on a canvas object of this function's own.
    platform::Canvas window = reveal.window;
    window.state.brushOrigin = window.state.viewportOrigin;  // the same pixels wherever the window stands
    window.state.textColor = platform::kBlack;
    window.state.backColor = platform::kWhite;
    // Each pair keeps the bits of the one before and adds more, until all are set in the fourth.
    // `chunk` plays no part here.
    return InSteps(reveal, std::size(kRowPairs), [&](int step) {
        auto [even, odd] = kRowPairs[step];
        window.state.brush = platform::Brush::Pattern({even, odd, even, odd, even, odd, even, odd});
        window.Blt(reveal.rect, reveal.picture, reveal.rect.origin(), platform::kPatternSelectsSrc);
    });
}

constexpr struct {
    TransitionKind kind;
    bool (*run)(const Reveal& reveal);
} kEffects[] = {
    {kSpiral, Spiral},
    {kWipeUp, Wipe<kRows, true>},
    {kWipeDown, Wipe<kRows, false>},
    {kWipeRight, Wipe<kColumns, false>},
    {kWipeLeft, Wipe<kColumns, true>},
    {kBoxIn, BoxIn},
    {kBoxOut, BoxOut},
    {kHorizontalBlinds, Blinds<kRows>},
    {kVerticalBlinds, Blinds<kColumns>},
    {kCloseFromSides, CloseFromSides},
    {kOpenFromCentre, OpenFromCentre},
    {kDissolve, Dissolve},
    {kDissolveToo, Dissolve},
    {kPatternDissolve, PatternDissolve},
};

}  // namespace

bool RunEffect(int kind, const Reveal& reveal) {
    // Nothing to draw counts as done. Grid must not see such a rectangle, since it divides by the
    // longer side.
    if (reveal.rect.empty()) return true;
    for (const auto& effect : kEffects) {
        if (effect.kind == kind) return effect.run(reveal);
    }
    return false;
}

}  // namespace player
