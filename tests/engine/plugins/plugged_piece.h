// A PlayedPiece whose player has the given test plug-ins (tests/engine/modlets) in its MODLETS folder, and no others.
#pragma once

#include <gmock/gmock.h>

#include "tests/engine/played_piece.h"

class PluggedPiece : public PlayedPiece {
 public:
    // The player looks beside its own file, so that gets a second name in a folder of its own.
    PluggedPiece(std::initializer_list<const char*> modlets, std::string_view text) : PlayedPiece(text) {
        namespace fs = std::filesystem;
        std::string folder = BinariesFolder() + "/pluggedXXXXXX";
        home_ = mkdtemp(folder.data());
        fs::create_directory(home_ / "MODLETS");
        for (const fs::directory_entry& entry : fs::directory_iterator(BinariesFolder())) {
            const fs::path& file = entry.path();
            if (file.extension() == ".so") fs::create_symlink(file, home_ / file.filename());
        }
        fs::create_hard_link(program, home_ / "q6play");
        program = home_ / "q6play";
        for (const char* modlet : modlets) Plug(modlet);
    }
    ~PluggedPiece() { std::filesystem::remove_all(home_); }

    void Plug(const std::string& modlet) const {
        std::filesystem::create_hard_link(BinariesFolder() + "/TEST_MODLETS/" + modlet + ".k16",
                                          FileOf(modlet));
    }
    void Unplug(const std::string& modlet) const { std::filesystem::remove(FileOf(modlet)); }

 private:
    std::filesystem::path FileOf(const std::string& modlet) const {
        return home_ / "MODLETS" / (modlet + ".k16");
    }

    std::filesystem::path home_;
};
