// Objects of other programs in the real program, without OLE and with the tests' own libraries
// (tests/engine/libraries/ole_lamp.cpp tells what their one object does).
#include <gmock/gmock.h>

#include "tests/engine/played_piece.h"

namespace {

using testing::HasSubstr;

// The colours by which the tests read the lamp's state from a shot. The first three are drawn by
// the object itself, while yellow comes from the stored picture, so a yellow pixel means the
// object has not drawn.
constexpr uint32_t kOn = 0x00FF00, kOff = 0xFF0000, kAsIcon = 0x0000FF, kStored = 0xFFFF00;

// A resuming piece with the four test libraries in place, so that each Play after the first goes
// on with what the session before saved. The settings go into the piece's head and the icons stand
// before a long wait, which keeps the piece open while the steps of Play run.
class OlePiece : public PlayedPiece {
 public:
    // The stored picture is one yellow pixel.
    explicit OlePiece(const std::string& icons, const std::string& settings = "    word 2 = 1\n")
        : PlayedPiece("piece \"Lamps\"\n    resumes\n    caption\n    menu_bar\n    size = own\n" + settings +
                      R"(
    window = i16 0 0 400 300
data "off" = chars "FILEoff"
data "odd" = chars "FILEodd"
data "look" = u32 40 1 1 u16 1 24 zeros 24 hex 00 FF FF 00
)" + icons + "wait \"Stay\"\n    time = \"1000\"\n") {
        Install("ole_lamp", "WINDOWS/SYSTEM/OLE2.DLL");
        Install("ole_storage", "WINDOWS/SYSTEM/STORAGE.DLL");
        Install("ole_components", "WINDOWS/SYSTEM/compobj.dll");
        Install("ole_companion", "WINDOWS/D6OZOD.DLL");
    }

    // Puts a test library under the name by which the program looks for it, relative to the
    // piece's drive C. A wrong library may be put under a name on purpose, which the last test
    // does.
    void Install(const std::string& library, const std::string& name) const {
        Write("c/" + name, "");
        // copy_file makes no folders and by default fails on a target that exists, so the empty
        // file comes first and is then overwritten.
        std::filesystem::copy_file(BinariesFolder() + "/TEST_LIBRARIES/" + library + ".so", Path("c/" + name),
                                   std::filesystem::copy_options::overwrite_existing);
    }
    void Remove(const std::string& name) const { std::filesystem::remove(Path("c/" + name)); }
    std::string TakeOleLog() const {
        const std::string log = Read("ole.log");
        // Emptied after reading, so that a later check sees only what was logged since, and an
        // empty log proves that no library ran.
        Write("ole.log", "");
        return log;
    }
};

// The area is 96 pixels wide (106 - 10) and 48 high (58 - 10), which gives the 96 * 48 of the
// counts below. The words end the ole line and set trigger and verb.
std::string Lamp(const std::string& words) {
    return "display \"Lamp\"\n    ole 10,10 106,58 data \"off\" picture \"look\" " + words + "\n";
}

