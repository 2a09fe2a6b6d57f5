/*
 * Writes to the error log with its setting on and then off, and checks the file's text after each.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "player/core/internal_error.h"
#include "player/core/settings.h"
#include "tests/platform/test_drives.h"

namespace player {
namespace {

TEST(ErrorLog, IsKeptWhenTheSettingsAskForIt) {
    TestDrives drives;
    const std::string log = platform::WindowsFolder() + "\\Q6W.LOG";
    ASSERT_TRUE(WriteText(log, "older\r\n"));
    InitSettingsFile(false);
    ASSERT_TRUE(WriteSetting("Debug", "ShowErrors", "yes"));
    EXPECT_TRUE(WriteErrorLog("Internal Error", "main2_w, 245"));
    EXPECT_TRUE(WriteErrorLog("trace", "on its own"));
    const std::string text = TextOf(log);
    // Entries are added behind what the file already holds, so the older line stays first.
    EXPECT_TRUE(text.starts_with("older\r\n+++ Internal Error: main2_w, 245\r\n")) << text;
    EXPECT_TRUE(text.ends_with("\r\n\r\non its own\r\n")) << text;
    EXPECT_EQ(std::count(text.begin(), text.end(), '\n'), 7) << text;
    EXPECT_EQ(text.find("Course: "), std::string::npos);

    // The setting takes effect with the next call: it now returns false and leaves the file
    // untouched.
    ASSERT_TRUE(WriteSetting("Debug", "ShowErrors", "no"));
    EXPECT_FALSE(WriteErrorLog("Internal Error", "main2_w, 245"));
    EXPECT_EQ(TextOf(log), text);
}

}  // namespace
}  // namespace player
