/*
 * Lets the learner draw a shape with the mouse on behalf of a script. LetLearnerDraw builds a
 * RubberBand, gives it to ClickCapture in two callbacks and pauses the kernel. Pointer moves
 * redraw the inverted shape, and the release adds the final one to the icon and resumes the
 * kernel, so the pause and the resume belong together.
 */
#include "player/engine/scripting/rubber_band.h"

#include <algorithm>
#include <memory>

#include "player/display/objects/screen_pass.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/responses/clicks.h"
#include "player/engine/showing/drawing_functions.h"
#include "player/engine/walk/kernel.h"
#include "player/script/language/function_table.h"
#include "player/store/icons/node_record.h"
#include "player/ui/input_polling.h"

namespace player {

namespace {

class RubberBand {
 public:
    RubberBand(NodeId icon, ShapeKind kind, const DrawStyle& style, const Rect& limits, Point start)
        : icon_(icon), kind_(kind), style_(style), limits_(limits), start_(Clamped(start)) {}

    // Inverting the same shape twice restores the picture, so the first call removes the old shape
    // and the second shows the new one. On the first move end_ is still empty and there is nothing
    // to remove.
    void Follow(Point pointer) {
        Invert();
        end_ = Clamped(pointer);
        Invert();
    }

    void Release(Point pointer) {
        // Inverting again would leave crumbs where something has moved under the shape.
        ScreenInvalidateRect(ClientRect(), kWindowPass);
        // The icon may have become invalid during the drag. The shape is then dropped, but the
        // kernel must still resume.
        if (NodeIsValid(icon_)) AddScriptShape(icon_, kind_, style_, start_, Clamped(pointer));
        KernelResume();
    }

 private:
    Point Clamped(Point point) const {
        return {std::clamp(point.x, limits_.left, limits_.right),
                std::clamp(point.y, limits_.top, limits_.bottom)};
    }

    void Invert() const {
        std::optional<Canvas> window = ScreenGetDC();
        if (!end_ || !window) return;
        DrawStyle inverse = style_;
        inverse.mode = InkMode::kInverse;
        DisplayObjectPtr shape = MakeShapeObject(kind_, inverse, start_, *end_);
        shape->redrawSelf.AddRect(ClientRect());
        shape->Draw(*window, kWindowPass);
    }

    NodeId icon_;
    ShapeKind kind_;
    DrawStyle style_;
    // Has to stay declared before start_, whose initializer clamps with it: members are
    // initialized in the order of their declaration.
    Rect limits_;
    Point start_;
    std::optional<Point> end_;  // of the shape that shows
};

template <ShapeKind kind>
ScriptValue LetLearnerDraw(const CallArguments& arguments) {
    NodeId icon = arguments.icon();
    // With the button already up, no release would be left to end the pause.
    if (ScreenWindow() == platform::kNoWindow || NodeIsContainerType(NodeGetType(icon)) ||
        !IsMouseStillDown())
        return 0;
    Rect limits;
    if (arguments.Has(4)) {
        limits = RectFromPoints({arguments.Integer(1), arguments.Integer(2)},
                                {arguments.Integer(3), arguments.Integer(4)});
    }
    // Limits that are not given in full, or that are empty, give way to the whole 16-bit range.
    if (limits.empty()) limits = {INT16_MIN, INT16_MIN, INT16_MAX, INT16_MAX};
    auto band = std::make_shared<RubberBand>(icon, kind, TakeScriptPen(kind, arguments.Integer(0)), limits,
                                             ClickGetPoints().point);
    // Drawing that is still pending has to reach the window before the first inversion; coming
    // later, it would cover the shape, and the next inversion would leave traces.
    FlushDisplay();
    // Both callbacks hold the band, which keeps it alive after this function has returned.
    ClickCapture([band](Point pointer) { band->Follow(pointer); },
                 [band](Point pointer) { band->Release(pointer); });
    KernelPause();
    return 0;
}

constexpr FunctionHandler kFunctions[] = {
    {FunctionId("DrawLine"), LetLearnerDraw<ShapeKind::kLine>},
    {FunctionId("DrawBox"), LetLearnerDraw<ShapeKind::kRectangle>},
    {FunctionId("DrawCircle"), LetLearnerDraw<ShapeKind::kEllipse>},
};

}  // namespace

void StartRubberBands() { SetFunctionHandlers(kFunctions); }

}  // namespace player
