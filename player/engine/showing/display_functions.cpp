/*
 * Answers script functions and variables about the objects that icons show. Readings look up the
 * icon's object afresh and fall back to an empty rectangle, -1 or false when there is none.
 * Requests about windows go to the whole display list instead, and an answer comes back inside the
 * request itself.
 */
#include "player/engine/showing/display_functions.h"

#include "player/display/objects/display_list.h"
#include "player/engine/presentation/icon_objects.h"
#include "player/script/language/function_table.h"
#include "player/script/language/variable_table.h"

namespace player {

namespace {

constexpr ObjectKind kDisplay = ObjectKind::kDisplay;

NodeId IconAt(const CallArguments& arguments, int i) { return static_cast<NodeId>(arguments.Integer(i)); }

Rect DisplayRect(NodeId icon) { return GetIconObjectRect(kDisplay, icon).value_or(Rect()); }

// --- Functions ---

ScriptValue Overlapping(const CallArguments& arguments) {
    // What an icon shows is its display together with its function picture. An icon that shows
    // neither gives an empty rectangle, which overlaps nothing.
    auto shown = [&](int i) {
        NodeId icon = IconAt(arguments, i);
        return Union(DisplayRect(icon),
                     GetIconObjectRect(ObjectKind::kFunctionPicture, icon).value_or(Rect()));
    };
    return !Intersect(shown(0), shown(1)).empty();
}

// One body serves three script functions, with the kind fixed when the table is built. The first
// two arguments go into the request, and the third is read just for setting a property.
template <WindowRequest::Kind kind>
ScriptValue AskWindows(const CallArguments& arguments) {
    WindowRequest request = {kind, std::string(arguments.Text(0)), std::string(arguments.Text(1)),
                             std::nullopt};
    if (kind == WindowRequest::Kind::kSetProperty) request.value = arguments.Text(2);
    PresentationDisplayList().Broadcast(&DisplayObject::AnswerWindowRequest, request);
    // The value was left unset before the broadcast, so a property that no object answers for
    // reads as an empty text.
    if (kind == WindowRequest::Kind::kGetProperty) return request.value.value_or("");
    return 0;
}

constexpr FunctionHandler kFunctions[] = {
    {FunctionId("Overlapping"), Overlapping},
    {FunctionId("SetProperty"), AskWindows<WindowRequest::Kind::kSetProperty>},
    {FunctionId("GetProperty"), AskWindows<WindowRequest::Kind::kGetProperty>},
    {FunctionId("CloseWindow"), AskWindows<WindowRequest::Kind::kClose>},
    FUNCTION_ROW("GetIconContents", GetIconContents(IconAt(arguments, 0))),
};

// --- Variables ---

int32_t LayerOf(NodeId icon) {
    // -1 stands for an icon without a display object.
    DisplayObjectPtr object = FindIconObject(kDisplay, icon);
    return object ? TrailerOf(*object).layer : -1;
}

bool IsAnimating(NodeId icon) {
    DisplayObjectPtr object = FindIconObject(kDisplay, icon);
    return object && TrailerOf(*object).animating;
}

bool IsDirect(NodeId icon) {
    DisplayObjectPtr object = FindIconObject(kDisplay, icon);
    return object && object->pass == kWindowPass;
}

// Turning direct drawing off sends the object back to the pass that belongs to its present layer.
void SetDirect(NodeId icon, bool direct) {
    SendPassMessage(kDisplay, icon, direct ? kWindowPass : PassOfLayer(LayerOf(icon)));
}

// DisplayX and DisplayY give the centre, not the corner: an object from 100 to 300 across has
// DisplayLeft 100, DisplayWidth 200 and DisplayX 200. The rows are read-only except for
// DirectToScreen.
constexpr VariableHandler kVariables[] = {
    VARIABLE_ROW("DisplayX", GetRectCenter(DisplayRect(call.icon)).x),
    VARIABLE_ROW("DisplayY", GetRectCenter(DisplayRect(call.icon)).y),
    VARIABLE_ROW("DisplayLeft", DisplayRect(call.icon).left),
    VARIABLE_ROW("DisplayTop", DisplayRect(call.icon).top),
    VARIABLE_ROW("DisplayWidth", DisplayRect(call.icon).width()),
    VARIABLE_ROW("DisplayHeight", DisplayRect(call.icon).height()),
    VARIABLE_ROW("Layer", LayerOf(call.icon)),
    VARIABLE_ROW("Animating", IsAnimating(call.icon)),
    ASSIGNABLE_ROW("DirectToScreen", IsDirect(call.icon), SetDirect(call.icon, ValueIsTrue(value))),
};

}  // namespace

void StartDisplayFunctions() {
    SetFunctionHandlers(kFunctions);
    SetVariableHandlers(kVariables);
}

}  // namespace player
