// The 51 expressions of tests/data/cases/calc.txt: compiled from their text, and as an independent encoder stored
// them in calc.q6r.
#include <gtest/gtest.h>

#include <fstream>

#include "player/script/language/function_table.h"
#include "player/script/language/property_value.h"
#include "player/script/variables/variables_store.h"
#include "player/store/icons/node_record.h"
#include "player/store/records/record_store.h"
#include "tests/platform/test_drives.h"
#include "tests/script/script_runner.h"
#include "tests/store/test_pieces.h"

namespace player {
namespace {

std::string CaseText(const std::string& name) {
    Bytes bytes = ReadCase(name);
    return {bytes.begin(), bytes.end()};
}

// Rebuilds the whole of calc.out from the expressions. One runner serves all cases, so a variable
// set by one case is still set in the next.
TEST(CalcCases, FromText) {
    // Lines like: 21 (x > 1 & < 10)   after 'x := 5'
    std::istringstream lines(CaseText("calc.txt"));
    ScriptRunner runner({"x", "y", "n", "c", "i", "s", "a", "b", "total score"});
    std::string results;
    for (std::string line; std::getline(lines, line) && !line.starts_with("The scripts");) {
        // A case starts with a two-character number and a blank. The length is tested first, so
        // that line[2] exists.
        if (line.size() < 4 || !isdigit(line[0]) || line[2] != ' ') continue;
        size_t after = line.find("   after '");
        // The marker is 10 characters long and the closing quote makes 11. In the example above,
        // the marker is at 17 and the line has 34 characters, so 34 - 17 - 11 = 6 characters
        // remain: "x := 5".
        std::string statements =
            after == std::string::npos ? "" : line.substr(after + 10, line.size() - after - 11);
        // The file writes a line break as a backslash and an n; scripts end their lines with \r.
        for (size_t at; (at = statements.find("\\n")) != std::string::npos;) statements.replace(at, 2, "\r");
        std::string expression = line.substr(3, after == std::string::npos ? after : after - 3);
        results += line.substr(0, 3);
        results += statements.empty() ? runner.Eval(expression) : runner.Run(statements, expression);
        results += "\r\n";
    }
    EXPECT_EQ("calc\r\n" + results + "end\r\n", CaseText("calc.out"));
}

// Here the icons' own calculations write OUT.TXT. They share one variables store and run in
// sibling order, which must stay: the last one calls Quit.
TEST(CalcCases, FromThePiece) {
    TestDrives drives;
    StartScriptFunctions();
    const FunctionHandler noEngine[] = {FUNCTION_ROW("Quit", 0)};  // the last icon calls it
    SetFunctionHandlers(noEngine);
    VariablesStore variables;
    SetScriptHost(&variables);
    RecordStoreOpenParams params;
    params.slot = kPieceSlot;
    params.bytes = std::make_unique<MemoryFile>(ReadCase("calc.q6r"));
    ASSERT_EQ(OpenRecordStore(std::move(params)), ErrorCode::kOk);
    ASSERT_EQ(WorldOpen(kPieceSlot), ErrorCode::kOk);
    constexpr uint16_t kCalculation = 1001;
    for (NodeId icon = NodeFirstChild(MakeId(kPieceSlot, 1)); icon != 0; icon = NodeNextSibling(icon)) {
        ScriptError error = ScriptError::kNone;
        // A failing icon is reported by name and the loop goes on, so one run shows each icon that
        // fails.
        EXPECT_TRUE(IconPropValue(icon, kCalculation, &error)) << NodeGetName(icon);
        EXPECT_EQ(error, ScriptError::kNone) << NodeGetName(icon);
    }
    EXPECT_EQ(TextOf("OUT.TXT"), CaseText("calc.out"));
    WorldClose(kPieceSlot);
    // The store is a local variable, so the global pointer to it has to be cleared before the
    // function returns.
    SetScriptHost(nullptr);
}

}  // namespace
}  // namespace player
