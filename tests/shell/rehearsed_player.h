// Runs the real program in a rehearsal, with a drive C: of the test's own.
#pragma once

#include <gtest/gtest.h>
#include <sys/wait.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "tests/test_folders.h"

// Owns a temporary folder from construction to destruction. It cannot be copied, since the first
// copy to go would delete the folder under the other.
class RehearsedPlayer {
 public:
    RehearsedPlayer() {
        // mkdtemp writes the unique name over the six X in place, so it needs a string of its own
        // that can be changed.
        std::string folder = (std::filesystem::temp_directory_path() / "q6testXXXXXX").string();
        folder_ = mkdtemp(folder.data()) != nullptr ? folder : "";
        std::filesystem::create_directories(Path("c/WINDOWS"));
    }
    ~RehearsedPlayer() {
        // With an error code remove_all reports a failed removal instead of throwing, which in a
        // destructor would end the whole test program.
        std::error_code ignored;
        std::filesystem::remove_all(folder_, ignored);
    }
    RehearsedPlayer(const RehearsedPlayer&) = delete;
    RehearsedPlayer& operator=(const RehearsedPlayer&) = delete;

    // In the folder that the player is started in; "c/" is its drive C:.
    std::string Path(const std::string& name) const { return folder_ + "/" + name; }
    // Replaces an existing file. Binary mode keeps \r\n and piece data as they are given.
    void Write(const std::string& name, const std::string& text) const {
        std::filesystem::create_directories(std::filesystem::path(Path(name)).parent_path());
        std::ofstream(Path(name), std::ios::binary) << text;
    }
    // copy_file throws when the target exists, so a name can be used once per test.
    void CopyCase(const std::string& piece, const std::string& name) const {
        std::filesystem::create_directories(std::filesystem::path(Path(name)).parent_path());
        std::filesystem::copy_file(TestDataFolder() + "/cases/" + piece, Path(name));
    }
    bool Has(const std::string& name) const { return std::filesystem::exists(Path(name)); }
    // A missing file reads as an empty string; Has tells the two apart.
    std::string Read(const std::string& name) const {
        std::ifstream file(Path(name), std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    std::string program = BinariesFolder() + "/q6play";

    struct Run {
        int status;
        std::string output;  // what was written on both channels
    };
    // The program starts inside the folder, which is why c and steps.txt are given as relative
    // names. Its own path is quoted but the arguments are not, so a caller has to quote them for
    // the shell. A run longer than 60 seconds is ended by timeout and gives status 124.
    Run Play(const std::string& steps, const std::string& arguments = "") const {
        Write("steps.txt", steps);
        std::string command = "cd '" + folder_ + "' && Q6_HOME=c Q6_REHEARSAL=steps.txt timeout 60 " +
                              ShellWord(program) + " " + arguments + " 2>&1";
        FILE* pipe = popen(command.c_str(), "r");
        Run run{-1, {}};
        // Read to the end before pclose, which waits for the program: one that had filled the pipe
        // could not finish.
        for (int c = fgetc(pipe); c != EOF; c = fgetc(pipe)) run.output.push_back(static_cast<char>(c));
        run.status = WEXITSTATUS(pclose(pipe));
        return run;
    }

 private:
    std::string folder_;
};
