// Files made of bytes, read by the plug-in files for images.
#pragma once

#include <cstdlib>
#include <string>

#include "tests/modlets/file_bytes.h"
#include "tests/modlets/modlet_fixture.h"

// The reading helpers build on each other: PixelsOf calls Read with a format, which lets ReaderOf
// write the file, make the reader and set its source, and then reads into a new ImageKeeper.
// `image_` holds just the last read, so it has to be checked before the next one.
class ImageTest : public ModletTest {
 protected:
    using enum ZelPixelType;
    using Types = std::vector<ZelPixelType>;
    struct Format {
        ZelID reader;
        const char* path;
    };
    static constexpr Format kTiff = {"9CA092D8-BDFA-11CF-860D-000502D0A999", "D:\\X.TIF"};
    static constexpr Format kGif = {"4AE48C03-703F-11CF-A1BA-00AA0060CAA5", "D:\\X.GIF"};
    static constexpr Format kTarga = {"4AE4FFFF-703F-11CF-A1BA-00AA0060CAA5", "D:\\X.TGA"};
    static constexpr Format kPxf = {"D8EA4F00-A98B-11CF-B917-000502700A03", "D:\\X.PXF"};
    // Stands for no particular type: with it GifTest gets indexed pixels, the first type that the
    // reader offers.
    static constexpr auto kFirstType = static_cast<ZelPixelType>(-1);

    ImageTest() { StartWith({"Quarlo", "Lunvard", "Gelbrin", "Dulvane"}); }

    ZelRef<IZelReader> ReaderOf(const Format& format, const std::string& bytes) {
        EXPECT_TRUE(WriteText(format.path, bytes));
        auto reader = Create<IZelReader>(format.reader);
        EXPECT_EQ(reader->SetReaderDataSource(DataOf(format.path).get()), ZelError::kOk);
        return reader;
    }

    // These leave what came in `image_`.
    ZelError Read(IZelReader& reader, ZelPixelType wanted = kFirstType) {
        image_ = ZelRef<ImageKeeper>(new ImageKeeper(wanted));
        return reader.Read(image_.get(), IZelReceptorPixels::kId);
    }
    ZelError Read(const Format& format, const std::string& bytes, ZelPixelType wanted = kFirstType) {
        return Read(*ReaderOf(format, bytes), wanted);
    }
    std::string PixelsOf(const Format& format, const std::string& bytes, ZelPixelType wanted = kFirstType) {
        EXPECT_EQ(Read(format, bytes, wanted), ZelError::kOk);
        EXPECT_TRUE(image_->isWhole);
        return image_->pixels;
    }
    // Into a receptor that answers its second row so.
    ZelError ReadUntil(const Format& format, const std::string& bytes, ZelError failure) {
        image_ = ZelRef<ImageKeeper>(new ImageKeeper);
        image_->rowLimit = 1;
        image_->failure = failure;
        return ReaderOf(format, bytes)->Read(image_.get(), IZelReceptorPixels::kId);
    }

    ZelError CanRead(const Format& format, const std::string& bytes) {
        return ReaderOf(format, bytes)->CanRead({kZelMediumFile, const_cast<char*>(format.path)}, 0);
    }

    // The file D:\OUT that other people's programs make of D:\IN.
    std::string Converted(const std::string& bytes, const std::string& command) {
        EXPECT_TRUE(WriteText("D:\\IN", bytes));
        // Runs in the host folder that stands for D:, so `IN` and `OUT` in a command are the two
        // files named here. Error output is thrown away, and a missing program fails the test by
        // its exit status.
        EXPECT_EQ(std::system(("exec 2>/dev/null; cd " + drives_.Host("d") + " && " + command).c_str()), 0)
            << command;
        return TextOf("D:\\OUT");
    }

    // RGB of 200 colours: noise above, long runs below.
    static std::string Pattern(int width, int height) {
        std::string pixels;
        // The fixed start makes calls with the same size give the same pixels, so a test can call
        // this again for the expected result.
        uint32_t noise = 1;
        for (int i = 0; i < width * height; ++i) {
            noise = noise * 1664525 + 1013904223;
            // `noise >> 20` leaves 12 bits, so the cast cannot give a negative number. All three
            // bytes of a pixel follow from `color`, which keeps the picture within 200 colours and
            // so within the 256 of a GIF palette.
            const int color = (i < width * height / 2 ? static_cast<int>(noise >> 20) : i / 900) % 200;
            pixels += Bytes({color, 255 - color, color * 7});
        }
        return pixels;
    }
    static std::string Ppm(int width, int height) {
        return "P6 " + std::to_string(width) + ' ' + std::to_string(height) + " 255\n" +
               Pattern(width, height);
    }

    static int32_t Number(IZelDict& dict, const char* key) {
        int32_t value = -1;
        EXPECT_EQ(dict.Get(ZelDictType::kLong, &value, sizeof(value), key), ZelError::kOk) << key;
        return value;
    }

    ZelRef<ImageKeeper> image_;
};
