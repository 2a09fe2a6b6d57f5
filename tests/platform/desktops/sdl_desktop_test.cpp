// The real desktop's window with the library's driver that shows nothing: what is pushed as its events must
// come out as input, and what is presented must stand in its pixels.
#include <SDL.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <vector>

#include "platform/desktops/magnifier.h"
#include "platform/desktops/sdl_keys.h"
#include "platform/drawing/canvas.h"
#include "platform/system/codepage.h"
#include "platform/windows/desktop.h"
#include "platform/windows/messages.h"

namespace platform {
namespace {

// Each test gets a fresh 320 x 200 desktop, pushes SDL events into the queue and reads them back
// as InputEvents through desktop_->NextEvent().
class SdlDesktopTest : public testing::Test {
 protected:
    SdlDesktopTest() {
        // SDL picks its driver when video starts, so this has to stand before the desktop is made.
        // The 1 replaces a value the environment already has.
        setenv("SDL_VIDEODRIVER", "dummy", 1);
        desktop_ = MakeSdlDesktop({320, 200});
    }

    // The modifiers travel inside the event, so a test can let a key go with other modifiers than
    // it went down with. SDL_PushEvent copies the event, so a local one will do.
    static void PushKey(bool down, SDL_Scancode scancode, SDL_Keycode code, int modifiers) {
        SDL_Event event{};
        event.type = down ? SDL_KEYDOWN : SDL_KEYUP;
        event.key.keysym = {scancode, code, static_cast<Uint16>(modifiers), 0};
        SDL_PushEvent(&event);
    }
    static void PushText(const char* text) {
        SDL_Event event{};
        event.type = SDL_TEXTINPUT;
        SDL_strlcpy(event.text.text, text, sizeof event.text.text);
        SDL_PushEvent(&event);
    }

    struct Key {
        bool down;
        int virtualKey;
        std::string text;
        bool dead;
        friend bool operator==(const Key&, const Key&) = default;
    };
    // Empties the queue, keeps presses and releases in their order and drops other kinds of input.
    std::vector<Key> TakeKeys() {
        std::vector<Key> keys;
        while (std::optional<InputEvent> event = desktop_->NextEvent()) {
            bool down = event->kind == InputEvent::kKeyDown;
            if (down || event->kind == InputEvent::kKeyUp) {
                keys.push_back({down, event->virtualKey, event->text, event->deadKey});
            }
        }
        return keys;
    }

