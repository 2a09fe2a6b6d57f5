// Pieces on a screen of 256 colours.
#include "player/core/bytes.h"
#include "tests/engine/played_piece.h"

namespace player {
namespace {

using platform::Rect;

constexpr Rect kPhotograph(40, 40, 56, 52);
constexpr int kDots = 16 * 12;

// 0xRRGGBB; no two are equal, and none is the system's.
uint32_t DotColor(int n) {
    // n must stay below kDots for each part to fit its byte: red runs from 17 to 208, green from
    // 200 down to 9, and blue is at most 253. Red alone already makes the colours differ.
    return static_cast<uint32_t>((17 + n) << 16 | (200 - n) << 8 | (n * 53 % 251 + 3));
}

std::string Hex(std::span<const uint8_t> bytes) {
    constexpr std::string_view kDigits = "0123456789ABCDEF";
    std::string text;
    for (uint8_t byte : bytes) text += {kDigits[byte >> 4], kDigits[byte & 15]};
    return text;
}

// A bitmap of true colours, one dot for each colour.
std::string Photograph() {
    ByteWriter dib;
    // The ten fields make the 40 bytes of a bitmap header: its own size, 16 by 12 dots, one plane
    // in the low half of the fourth field and 24 bits for a dot in the high half.
    for (uint32_t field : {40, 16, 12, 24 << 16 | 1, 0, 0, 0, 0, 0, 0}) dib.U32(field);
    // The rows of such a bitmap are stored from the bottom up, and its colours blue first. A row
    // has 16 * 3 = 48 bytes, a multiple of four, so it needs no filling up.
    for (int row = 11; row >= 0; --row) {
        for (int x = 0; x < 16; ++x) {
            const uint32_t color = DotColor(16 * row + x);
            for (int shift : {0, 8, 16}) dib.U8(static_cast<uint8_t>(color >> shift));
        }
    }
    return Hex(dib.bytes());
}

// The stored palette of the photograph, each part of a colour divided.
Bytes PaletteOfDots(int divisor) {
    ByteWriter palette;
    // The layout is that of a Windows logical palette: a version, the number of entries, then four
    // bytes for each entry with red first and the flags last.
    palette.U16(0x300);
    palette.U16(kDots);
    for (int n = 0; n < kDots; ++n) {
        for (int shift : {16, 8, 0})
            palette.U8(static_cast<uint8_t>((DotColor(n) >> shift & 255) / static_cast<uint32_t>(divisor)));
        palette.U8(0);
    }
    return palette.Take();
}

class PaletteScreen : public PlayedPiece {
 public:
    // The settings come straight after the piece's own line, so they must be indented lines that
    // end with a line break. The photograph's data is named "dots", which is what kShow refers to.
    explicit PaletteScreen(const std::string& rest, const std::string& settings = "")
        : PlayedPiece("piece \"Photograph\"\n" + settings + "    palette = hex " + Hex(PaletteOfDots(1)) +
                      "\ndata \"dots\" = hex " + Photograph() + "\n" + rest) {
        SetDepth("8");
    }
    // Writes the whole settings file anew. A change made between two plays holds for the next one.
    void SetDepth(const std::string& depth) const {
        Write("c/WINDOWS/Q6W.INI", "[Screen]\r\nDepth=" + depth + "\r\n[Debug]\r\nShowErrors=yes\r\n");
    }
    // Counts the dots of the photograph that have exactly their colour, with each part divided as
    // in PaletteOfDots. The division comes before the shift, so no remainder spills into the next
    // part.
    int RightDots(const std::string& shot, uint32_t divisor = 1) const {
        const ShotPicture picture = Shot(shot);
        int right = 0;
        for (int n = 0; n < kDots; ++n) {
            uint32_t wanted = 0;
            for (int shift : {0, 8, 16}) wanted |= (DotColor(n) >> shift & 255) / divisor << shift;
            right += picture.At(kPhotograph.left + n % 16, kPhotograph.top + n / 16) == wanted;
        }
        return right;
    }
};

constexpr std::string_view kShow = R"(
display "Photograph"
    bitmap data "dots" at 40,40
)";

TEST(PaletteScreen, ShowsAPieceInItsOwnColoursAndFadesThem) {
    PaletteScreen piece(std::string(kShow) + R"(
display "Frame"
    rectangle 100,40 140,80 fill 0xFF0000
wait "Look"
    ends_by_key
calculation "Fade"
    script
        Note(ScreenDepth ^ SetPalette("C:\\DARK.PAL"))
wait "Look"
    ends_by_key
calculation "Back"
    script
        Note(SetPalette())
wait "Look"
    ends_by_key
)");
    const Bytes dark = PaletteOfDots(4);
    ByteWriter file;
    file.Text("RIFF");
    // The size in a RIFF header counts all that follows it: the 8 letters of "PAL data", the 4
    // bytes of the inner size and the palette itself, so 772 + 12 = 784 here.
    file.U32(static_cast<uint32_t>(dark.size()) + 12);
    file.Text("PAL data");
    file.U32(static_cast<uint32_t>(dark.size()));
    file.Raw(dark);
    piece.Write("c/DARK.PAL", {file.bytes().begin(), file.bytes().end()});

    // The notes are the depth 8 and then a 0 from each of the two SetPalette calls.
    EXPECT_EQ(piece.Play(
                  "wait 100\nshot a.png\nkey Enter\nwait 100\nshot b.png\nkey Enter\nwait 100\nshot c.png\n"),
              "800");
    EXPECT_EQ(piece.RightDots("a.png"), kDots);
    // The dots keep their numbers while the colours behind them get darker, so hardly one still
    // matches. The frame's red must not darken along with them.
    EXPECT_LT(piece.RightDots("b.png"), kDots / 10);
    EXPECT_EQ(piece.Shot("b.png").At(120, 60), 0xFF0000U) << "a colour of the system";
    EXPECT_TRUE(piece.Shot("a.png") == piece.Shot("c.png"));
}

// While the piece is active and takes all colours, the desktop's grey is not to be had, so not one
// such dot is on the screen. It returns when the focus goes, and the picture must be the same
// again when the focus comes back.
TEST(PaletteScreen, GivesTheSystemItsColoursBackWhenThePlayerIsNotActive) {
    PaletteScreen piece(std::string(kShow) + R"(
interaction "Look"
    navigate "f" keypress
        destination = find
)",
                        "    takes_all_colors\n    size = own\n    caption\n");
    const std::string away = "focus off\nwait 100\nscreen away.png\nfocus on\nwait 100\n";
    piece.Play("wait 100\nscreen a.png\n" + away + "screen b.png\ntype f\nwait 100\nscreen find.png\n" +
               away + "screen found.png\n");
    constexpr uint32_t kDesktop = 0xC0C0C0;
    EXPECT_EQ(piece.Shot("a.png").Count(kDesktop), 0);
    EXPECT_GT(piece.Shot("away.png").Count(kDesktop), 100);
    EXPECT_TRUE(piece.Shot("a.png") == piece.Shot("b.png"));
    // Makes sure that the find dialog is really open, since otherwise the next comparison would
    // prove nothing about it.
    EXPECT_FALSE(piece.Shot("a.png") == piece.Shot("find.png"));
    EXPECT_TRUE(piece.Shot("find.png") == piece.Shot("found.png")) << "the dialog was active";
}

