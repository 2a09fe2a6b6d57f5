// Rects, points, and conversions between the types of values.
#include <algorithm>

#include "player/script/functions/functions.h"
#include "player/script/language/function_table.h"
#include "player/script/values/list_object.h"
#include "player/script/values/symbols.h"

namespace player {

namespace {

using Coordinates = std::array<int32_t, 4>;  // left, top, right, bottom

ScriptValue RectValue(const Coordinates& rect) { return NewRectValue(rect[0], rect[1], rect[2], rect[3]); }

// The sum is made in unsigned arithmetic, so it wraps instead of overflowing: 2147483647 plus 1
// gives -2147483648. Subtract does the same.
int32_t Add(int32_t a, int32_t b) {
    return static_cast<int32_t>(static_cast<uint32_t>(a) + static_cast<uint32_t>(b));
}
int32_t Subtract(int32_t a, int32_t b) {
    return static_cast<int32_t>(static_cast<uint32_t>(a) - static_cast<uint32_t>(b));
}

ScriptValue Rect(const CallArguments& arguments) {
    // Four numbers are taken in the order given, without swapping edges.
    if (arguments.count() == 4) {
        return NewRectValue(arguments.Integer(0), arguments.Integer(1), arguments.Integer(2),
                            arguments.Integer(3));
    }
    const CoordObject* a = PointOf(arguments[0]);
    const CoordObject* b = PointOf(arguments[1]);
    if (arguments.count() != 2 || a == nullptr || b == nullptr) return {};
    // The two points may be opposite corners in either order: (50, 10) and (20, 40) give the rect
    // 20, 10, 50, 40.
    auto [left, right] = std::minmax(a->coordinates()[0], b->coordinates()[0]);
    auto [top, bottom] = std::minmax(a->coordinates()[1], b->coordinates()[1]);
    return NewRectValue(left, top, right, bottom);
}

ScriptValue Point(const CallArguments& arguments) {
    return NewPointValue(arguments.Integer(0), arguments.Integer(1));
}

// A new rect out of two; its right is left of its left when they have nothing in common.
template <bool kUnion>
ScriptValue Combine(const CallArguments& arguments) {
    const CoordObject* a = RectOf(arguments[0]);
    const CoordObject* b = RectOf(arguments[1]);
    if (a == nullptr || b == nullptr) return {};
    Coordinates combined;
    for (size_t i = 0; i < 4; ++i) {
        // The first two coordinates are left and top, the others right and bottom. A union takes
        // the smaller of the former and the larger of the latter, an intersection the reverse.
        // From 0, 0, 10, 10 and 5, 5, 20, 20 come the union 0, 0, 20, 20 and the intersection 5,
        // 5, 10, 10.
        bool takesSmaller = (i < 2) == kUnion;
        auto [smaller, larger] = std::minmax(a->coordinates()[i], b->coordinates()[i]);
        combined[i] = takesSmaller ? smaller : larger;
    }
    return RectValue(combined);
}

// Moves the edges of the rect itself, so all variables that hold it see the change.
template <bool kInflate>
ScriptValue MoveEdges(const CallArguments& arguments) {
    if (RectOf(arguments[0]) == nullptr || arguments.count() != 3) return -1;
    // RectOf only gives read access, so the object is fetched again for writing. The test above
    // must come first, since this cast relies on the argument being a rect.
    auto* rect = static_cast<CoordObject*>(arguments.Object(0));
    int32_t x = arguments.Integer(1), y = arguments.Integer(2);
    // Inflating moves left and top against right and bottom, offsetting moves all four the same
    // way. The rect 10, 10, 20, 20 with 2 and 3 becomes 8, 7, 22, 23 or 12, 13, 22, 23. Negative
    // distances shrink the rect or move it back.
    auto moveFirst = kInflate ? Subtract : Add;
    const Coordinates& old = rect->coordinates();
    // The new edges are complete before SetCoordinates runs, which matters because old refers to
    // the coordinates of the rect itself.
    rect->SetCoordinates({moveFirst(old[0], x), moveFirst(old[1], y), Add(old[2], x), Add(old[3], y)});
    return 0;
}

ScriptValue PointInRect(const CallArguments& arguments) {
    const CoordObject* rect = RectOf(arguments[0]);
    const CoordObject* point = PointOf(arguments[1]);
    // Wrong arguments count as not inside and give 0, not the -1 that MoveEdges returns.
    if (rect == nullptr || point == nullptr) return 0;
    const Coordinates& edges = rect->coordinates();
    int32_t x = point->coordinates()[0], y = point->coordinates()[1];
    // All four edges belong to the rect, so (10, 10) lies in 0, 0, 10, 10. A rect whose right is
    // left of its left, as Intersect can return, contains no point.
    return edges[0] <= x && x <= edges[2] && edges[1] <= y && y <= edges[3];
}

// --- Conversions ---

template <ValueType kType>
ScriptValue Convert(const CallArguments& arguments) {
    ScriptValue value = arguments.Take(0);
    // ValueConvert changes the value it is given, so it works on a local one that is then
    // returned.
    ValueConvert(value, kType);
    return value;
}

ScriptValue ToSymbol(const CallArguments& arguments) {
    Symbol symbol = ValueToSymbol(arguments[0]);
    // A symbol without a text is replaced by the default one, so scripts get the same symbol for
    // each such value.
    return SymbolToString(symbol).empty() ? Symbol{} : symbol;
}

ScriptValue TypeOf(const CallArguments& arguments) {
    // The names stand in the order of the numbers of ValueType, as the type is used as the index:
    // type 5 gives "rect". A new type needs its name at its own place; one beyond the table gives
    // the default symbol.
    constexpr std::string_view kNames[] = {"string", "integer", "real",       "",         "symbol",
                                           "rect",   "point",   "linearList", "propList", "event"};
    size_t type = static_cast<size_t>(arguments[0].type());
    return type < std::size(kNames) ? SymbolId(kNames[type]) : Symbol{};
}

constexpr FunctionHandler kHandlers[] = {
    {FunctionId("Rect"), Rect},
    {FunctionId("Point"), Point},
    {FunctionId("Intersect"), Combine<false>},
    {FunctionId("UnionRect"), Combine<true>},
    {FunctionId("InflateRect"), MoveEdges<true>},
    {FunctionId("OffsetRect"), MoveEdges<false>},
    {FunctionId("PointInRect"), PointInRect},

    {FunctionId("Number"), Convert<ValueType::kNumber>},
    {FunctionId("Real"), Convert<ValueType::kReal>},
    {FunctionId("String"), Convert<ValueType::kString>},
    {FunctionId("Symbol"), ToSymbol},
    {FunctionId("TypeOf"), TypeOf},
};

}  // namespace

void StartRectFunctions() { SetFunctionHandlers(kHandlers); }

}  // namespace player
