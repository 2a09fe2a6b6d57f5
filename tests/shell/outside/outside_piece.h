// A PlayedPiece with the libraries of tests/shell/libraries on its drive, as TOOLBOX.UCD and WIZARDRY.DLL.
#pragma once

#include <gmock/gmock.h>

#include "tests/engine/plugins/plugged_piece.h"

class OutsidePiece : public PluggedPiece {
 public:
    // `icons` follow the piece's line and its functions.
    OutsidePiece(const std::string& functions, const std::string& icons,
                 std::initializer_list<const char*> modlets = {})
        : PluggedPiece(modlets, "piece \"Outside\"\n    resumes\n" + functions + icons) {
        Copy("toolbox", "TOOLBOX.UCD");
        Copy("wizardry", "WIZARDRY.DLL");
    }

    void Copy(const std::string& library, const std::string& name) const {
        std::filesystem::copy_file(BinariesFolder() + "/TEST_LIBRARIES/" + library + ".so",
                                   Path("c/" + name));
    }

    // A calculation icon of these statements; "? x" notes x and a bar.
    static std::string Script(std::initializer_list<std::string> lines) {
        std::string icon = "calculation \"Script\"\n    script\n";
        for (const std::string& line : lines)
            icon +=
                "        " + (line.starts_with('?') ? "Note((" + line.substr(2) + ") ^ \"|\")" : line) + "\n";
        return icon;
    }
};

// The functions of the library that drives the player.
inline std::string WizardryFunctions() {
    const char* const kFunctions[][2] = {
        {"Meet", "VA"},       {"Seen", "SV"},           {"Request", "LWPP"},    {"Work", "SSW"},
        {"Read", "SSSU"},     {"Write", "LSSW"},        {"Colors", "LW"},       {"MakePatch", "LSSSIW"},
        {"MovePatch", "LLI"}, {"TellPatch", "LLWP"},    {"MakePartner", "VWS"}, {"PlanAnswer", "VWBSLL"},
        {"Relay", "VWII"},    {"CallPlayer", "LWWBSL"},
    };
    std::string lines;
    for (const auto& [name, prototype] : kFunctions)
        lines += std::string("function \"") + name + "\" \"" + prototype + "\" library \"WIZARDRY.DLL\"\n";
    return lines;
}