// Three sessions of one piece run at depths 8, 32 and 8 again. The palette file that the script
// names is not provided, and the piece's own colours must hold all the same.
TEST(PaletteScreen, ARunGoesOnAtAnotherDepth) {
    PaletteScreen piece(std::string(kShow) + R"(
calculation "Change"
    script
        SetPalette("C:\\NONE.PAL")
        Note(ScreenDepth ^ " ")
wait "Look"
    ends_by_key
calculation "On"
    script
        Note(ScreenDepth)
wait "Look"
    ends_by_key
)",
                        "    resumes\n");
    EXPECT_EQ(piece.Play("wait 100\n"), "8 ");
    piece.SetDepth("15");  // there is no such screen
    // For the depth of 15 the player writes a line to its log and goes on with 32.
    EXPECT_EQ(piece.Play("wait 100\nkey Enter\nwait 100\nshot true.png\n"), "32");
    EXPECT_NE(piece.Read("c/WINDOWS/Q6W.LOG").find("depth"), std::string::npos);
    EXPECT_EQ(piece.RightDots("true.png"), kDots);
    piece.SetDepth("8");
    piece.Play("wait 100\nshot again.png\n");
    EXPECT_EQ(piece.RightDots("again.png"), kDots);
}

}  // namespace
}  // namespace player