TEST(OleMembers, RunVerbsAndAreSavedWithAFreshPicture) {
    OlePiece piece(Lamp("trigger 2 verb 5"));
    // The long wait parts the single click from the double one. With trigger 2 the single click
    // must leave the lamp off, and the double click runs verb 5, which lights it.
    piece.Play("wait 100\nclick 20,20\nwait 900\nshot a.png\ndouble 20,20\nwait 100\nshot b.png\n");
    EXPECT_EQ(piece.output(), "");
    EXPECT_EQ(piece.Shot("a.png").Count(kOff, {10, 10, 106, 58}), 96 * 48);
    EXPECT_EQ(piece.Shot("b.png").Count(kOn), 96 * 48);
    // The verb gets the area of the icon, and the object is released before OLE is shut down.
    EXPECT_EQ(piece.TakeOleLog(),
              "initialised\nhosted by Tessaly in PIECE\nverb 5 10 10 106 58\nunadvised "
              "9\nreleased\nuninitialised\n");

    // Without OLE it shows how it looked, does nothing, and loses nothing. A stray library beside the piece is not run.
    piece.Remove("WINDOWS/SYSTEM/STORAGE.DLL");
    piece.Install("ole_storage", "STORAGE.DLL");
    piece.Play("answer Continue Without OLE\nwait 100\ndouble 20,20\nwait 100\nshot c.png\n");
    EXPECT_THAT(piece.output(), HasSubstr(R"(OLE: "STORAGE.DLL"." -> Continue Without OLE)"));
    // Green, not the yellow pixel the piece began with: the first session saved a new picture when
    // the lamp had been lit.
    EXPECT_EQ(piece.Shot("c.png").Count(kOn), 96 * 48);
    EXPECT_EQ(piece.TakeOleLog(), "");

    piece.Install("ole_storage", "FOUND.DLL");
    piece.Play(
        "answer Browse\nfile C:\\FOUND.DLL\nwait 100\nshot d.png\ndouble 20,20\nwait 100\nshot e.png\n");
    // The lamp comes back lit, and the same verb now turns it off, so the object's own state was
    // saved along with its picture.
    EXPECT_EQ(piece.Shot("d.png").Count(kOn), 96 * 48);
    EXPECT_EQ(piece.Shot("e.png").Count(kOff), 96 * 48);
}

TEST(OleMembers, BecomeActiveInPlaceAndGiveEverythingBack) {
    OlePiece piece(Lamp("trigger 1 verb 0"));
    // The first click activates the lamp, the keys choose from its menu, and the click at 200,200
    // lies outside it and ends the activity. The pointer stands at that same place in the first
    // and the last screen picture.
    piece.Play(
        "move 200,200\nwait 100\nscreen before.png\nclick 20,20\nwait 100\nscreen active.png\nshot a.png\n"
        "key AltL\nkey w\nwait 100\nclick 200,200\nwait 100\nshot b.png\nscreen after.png\n");
    // The command makes the object ask for 10 10 500 60. It is placed at that size but clipped at
    // 400, the width of the window, and the last verb gets the unclipped area.
    EXPECT_THAT(piece.TakeOleLog(),
                HasSubstr("verb 0 10 10 106 58\n"
                          "no name\nnamed \\Object 1\n\\PIECE\\Object 1\n\\PIECE\\Object 1\n"
                          "menus 1 &File 1\nmenu shared\nborder 0 0 400 281\n"
                          "command 7\nplaced 10 10 500 60 clipped 10 10 400 60\n"
                          "menu back\nverb -6 10 10 500 60\n"));
    // While the object is active in place, the icon's old red picture must not show through.
    EXPECT_EQ(piece.Shot("a.png").Count(kOff), 0);
    // What is left of the grown lamp inside the window: 400 - 10 by 60 - 10 pixels.
    EXPECT_EQ(piece.Shot("b.png").Count(kOn), 390 * 50);

    // Caption and menu bar lie above the lamp.
    const ShotPicture before = piece.Shot("before.png");
    // Compares the rows above the lamp, pixel by pixel. The first row of the earlier picture with
    // a red pixel ends the walk, so that picture has to be taken while the lamp is still off. Rows
    // from there on may differ, as the lamp has grown and changed colour by the end.
    const auto hasSameTop = [&](const ShotPicture& other) {
        for (int y = 0; y < before.height() && before.Count(kOff, {0, y, before.width(), y + 1}) == 0; ++y) {
            for (int x = 0; x < before.width(); ++x) {
                if (other.At(x, y) != before.At(x, y)) return false;
            }
        }
        return true;
    };
    // The shared menu must be seen in the bar while the object is active, and the piece's own bar
    // must be back afterwards without a trace of it.
    EXPECT_FALSE(hasSameTop(piece.Shot("active.png")));
    EXPECT_TRUE(hasSameTop(piece.Shot("after.png")));
}

TEST(OleMembers, ShareABarAlsoInAPieceThatHasNone) {
    OlePiece piece(Lamp("trigger 1 verb 0") + "calculation \"Hide\"\n    script\n        ShowMenuBar(0)\n");
    piece.Play(
        "wait 100\nshot before.png\nclick 20,20\nwait 100\nkey AltL\nkey w\nwait 100\n"
        "click 200,200\nwait 100\nshot a.png\n");
    EXPECT_THAT(piece.TakeOleLog(), HasSubstr("menus 1 &File 1\n"));
    EXPECT_EQ(piece.Shot("a.png").Count(kOn), 390 * 50);
    // The bar that was lent to the object is gone again, and the picture of the piece is as high
    // as before.
    EXPECT_EQ(piece.Shot("a.png").height(), piece.Shot("before.png").height());
}

TEST(OleMembers, ObeyScripts) {
    OlePiece piece(Lamp("trigger 1 verb 6") + R"text(
variable lamp
calculation "Ask"
    script
        lamp := IconID@"Lamp"
        Note(OLEGetObjectVerbs(lamp) ^ OLEGetTrigger(lamp) ^ OLEGetTriggerVerb(lamp) ^ " ")
        OLESetTrigger(lamp, 2)
        OLESetTriggerVerb(lamp, "SWITCH(on or off)")
        OLESetTriggerVerb(lamp, "Nothing")
        Note(OLEGetTrigger(lamp) ^ OLEGetTriggerVerb(lamp) ^ " ")
        OLESetTriggerVerb(lamp)
        Note(OLEGetTriggerVerb(lamp) ^ " " ^ OLEGetTrigger(IconID) ^ OLEGetObjectVerbs(-1))
        OLEDoVerb(lamp, "switch")
        OLESetAutoUpdate(lamp)
        OLESetAutoUpdate(lamp, 0)
wait "On"
    ends_by_key
calculation "Update"
    script
        OLEUpdateNow(lamp)
wait "Off"
    ends_by_key
calculation "Shrink"
    script
        OLEIconize(lamp)
        OLEDoVerb(lamp, "no such verb")
)text");
    // The three verbs are followed by trigger 1 and verb Open. "SWITCH(on or off)" is found as
    // Switch, the unknown "Nothing" changes no setting, and a call without a name goes back to
    // Edit. An icon that is no OLE object has trigger 0, and the icon -1 has an empty list.
    EXPECT_EQ(piece.Play("wait 100\nshot a.png\nkey x\nwait 100\nshot b.png\nkey x\nwait 100\nshot c.png\n"),
              "Edit\r\nSwitch\r\nOpen\r\n1Open 2Switch Edit 0");
    EXPECT_THAT(piece.TakeOleLog(),
                HasSubstr("verb 5 10 10 106 58\nupdates 1\nupdates 3\nverb 0 10 10 34 34\nunadvised"));
    EXPECT_EQ(piece.Shot("a.png").Count(kOn), 96 * 48);
    // No verb is logged between the two shots, so the change to red comes from OLEUpdateNow.
    EXPECT_EQ(piece.Shot("b.png").Count(kOff), 96 * 48);
    // As an icon it may not become active in place; open in a window, it is shaded.
    const ShotPicture icon = piece.Shot("c.png");
    // The icon covers 24 by 24 pixels, and the shading takes its top row: 24 * 23 blue ones and 24
    // black ones.
    EXPECT_EQ(icon.Count(kAsIcon), 24 * 23);
    EXPECT_EQ(icon.Count(0x000000, {10, 10, 34, 11}), 24);
    EXPECT_EQ(icon.Count(kOff), 0);
    piece.Play("wait 100\nshot d.png\n");
    // In the next session the object is no longer open, so the shading is gone, but it is still an
    // icon.
    EXPECT_EQ(piece.Shot("d.png").Count(kAsIcon), 24 * 24);
}

TEST(OleMembers, ThatDoNotLoadShowTheirStoredPicture) {
    OlePiece piece("display \"Odd\"\n    ole 10,10 106,58 data \"odd\" picture \"look\"\n",
                   "    word 2 = 1\n    order big\n");
    // The second session shows that closing the piece does not lose the picture of an object that
    // failed to load.
    for (int session = 0; session < 2; ++session) {
        piece.Play("wait 100\nshot a.png\n");
        // One pixel in all: the picture keeps its own size and is not stretched over the 96 by 48
        // area.
        EXPECT_EQ(piece.Shot("a.png").Count(kStored), 1);
        EXPECT_EQ(piece.Shot("a.png").At(10, 10), kStored);
    }
}

TEST(OleLibraries, AreLoadedOnlyWhenNeededAndWhole) {
    // Without the setting "word 2 = 1" the same lamp starts no library and asks no question.
    OlePiece plain(Lamp(""), "");
    plain.Play("wait 100\n");
    EXPECT_EQ(plain.output() + plain.TakeOleLog(), "");

    OlePiece piece(Lamp(""));
    // The file is there under the right name but holds another library, which must count as
    // missing.
    piece.Install("ole_storage", "WINDOWS/D6OZOD.DLL");
    piece.Play("answer Continue Without OLE\nwait 100\nshot a.png\n");
    EXPECT_THAT(piece.output(), HasSubstr(R"(OLE: "D6OZOD.DLL")"));
    EXPECT_EQ(piece.Shot("a.png").Count(kStored), 1);
}

}  // namespace
