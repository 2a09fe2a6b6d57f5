/*
 * These tests load shared libraries by the player's paths and check the reasons given when that
 * fails, using a library the test program is linked with as the good example.
 */
#include "platform/system/modules.h"

#include <dlfcn.h>
#include <gmock/gmock.h>
#include <zlib.h>

#include "platform/system/paths.h"
#include "tests/platform/test_drives.h"

using namespace platform;
using testing::HasSubstr;

TEST(Modules, LoadsASharedObjectByItsPlayerPath) {
    TestDrives drives;
    Dl_info library{};
    // Asking where deflate came from finds the real file of zlib, wherever this system keeps it.
    ASSERT_NE(dladdr(reinterpret_cast<const void*>(&deflate), &library), 0);
    Module module = Module::Load(PlayerPath(library.dli_fname));
    ASSERT_TRUE(module);
    EXPECT_EQ(module.Symbol("deflate"), reinterpret_cast<void*>(&deflate));
    EXPECT_EQ(module.Symbol("no such thing"), nullptr);
}

TEST(Modules, TellsWhyThereIsNone) {
    TestDrives drives;
    // MZ begins a Windows program, which the host cannot load.
    ASSERT_TRUE(WriteText("D:\\OLD.DLL", "MZ"));
    const auto failure = [](std::string_view path) {
        std::string why;
        EXPECT_FALSE(Module::Load(path, &why)) << path;
        return why;
    };
    EXPECT_THAT(failure("D:\\OLD.DLL"), HasSubstr("no library of this machine"));
    EXPECT_THAT(failure(ProgramPath()), HasSubstr("executable")) << "the system's own words";
    // The system's loader would search its own folders for the bare name "libz.so.1". Here it
    // counts as a missing file.
    for (const char* path : {"D:\\NONE.DLL", "D:\\", "Q:\\X.DLL", "libz.so.1"})
        EXPECT_THAT(failure(path), HasSubstr("no such file")) << path;
}

TEST(Modules, TheProgramKnowsItsPlace) {
    TestDrives drives;
    EXPECT_EQ(ProgramPath(), ProgramFolder() + "test_platform_system");
}
