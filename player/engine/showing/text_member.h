// A text in an icon's picture, as a member of the icon's display object. It joins the text to the running piece: its
// embedded values follow their variables when the icon says so, a click tells scripts the word, line and paragraph, and
// hot text answers presses and the pointer.
#pragma once

#include <optional>

#include "player/text/editing/text_object.h"

namespace player {

class TextMember : public TextObject {
 public:
    NodeId icon = 0;
    int index = 0;  // among the texts of the icon's picture

    void Draw(Canvas& canvas, DrawPasses passes) override;
    std::optional<ObjectCursor> CursorAt(Point point) override;  // also sets off rollover text
    bool MouseDown(Point point, bool doubleClick) override;
    void MouseDragged(Point point) override;
    void MouseUp(Point point) override;
    void ShowSearchHighlight(bool on) override;

    ObjectClass objectClass() const override { return ObjectClass::kText; }
    void Save(ByteWriter& out) const override;
    bool Restore(ByteReader& in) override;

 private:
    std::optional<int> TextPositionAt(Point point) const;
    const TextStyle* HotStyleAt(std::optional<int> position) const;  // null when that is no hot text
    bool IsOnPressedText(Point point) const;
    void SetClickedTextVariables(Point point) const;
    void PressHotText(int position);
    void InvertHotText(bool inverted);
    void FollowHotText(int position);

    TextRange pressed_;  // hot text that waits for the release
    bool inverted_ = false;
};

// Around each search for what lies under the pointer: rollover text goes off once, until a search has found none.
void BeginRolloverPass();
void EndRolloverPass();

void StartTextMembers();  // start-up: their makers, and what scripts may ask of texts

}  // namespace player
