// A text on the presentation. Its bounds are the text's frame rectangle; without a scroll bar they end where the text
// does. Whoever changes `text` calls `TextObjRecalc` afterwards, which hands what has to be drawn again to the screen pass.
#pragma once

#include <span>

#include "player/display/objects/display_object.h"
#include "player/text/editing/text_edit.h"

namespace player {

class TextObject : public DisplayObject {
 public:
    ~TextObject() override;

    TextEditState text{{}, 0};
    bool autoHeight = true;  // false: it keeps the height that it is given

    bool TextObjCreate(std::span<const uint8_t> packed, uint16_t styleSlot);  // false: damaged
    void TextObjRecalc();

    void Draw(Canvas& canvas, DrawPasses passes) override;
    // A move keeps the lines. A size at which the text would be too long is refused.
    void SetBounds(const Rect& rect, int handle = 0) override;
    // A text that shows what lies behind it is hit only on its characters.
    bool HitTest(Point point) override;
    bool MouseDown(Point point, bool doubleClick) override;  // takes presses on the scroll bar, to their end
    void Refresh(NodeId icon) override;
    void ExpressionChanged(uint16_t item, const ScriptValue& value) override;
    void Erase() override;
    void Save(ByteWriter& out) const override;
    bool Restore(ByteReader& in) override;

 private:
    ErrorCode TextObjResize(const Rect& frame);
    void DrawScrollBar(Canvas& canvas) const;
};

}  // namespace player
