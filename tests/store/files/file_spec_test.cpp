/*
 * Checks file names as values: how a path splits into parts, how setters and comparisons act on
 * these, how relative paths become full ones, and how names are shown, stored in lists and given
 * to icons. The piece file, the table of handles and the icon text host are state of the whole
 * process, so the tests that set them clear them again at their end.
 */
#include "player/store/files/file_spec.h"

#include <gtest/gtest.h>

#include "player/store/files/file_spec_list.h"
#include "player/store/files/file_spec_table.h"
#include "player/store/files/path_text.h"
#include "player/store/files/url_text.h"
#include "player/store/icons/icon_file_spec.h"
#include "tests/platform/test_drives.h"

namespace player {
namespace {

TEST(FileSpecTest, KnowsItsParts) {
    struct Case {
        const char *path, *drive, *folder, *name, *base, *extension;
    };
    const Case cases[] = {
        {"C:\\DATA\\X.TXT", "C:\\", "C:\\DATA\\", "X.TXT", "X", "TXT"},
        {"C:X.TXT", "C:\\", "", "X.TXT", "X", "TXT"},
        {"README", "", "", "README", "README", ""},
        {"DATA\\", "", "DATA\\", "", "", ""},
        {"data/sub\\a.b.c", "", "data/sub\\", "a.b.c", "a.b", "c"},
        {"Disk:a.txt", "", "", "a.txt", "a", "txt"},
    };
    for (const Case& c : cases) {
        FileSpec spec(c.path);
        EXPECT_EQ(spec.GetDrive(), c.drive) << c.path;
        EXPECT_EQ(spec.GetFolder(), c.folder) << c.path;
        EXPECT_EQ(spec.GetName(), c.name) << c.path;
        EXPECT_EQ(spec.GetBaseName(), c.base) << c.path;
        EXPECT_EQ(spec.GetExtension(), c.extension) << c.path;
    }
    FileSpec address = FileSpec::OfAddress("http://host/a/b.txt?x=/y");
    EXPECT_EQ(address.GetFolder(), "http://host/a/");
    EXPECT_EQ(address.GetName(), "b.txt?x=/y");
}

TEST(FileSpecTest, SettersChangeOnlyTheirPart) {
    FileSpec spec("C:X.TXT");
    spec.SetFolder("D:\\NEW");
    EXPECT_EQ(spec.Path(), "D:\\NEW\\X.TXT");
    EXPECT_EQ(spec.SetName("C:\\Other\\Y.Z"), ErrorCode::kOk);
    EXPECT_EQ(spec.SetExtension("q6r"), ErrorCode::kOk);
    EXPECT_EQ(spec.Path(), "D:\\NEW\\Y.q6r");
    EXPECT_EQ(spec.SetExtension(""), ErrorCode::kOk);
    spec.SetFolder("");
    EXPECT_EQ(spec.Path(), "Y");
    EXPECT_EQ(spec.SetName(""), ErrorCode::kOk);
    EXPECT_TRUE(spec.empty());
}

// A name that doesn't fit must never become another file's.
TEST(FileSpecTest, LongNamesAreWholeOrRefused) {
    FileSpec spec("introduction_of_everything.q6r");
    EXPECT_TRUE(FileSpecIsValid(spec));
    EXPECT_EQ(spec.SetExtension("rec"), ErrorCode::kOk);
    EXPECT_EQ(spec.GetName(), "introduction_of_everything.rec");
    // A refused name leaves the old one whole, so the spec still means the same file. The
    // constructor returns no error, so there FileSpecIsValid has to tell.
    EXPECT_EQ(spec.SetName(std::string(256, 'a')), ErrorCode::kInvalidName);
    EXPECT_EQ(spec.GetName(), "introduction_of_everything.rec");
    EXPECT_FALSE(FileSpecIsValid(FileSpec(std::string(256, 'a'))));
}

TEST(FileSpecTest, ComparesParts) {
    FileSpec a("C:\\Data\\A.TXT");
    FileSpec b("C:\\DATA\\a.txt");
    EXPECT_TRUE(a.Equals(b));
    EXPECT_TRUE(a.SameName(b));
    EXPECT_TRUE(a.SameExtension(b));
    EXPECT_FALSE(a.SameFolder(b));
    EXPECT_FALSE(a.Equals(FileSpec("C:\\Data\\A.TX")));
    FileSpec address = FileSpec::OfAddress("http://HOST/a");
    // An address isn't even equal to itself, so Equals can't find one in a list. SameFolder does
    // work for addresses, and takes HOST for host.
    EXPECT_FALSE(address.Equals(address));
    EXPECT_TRUE(address.SameFolder(FileSpec::OfAddress("http://host/b")));
}

TEST(FileSpecTest, RelativeFoldersLeadFromTheBase) {
    const FileSpec base("C:\\PIECE\\P.Q6R");
    // A folder without a drive is joined to that of the base, and one that begins with a single
    // backslash takes only the drive. A bare name has no folder to resolve and stays as it is,
    // like a path with a drive or a server.
    const std::pair<const char*, const char*> cases[] = {
        {"SUB\\F.TXT", "C:\\PIECE\\SUB\\F.TXT"},
        {".\\SUB\\F.TXT", "C:\\PIECE\\SUB\\F.TXT"},
        {"\\SUB\\F.TXT", "C:\\SUB\\F.TXT"},
        {"D:\\F.TXT", "D:\\F.TXT"},
        {"F.TXT", "F.TXT"},
        {"\\\\SRV\\SHARE\\F.TXT", "\\\\SRV\\SHARE\\F.TXT"},
    };
    for (auto [path, resolved] : cases) {
        FileSpec spec(path);
        spec.ResolveRelative(base);
        EXPECT_EQ(spec.Path(), resolved);
    }
    FileSpec spec("c:\\piece\\SUB\\F.TXT");
    spec.MakeRelative(base);
    EXPECT_EQ(spec.Path(), ".\\SUB\\F.TXT");
    spec = FileSpec("C:\\F.TXT");
    spec.MakeRelative(base);
    spec.MakeRelative(FileSpec("F.TXT"));
    EXPECT_EQ(spec.Path(), "C:\\F.TXT");
}

TEST(FileSpecTest, FullPathsLeadFromTheRunningPiece) {
    TestDrives drives;
    ASSERT_EQ(platform::MakeFolder("C:\\PIECE"), platform::FileError::kNone);
    SetPieceFile(FileSpec("C:\\PIECE\\P.Q6R"));
    EXPECT_EQ(GetFileSpecFullPath(FileSpec("..\\X.TXT")), "C:\\X.TXT");
    EXPECT_EQ(GetFileSpecFullPath(FileSpec("X.TXT")), "C:\\PIECE\\X.TXT");
    EXPECT_EQ(platform::CurrentDrive(), 'D');
    EXPECT_EQ(platform::CurrentFolder('C'), "C:\\");
    SetPieceFile({});
    EXPECT_EQ(GetFileSpecFullPath(FileSpec("X.TXT")), "D:\\X.TXT");
}

TEST(FileSpecTest, ShownTextsFit) {
    struct Case {
        const char* path;
        size_t size;
        const char* text;
    };
    // The size counts one place more than the characters shown: the whole path has 26 characters
    // and needs 27. The first folders give way to dots, then all of them, then the drive goes too,
    // and at last the name is cut, so 6 leaves the five letters of INTRO.
    const Case cases[] = {
        {"C:\\LESSONS\\MEDIA\\INTRO.WAV", 27, "C:\\LESSONS\\MEDIA\\INTRO.WAV"},
        {"C:\\LESSONS\\MEDIA\\INTRO.WAV", 26, "C:\\...\\MEDIA\\INTRO.WAV"},
        {"C:\\LESSONS\\MEDIA\\INTRO.WAV", 24, "C:\\...\\MEDIA\\INTRO.WAV"},
        {"C:\\LESSONS\\MEDIA\\INTRO.WAV", 18, "C:\\...\\INTRO.WAV"},
        {"C:\\LESSONS\\MEDIA\\INTRO.WAV", 12, "INTRO.WAV"},
        {"C:\\LESSONS\\MEDIA\\INTRO.WAV", 6, "INTRO"},
        {"\\\\SRV\\SHARE\\DIR\\SUB\\F.TXT", 24, "\\\\SRV\\SHARE\\...\\F.TXT"},
        {"C:\\A&B\\F.TXT", 40, "C:\\A&&B\\F.TXT"},
        {"", 40, "Unknown"},
    };
    for (const Case& c : cases) EXPECT_EQ(FileSpec(c.path).InfoText(1, c.size), c.text) << c.size;
    EXPECT_EQ(FileSpec("C:\\A\\B.C").InfoText(0, 40), "B.C");
    EXPECT_EQ(FileSpec("C:\\A\\B.C").InfoText(2, 40), "C:\\A\\B.C");
    EXPECT_EQ(FileSpec("C:\\A\\B.C").InfoText(1, 0), "");
}

TEST(PathTextTest, ColonsBecomeFolders) {
    // One colon in front means the current folder and each further one a step up. A colon between
    // names becomes a backslash, but that of a drive stays, even without a folder behind it:
    // C:Media is kept.
    const std::pair<const char*, const char*> cases[] = {
        {":Media:Song.wav", ".\\Media\\Song.wav"},
        {"::Media:Song.wav", "..\\Media\\Song.wav"},
        {":::Media:Song.wav", "..\\..\\Media\\Song.wav"},
        {"C:\\Media:Song.wav", "C:\\Media\\Song.wav"},
        {"C:Media", "C:Media"},
        {"C:\\a/b", "C:\\a/b"},
        {"http://host/a:b", "http://host/a:b"},
        {":", ".\\"},
        {"", ""},
    };
    for (auto [text, path] : cases) EXPECT_EQ(NormalizePathText(text), path) << text;
    // Of 140 colons 139 are steps up of three characters each, which makes 417, so the path can be
    // about three times as long as the text.
    EXPECT_EQ(NormalizePathText(std::string(140, ':')).size(), 417u);
    EXPECT_EQ(PathFromColonText("Disk:Lessons:Unit 1"), "C:\\Disk\\Lessons\\Unit_1");
    EXPECT_EQ(ColonTextFromPath("C:\\Lessons\\Unit/1"), "Lessons:Unit:1");
}

TEST(PathTextTest, AddressesAreToldFromPaths) {
    const std::pair<const char*, bool> cases[] = {
        {"http://host", true},
        {"http://host/a?b", true},
        {"http://host?b", false},
        {"http:host", false},
        {"file:C:\\a.txt", true},
        {"C:\\a.txt", false},
        {"a/b", false},
        {"", false},
        {"JavaScript:run(?)", true},
        {"RTSP://host\\a", true},
    };
    for (auto [text, isUrl] : cases) EXPECT_EQ(IsUrl(text), isUrl) << text;
    EXPECT_TRUE(ClassifyUrl("RTSP://host/a", kMediaSchemes));
    EXPECT_FALSE(ClassifyUrl("https://host/a", kMediaSchemes));
    EXPECT_EQ(UrlLastComponent("http://host/a.txt"), "a.txt");
}

TEST(FileSpecTableTest, FreedNumbersAreGivenAgain) {
    FreeFileSpecTable();
    FileSpecHandle first = NewFileSpec(FileSpec("a"));
    FileSpecHandle second = NewFileSpec(FileSpec("b"));
    // A pointer into the table must outlive its growth, so the sixty new entries may not move the
    // second one.
    FileSpec* place = HandleToFileSpec(second);
    for (int i = 0; i < 60; ++i) EXPECT_NE(NewFileSpec(), 0u);
    EXPECT_EQ(HandleToFileSpec(second), place);
    FreeFileSpec(first);
    EXPECT_EQ(HandleToFileSpec(first), nullptr);
    // Freeing a number twice does no more than freeing it once. The next new entry gets it again,
    // empty, so a handle kept too long can come to mean another file.
    FreeFileSpec(first);
    EXPECT_EQ(NewFileSpec(), first);
    EXPECT_TRUE(HandleToFileSpec(first)->empty());
    EXPECT_EQ(HandleToFileSpec(0), nullptr);
    EXPECT_EQ(HandleToFileSpec(0xFFFFFFFF), nullptr);
    FreeFileSpecTable();
}

// A plain literal ends at its first zero when it becomes a string_view, so parts with a zero are
// given with their length, as {"a\0", 2}.
Bytes BytesOf(std::initializer_list<std::string_view> parts) {
    Bytes bytes;
    for (std::string_view part : parts) bytes.insert(bytes.end(), part.begin(), part.end());
    return bytes;
}

// Counts as four bytes.
std::string U32(uint32_t value) {
    ByteWriter writer;
    writer.U32(value);
    return {writer.bytes().begin(), writer.bytes().end()};
}

TEST(FileSpecListTest, EveryFormIsFoundAndKept) {
    FileSpecList list;
    list.SetFromSpec(FileSpec("C:\\LIB\\MAIN.q6e"));
    // After a leading 1 come the number of places and, for each, its size and bytes. The path has
    // 15 characters and its closing zero makes 16.
    EXPECT_EQ(list.Store(), BytesOf({U32(1), U32(1), U32(16), {"C:\\LIB\\MAIN.q6e\0", 16}}));
    EXPECT_EQ(list.Resolve()->Path(), "C:\\LIB\\MAIN.q6e");
    list.raw = Bytes{1, 2, 3};
    list.pair = FilePathPair{"first", "second"};
    list.foreign.emplace().name = "name";
    list.SetFromSpec(FileSpec::OfAddress("http://host/a"));
    auto loaded = FileSpecList::Load(list.Store());
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->Store(), list.Store());
    // The address goes first. Taking the forms away one by one then shows the order of the rest:
    // the second name of the pair, then the foreign form, whose path counts before its name. The
    // bytes in raw name no file, so at the end nothing resolves.
    EXPECT_EQ(loaded->Resolve()->kind(), FileSpec::Kind::kInternet);
    loaded->address.reset();
    loaded->path.reset();
    EXPECT_EQ(loaded->Resolve()->Path(), "second");
    loaded->pair.reset();
    EXPECT_EQ(loaded->Resolve()->Path(), "name");
    loaded->foreign->path = "Disk:Unit 1";
    EXPECT_EQ(loaded->Resolve()->Path(), "C:\\Disk\\Unit_1");
    loaded->foreign.reset();
    EXPECT_FALSE(loaded->Resolve());
    EXPECT_FALSE(loaded->TakeOlderLayout());
}

TEST(FileSpecListTest, EmptyPlacesAreStoredAgain) {
    // The second place has size 0. It carries nothing, but dropping it would change a list that
    // was only read and stored.
    Bytes stored = BytesOf({U32(1), U32(2), U32(2), {"a\0", 2}, U32(0)});
    EXPECT_EQ(FileSpecList::Load(stored)->Store(), stored);
}

TEST(FileSpecListTest, OlderLayoutsAreRead) {
    // The 4 is the size of a.b with its zero. The two layouts differ in whether the text comes
    // after all three numbers or straight after its own size.
    for (const Bytes& stored : {BytesOf({U32(4), U32(0), U32(0), "a.b", {"\0", 1}}),
                                BytesOf({U32(4), "a.b", {"\0", 1}, U32(0), U32(0)})}) {
        auto list = FileSpecList::Load(stored);
        ASSERT_TRUE(list);
        EXPECT_EQ(list->Resolve()->Path(), "a.b");
        EXPECT_TRUE(list->TakeOlderLayout());
        EXPECT_FALSE(list->TakeOlderLayout());
    }
}

TEST(FileSpecListTest, DamagedListsStayInside) {
    EXPECT_EQ(FileSpecList::Load(BytesOf({U32(1), U32(1), U32(3), "ab"})).error(),
              ErrorCode::kInvalidArgument);
    // The second place has its 8 bytes, but the size inside it claims 9 with only four left.
    EXPECT_EQ(FileSpecList::Load(BytesOf({U32(1), U32(2), U32(0), U32(8), U32(9), "abcd"})).error(),
              ErrorCode::kRecordDamaged);
    EXPECT_TRUE(
        FileSpecList::Load(BytesOf({U32(1), U32(0xFFFFFFFF), U32(1), "a", U32(0), U32(0), U32(0), U32(0)})));
    // Every cut of a full list is refused or read, never overrun (the sanitizers watch).
    FileSpecList list;
    list.path = "a";
    list.pair = FilePathPair{"b", "c"};
    list.foreign.emplace().path = "d";
    list.address = "e";
    Bytes stored = list.Store();
    for (size_t size = 0; size < stored.size(); ++size) {
        Bytes cut(stored.begin(), stored.begin() + static_cast<ptrdiff_t>(size));
        auto loaded = FileSpecList::Load(cut);
        EXPECT_FALSE(loaded && loaded->address) << size;
    }
}

TEST(IconFileSpecTest, AFileSetByAScriptCountsFirst) {
    // The host's functions refer to these two, so it has to be taken away before they go out of
    // scope.
    std::string runtimeFile;
    std::string expression;
    SetIconTextHost({.runtimeFile = [&](NodeId) { return runtimeFile; },
                     .property =
                         [](NodeId icon, uint16_t property) {
                             return icon == 7 && property == 1700 ? std::optional<std::string>(":Media:a.wav")
                                                                  : std::nullopt;
                         },
                     .setProperty =
                         [&](NodeId, uint16_t, const std::string& text) {
                             expression = text;
                             return true;
                         }});
    EXPECT_EQ(IconFileSpec(7).GetText(), ":Media:a.wav");
    EXPECT_EQ(IconFileSpec(7).Resolve()->Path(), ".\\Media\\a.wav");
    EXPECT_FALSE(IconFileSpec(8).Resolve());
    // A file set at run time wins in Resolve, while GetPath goes on giving the one from the
    // property.
    runtimeFile = "http://host/b.wav";
    EXPECT_TRUE(IconFileSpec(7).ResolvesToAddress());
    EXPECT_EQ(IconFileSpec(7).Resolve()->GetName(), "b.wav");
    EXPECT_EQ(IconFileSpec(7).GetPath(), ".\\Media\\a.wav");
    EXPECT_EQ(IconFileSpec(7).SetFile(FileSpec("C:\\a.wav")), ErrorCode::kOk);
    // What is stored is an expression: the path in quotes, its backslash doubled so that it reads
    // as one.
    EXPECT_EQ(expression, "\"C:\\\\a.wav\"");
    SetIconTextHost({});
    EXPECT_EQ(IconFileSpec(7).SetFile(FileSpec("a")), ErrorCode::kNothingToResolve);
}

}  // namespace
}  // namespace player
