// What the families have in common. A family cuts its work into units and says what each unit draws; the actor decides
// how many units make a step and when a step is due. Families count from the area's top-left corner, and nothing that
// they copy lands outside the area. They may leave a rest: the actor copies the whole picture at the end.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>

#include "modlets/transitions/catalog.h"
#include "platform/drawing/canvas.h"
#include "zel/graphics.h"

namespace transitions {

struct Box {
    int x = 0, y = 0, width = 0, height = 0;
};

// The area on the screen, and the new picture behind it.
class Scene {
 public:
    Scene(IZelMMGC& screen, IZelMMGC& picture, const ZelRect& area)
        : screen_(screen), picture_(picture), area_(area) {}

    void Uncover(const Box& box) const { Bring(box, box.x, box.y); }
    // A box of the new picture, or of what the screen shows, goes to x, y.
    void Bring(const Box& box, int x, int y) const { Copy(picture_, box, x, y); }
    void Move(const Box& box, int x, int y) const { Copy(screen_, box, x, y); }

    void InvertFrame(const Box& box) const;                            // its outermost pixels
    void UncoverThrough(const std::array<uint8_t, 8>& pattern) const;  // where its bits are set

 private:
    void Copy(IZelMMGC& source, const Box& box, int x, int y) const;

    IZelMMGC& screen_;
    IZelMMGC& picture_;
    ZelRect area_;
};

// What a family plans with. All numbers are at least 1.
struct Order {
    int width, height;
    int chunk;  // pixels that a unit advances, or the side of a cell
    int duration;
    Ways ways;

    bool Goes(Ways any) const { return (ways & any) != 0; }
};

constexpr int kUsualShortestStep = 40;  // milliseconds: four periods of the timer

struct Effect {
    int units = 0;
    std::function<bool(const Scene& scene, int unit)> draw;  // with 1, 2, 3 and so on; false: it has ended
    int shortestStep = kUsualShortestStep;                   // 0: every unit is a step
    int unitsAtCue = 0;                                      // drawn at once, and not among `units`
};

// An edge that advances unit by unit. The first unit also takes what the others would leave over.
struct Front {
    int rest = 0, stride = 0;

    static Front Over(int length, int units) { return {length % units, length / units}; }
    int At(int unit) const { return unit < 1 ? 0 : rest + unit * stride; }
};

inline int UnitsIn(int length, int chunk) { return std::max(length / chunk, 1); }
inline int RoundedUp(int length, int part) { return (length + part - 1) / part; }

// Of an effect that ends after the last of its units.
template <typename Draw>
Effect Counted(int units, Draw draw) {
    return {units, [=](const Scene& scene, int unit) mutable {
                if (unit <= units) draw(scene, unit);
                return unit <= units;
            }};
}

// edges.cpp
Effect Reveal(const Order& order);
Effect Cover(const Order& order);
Effect Push(const Order& order);
Effect CenterOut(const Order& order);
Effect EdgesIn(const Order& order);
Effect Zoom(const Order& order, bool opens);

// grids.cpp
Effect Strips(const Order& order, bool areRows);
Effect Blinds(const Order& order);
Effect Checkerboard(const Order& order);
Effect Cells(const Order& order, int cellWidth, int cellHeight);
Effect BoxyRectangles(const Order& order);
Effect Bits(const Order& order, int shortestStep);
Effect Patterns(const Order& order);

}  // namespace transitions