    std::unique_ptr<Desktop> desktop_;
};

TEST_F(SdlDesktopTest, KeysBringTheirTextAndGoUpAsTheyWentDown) {
    PushKey(true, SDL_SCANCODE_A, SDLK_a, 0);
    PushText("a");
    PushKey(true, SDL_SCANCODE_LEFTBRACKET, SDLK_LEFTBRACKET, 0);  // types nothing yet: an accent
    // Pause with Ctrl is Cancel. The release below comes without Ctrl and must still be kVkCancel,
    // just as the keypad's 4 stays a digit although NumLock is missing from its release.
    PushKey(true, SDL_SCANCODE_PAUSE, SDLK_PAUSE, KMOD_LCTRL);
    PushKey(false, SDL_SCANCODE_PAUSE, SDLK_PAUSE, 0);
    PushKey(true, SDL_SCANCODE_KP_4, SDLK_KP_4, KMOD_NUM);
    PushText("4");
    PushKey(false, SDL_SCANCODE_KP_4, SDLK_KP_4, 0);
    PushKey(true, SDL_SCANCODE_KP_5, SDLK_KP_5, KMOD_NUM | KMOD_MODE);  // no accent stands there
    EXPECT_TRUE(TakeKeys() == (std::vector<Key>{{true, 'A', "a", false},
                                                {true, 219, "\u00B4", true},
                                                {true, kVkCancel, "", false},
                                                {false, kVkCancel, "", false},
                                                {true, kVkNumpad0 + 4, "4", false},
                                                {false, kVkNumpad0 + 4, "", false},
                                                {true, kVkNumpad0 + 5, "", false}}));
}

// The right Alt key is Alt where the key types its own character with it.
TEST_F(SdlDesktopTest, AThirdCharacterIsNoneOfTheKeysOwn) {
    // Drains the queue before it returns, so the next call reads its own events. No release is
    // pushed, and what the desktop remembers carries over from call to call.
    const auto isThird = [this](int modifiers, const char* text, SDL_Scancode place = SDL_SCANCODE_2,
                                SDL_Keycode name = SDLK_2) {
        PushKey(true, place, name, modifiers | KMOD_RALT);
        PushText(text);
        bool third = false;
        while (std::optional<InputEvent> event = desktop_->NextEvent()) third |= event->thirdCharacter;
        return third;
    };
    EXPECT_TRUE(isThird(0, "@")) << "Spanish";
    EXPECT_FALSE(isThird(0, "2")) << "American";
    EXPECT_FALSE(isThird(KMOD_LSHIFT, "@"));
    EXPECT_FALSE(isThird(0, " ", SDL_SCANCODE_SPACE, SDLK_SPACE)) << "opens the window's menu";
    EXPECT_TRUE(isThird(0, "[", SDL_SCANCODE_LEFTBRACKET, SDLK_BACKQUOTE)) << "Spanish";
    // The same arguments gave the opposite answer two checks above. The bracket typed with right
    // Alt in between makes the difference, so the order of these calls matters.
    EXPECT_TRUE(isThird(0, " ", SDL_SCANCODE_SPACE, SDLK_SPACE)) << "typed before the key is let go";
    EXPECT_FALSE(isThird(KMOD_NUM, "1", SDL_SCANCODE_KP_1, SDLK_KP_1));
    PushKey(true, SDL_SCANCODE_SPACE, SDLK_SPACE, KMOD_RALT);
    PushText("\u00A0");
    EXPECT_TRUE(TakeKeys() == (std::vector<Key>{{true, kVkSpace, " ", false}}));
}

// The input method hands a syllable over behind the key that has finished it.
TEST_F(SdlDesktopTest, ASyllableComesBeforeTheKeyThatFinishesIt) {
    SetCodePage(949);
    const auto press = [](SDL_Scancode scancode, SDL_Keycode code, const char* text) {
        PushKey(true, scancode, code, 0);
        if (*text != 0) PushText(text);
    };
    // Pushed first but expected second: the syllable behind it moves in front, as a press with the
    // virtual key 0.
    press(SDL_SCANCODE_1, SDLK_1, "1");
    PushText("\uD55C");
    PushText("\uB458");                       // finished by one that the input method keeps to itself
    press(SDL_SCANCODE_R, SDLK_r, "\u0434");  // a Russian keyboard types this without an input method
    press(SDL_SCANCODE_RETURN, SDLK_RETURN, "");
    PushKey(false, SDL_SCANCODE_RETURN, SDLK_RETURN, 0);
    // Return has already gone down and up here, and the syllable must still come out before both.
    PushText("\uAE00");
    EXPECT_TRUE(TakeKeys() == (std::vector<Key>{{true, 0, "\uD55C", false},
                                                {true, '1', "1", false},
                                                {true, 0, "\uB458", false},
                                                {true, 'R', "\u0434", false},
                                                {true, 0, "\uAE00", false},
                                                {true, kVkReturn, "", false},
                                                {false, kVkReturn, "", false}}));
    // The code page is not set on the desktop, so the test puts one back for those that follow.
    // EXPECT does not return early, so this line is reached after a failure too.
    SetCodePage(1252);
}

// With the flag set a known key code wins over the place: a comma on M's place gives 188. With it
// unset the place wins, so a semicolon on Q's place gives 'Q'. The Cyrillic 0x444 has no virtual
// key, so there the place decides even with the flag set.
TEST(SdlKeysTest, EveryTypingKeyIsAKey) {
    EXPECT_EQ(VirtualKeyOf({SDL_SCANCODE_A, 0x444, 0, 0}, true), 'A') << "Russian";
    EXPECT_EQ(VirtualKeyOf({SDL_SCANCODE_M, SDLK_COMMA, 0, 0}, true), 188) << "French";
    EXPECT_EQ(VirtualKeyOf({SDL_SCANCODE_Q, SDLK_QUOTE, 0, 0}, true), 222) << "Dvorak";
    EXPECT_EQ(VirtualKeyOf({SDL_SCANCODE_Q, SDLK_SEMICOLON, 0, 0}, false), 'Q') << "Greek";
    EXPECT_NE(VirtualKeyOf({SDL_SCANCODE_INTERNATIONAL3, 0xA5, 0, 0}, true), 0) << "Japanese";
    EXPECT_EQ(VirtualKeyOf({SDL_SCANCODE_LGUI, SDLK_LGUI, 0, 0}, true), 0);
    EXPECT_EQ(VirtualKeyOf({SDL_SCANCODE_KP_6, SDLK_KP_6, KMOD_NUM | KMOD_LSHIFT, 0}, true), kVkRight);
}

TEST(MagnifierTest, NoRowDropsOutAtOddSizes) {
    for (int shown : {7, 10, 16, 23}) {
        for (int row = 0; row < 10; ++row) {
            Surface picture(10, 10, 32);
            Canvas(picture).FillRect({0, row, 10, row + 1}, kWhite);
            Surface window(shown, shown, 32);
            Magnifier({10, 10}, {shown, shown})
                .Draw(picture, {0, row, 10, row + 1}, window.Row(0), window.stride());
            int light = 0;
            for (int y = 0; y < shown; ++y) light += Green(window.ColorAt(3, y));
            // One row in ten must bring a tenth of the light at any size: 255 * 7 / 10 = 178 for 7
            // rows, 586 for 23. The 4 leaves room for rounding.
            EXPECT_NEAR(light, 255 * shown / 10, 4) << shown << " " << row;
        }
    }
}

TEST_F(SdlDesktopTest, EachPixelBecomesASquare) {
    Surface screen(320, 200, 32);
    Canvas(screen).FillRect({5, 7, 6, 8}, Rgb(255, 128, 0));
    desktop_->Present(screen, Region(screen.bounds()));
    SDL_Surface* shown = SDL_GetWindowSurface(SDL_GetWindowFromID(1));
    ASSERT_NE(shown, nullptr);
    ASSERT_EQ(shown->format->BytesPerPixel, 4);
    int colored = 0;
    for (int y = 0; y < shown->h; ++y) {
        // The pitch counts bytes, so the step to the row is made before the cast.
        const auto* row =
            reinterpret_cast<const uint32_t*>(static_cast<uint8_t*>(shown->pixels) + y * shown->pitch);
        for (int x = 0; x < shown->w; ++x) colored += (row[x] & 0xFFFFFF) == 0xFF8000;
    }
    int scale = shown->w / 320;
    EXPECT_GT(scale, 1);
    // Counted over the whole window: at a scale of 3 exactly 9 pixels have the colour, and a
    // blurred or misplaced edge would change the number.
    EXPECT_EQ(colored, scale * scale);
}

}  // namespace
}  // namespace platform
