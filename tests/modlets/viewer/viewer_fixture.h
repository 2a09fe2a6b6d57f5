// The viewer services in a real session, a green canvas to draw on, and bitmap files made in memory.
#pragma once

#include <gmock/gmock.h>

#include "player/host/services/graphics_context.h"
#include "player/host/services/viewer_host.h"
#include "tests/modlets/modlet_fixture.h"

using platform::Color;
using platform::kBlack;
using platform::kWhite;
using testing::ElementsAre;

// Red is the lowest byte here, while colours inside bitmap files are written as 0xRRGGBB.
constexpr Color kRed = 0x0000FF, kGreen = 0x00FF00, kBlue = 0xFF0000, kMagenta = 0xFF00FF;

inline bool operator==(const ZelRect& a, const ZelRect& b) {
    return a.top == b.top && a.left == b.left && a.bottom == b.bottom && a.right == b.right;
}

// Each number as so many bytes, lowest first.
inline std::string Stored(int size, std::initializer_list<int64_t> numbers) {
    // Higher bytes are cut off and negative numbers keep their two's complement form: size 2 with
    // {258, -1} gives 02 01 FF FF.
    std::string bytes;
    for (const int64_t number : numbers)
        for (int i = 0; i < size; ++i) bytes += static_cast<char>(number >> 8 * i);
    return bytes;
}

class ViewerTest : public ModletTest {
 protected:
    // Runs after a derived fixture has released its own references, but before `images_`,
    // `context_` and the session of the base class go.
    ~ViewerTest() override { player::ViewerServicesStop(); }

    void StartViewers(std::initializer_list<const char*> modlets) {
        // The session has to exist before the viewer services start on it, and the services before
        // the image interface can be asked for. The canvas is 64 by 48 pixels of 32 bits.
        StartWith(modlets);
        ASSERT_EQ(player::ViewerServicesStart(*session_), ZelError::kOk);
        ASSERT_EQ(services().GetImageInterface(images_.Out()), ZelError::kOk);
        ASSERT_EQ(
            player::CreateBitmapContext(session_->callback(), platform::Surface(64, 48, 32), context_.Out()),
            ZelError::kOk);
        Clear();
    }
    static IZelViewerServices& services() { return *player::ViewerServices(); }

    platform::Canvas& canvas() {
        // The canvas belongs to `context_`, so StartViewers must have run, and the reference is
        // not to be kept past the context.
        ZelGCDescriptor descriptor;
        (void)context_->GetDescriptor(&descriptor);
        return *descriptor.dc;
    }
    void Clear(Color color = kGreen) { canvas().FillRect(canvas().surface().bounds(), color); }
    std::vector<Color> Row(int count, int y = 0) {
        std::vector<Color> colors;
        for (int x = 0; x < count; ++x) colors.push_back(canvas().surface().ColorAt(x, y));
        return colors;
    }

    ZelRef<IZelImageServices> images_;
    ZelRef<IZelMMGC> context_;
};
