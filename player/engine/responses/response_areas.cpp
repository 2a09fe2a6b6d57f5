/*
 * Finds the rectangle a response covers, from its entry field, its hot objects, its stored
 * position or expressions of the piece. Rectangles from expressions are kept by response, and
 * IconGetRect hands out the kept one without evaluating again. So once WatchResponseArea has set
 * triggers on the expressions, a change takes effect through ComputeResponseArea, which also moves
 * what is displayed. The rest looks through a response's listed objects for the one to drop on or
 * the one under a point.
 */
#include "player/engine/responses/response_areas.h"

#include <algorithm>
#include <cmath>

#include "player/engine/responses/response_handlers.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/erasing.h"
#include "player/script/language/property_value.h"
#include "player/store/icons/icon_items.h"

namespace player {

namespace {

std::map<NodeId, Rect> computedAreas;

int Measure(NodeId response, uint16_t expression, int stored) {
    constexpr double kLargest = 32767;
    double value = IconPropReal(response, expression, stored);
    // Clamping lets NaN through, and converting that to int is undefined, hence the 0. The bound
    // also keeps left plus width far from overflow.
    return std::isnan(value) ? 0 : static_cast<int>(std::clamp(value, -kLargest, kLargest));
}

Rect EvaluateArea(NodeId response) {
    constexpr int kLeast = -1000, kMost = 2000;
    Rect stored = NodeGetKindRect(response);
    int left = Measure(response, kAreaLeftExpression, stored.left);
    int top = Measure(response, kAreaTopExpression, stored.top);
    // A negative width counts as 0, so right is not less than left. Edges are limited one by one
    // afterwards: left 1900 with width 300 ends at 2000, not 2200.
    int right = left + std::max(Measure(response, kAreaWidthExpression, stored.width()), 0);
    int bottom = top + std::max(Measure(response, kAreaHeightExpression, stored.height()), 0);
    auto limit = [=](int edge) { return std::clamp(edge, kLeast, kMost); };
    return {limit(left), limit(top), limit(right), limit(bottom)};
}

Rect AreaOfHotObjects(NodeId response) {
    Rect area;
    for (IconObjectRef object : ListedObjects(response, kHotObjectsItem)) {
        // An object without a rectangle at present adds an empty one.
        area = Union(area, GetIconObjectRect(object.kind, object.icon).value_or(Rect()));
    }
    return area;
}

}  // namespace

std::optional<Rect> IconGetRect(NodeId response) {
    if (!NodeParentIsType4(response)) return std::nullopt;
    switch (NodeGetKind(response)) {
        case kTextEntryResponse:
            return GetIconObjectRect(ObjectKind::kEntryField, NodeGetParent(response)).value_or(Rect());
        case kHotObjectResponse: return AreaOfHotObjects(response);
        default: break;
    }
    if (!NodeGetKindFlag(response)) return NodeGetKindRect(response);
    if (auto kept = computedAreas.find(response); kept != computedAreas.end()) return kept->second;
    return computedAreas[response] = EvaluateArea(response);
}

void WatchResponseArea(NodeId response) {
    if (!NodeGetKindFlag(response)) return;
    for (uint16_t expression = kAreaLeftExpression; expression <= kAreaHeightExpression; ++expression) {
        AttachIconTrigger(TriggerKind::kResponse, response, expression);
    }
}

void ComputeResponseArea(NodeId response) {
    if (!NodeGetKindFlag(response)) return;
    Rect area = EvaluateArea(response);
    auto [kept, isNew] = computedAreas.try_emplace(response, area);
    // A first evaluation goes on even if nothing seems changed, because the object may still have
    // other bounds.
    if (!isNew && kept->second == area) return;
    kept->second = area;
    if (DisplayObjectPtr object = FindIconObject(ObjectKind::kResponse, response)) {
        // Once for the place it leaves and once for the place it comes to; with one alone, the
        // other would keep its old picture.
        object->InvalidateBelow();
        object->SetBounds(area);
        object->InvalidateBelow();
    }
    if (NodeGetKind(response) == kHotSpotResponse && Setting(response, kHotSpotMarksMatch)) {
        UpdateHotSpotMarks(NodeGetParent(response));
    }
}

void RemoveComputedArea(NodeId response) { computedAreas.erase(response); }

std::map<NodeId, Rect>& ComputedAreas() { return computedAreas; }

IconObjectRef DropObjectOf(NodeId response) {
    for (IconObjectRef object : ListedObjects(response, kDropObjectItem)) {
        if (NodeIsValid(object.icon)) return object;
    }
    return {};
}

IconObjectRef HotObjectAtPoint(NodeId response, Point point) {
    for (IconObjectRef listed : ListedObjects(response, kHotObjectsItem)) {
        DisplayObjectPtr object = FindIconObject(listed.kind, listed.icon);
        // The order of the list decides between overlapping objects, not which one lies in front.
        if (object && object->HitTest(point)) return listed;
    }
    return {};
}

bool IsPointerEntryResponse(NodeId icon) {
    uint8_t kind = NodeGetKind(icon);
    // A response that needs a double click can't match by the pointer's mere arrival, so that
    // setting wins.
    return (kind == kHotSpotResponse || kind == kHotObjectResponse) && NodeParentIsType4(icon) &&
           Setting(icon, kHotMatchesOnEntry) && !Setting(icon, kHotNeedsDoubleClick);
}

}  // namespace player
