#include "platform/system/modules.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <zlib.h>

#include "platform/system/paths.h"
#include "tests/platform/test_drives.h"

using namespace platform;

TEST(Modules, LoadsASharedObjectByItsPlayerPath) {
    TestDrives drives;
    Dl_info library{};
    ASSERT_NE(dladdr(reinterpret_cast<const void*>(&deflate), &library), 0);
    int error = -1;
    Module module = Module::Load(PlayerPath(library.dli_fname), error);
    ASSERT_TRUE(module);
    EXPECT_EQ(error, 0);
    EXPECT_EQ(module.Symbol("deflate"), reinterpret_cast<void*>(&deflate));
    EXPECT_EQ(module.Symbol("no such thing"), nullptr);
}

TEST(Modules, TellsWhyThereIsNone) {
    TestDrives drives;
    ASSERT_TRUE(WriteText("D:\\OLD.DLL", "MZ"));
    int error = 0;
    EXPECT_FALSE(Module::Load("D:\\OLD.DLL", error));
    EXPECT_EQ(error, 11);
    for (const char* path : {"D:\\NONE.DLL", "D:\\", "Q:\\X.DLL", "libz.so.1"}) {
        EXPECT_FALSE(Module::Load(path, error)) << path;
        EXPECT_EQ(error, 2) << path;
    }
}

TEST(Modules, TheProgramKnowsItsPlace) {
    TestDrives drives;
    EXPECT_EQ(ProgramPath(), ProgramFolder() + "test_platform_system");
}
