// A session that has plug-in files as they were built, and a receptor that keeps the image it is given.
#pragma once

#include <string>
#include <vector>

#include "player/host/runtime/plain_object.h"
#include "tests/host/host_fixture.h"
#include "tests/test_folders.h"
#include "zel/data.h"
#include "zel/pixels.h"

class ModletTest : public HostTest {
 protected:
    static std::string BuiltFile(const std::string& modlet) {
        return BinariesFolder() + "/MODLETS/" + modlet + ".k16";
    }
    void StartWith(std::initializer_list<const char*> modlets) {
        for (const std::string modlet : modlets)
            std::filesystem::copy_file(BuiltFile(modlet), drives_.Host("d/MODLETS/" + modlet + ".k16"));
        EXPECT_EQ(Start(), ZelError::kOk);
    }

    // A data object over a file, in the format that goes with its name.
    ZelRef<IZelDataObject> DataOf(const char* path) {
        const auto maker = Create<IZelDataObjectMaker>(kZelDataServices);
        ZelFormatRecord format;
        ZelRef<IZelDataObject> object;
        EXPECT_EQ(ZelQuery<IZelFormatTable>(*maker)->FormatIdOfFile(path, 0, 1, nullptr, &format.format),
                  ZelError::kOk);
        EXPECT_EQ(maker->NewDataObject(object.Out()), ZelError::kOk);
        EXPECT_EQ(maker->PutFile(object.get(), format, path, 0), ZelError::kOk);
        return object;
    }
};

class ImageKeeper final : public player::PlainObject<IZelReceptorPixels> {
 public:
    // Takes the first of the offered types unless it wants a certain one.
    explicit ImageKeeper(ZelPixelType wanted = static_cast<ZelPixelType>(-1)) : wanted_(wanted) {}

    std::vector<ZelPixelType> offered;
    ZelPixelFormat format;
    std::string pixels;  // row after row, from the top
    int32_t rows = 0;
    int32_t calls = 0;
    bool isWhole = false;
    int32_t rowLimit = INT32_MAX;  // fails at the row behind
    ZelError failure = ZelError::kTooLarge;
    int32_t wantedSize = 0;  // among those offered
    ZelRowOrder order = ZelRowOrder::kTopFirst;

    ZelError SetRefCon(void*) override { return Called(); }
    ZelError SetStatus(void*) override { return Called(); }
    ZelError InquireFormat(int32_t typeCount, ZelPixelType* types, int32_t, ZelImageSize* sizes, int32_t,
                           int32_t, ZelRowOrder* orders) override {
        sizes[0] = sizes[wantedSize];
        order = orders[0];
        offered.assign(types, types + typeCount);
        for (const ZelPixelType type : offered)
            if (type == wanted_) types[0] = type;
        return Called();
    }
    ZelError BeginPixels(const ZelPixelFormat& given) override {
        format = given;
        return Called();
    }
    ZelError SetPixels(int32_t row, const void* data, int32_t count) override {
        const bool isTopFirst = order == ZelRowOrder::kTopFirst;
        EXPECT_EQ(row, isTopFirst ? rows : format.height - 1 - rows);
        if (rows == rowLimit) return failure;
        ++rows;
        pixels.insert(isTopFirst ? pixels.size() : 0, static_cast<const char*>(data),
                      static_cast<size_t>(count));
        return Called();
    }
    ZelError EndPixels() override {
        isWhole = true;
        return Called();
    }

 private:
    ZelError Called() {
        ++calls;
        return ZelError::kOk;
    }
    const ZelPixelType wanted_;
};
