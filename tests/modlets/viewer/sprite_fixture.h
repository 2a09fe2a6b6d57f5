// A viewer's asset with one sprite, got the way the player gets it.
#pragma once

#include "player/host/services/zel_values.h"
#include "tests/modlets/viewer/viewer_fixture.h"

// Holds one asset, its actor and its natural size. Load fills all three, and the other helpers
// need a Load that succeeded; tests then change the asset through Set and Reload and look at the
// result through Drawn, Row and Contains.
class SpriteTest : public ViewerTest {
 protected:
    ZelError Load(const char* path, std::string_view bytes) {
        WriteText(path, bytes);
        // Each step runs only if the one before it succeeded, so the first error is the answer and
        // `natural_` keeps its old value after a failure.
        ZelError error = services().TepAcquireViewer(path, viewerName_, sizeof viewerName_, asset_.Out());
        if (error == ZelError::kOk) error = asset_->NewXActor(actor_.OutAny());
        if (error == ZelError::kOk) error = asset_->GetDefaultRect(&natural_);
        return error;
    }

    int32_t Symbol(const char* name) {
        int32_t symbol = 0;
        EXPECT_EQ(ZelQuery<IZelHostValue>(session_->callback())->SymbolFromString(name, &symbol),
                  ZelError::kOk);
        return symbol;
    }
    std::string Property(const char* name) {  // "?" after an error
        ZelMMValue value;
        if (actor_->GetProp(Symbol(name), &value) != ZelError::kOk) return "?";
        // The text is copied into a string of its own before the value is cleared.
        const std::string text = value.type == ZelMMValue::kString ? std::string(player::ZelValueText(value))
                                                                   : std::to_string(value.data);
        player::ZelValueClear(value);
        return text;
    }
    ZelError Set(const char* name, const ZelMMValue& value) { return asset_->SetProp(Symbol(name), &value); }
    ZelError Reload(const char* path, std::string_view bytes) {
        WriteText(path, bytes);
        ZelMMValue name;
        EXPECT_EQ(player::ZelValueFromText(path, name), ZelError::kOk);
        // Gives the same asset another file through its property. `natural_` is not read again, so
        // a test that needs the new size calls GetDefaultRect itself.
        const ZelError error = Set("filename", name);
        player::ZelValueClear(name);
        return error;
    }
    void Send(ZelSpriteEvent event) {
        EXPECT_EQ(actor_->Event({.event = event, .cursor = {}}, {}, nullptr), ZelError::kOk);
    }

    // The whole picture at the canvas's corner, each pixel `zoom` times.
    ZelMMXSpriteInfo Sprite(ZelInk ink, int zoom) {
        // Rectangles run top, left, bottom, right: a picture 3 wide and 1 high at zoom 10 gets {0,
        // 0, 10, 30}. `source` points at `natural_`, so a later change there shows through.
        return {.bounds = {0, 0, zoom * (natural_.bottom - natural_.top),
                           zoom * (natural_.right - natural_.left)},
                .ink = ink,
                .foreground = {0, 0, 0},
                .background = {255, 255, 255},
                .source = &natural_};
    }
    std::vector<Color> Drawn(ZelInk ink, int count, int y = 0) {
        // The canvas is made green first, so green in the answer means a pixel the ink left alone.
        Clear();
        EXPECT_EQ(actor_->Image(Sprite(ink, 1), {}, context_.get()), ZelError::kOk);
        return Row(count, y);
    }
    bool Contains(ZelInk ink, int zoom, int x, int y) {
        int32_t hit = -1;
        // The point is given as vertical, then horizontal, the reverse of this method's own
        // parameters.
        EXPECT_EQ(actor_->ContainsPoint(Sprite(ink, zoom), {y, x}, &hit), ZelError::kOk);
        return hit != 0;
    }

    char viewerName_[32] = {};
    ZelRef<IZelMMXAsset> asset_;
    ZelRef<IZelMMXSpriteActor> actor_;
    ZelRect natural_;
};
