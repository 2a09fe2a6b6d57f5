// A piece made from text (tools/piece/piece_maker.h) and played by the real program:
//
//     PlayedPiece piece(R"(
//     piece "Demo"
//     calculation "Hello"
//         script
//             Note("hello " ^ Sessions)
//     )");
//     EXPECT_EQ(piece.Play("wait 100\nshot a.png\n"), "hello 1");
//     EXPECT_EQ(piece.Shot("a.png").At(10, 10), 0xFFFFFFu);
//
// In the text, `Note(x)` appends x to the piece's log, the file C:\LOG.TXT. Playing again is the same learner's next
// session. Other files of the player's drive C: are reached as "c/NAME" with Write, Read and Has.
#pragma once

#include <png.h>

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/system/types.h"
#include "player/engine/buttons/button_definitions.h"
#include "tests/shell/rehearsed_player.h"
#include "tests/store/test_pieces.h"

// The picture of a `shot` or `screen` step. Colours are 0xRRGGBB; an area's right and bottom edges lie outside it.
class ShotPicture {
 public:
    static constexpr uint32_t kOutside = 0xFFFFFFFF;

    explicit ShotPicture(const std::string& path) {
        png_image image{};
        image.version = PNG_IMAGE_VERSION;
        bool isRead = png_image_begin_read_from_file(&image, path.c_str()) != 0;
        image.format = PNG_FORMAT_RGB;
        bytes_.resize(PNG_IMAGE_SIZE(image));
        if (!isRead || png_image_finish_read(&image, nullptr, bytes_.data(), 0, nullptr) == 0) {
            ADD_FAILURE() << path << ": " << image.message;
            return;
        }
        width_ = static_cast<int>(image.width);
        height_ = static_cast<int>(image.height);
    }

    int width() const { return width_; }
    int height() const { return height_; }

    uint32_t At(int x, int y) const {
        if (x < 0 || y < 0 || x >= width_ || y >= height_) return kOutside;
        const uint8_t* pixel = &bytes_[static_cast<size_t>(y * width_ + x) * 3];
        return static_cast<uint32_t>(pixel[0] << 16 | pixel[1] << 8 | pixel[2]);
    }

    int Count(uint32_t color, const platform::Rect& area) const {
        int count = 0;
        for (int y = area.top; y < area.bottom; ++y) {
            for (int x = area.left; x < area.right; ++x) count += At(x, y) == color;
        }
        return count;
    }
    int Count(uint32_t color) const { return Count(color, {0, 0, width_, height_}); }

    friend bool operator==(const ShotPicture&, const ShotPicture&) = default;

 private:
    int width_ = 0, height_ = 0;
    std::vector<uint8_t> bytes_;
};

class PlayedPiece : public RehearsedPlayer {
 public:
    explicit PlayedPiece(std::string_view text) { Add("PIECE.Q6R", text); }

    // Another piece or a library, as C:\name.
    void Add(const std::string& name, std::string_view text) const {
        constexpr std::string_view kNote = " Note(";
        std::string source(text);
        for (size_t at = 0; (at = source.find(kNote, at)) != std::string::npos;) {
            source.replace(at, kNote.size(), R"( AppendExtFile("C:\\LOG.TXT", )");
        }
        player::StartButtonConversion();
        player::Bytes piece = MakeTestPiece(source);
        Write("c/" + name, {piece.begin(), piece.end()});
    }

    // One session with the steps of a rehearsal; what the piece noted in it.
    std::string Play(const std::string& steps) {
        Run run = RehearsedPlayer::Play(steps, kArgument);
        output_ = run.output;
        EXPECT_EQ(run.status, 0) << run.output;
        return TakeLog();
    }

    // The same without a rehearsal, for a piece that quits by itself.
    std::string PlayOnRealClock() {
        std::string command = "cd '" + Path("") +
                              "' && Q6_HOME=c SDL_VIDEODRIVER=dummy SDL_AUDIODRIVER=dummy " + "timeout 60 " +
                              ShellWord(program) + " " + kArgument;
        EXPECT_EQ(std::system(command.c_str()), 0);
        return TakeLog();
    }

    ShotPicture Shot(const std::string& name) const { return ShotPicture(Path(name)); }
    const std::string& output() const { return output_; }  // of the last rehearsal: its messages and sounds

 private:
    static constexpr const char* kArgument = "'C:\\PIECE.Q6R'";

    std::string TakeLog() const {
        std::string log = Read("c/LOG.TXT");
        std::filesystem::remove(Path("c/LOG.TXT"));
        return log;
    }

    std::string output_;
};
