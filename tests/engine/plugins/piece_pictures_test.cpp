// What the piece object hands out in memory handles.
#include "platform/drawing/metafile.h"
#include "player/display/drawing/piece_palette.h"
#include "player/host/host.h"
#include "player/host/registry/session.h"
#include "player/host/runtime/plain_object.h"
#include "player/host/services/notifications.h"
#include "tests/display/open_piece.h"
#include "tests/display/sheet.h"
#include "tests/platform/test_screen.h"

using namespace player;

namespace {

// Checks what the piece object gives a plug-in through memory handles: icon pictures as bitmap and
// metafile, and the palette. The fixture starts a session, asks its callback for the host memory
// and the piece object, and the tests reach the returned handles through Block. CountingClient
// stands in for a plug-in that listens for notices and counts how often it is told. The session
// and the piece palette are state outside the fixture, so its destructor shuts down and deletes
// them before the next test.
struct CountingClient final : PlainObject<IZelNotifyClient> {
    int told = 0;
    ZelError Notify(const ZelID*, const int32_t*, intptr_t) override {
        ++told;
        return ZelError::kOk;
    }
};

class PiecePicturesTest : public testing::Test {
 protected:
    static constexpr int32_t kPicture = MakeId(kPieceSlot, 7), kWait = MakeId(kPieceSlot, 8);

    PiecePicturesTest() {
        ZelSessionInit();
        memory_ = ZelQuery<IZelHostMemory>(ZelGetSession()->callback());
        EXPECT_EQ(ZelQuery<IZelHostPlayer>(ZelGetSession()->callback())->GetPieceObject(piece_.Out()),
                  ZelError::kOk);
    }
    // The references are emptied by hand because members are destroyed only after this body has
    // run, which would be after the session has shut down.
    ~PiecePicturesTest() override {
        piece_ = {};
        memory_ = {};
        ZelSessionShutdown();
        DeletePiecePalette();
    }
    std::span<uint8_t> Block(int32_t handle) {
        return {static_cast<uint8_t*>(memory_->LockHandle(handle)),
                static_cast<size_t>(memory_->GetHandleSize(handle))};
    }

    TestScreen screen_;
    OpenedPiece opened_{R"(
piece "Pictures"
display "Red"
    rectangle 10,10 40,30 fill red
wait "No picture"
)"};
    ZelRef<IZelHostMemory> memory_;
    ZelRef<IZelPiece> piece_;
};

TEST_F(PiecePicturesTest, ADisplayComesAsBitmapAndAsMetafile) {
    int32_t handle = 0;
    ASSERT_EQ(piece_->GetIconPictureDib(&handle, 0, kPicture), ZelError::kOk);
    Sheet bitmap, played;
    SetDibPixels(bitmap.surface, platform::ParseDib(Block(handle)).value());
    EXPECT_EQ(bitmap.surface.ColorAt(15, 10), kRed);

    ASSERT_EQ(piece_->GetIconPictureMetafile(&handle, kPicture), ZelError::kOk);
    // The rectangle from 10,10 to 40,30 is 30 wide and 20 high. Equal window and viewport sizes
    // play it at one to one, so 15,10 is its middle.
    played.canvas.state.windowSize = played.canvas.state.viewportSize = {30, 20};
    platform::Metafile::FromBytes({Block(handle).begin(), Block(handle).end()}).value().Play(played.canvas);
    EXPECT_EQ(played.surface.ColorAt(15, 10), kRed);

    EXPECT_EQ(piece_->GetIconPictureDib(&handle, 0, kWait), ZelError::kBadArgument);
    ZelRef<IZelMMGC> context;
    EXPECT_EQ(piece_->GetPresentationGC(context.Out()), ZelError::kNoWindow);
}

TEST_F(PiecePicturesTest, AChangedPaletteGoesBackAndIsTold) {
    ResetPiecePalette();
    const ZelRef<CountingClient> client(new CountingClient);
    ASSERT_EQ(ZelRegisterNotifyClient(client.get(), &kZelNotifyPalette, nullptr, 0), ZelError::kOk);
    int32_t handle = 0;
    ASSERT_EQ(piece_->GetPalette(&handle), ZelError::kOk);
    Block(handle)[4] = 0x42;  // the red of the first entry
    EXPECT_EQ(piece_->ChangePalette(static_cast<int16_t>(handle), 0, 0, 0), ZelError::kOk);
    EXPECT_EQ(platform::Red(GetPiecePalette()->ColorAt(0)), 0x42);
    // The same handle is refused the second time, and told stays at 1 because a failed change
    // sends no notice.
    EXPECT_EQ(piece_->ChangePalette(static_cast<int16_t>(handle), 0, 0, 0), ZelError::kNoMemory);
    EXPECT_EQ(client->told, 1);
    // Two resets add one notice, from 1 to 2, though both report success.
    for (int twice = 0; twice < 2; ++twice) EXPECT_EQ(piece_->ResetPalette(), ZelError::kOk);
    EXPECT_EQ(client->told, 2);
}

}  // namespace
