/*
 * Carries out the script functions that set a drawing style, draw shapes, zoom an outline and
 * change the palette. The setters change one shared style and layer, which the next shape picks
 * up. A shape passes through TakeScriptPen and AddScriptShape into the function picture of the
 * calling icon, while ZoomRect draws straight on the screen and keeps nothing.
 * StartDrawingFunctions registers the handlers and the hooks that reset, restore and save the
 * shared state.
 */
#include "player/engine/showing/drawing_functions.h"

#include <algorithm>

#include "platform/system/clock.h"
#include "platform/windows/windows.h"
#include "player/display/drawing/palette_file.h"
#include "player/display/drawing/piece_palette.h"
#include "player/display/objects/object_codec.h"
#include "player/display/objects/screen_pass.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/presentation/sequences.h"
#include "player/engine/showing/function_picture.h"
#include "player/engine/state/misc_state.h"
#include "player/script/language/function_table.h"
#include "player/script/language/variable_table.h"
#include "player/store/files/file_layer.h"
#include "player/store/files/path_text.h"
#include "player/store/icons/node_record.h"
#include "player/store/pieces/piece_file.h"

namespace player {

namespace {

struct DrawingState {
    DrawStyle style;
    int32_t layer = 0;
} drawing;

void SaveDrawingState(std::span<uint8_t, kDrawingStateSize> state) {
    ByteWriter out;
    SaveDrawStyle(drawing.style, out);
    out.I32(drawing.layer);
    // The copy ends with its source, not its target, so the style and the four bytes of the layer
    // must together fit in kDrawingStateSize.
    std::ranges::copy(out.bytes(), state.begin());
}

void RestoreDrawingState(std::span<const uint8_t, kDrawingStateSize> state) {
    ByteReader in(state);
    // Braces evaluate from left to right, so the style is read before the layer, in the order in
    // which they were saved.
    drawing = {RestoreDrawStyle(in), in.I32()};
}

// --- The style ---

ScriptValue SetMode(const CallArguments& arguments) {
    auto mode = static_cast<InkMode>(arguments.Integer(0));
    // A number above kOpaque leaves the mode as it was.
    if (mode <= InkMode::kOpaque) drawing.style.mode = mode;
    return 0;
}

template <bool DrawStyle::*isOn, Color DrawStyle::*color>
ScriptValue SetInk(const CallArguments& arguments) {
    // Only the low 16 bits decide, so 65536 counts as off. The colour stays when the second
    // argument is absent.
    drawing.style.*isOn = static_cast<uint16_t>(arguments.Integer(0)) != 0;
    if (arguments.Has(1)) drawing.style.*color = static_cast<Color>(arguments.Integer(1)) & platform::kWhite;
    return 0;
}

ScriptValue SetLine(const CallArguments& arguments) {
    drawing.style.lineEnds = static_cast<LineEnds>(arguments.Integer(0));
    return 0;
}

ScriptValue SetLayer(const CallArguments& arguments) {
    drawing.layer = arguments.Integer(0);
    return 0;
}

// --- Shapes ---

Point PointAt(const CallArguments& arguments, int i) {
    return {arguments.Integer(i), arguments.Integer(i + 1)};
}

template <ShapeKind kind>
ScriptValue DrawShape(const CallArguments& arguments) {
    // Argument 0 is the pen, 1 and 2 are the start, 3 and 4 the end. A pen of 0 or more also
    // becomes the width for later shapes.
    AddScriptShape(arguments.icon(), kind, TakeScriptPen(kind, arguments.Integer(0)), PointAt(arguments, 1),
                   PointAt(arguments, 3));
    return 0;
}

// A train of six outlines that gathers speed. Each is drawn twice, so nothing stays.
ScriptValue ZoomRect(const CallArguments& arguments) {
    constexpr int kOutlines = 17, kTrain = 6, kWholeWay = kOutlines * (kOutlines - 1) / 2;
    constexpr uint32_t kStepTime = 16;
    platform::WindowId window = ScreenWindow();
    if (window == platform::kNoWindow) return 0;
    // The canvas is the whole screen, so both ends of the way must be in screen coordinates.
    Point from = platform::ClientToScreen(window, PointAt(arguments, 0));
    Rect to = MoveRectTo(platform::ClientToScreen(window, {}), platform::GetClientRect(window));

    Canvas screen = platform::ScreenCanvas();
    screen.state.brush = platform::Brush::Null();
    // Inverting the same pixels a second time brings them back, so no background has to be saved.
    screen.state.drawMode = platform::DrawMode::kNot;
    auto invertOutline = [&](int i) {
        if (i < 0 || i >= kOutlines) return;
        // The steps grow as 1, 2, 3 and so on, and kWholeWay is their sum, 136. From 0 to 272,
        // outline 1 lies at 2, outline 2 at 6 and outline 16 at 272. Multiplying before dividing
        // keeps the small steps from vanishing.
        auto side = [i](int start, int end) { return start + (end - start) * (i * (i + 1) / 2) / kWholeWay; };
        screen.Rectangle(
            {side(from.x, to.left), side(from.y, to.top), side(from.x, to.right), side(from.y, to.bottom)});
    };
    // The first six steps only draw and the last six only remove; step 22 takes away outline 16.
    // The index check in invertOutline skips the numbers outside the train. The call returns only
    // after all 23 pauses.
    for (int step = 0; step < kOutlines + kTrain; ++step) {
        invertOutline(step);
        invertOutline(step - kTrain);
        platform::Sleep(kStepTime);
    }
    return 0;
}

// --- The palette ---

ScriptValue SetPalette(const CallArguments& arguments) {
    enum : int32_t { kDone, kNoWindow, kRefused, kCannotOpen, kNoPalette };
    if (ScreenWindow() == platform::kNoWindow) return int32_t{kNoWindow};
    if (arguments.Text(0).empty()) {
        ClearDisplayTransition();
        ResetPiecePalette();
        return int32_t{kDone};
    }
    FileSpec spec(NormalizePathText(arguments.Text(0)));
    if (!FileSpecIsValid(spec)) return int32_t{kRefused};
    // A bare file name is looked for in the folder of the piece.
    if (spec.GetFolder().empty()) spec.SetFolder(PieceFile().GetFolder());
    OpenedFile file = OpenFileSpec(spec, FileMode::kRead);
    if (!file) return int32_t{kCannotOpen};
    Bytes head(kPaletteFileHead);
    auto read = (*file)->ReadAt(0, head);
    // The file may be shorter than the head, so the buffer is cut to what was read; a failed read
    // leaves it empty.
    head.resize(read ? *read : 0);
    std::optional<Palette> palette = ReadPaletteFile(head);
    if (!palette) return int32_t{kNoPalette};

    constexpr unsigned kAdopts = 2;
    auto flags = static_cast<uint16_t>(arguments.Integer(3));
    // The bit is tested by itself, so flags of 2 and 3 both adopt and 1 does not.
    return int32_t{ChangePiecePalette(std::move(*palette), flags, (flags & kAdopts) != 0) ? kDone : kRefused};
}

constexpr FunctionHandler kFunctions[] = {
    {FunctionId("SetMode"), SetMode},
    {FunctionId("SetFill"), SetInk<&DrawStyle::fillOn, &DrawStyle::fillForeground>},
    {FunctionId("SetFrame"), SetInk<&DrawStyle::penOn, &DrawStyle::penColor>},
    {FunctionId("SetLine"), SetLine},
    {FunctionId("SetLayer"), SetLayer},
    {FunctionId("Line"), DrawShape<ShapeKind::kLine>},
    {FunctionId("Box"), DrawShape<ShapeKind::kRectangle>},
    {FunctionId("Circle"), DrawShape<ShapeKind::kEllipse>},
    {FunctionId("ZoomRect"), ZoomRect},
    {FunctionId("SetPalette"), SetPalette},
};

}  // namespace

DrawStyle TakeScriptPen(ShapeKind kind, int32_t pen) {
    if (pen >= 0) {
        drawing.style.penWidth = drawing.style.penHeight = static_cast<int16_t>(pen);
        return drawing.style;
    }
    // The change is made to a copy, so the mode, fill and colours that scripts have set return
    // with the next pen of 0 or more. A line becomes one pixel wide, other shapes are filled and
    // have no frame; the line ends are kept from the shared style.
    DrawStyle plain = drawing.style;
    bool isLine = kind == ShapeKind::kLine;
    plain.mode = InkMode::kOpaque;
    plain.fillOn = !isLine;
    plain.penOn = isLine;
    plain.fillForeground = plain.penColor = platform::kBlack;
    plain.penWidth = plain.penHeight = isLine ? 1 : 0;
    return plain;
}

void AddScriptShape(NodeId icon, ShapeKind kind, const DrawStyle& style, Point start, Point end) {
    AddToFunctionPicture(icon, MakeShapeObject(kind, style, start, end), PassOfLayer(drawing.layer),
                         drawing.layer);
    FlushDisplay();
    // These hold the end point as the caller gave it, which may lie left of or above the start.
    KeepVariable(VariableId("LastX"), int32_t{end.x});
    KeepVariable(VariableId("LastY"), int32_t{end.y});
}

void StartDrawingFunctions() {
    SetFunctionHandlers(kFunctions);
    SetDrawingStateHooks({[] { drawing = {}; }, RestoreDrawingState, SaveDrawingState});
}

}  // namespace player
