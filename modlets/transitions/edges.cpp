// The families whose picture advances from an edge, a corner or the centre.
#include <deque>

#include "modlets/transitions/effect.h"

namespace transitions {

namespace {

struct Fronts {
    int units;
    Front x, y;
};

// Fronts that cross the given lengths in the same number of units, one for each way that the order goes.
Fronts Across(const Order& order, int width, int height) {
    const bool inX = order.Goes(kSideways), inY = order.Goes(kUpAndDown);
    const int units = UnitsIn(inX && (!inY || order.width < order.height) ? width : height, order.chunk);
    return {units, inX ? Front::Over(width, units) : Front(), inY ? Front::Over(height, units) : Front()};
}

// A straight slide goes by whole chunks, even if that leaves a rest.
Fronts Sliding(const Order& order) {
    Fronts fronts = Across(order, order.width, order.height);
    if (!order.Goes(kUpAndDown)) fronts.x.stride = std::min(order.chunk, order.width);
    if (!order.Goes(kSideways)) fronts.y.stride = std::min(order.chunk, order.height);
    return fronts;
}

Fronts Halfway(const Order& order) { return Across(order, (order.width + 1) / 2, (order.height + 1) / 2); }

// Slides are written as going right and down. This is the box for the way that they do go.
Box Turned(const Order& order, Box box) {
    if (order.Goes(kLeft)) box.x = order.width - box.x - box.width;
    if (order.Goes(kUp)) box.y = order.height - box.y - box.height;
    return box;
}

// The part of the new picture that has slid in so far.
void SlideIn(const Scene& scene, const Order& order, const Fronts& fronts, int unit) {
    const int width = order.Goes(kSideways) ? fronts.x.At(unit) : order.width;
    const int height = order.Goes(kUpAndDown) ? fronts.y.At(unit) : order.height;
    const Box to = Turned(order, {0, 0, width, height});
    scene.Bring(Turned(order, {order.width - width, order.height - height, width, height}), to.x, to.y);
}

// Where the fronts were before a unit, and how far it takes them.
Box Advance(const Fronts& fronts, int unit) {
    const int x = fronts.x.At(unit - 1), y = fronts.y.At(unit - 1);
    return {x, y, fronts.x.At(unit) - x, fronts.y.At(unit) - y};
}

}  // namespace

Effect Reveal(const Order& order) {
    const Fronts fronts = Sliding(order);
    return Counted(fronts.units, [=](const Scene& scene, int unit) {
        const auto [x, y, dx, dy] = Advance(fronts, unit);
        scene.Uncover(Turned(order, {x, y, order.width - x, dy}));
        scene.Uncover(Turned(order, {x, y + dy, dx, order.height - y - dy}));
    });
}

Effect Cover(const Order& order) {
    const Fronts fronts = Sliding(order);
    return Counted(fronts.units, [=](const Scene& scene, int unit) { SlideIn(scene, order, fronts, unit); });
}

Effect Push(const Order& order) {
    const Fronts fronts = Sliding(order);
    return Counted(fronts.units, [=](const Scene& scene, int unit) {
        const auto [x, y, dx, dy] = Advance(fronts, unit);
        const int width = order.width - x - dx, height = order.height - y - dy;
        const Box to = Turned(order, {x + dx, y + dy, width, height});
        scene.Move(Turned(order, {x, y, width, height}), to.x, to.y);
        SlideIn(scene, order, fronts, unit);
    });
}

Effect CenterOut(const Order& order) {
    const Fronts fronts = Halfway(order);
    return Counted(fronts.units, [=](const Scene& scene, int unit) {
        const auto [x, y, dx, dy] = Advance(fronts, unit);
        // Of an odd length, both halves begin with the middle pixel.
        const int left = (order.width + 1) / 2 - x, right = order.width / 2 + x;
        const int top = (order.height + 1) / 2 - y, bottom = order.height / 2 + y;
        const bool isSquare = order.ways == kAllWays;
        const Box row = isSquare ? Box{left - dx, 0, 2 * (x + dx), dy} : Box{0, 0, order.width, dy};
        const Box column = isSquare ? Box{0, top, dx, 2 * y} : Box{0, 0, dx, order.height};
        for (const int at : {top - dy, bottom}) scene.Uncover({row.x, at, row.width, row.height});
        for (const int at : {left - dx, right}) scene.Uncover({at, column.y, column.width, column.height});
    });
}

Effect EdgesIn(const Order& order) {
    const Fronts fronts = Halfway(order);
    return Counted(fronts.units, [=](const Scene& scene, int unit) {
        const auto [x, y, dx, dy] = Advance(fronts, unit);
        for (const int at : {y, order.height - y - dy}) scene.Uncover({x, at, order.width - 2 * x, dy});
        for (const int at : {x, order.width - x - dx})
            scene.Uncover({at, y + dy, dx, order.height - 2 * (y + dy)});
    });
}

// Only frames run over the old picture; the new one comes at the end.
Effect Zoom(const Order& order, bool opens) {
    constexpr size_t kFramesShown = 3;
    const int halfWidth = (order.width + 1) / 2, halfHeight = (order.height + 1) / 2;
    Order square = order;
    square.ways = kAllWays;
    const Fronts fronts = Halfway(square);
    return {fronts.units, [=, shown = std::deque<Box>()](const Scene& scene, int unit) mutable {
                const int x = fronts.x.At(unit), y = fronts.y.At(unit);
                const bool goesOn = x < halfWidth;
                for (; shown.size() > (goesOn ? kFramesShown - 1 : 0); shown.pop_front())
                    scene.InvertFrame(shown.front());
                if (!goesOn) return false;
                shown.push_back(opens ? Box{halfWidth - x, halfHeight - y, 2 * x, 2 * y}
                                      : Box{x, y, order.width - 2 * x, order.height - 2 * y});
                scene.InvertFrame(shown.back());
                return true;
            }};
}

}  // namespace transitions
