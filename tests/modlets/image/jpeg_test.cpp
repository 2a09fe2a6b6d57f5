/*
 * Checks the JPEG reader against the programs of libjpeg: cjpeg makes the files, djpeg decodes the
 * same bytes, and both success and pixels have to agree. MakeJpeg yields the bytes of a file, Read
 * writes them to kPath and reads them through a new reader, and Reference decodes what then lies
 * at kPath, so Read must come first. Other tests damage or inflate such files, read pictures in
 * four inks, and check arguments, recognition, lookup by extension and the object count of a
 * loaded plug-in file.
 */
#include <dlfcn.h>
#include <sys/wait.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <random>
#include <sstream>

#include "tests/modlets/modlet_fixture.h"
#include "tests/test_folders.h"
#include "zel/sound.h"

namespace {

constexpr ZelID kJpegReader = "4AE48C00-703F-11CF-A1BA-00AA0060CAA5";
constexpr char kPath[] = "D:\\X.JPG";

int RunCommand(const std::string& command) {
    return WEXITSTATUS(std::system(("exec 2>/dev/null; " + command).c_str()));
}

// A file that cannot be opened gives an empty string.
std::string Contents(const std::string& hostPath) {
    std::ostringstream text;
    text << std::ifstream(hostPath, std::ios::binary).rdbuf();
    return text.str();
}

class JpegTest : public ModletTest {
 protected:
    JpegTest() { StartWith({"Vintrel"}); }

    // 75 and 53 are no multiples of 8 or 16, so the blocks at the right and bottom edges are only
    // partly filled. Colour values above 255 wrap to their low byte.
    std::string MakeJpeg(const std::string& options, int width = 75, int height = 53) {
        std::ofstream picture(drives_.Host("d/X.PPM"), std::ios::binary);
        picture << "P6 " << width << ' ' << height << " 255\n";
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                picture << static_cast<char>(x * 3) << static_cast<char>(y * 4) << static_cast<char>(x * y);
        // Closed so that the picture is written out before cjpeg opens it.
        picture.close();
        const std::string jpeg = drives_.Host("d/MADE.JPG");
        EXPECT_EQ(RunCommand("cjpeg " + options + " -outfile " + jpeg + ' ' + drives_.Host("d/X.PPM")), 0)
            << options;
        return Contents(jpeg);
    }

    ZelError Read(const std::string& bytes, IZelReceptorPixels& receptor) {
        EXPECT_TRUE(WriteText(kPath, bytes));
        const auto reader = Create<IZelReader>(kJpegReader);
        EXPECT_EQ(reader->SetReaderDataSource(DataOf(kPath).get()), ZelError::kOk);
        return reader->Read(&receptor, IZelReceptorPixels::kId);
    }

    // What djpeg makes of the file that was read last: false when it gives up.
    bool Reference(const std::string& options, std::string& pixels) {
        const std::string picture = drives_.Host("d/REF.PPM");
        const int status =
            RunCommand("djpeg " + options + " -outfile " + picture + ' ' + drives_.Host("d/X.JPG"));
        const std::string text = Contents(picture);
        size_t start = 0;
        // Skips the three header lines of the PPM. Where there is no output, find gives npos, npos
        // + 1 is 0, and the pixels stay empty.
        for (int line = 0; line < 3; ++line) start = text.find('\n', start) + 1;
        pixels = text.substr(start);
        return status == 0 || status == 2;  // 2: with warnings
    }

