// All rooms together: the tour of samples/ in the real program, and the other forms in which a lesson may come.
#include "player/store/records/record_file.h"
#include "tests/engine/played_piece.h"

namespace {

// file_size throws if the file is missing, so a wrong path does not pass as an empty text.
std::string ReadWhole(const std::string& path) {
    std::string bytes(std::filesystem::file_size(path), 0);
    std::ifstream(path, std::ios::binary).read(bytes.data(), std::ssize(bytes));
    return bytes;
}

// Replaces the first occurrence only. If there is none, the test fails here with the text it
// looked for, and the rest goes on with the text unchanged.
std::string Replaced(std::string text, std::string_view old, std::string_view with) {
    const size_t at = text.find(old);
    EXPECT_NE(at, text.npos) << old;
    return at == text.npos ? text : text.replace(at, old.size(), with);
}

// The tour with more lines for its root icon. It notes the score when it is finished.
class Tour : public PlayedPiece {
 public:
    // The base class gets a piece of a single line, and the compiled tour is written to
    // c/PIECE.Q6R afterwards. Both changes to the sample hang on words in tour.txt, so rewording
    // those lines there fails every test with a Tour.
    explicit Tour(const std::string& settings = "") : PlayedPiece("piece \"None\"\n") {
        const std::string samples = TestDataFolder() + "/../../samples/";
        // The settings are put in front of an existing line, so each of them has to bring its own
        // indentation and line break.
        std::string text = Replaced(ReadWhole(samples + "tour.txt"), "    resumes", settings + "    resumes");
        // The score is noted just before the tour ends itself, so a run that stops earlier adds
        // nothing to the log. The 28 spaces give the second statement an indentation of its own in
        // the script.
        text =
            Replaced(text, "QuitRestart(1)",
                     "AppendExtFile(\"C:\\\\LOG.TXT\", score)\n" + std::string(28, ' ') + "QuitRestart(1)");
        // The second option loads the files that the text names from the samples folder. It holds
        // samples by reference, which is enough because MakePiece is done before the constructor
        // ends.
        piece::MakeOptions options = {piece::CompileScript, [&samples](const std::string& name) {
                                          const std::string bytes = ReadWhole(samples + name);
                                          return player::Bytes(bytes.begin(), bytes.end());
                                      }};
        auto made = piece::MakePiece(text, options);
        // An ASSERT cannot stand in a constructor, as it returns a value of type void; hence the
        // separate check before writing.
        EXPECT_TRUE(made) << made.error().line << ": " << made.error().text;
        if (made) Write("c/PIECE.Q6R", {made->begin(), made->end()});
    }
};

// Each with the time that a page needs to come.
std::string Slowly(std::initializer_list<std::string> steps) {
    std::string all;
    for (const std::string& step : steps) all += step + "\nwait 400\n";
    return all;
}

// Has to stand above kLegs, which is built from it at program start in the order of this file.
const std::string kNext = "key RightArrow";

// The tour by keyboard, with one wrong answer. Each leg ends in the middle of what its comment names.
const std::string kLegs[] = {
    // A motion; a called page.
    Slowly({kNext}),
    Slowly({"key i"}),
    // A plug-in's transition; one of our own.
    Slowly({"shot called.png", "key Esc", kNext, "shot shapes.png", kNext, "key 4"}),
    Slowly({"shot day.png", "key 1"}),
    // An object that follows another; a sound and a movie.
    Slowly({kNext, "key UpArrow", "key UpArrow"}),
    Slowly({"key UpArrow", "shot noon.png", kNext, "key +", kNext, "key p"}),
    // A verdict; a motion that the walk waits for; a typed answer.
    Slowly({kNext, "key b", "key Enter", "key a"}),
    Slowly({"shot wrong.png", "key Enter"}) + "key a\nwait 150\n",
    Slowly({"shot dropped.png", "key Enter", "type ho"}),
    Slowly({"type t", "key Enter", "shot typed.png", "key Enter", "key 6", "key Enter", "shot result.png"}) +
        "key f\nwait 400\n",
};
// Goes before each leg in both ways of playing, so a player that has just been started has time to
// come up and the unbroken tour keeps the same pace.
const std::string kRest = "wait 2000\n";

// Joins exactly the steps that the broken tour plays one leg at a time, so the two differ only in
// the restarts.
std::string WholeTour() {
    std::string steps;
    for (const std::string& leg : kLegs) steps += kRest + leg;
    return steps;
}

// The names have to match the shots in kLegs. Comparing inside EXPECT_TRUE makes a failure print
// the name of the picture and not its contents.
void ExpectSamePictures(const Tour& one, const Tour& other) {
    for (std::string shot : {"called", "shapes", "day", "noon", "wrong", "dropped", "typed", "result"})
        EXPECT_TRUE(one.Shot(shot + ".png") == other.Shot(shot + ".png")) << shot;
}

TEST(Tour, EndsTheSameHoweverOftenItIsClosed) {
    // Each has a folder of its own, so neither finds what the other has saved.
    Tour unbroken, broken;
    EXPECT_EQ(unbroken.Play(WholeTour()), "4");
    EXPECT_EQ(unbroken.output(), "sound 11025 Hz mono\n");

    std::string score;
    for (const std::string& leg : kLegs) {
        // Each Play starts the program anew on the same folder, and the tour has to go on where
        // the last leg left it. Only the run that finishes adds to the score, so a joined result
        // of "4" also shows that it was noted once.
        score += broken.Play(kRest + leg);
        EXPECT_EQ(broken.output().find("message"), std::string::npos) << broken.output();
    }
    EXPECT_EQ(score, "4");
    ExpectSamePictures(unbroken, broken);
}

TEST(Tour, IsTheSameBigEndianAndPacked) {
    Tour plain, foreign("    order big\n    packed\n");
    // Two more rooms are visited before the tour proper, so that their pictures are compared in
    // both forms as well.
    const std::string steps = "wait 400\nshot welcome.png\n" + Slowly({"click 50,307"}) + "shot media.png\n" +
                              Slowly({"click 50,121"}) + WholeTour();
    // These are strings, so "44" means a score of 4 from each of the two.
    EXPECT_EQ(plain.Play(steps) + foreign.Play(steps), "44");
    EXPECT_EQ(foreign.output(), plain.output());
    ExpectSamePictures(plain, foreign);
    for (const char* shot : {"welcome.png", "media.png"})
        EXPECT_TRUE(plain.Shot(shot) == foreign.Shot(shot)) << shot;
    // Two pictures with the movie missing would also be equal. The area of 96 x 96 has 9216
    // pixels, of which more than 500 must have this colour.
    EXPECT_GT(foreign.Shot("media.png").Count(0xD4573B, {500, 180, 596, 276}), 500) << "the windmill's sails";
}

TEST(Tour, CanBeTakenByMouseAloneAndThenBeginsAnew) {
    Tour tour;
    // These two places are clicked again and again, so they have names. The "wait 1" among the
    // steps does nothing by itself: with the pause from Slowly it lets the first page come before
    // its picture is taken.
    const std::string next = "click 574,449", goOn = "click 574,375";
    // Only the typed answer has to be passed.
    EXPECT_EQ(tour.Play(Slowly({"wait 1",
                                "shot first.png",
                                next,
                                "click 330,83",
                                "shot called.png",
                                "click 550,300",
                                next,
                                next,
                                next,
                                "press 312,365",
                                "move 400,380",
                                "release 400,380",
                                "shot noon.png",
                                next,
                                next,
                                next,
                                "click 400,235",
                                goOn,
                                "click 528,222",
                                goOn,
                                "press 400,186",
                                "move 268,254",
                                "release 268,254",
                                goOn,
                                "click 400,265",
                                goOn,
                                "click 400,224",
                                goOn}) +
                        "click 474,295\nwait 400\n"),
              "4");
    // Single pixels at known places show that the click and the drag had their effect; the score
    // alone would not tell.
    EXPECT_EQ(tour.Shot("called.png").At(400, 330), 0xFFFFFFu) << "the glossary's card";
    EXPECT_EQ(tour.Shot("noon.png").At(400, 182), 0xE8A33Du) << "the sun at its highest";
    // A second run on the same folder. A tour that was finished must not be resumed at its last
    // page, so its first picture has to equal the one taken at the very start.
    tour.Play("wait 400\nshot again.png\n");
    EXPECT_TRUE(tour.Shot("again.png") == tour.Shot("first.png"));
}

TEST(Tour, TheChimeIsHeardToItsEnd) {
    Tour tour;
    // The last step only adds time, 1500 + 400 after the click, so the recording is not cut off by
    // the end of the run.
    tour.Play("wait 400\nlisten heard\n" + Slowly({"click 50,307", "click 400,267", "wait 1500"}));
    EXPECT_GT(tour.Read("heard-1.wav").size(), 26000u);
}

TEST(Lessons, LookTheSameWhenTheirIconsLiveInALibrary) {
    const std::string styles = "style \"big\" font \"Times New Roman\" size 20 bold color navy\n";
    const std::string picture =
        "\n        ellipse 20,20 120,80 fill red\n        text 140,20 400,60 style \"big\" \"Sum {2 + 3}\"\n";
    const std::string question = "\n        text 20,100 400,130 style \"big\" \"Ready?\"\n";
    const std::string answer = "\n            text 20,200 400,230 style \"big\" \"Good.\"\n";
    // The same frame for both lessons: the three arguments are either the drawn contents or links
    // to them, so a difference in the pictures can only come from linking.
    auto lesson = [](const std::string& shown, const std::string& asked, const std::string& answered) {
        return "piece \"Lesson\"\nstyle \"small\" size 8\nbutton_look \"Flat\" size 80,30 frames up label\n"
               "    rectangle 0,0 80,30 fill yellow\nmap \"All\"\n    display \"Picture\"" +
               shown + "    interaction \"Question\"" + asked + "        display \"Yes\" button" + answered +
               "            area = 20 150 100 180\n            definition = record \"Flat\"\n"
               "            erased = never\n";
    };
    // The style "big" is defined here in the piece itself. The linked lesson below has it only in
    // its library, so the style has to come along with the icons.
    PlayedPiece whole(Replaced(lesson(picture, question, answer), "map ", styles + "map "));
    PlayedPiece linked(lesson("\n        link \"SHARED.Q6E\" 7 \"Picture\"\n",
                              "\n        link \"SHARED.Q6E\" 8 \"Question\"\n",
                              "\n            link \"SHARED.Q6E\" 9 \"Yes\"\n"));
    // Built from the same strings as the whole lesson; a change to one of them reaches both sides.
    linked.Add("SHARED.Q6E", "library \"Shared\"\n" + styles + "display \"Picture\"" + picture +
                                 "interaction \"Question\"" + question + "display \"Yes\"" + answer);
    for (PlayedPiece* piece : {&whole, &linked}) {
        // The click at 60,165 is the middle of the button, whose area runs from 20 to 100 across
        // and from 150 to 180 down.
        piece->Play(Slowly({"wait 1", "click 60,165", "shot end.png"}));
        EXPECT_EQ(piece->output(), "");
    }
    EXPECT_TRUE(linked.Shot("end.png") == whole.Shot("end.png"));
    // Guards against two pictures that agree because both are empty. 0x000080 is the navy of the
    // style, and it is counted only where the answer is written.
    EXPECT_GT(linked.Shot("end.png").Count(0x000080, {20, 200, 400, 240}), 100) << "the answer's text";
    // The yellow button covers 80 x 30 = 2400 pixels, less its label, so more than 1000 must be
    // left.
    EXPECT_GT(linked.Shot("end.png").Count(0xFFFF00), 1000) << "the button";
}

// The piece's records behind the program, and the mark that says where they begin.
std::string Bound(const std::string& program, const std::string& piece) {
    using namespace player;
    auto records = RecordFile::Open(std::make_unique<MemoryFile>(Bytes(piece.begin(), piece.end())),
                                    {.type = kPieceFile});
    auto target = std::make_unique<MemoryFile>(Bytes(program.begin(), program.end()));
    // The file is handed over to SaveAs below, and this reference is the way to its bytes
    // afterwards. It counts on records, which lives to the end of the function, to keep the file.
    const MemoryFile& both = *target;
    if (!records || (*records)->SaveAs(std::move(target), true) != ErrorCode::kOk) {
        ADD_FAILURE() << "the piece cannot be bound";
        return {};
    }
    // The tail follows the program and the records: eight bytes with the program's length, then
    // the mark. For a program of 1000 bytes the number is 1000, which is also the offset at which
    // the piece begins.
    ByteWriter file;
    file.Raw(both.bytes());
    file.U64(program.size());
    file.Text(kBoundPieceMark);
    return {reinterpret_cast<const char*>(file.bytes().data()), file.size()};
}

TEST(Lessons, PlayWhenTheyAreBoundIntoThePlayer) {
    namespace fs = std::filesystem;
    Tour loose, bound("    writable\n");  // only such a file can be saved anew
    const std::string program = bound.Path("c/LESSON");
    // bound.program still names the ordinary player here; it is changed only after its bytes have
    // been read.
    bound.Write("c/LESSON", Bound(ReadWhole(bound.program), bound.Read("c/PIECE.Q6R")));
    // Write creates a plain file, which the shell would refuse to run. What the player needs
    // beside it is linked into the same folder next.
    fs::permissions(program, fs::perms::owner_all);
    for (const char* beside : {"/libplatform.so", "/MODLETS"})
        fs::create_symlink(BinariesFolder() + beside, bound.Path("c") + beside);
    // With the loose piece gone, the program can only play the one it carries.
    fs::remove(bound.Path("c/PIECE.Q6R"));
    bound.program = program;

    loose.Play(Slowly({"wait 1", kNext, kNext, kNext, "shot day.png"}));
    // The loose lesson takes three steps in one run, the bound one two and then one. The pictures
    // agree only if the first run has saved where it stopped.
    for (const std::string& steps :
         {Slowly({"wait 1", kNext, kNext}), Slowly({"wait 1", kNext, "shot day.png"})}) {
        // The qualified call passes by the Play of PlayedPiece and gives the status and output of
        // the run. It is made without arguments, so the program has to find its piece by itself.
        const RehearsedPlayer::Run run = bound.RehearsedPlayer::Play(steps);
        EXPECT_EQ(run.status, 0);
        EXPECT_EQ(run.output, "");
    }
    EXPECT_TRUE(bound.Shot("day.png") == loose.Shot("day.png"));
}

}  // namespace
