/*
 * Checks how programs are started and documents opened or printed, with shell scripts standing in
 * for the host's programs. The scripts lie in a folder that SetUp puts first in PATH, and most
 * write their arguments and working folder to one file. WhatItTold waits for that file, reads it
 * and removes it, so a test asks after each start and before the next one.
 */
#include "platform/system/programs.h"

#include <gtest/gtest.h>

#include <fstream>
#include <thread>

#include "platform/printing/printer.h"
#include "tests/platform/test_drives.h"

namespace platform {
namespace {

// Programs that write down how they were called.
class ProgramsTest : public testing::Test {
 protected:
    void SetUp() override {
        if (const char* path = std::getenv("PATH")) oldPath_ = path;
        std::filesystem::create_directory(drives_.Host("bin"));
        // The usual folders stay behind the test's own because the scripts themselves need mv, seq
        // and sleep.
        setenv("PATH", (drives_.Host("bin") + ":/usr/bin:/bin").c_str(), 1);
    }
    void TearDown() override { setenv("PATH", oldPath_.c_str(), 1); }

    void WriteProgram(const std::string& below, const std::string& script) {
        std::string file = drives_.Host(below);
        std::ofstream(file) << "#!/bin/sh\n" << script << '\n';
        std::filesystem::permissions(file, std::filesystem::perms::owner_all);
    }
    void MakeProgram(const std::string& below) {
        // Tells the number of arguments, the first argument and the working folder. The text is
        // written under another name and then moved, so the waiting test never reads half of it.
        WriteProgram(below, "{ echo \"$#\"; echo \"$1\"; pwd; } > " + Told() + ".new\nmv " + Told() +
                                ".new " + Told());
    }
    std::string Told() const { return drives_.Host("told"); }
    // Waits up to 10000 times 2 ms, about 20 seconds, and then gives an empty text. Removing the
    // file makes the next call wait for the next program.
    std::string WhatItTold() {
        for (int i = 0; i < 10000 && !std::filesystem::exists(Told()); ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        std::ifstream file(Told());
        std::string text{std::istreambuf_iterator<char>(file), {}};
        std::filesystem::remove(Told());
        return text;
    }

    TestDrives drives_;
    std::string oldPath_;
};

TEST_F(ProgramsTest, ADocumentIsOneArgumentWhateverItsName) {
    // Passed through a shell, this name would fall into several arguments or run the command
    // inside it.
    const std::string name = "a b; $(touch x) 'c'.txt";
    ASSERT_TRUE(WriteText("D:\\" + name, "text"));
    const std::string expected = "1\n" + drives_.Host("d/" + name) + '\n' + drives_.Host("d") + '\n';
    MakeProgram("bin/notepad");
    EXPECT_EQ(StartProgram("C:\\WINDOWS\\NOTEPAD.EXE", name, ""), Launch::kStarted);
    EXPECT_EQ(WhatItTold(), expected);
    for (const char* likeASwitch : {"--run=x?", "-:x"}) {
        EXPECT_EQ(StartProgram("NOTEPAD.EXE", likeASwitch, ""), Launch::kStarted);
        EXPECT_EQ(WhatItTold().substr(0, 5), "1\nD:\\") << likeASwitch;
    }
    MakeProgram("bin/xdg-open");
    EXPECT_EQ(OpenDocument(name), Launch::kStarted);
    EXPECT_EQ(WhatItTold(), expected);
}

TEST_F(ProgramsTest, StartsWhatThisMachineCanRun) {
    MakeProgram("c/own.exe");
    // No document means no argument at all: the count is 0 and the line for the first argument is
    // empty.
    EXPECT_EQ(StartProgram("C:\\OWN.EXE", "", "C:\\WINDOWS"), Launch::kStarted);
    EXPECT_EQ(WhatItTold(), "0\n\n" + drives_.Host("c/WINDOWS") + '\n');

    ASSERT_TRUE(WriteText("C:\\OLD.EXE", "MZ and more"));
    // Leave to execute is not enough; the file's contents must be something the host can run.
    std::filesystem::permissions(drives_.Host("c/OLD.EXE"), std::filesystem::perms::owner_all);
    EXPECT_EQ(StartProgram("C:\\OLD.EXE", "", ""), Launch::kNotFound);
    // Unlike notepad above, a host program that merely shares the name is not taken instead.
    MakeProgram("bin/install");
    EXPECT_EQ(StartProgram("C:\\COURSE\\INSTALL.EXE", "", ""), Launch::kNotFound);
    EXPECT_EQ(OpenDocument("C:\\NONE.TXT"), Launch::kNotFound);
    setenv("PATH", "", 1);
    EXPECT_EQ(PrintDocument("C:\\OLD.EXE"), Launch::kNoProgram);
}

TEST_F(ProgramsTest, ADocumentThatNothingTakesIsNotStarted) {
    ASSERT_TRUE(WriteText("C:\\A.ODD", "text"));
    // A program that soon ends with an error counts as one that did not take the document.
    WriteProgram("bin/xdg-open", "exit 3");
    EXPECT_EQ(OpenDocument("C:\\A.ODD"), Launch::kNoProgram);
    WriteProgram("bin/lp", "exit 1");
    EXPECT_EQ(PrintDocument("C:\\A.ODD"), Launch::kNoProgram);

    // A program that stays open is not awaited: this one ends with the test, or after ten seconds as a failure.
    WriteProgram("bin/xdg-open", "for i in $(seq 100); do test -e \"$1\" && sleep 0.1; done; exit 4");
    EXPECT_EQ(OpenDocument("C:\\A.ODD"), Launch::kStarted);
}

TEST_F(ProgramsTest, APageGoesToThePrintCommand) {
    const auto print = [&](const std::string& script, bool waits) {
        WriteProgram("bin/lp", script);
        int asked = 0;
        // The first question is always answered with yes; with waits false the second one cancels
        // the job.
        return PrintPage({*FindPrinter(), {}, "a; b", {10, 10}, [&] { return ++asked == 1 || waits; }},
                         Surface(3, 2, 4));
    };
    // The printer's name ends at the first comma and must reach lp as one argument, with nothing
    // in it expanded.
    ASSERT_TRUE(WriteText("C:\\WINDOWS\\WIN.INI", "[windows]\r\ndevice=Big $(one),PDF, LPT1:,LPT2:\r\n"));
    EXPECT_EQ(print("{ printf '%s|' \"$@\"; head -c 4; } > " + Told(), true), Printed::kDone);
    EXPECT_EQ(WhatItTold(), "-s|-t|a; b|-o|media=A4|-d|Big $(one)|%PDF");
    EXPECT_EQ(print("exit 1", true), Printed::kRefused);
    // With exec the sleep takes the place of the shell, so ending that one process leaves no child
    // behind.
    EXPECT_EQ(print("exec sleep 100", false), Printed::kCancelled);
    setenv("PATH", "", 1);
    EXPECT_FALSE(FindPrinter());
}

}  // namespace
}  // namespace platform