    // The read comes first, as Reference takes the file it leaves behind. When djpeg gives up, the
    // reader must answer kDamagedMedia, and no pixels are compared.
    void ExpectSameAsReference(const std::string& bytes, const std::string& what) {
        const ZelRef<ImageKeeper> image(new ImageKeeper);
        const ZelError error = Read(bytes, *image);
        std::string expected;
        const bool isReadable = Reference("-rgb", expected);
        EXPECT_EQ(error, isReadable ? ZelError::kOk : ZelError::kDamagedMedia) << what;
        if (isReadable) {
            EXPECT_TRUE(image->isWhole) << what;
            EXPECT_TRUE(image->pixels == expected) << what;
        }
    }
};

TEST_F(JpegTest, ImagesComeOutAsTheLibrarysOwnProgramMakesThem) {
    for (const char* options :
         {"", "-grayscale", "-quality 95 -sample 1x1", "-sample 2x1", "-progressive", "-rgb",
          "-grayscale -progressive", "-restart 1 -optimize", "-arithmetic", "-quality 5"})
        ExpectSameAsReference(MakeJpeg(options), options);
    ExpectSameAsReference(MakeJpeg("", 1, 1), "one pixel");
    ExpectSameAsReference(MakeJpeg("", 700, 400), "large");
}

TEST_F(JpegTest, DamagedAndCutFilesGiveWhatIsLeftOfThem) {
    // A fixed seed, so that a failure comes back with the same damage.
    std::mt19937 random(9);
    for (const char* options : {"-restart 1", "-progressive"}) {
        const std::string whole = MakeJpeg(options);
        for (const size_t part : {10, 5, 3, 2}) {
            const std::string cut = whole.substr(0, whole.size() - whole.size() / part);
            ExpectSameAsReference(cut, options + std::string(" less a part of ") + std::to_string(part));
        }
        const ZelRef<ImageKeeper> image(new ImageKeeper);
        // The comparison alone would be content if both sides gave up, so this cut must be
        // readable and still yield all 53 rows.
        EXPECT_EQ(Read(whole.substr(0, whole.size() - whole.size() / 5), *image), ZelError::kOk);
        EXPECT_EQ(image->rows, 53);
        for (int i = 0; i < 30; ++i) {
            std::string damaged = whole;
            // One change in the first ten rounds, two in the next ten and three in the last ten;
            // two changes may hit the same place.
            for (int changes = 1 + i / 10; changes > 0; --changes)
                damaged[random() % damaged.size()] = static_cast<char>(random());
            ExpectSameAsReference(damaged, options + std::string(", damage ") + std::to_string(i));
        }
    }
}

TEST_F(JpegTest, AHugeImageInASmallFileIsRefused) {
    std::string file = MakeJpeg("-progressive");
    // FF C2 starts the frame header of a progressive JPEG. After the marker come two bytes of
    // length and one of precision, so height and width lie 5 bytes on. FF DC makes each of them
    // 65500, over four thousand million pixels together.
    const size_t frame = file.find("\xFF\xC2");
    ASSERT_NE(frame, std::string::npos);
    std::string huge = file;
    huge.replace(frame + 5, 4, "\xFF\xDC\xFF\xDC");
    ZelRef<ImageKeeper> image(new ImageKeeper);
    EXPECT_EQ(Read(huge, *image), ZelError::kNoMemory);
    EXPECT_EQ(image->rows, 0);

    // The same pass over and over.
    const size_t lastPass = file.rfind("\xFF\xDA");
    // Reaches from the last scan marker, FF DA, up to the two bytes of the end marker. Inserted a
    // thousand times, it keeps the picture small but asks for a thousand more passes over it.
    const std::string pass = file.substr(lastPass, file.size() - 2 - lastPass);
    for (int i = 0; i < 1000; ++i) file.insert(lastPass, pass);
    image = ZelRef<ImageKeeper>(new ImageKeeper);
    EXPECT_EQ(Read(file, *image), ZelError::kDamagedMedia);
}

TEST_F(JpegTest, FourInksComeAsInksOrAsRgb) {
    const std::string inks = Contents(TestDataFolder() + "/jpeg/cmyk.jpg");
    const std::vector<ZelPixelType> offer = {ZelPixelType::kCmyk, ZelPixelType::kRgb};
    const ZelRef<ImageKeeper> asInks(new ImageKeeper), asRgb(new ImageKeeper(ZelPixelType::kRgb));
    ASSERT_EQ(Read(inks, *asInks), ZelError::kOk);
    EXPECT_EQ(asInks->offered, offer);
    EXPECT_EQ(asInks->format.type, ZelPixelType::kCmyk);
    EXPECT_EQ(asInks->format.channels, 4);
    EXPECT_EQ(asInks->pixels.size(), 11u * 3 * 4);
    EXPECT_EQ(asInks->pixels.substr(0, 8), std::string("\x37\x00\xFF\x9B\x37\x00\xFF\x9B", 8));
    ASSERT_EQ(Read(inks, *asRgb), ZelError::kOk);
    EXPECT_EQ(asRgb->format.channels, 3);
    EXPECT_EQ(asRgb->pixels.size(), 11u * 3 * 3);
    // The first pixel has the inks 55, 0, 255 and 155. Red is (255 - 55) * (255 - 155) / 255 = 78,
    // which is 4E; green is 255 * 100 / 255 = 100, which is 64; full yellow leaves blue at 0.
    EXPECT_EQ(asRgb->pixels.substr(0, 6), std::string("\x4E\x64\x00\x4E\x64\x00", 6));

    // djpeg rounds to the nearest, this reader down.
    const ZelRef<ImageKeeper> image(new ImageKeeper(ZelPixelType::kRgb));
    ASSERT_EQ(Read(Contents(TestDataFolder() + "/jpeg/ycck.jpg"), *image), ZelError::kOk);
    std::string expected;
    ASSERT_TRUE(Reference("", expected));
    ASSERT_EQ(image->pixels.size(), expected.size());
    for (size_t i = 0; i < expected.size(); ++i) {
        // Taken as unsigned bytes, since a plain char may be negative. The reader may lie 1 below
        // djpeg but not above it.
        const int difference = static_cast<uint8_t>(expected[i]) - static_cast<uint8_t>(image->pixels[i]);
        ASSERT_TRUE(difference == 0 || difference == 1) << i;
    }
}

TEST_F(JpegTest, WhatCannotBeReadLeavesTheReaderUsable) {
    ZelRef<ImageKeeper> image(new ImageKeeper);
    EXPECT_EQ(Read("", *image), ZelError::kDamagedMedia);
    EXPECT_EQ(Read("no image", *image), ZelError::kDamagedMedia);
    EXPECT_EQ(image->calls, 0);

    ASSERT_TRUE(WriteText(kPath, MakeJpeg("")));
    const auto reader = Create<IZelReader>(kJpegReader);
    EXPECT_NE(reader->Read(image.get(), IZelReceptorPixels::kId), ZelError::kOk);
    ASSERT_EQ(reader->SetReaderDataSource(DataOf(kPath).get()), ZelError::kOk);
    // Refused arguments must not reach the receptor, which `calls` shows below.
    EXPECT_EQ(reader->Read(image.get(), IZelReceptorSoundBuffer::kId), ZelError::kBadArgument);
    EXPECT_EQ(reader->Read(nullptr, IZelReceptorPixels::kId), ZelError::kBadArgument);
    EXPECT_EQ(image->calls, 0);
    image->rowLimit = 20;
    EXPECT_EQ(reader->Read(image.get(), IZelReceptorPixels::kId), ZelError::kTooLarge);
    EXPECT_EQ(image->rows, 20);
    EXPECT_FALSE(image->isWhole);
    // The source is not set again: the read that stopped at row 20 must leave nothing behind, and
    // this reader gives the same image each time, where the GIF reader moves on to the next.
    for (int again = 0; again < 2; ++again) {
        image = ZelRef<ImageKeeper>(new ImageKeeper);
        EXPECT_EQ(reader->Read(image.get(), IZelReceptorPixels::kId), ZelError::kOk);
        EXPECT_EQ(image->rows, 53);
    }
}

TEST_F(JpegTest, TheFormatIsKnownByItsStart) {
    const auto reader = Create<IZelReader>(kJpegReader);
    // Two bytes decide. With fewer the answer is kBadArgument, which is kept apart from a wrong
    // format.
    const std::pair<const char*, ZelError> kCases[] = {{"", ZelError::kBadArgument},
                                                       {"\xFF", ZelError::kBadArgument},
                                                       {"\xFF\xD8", ZelError::kOk},
                                                       {"GIF89a", ZelError::kNotThisFormat}};
    for (const auto& [bytes, answer] : kCases) {
        ASSERT_TRUE(WriteText(kPath, bytes));
        EXPECT_EQ(reader->CanRead({kZelMediumFile, const_cast<char*>(kPath)}, 0), answer) << bytes;
    }
    EXPECT_NE(reader->CanRead({kZelMediumFile, const_cast<char*>("D:\\NONE.JPG")}, 0),
              ZelError::kNotThisFormat);
}

TEST_F(JpegTest, TheReaderIsFoundThroughItsEntries) {
    const auto finder = Create<IZelReaderFinder>(kZelDataServices);
    // This test writes none of these files, so the extension has to be enough, in capitals or not.
    for (const char* path : {"D:\\A.JPG", "D:\\A.jpe", "D:\\A.JPEG"}) {
        ZelRef<IZelEnumTepAgentInfo> readers;
        ZelRef<IZelTepAgentInfo> info;
        ASSERT_EQ(finder->FindReaders(DataOf(path).get(), 1, IZelReceptorPixels::kId, readers.Out()),
                  ZelError::kOk);
        ASSERT_EQ(readers->Next(1, info.Out(), nullptr), ZelError::kOk);
        char name[256];
        EXPECT_EQ(info->GetName(sizeof(name), name), ZelError::kOk);
        EXPECT_STREQ(name, "JPEG");
    }
}

TEST_F(JpegTest, LoadedFilesShareNoSymbolsAndNoCounts) {
    // A second copy of the plug-in code beside the one the session loaded. Each must count its own
    // objects: while a reader lives, the session's library is in use, yet this one still agrees to
    // be unloaded.
    void* const other = dlopen(BuiltFile("Vintrel").c_str(), RTLD_NOW | RTLD_LOCAL);
    ASSERT_NE(other, nullptr) << dlerror();
    EXPECT_EQ(dlsym(other, "ModletObjectCount"), nullptr);
    const auto canUnloadOther = reinterpret_cast<DllCanUnloadNowProcedure>(dlsym(other, "DllCanUnloadNow"));
    ASSERT_NE(canUnloadOther, nullptr);
    const auto libraries = session_->libraries();
    const auto own = std::find_if(libraries.begin(), libraries.end(),
                                  [](const auto& library) { return library->path().ends_with(".k16"); });
    ASSERT_NE(own, libraries.end());
    {
        const auto reader = Create<IZelReader>(kJpegReader);
        EXPECT_EQ((*own)->CanUnload(), ZelError::kInUse);
        EXPECT_EQ(canUnloadOther(), ZelError::kOk);
    }
    EXPECT_EQ((*own)->CanUnload(), ZelError::kOk);
    dlclose(other);
}

}  // namespace
