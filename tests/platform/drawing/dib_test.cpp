/*
 * Turns small surfaces into packed bitmaps and back, and feeds hand-made and damaged ones to the
 * parser. MakeDib gives the bytes and ParseDib either a description of them or nothing; that
 * result then goes to SetDibPixels or Canvas::DrawDib, and the pixels drawn are compared with the
 * expected ones. Sample supplies the pictures for the round trips, PackedDib those with run-length
 * data. In each test the packed bytes outlive the DibView parsed from them.
 */
#include "platform/drawing/dib.h"

#include <gtest/gtest.h>

#include <random>

#include "platform/drawing/canvas.h"

namespace platform {
namespace {

constexpr Color kColors[] = {Rgb(255, 0, 0), Rgb(0, 192, 0), Rgb(0, 0, 255), kWhite};

// The colour index (x + 2 * y) % 4 differs between neighbours and between adjacent rows, so a
// shifted or flipped picture shows. ValueOf fits the colours to the depth, which is why tests
// compare with the surface and not with kColors.
Surface Sample(int bitsPerPixel) {
    Surface surface(9, 5, bitsPerPixel);
    for (int y = 0; y < 5; ++y) {
        for (int x = 0; x < 9; ++x) surface.SetPixelAt(x, y, surface.ValueOf(kColors[(x + 2 * y) % 4]));
    }
    return surface;
}

// A header of 40 bytes for a packed picture of 8 or 4 bits whose colour n is n steps of grey.
std::vector<uint8_t> PackedDib(int width, int height, int bitsPerPixel, std::vector<uint8_t> bits) {
    std::vector<uint8_t> dib = MakeDib(Surface(width, height, bitsPerPixel), bitsPerPixel);
    // Cuts off the pixels that MakeDib wrote and keeps the header and the table of 4-byte colours:
    // 40 + 1024 bytes for 8 bits, 40 + 64 for 4.
    dib.resize(40 + (size_t{4} << bitsPerPixel));
    // Byte 16 begins the compression field, where 1 means runs of 8-bit pixels and 2 runs of 4-bit
    // pixels.
    dib[16] = bitsPerPixel == 8 ? 1 : 2;
    for (size_t i = 0; i < size_t{1} << bitsPerPixel; ++i) {
        // Blue, green and red all equal the index, so the red part of a drawn pixel tells which
        // index was unpacked.
        for (size_t part = 0; part < 3; ++part) dib[40 + 4 * i + part] = static_cast<uint8_t>(i);
    }
    dib.insert(dib.end(), bits.begin(), bits.end());
    return dib;
}

TEST(DibTest, KeepsPicturesOfEveryDepth) {
    for (int from : {1, 4, 8, 24, 32}) {
        const Surface surface = Sample(from);
        for (int to : {4, 8, 24, 32, from}) {
            if (from > 1 && to < 4) continue;
            const std::vector<uint8_t> packed = MakeDib(surface, to);
            const std::optional<DibView> dib = ParseDib(packed);
            ASSERT_TRUE(dib) << from << " to " << to;
            EXPECT_EQ(dib->bitsPerPixel, to);
            // Both ways of drawing start from the same parsed picture and must give the same
            // pixels.
            Surface back(9, 5, 32);
            SetDibPixels(back, *dib);
            Surface drawn(9, 5, 32);
            Canvas(drawn).DrawDib({0, 0, 9, 5}, *dib, {0, 0, 9, 5});
            for (int y = 0; y < 5; ++y) {
                for (int x = 0; x < 9; ++x) {
                    ASSERT_EQ(back.ColorAt(x, y), surface.ColorAt(x, y)) << from << " to " << to;
                    ASSERT_EQ(drawn.ColorAt(x, y), surface.ColorAt(x, y)) << from << " to " << to;
                }
            }
        }
    }
}

TEST(DibTest, CountsSourcePlacesFromTheTop) {
    const Surface surface = Sample(24);
    std::vector<uint8_t> packed = MakeDib(surface, 24);
    for (bool topDown : {false, true}) {
        if (topDown) {  // the same rows read the other way round: a height of -5
            // The height is stored in bytes 8 to 11, low byte first, so FB FF FF FF is -5; a
            // negative height means that the top row comes first.
            packed[8] = 0xFB;
            packed[9] = packed[10] = packed[11] = 0xFF;
        }
        const std::optional<DibView> dib = ParseDib(packed);
        ASSERT_TRUE(dib);
        EXPECT_EQ(dib->topDown, topDown);
        EXPECT_EQ(dib->height, 5);
        Surface drawn(4, 2, 32);
        // Takes rows 1 and 2 of the source, counted from the top of the picture as shown. Once
        // flipped, row 1 shows the sample's row 3, while row 2 is the middle of five and stays the
        // same.
        Canvas(drawn).DrawDib({0, 0, 4, 2}, *dib, {3, 1, 7, 3});
        EXPECT_EQ(drawn.ColorAt(0, 0), surface.ColorAt(3, topDown ? 3 : 1));
        EXPECT_EQ(drawn.ColorAt(3, 1), surface.ColorAt(6, 2));
    }
}

TEST(DibTest, ReadsOldHeaders) {
    // 12 bytes, 3 x 1 pixels of 1 bit, colours of 3 bytes.
    const std::vector<uint8_t> packed = {12, 0, 0, 0,   3,   0, 1, 0,    1, 0, 1,
                                         0,  0, 0, 255, 255, 0, 0, 0x40, 0, 0, 0};
    const std::optional<DibView> dib = ParseDib(packed);
    ASSERT_TRUE(dib);
    // The table holds blue, green, red triples: entry 0 is red and entry 1 blue. The row byte 0x40
    // is 01000000 in bits, so the first pixel is red and the second blue.
    Surface drawn(3, 1, 32);
    Canvas(drawn).DrawDib({0, 0, 3, 1}, *dib, {0, 0, 3, 1});
    EXPECT_EQ(drawn.ColorAt(0, 0), Rgb(255, 0, 0));
    EXPECT_EQ(drawn.ColorAt(1, 0), Rgb(0, 0, 255));
}

TEST(DibTest, UnpacksRunsAndLeavesSkippedPixels) {
    struct Case {
        int bitsPerPixel;
        std::vector<uint8_t> bits;
        const char* rows;  // from the top; a dot is an untouched pixel
    };
    // Rows are stored from the bottom up. In the first case 3, 1 is a run of three 1s; 0, 0 ends
    // the row; 0, 3 announces the three literal pixels 4, 5, 6, padded with a 0 to an even length;
    // 2, 7 is a run and 0, 1 the end. In the second, 0, 2, 2, 1 skips two pixels to the right and
    // one row up.
    const Case cases[] = {
        {8, {3, 1, 0, 0, 0, 3, 4, 5, 6, 0, 2, 7, 0, 1}, "....../45677./111..."},
        {8, {1, 2, 0, 2, 2, 1, 2, 3, 0, 1}, "....../...33./2....."},
        {8, {200, 1, 0, 0, 9, 2}, "....../222222/111111"},  // too long for its row, no end
        {4, {5, 0x12, 0, 0, 0, 5, 0x34, 0x56, 0x70, 0, 0, 1}, "....../34567./12121."},
        {4, {0, 4, 0x12, 0x34, 1, 0x50, 0, 1}, "....../....../12345."},
        {8, {0, 9, 1, 2}, "....../....../......"},                        // fewer pixels than promised
        {8, {0, 2, 0, 200, 5, 5}, "....../....../......"},                // above the picture
        {8, {0, 2, 255, 0, 0, 2, 255, 0, 5, 5}, "....../....../......"},  // beside it
        {8, {0, 2}, "....../....../......"},
    };
    for (const Case& one : cases) {
        const std::vector<uint8_t> packed = PackedDib(6, 3, one.bitsPerPixel, one.bits);
        const std::optional<DibView> dib = ParseDib(packed);
        ASSERT_TRUE(dib) << one.rows;
        // One column and one row larger than the picture, so that a pixel written past its right
        // or bottom edge hits the white border checked below.
        Surface surface(7, 4, 32);
        Canvas(surface).FillRect(surface.bounds(), kWhite);
        SetDibPixels(surface, *dib);
        std::string rows;
        for (int y = 0; y < 3; ++y) {
            if (y > 0) rows += '/';
            for (int x = 0; x < 6; ++x) {
                const Color color = surface.ColorAt(x, y);
                rows += color == kWhite ? '.' : static_cast<char>('0' + Red(color));
            }
        }
        EXPECT_EQ(rows, one.rows);
        EXPECT_EQ(surface.ColorAt(6, 0), kWhite);
        EXPECT_EQ(surface.ColorAt(0, 3), kWhite);
    }
}

TEST(DibTest, RefusesDamagedPictures) {
    const std::vector<uint8_t> good = MakeDib(Sample(8), 8);
    ASSERT_TRUE(ParseDib(good));
    // Each shorter prefix must be refused, from no bytes at all to a picture that lacks just its
    // last byte.
    for (size_t size = 0; size < good.size(); ++size) {
        EXPECT_FALSE(ParseDib(std::span(good).first(size))) << size;
    }
    // One byte to overwrite in a fresh copy of the good picture. The places follow the header: its
    // size at 0, width at 4, height at 8, bits per pixel at 14 and compression at 16. A 1 at byte
    // 6, for example, turns the width 9 into 65545.
    struct Damage {
        size_t at;
        uint8_t value;
    };
    for (const Damage& damage :
         {Damage{0, 13}, {1, 255}, {4, 0}, {6, 1}, {7, 128}, {8, 0}, {11, 128}, {14, 7}, {16, 2}}) {
        std::vector<uint8_t> bad = good;
        bad[damage.at] = damage.value;
        EXPECT_FALSE(ParseDib(bad)) << "byte " << damage.at;
    }
}

// Whatever comes in, nothing is read or written outside (the sanitizers watch).
TEST(DibTest, SurvivesNoise) {
    std::mt19937 random(11);
    for (int round = 0; round < 3000; ++round) {
        const int bits = round % 2 == 0 ? 8 : 4;
        std::vector<uint8_t> noise(random() % 200);
        // About three bytes in four stay below 6, so row ends, skips and short runs come up often;
        // the rest can be any value.
        for (uint8_t& byte : noise) byte = static_cast<uint8_t>(random() % 4 == 0 ? random() : random() % 6);
        std::vector<uint8_t> packed = PackedDib(30, 20, bits, noise);
        // Changes bytes from 4 to 39, leaving the header's size alone, so some pictures still
        // parse and reach the drawing code.
        for (int i = 0; i < 3; ++i) packed[4 + random() % 36] = static_cast<uint8_t>(random() % 64);
        const std::optional<DibView> dib = ParseDib(packed);
        if (!dib) continue;
        Surface surface(25, 25, round % 3 == 0 ? 1 : 32);
        SetDibPixels(surface, *dib);
        // Source and target both reach past their pictures, and the inverting operation has to
        // read the target as well as write it.
        Canvas(surface).DrawDib({-5, 3, 40, 20}, *dib, {-10, 5, 50, 40}, kSrcInvert);
    }
}

}  // namespace
}  // namespace platform
