#include "player/media/import/smooth_text.h"

#include "player/display/drawing/draw_style.h"
#include "player/host/services/graphics_context.h"
#include "player/host/services/viewer_host.h"
#include "player/text/editing/text_paint.h"

namespace player {

namespace {

intptr_t SelectLargeFont(ZelDC* memory, ZelDC* target, int32_t scale, void*) {
    platform::FontRequest request = target->state.font->request();
    request.height *= scale;
    request.width *= scale;
    memory->state.font = platform::GetFont(request);
    return request.height != 0;
}

bool DrawPiece(Canvas& canvas, Point at, std::string_view piece, const TextStyle& style, TextDrawMode mode) {
    enum Edges : uint32_t { kSmooth = 0, kErasing = 1, kInverting = 2 };
    constexpr uint32_t kOfPalette = 0x02000000;
    ZelRef<IZelImageServices> images;
    if (ViewerServices() == nullptr || ViewerServices()->GetImageInterface(images.Out()) != ZelError::kOk)
        return false;

    Canvas::State before = canvas.state;
    canvas.state.font = GetStyleFont(style);
    canvas.state.textColor = style.color;
    const Edges edges = mode == TextDrawMode::kInverse ? kInverting
                        : mode == TextDrawMode::kErase ? kErasing
                                                       : kSmooth;
    const LentContext context(canvas);
    int32_t width = 0;
    const bool isDrawn =
        context.get() != nullptr &&
        images->DrawAntiAliasedText(context.get(), at.x, at.y, piece.data(),
                                    static_cast<int32_t>(piece.size()), SelectLargeFont, nullptr, &width,
                                    edges, PieceWindowColor() | kOfPalette) == ZelError::kOk;
    canvas.state = std::move(before);
    return isDrawn;
}

}  // namespace

void StartSmoothText() { SetSmoothTextDrawer(DrawPiece); }

}  // namespace player
