// The script console: runs scripts line by line and prints what each gives, one line for each script.
//
//     script_console [FILE]          scripts from a file, or from standard input; "\r" outside of quotes joins the
//                                    lines of a block
//     script_console --code [FILE]   also prints the stored code: its bytes, instructions and text
//     script_console --missing       lists functions and variables that no room has a handler for
//
// A line "stored 20 00 02 ..." runs a block of stored code, given by its bytes.
//
// A line is read as an expression; what does not begin like one (if, repeat) is a list of statements. Variables come
// into being when they are first assigned and stay from line to line. No piece runs here: a function or variable
// of the engine makes its script fail with error 21 or 22.
#include <cstdio>
#include <fstream>
#include <iostream>
#include <sstream>
#include <string>

#include "platform/desktops/machine.h"
#include "player/core/intl.h"
#include "player/core/str.h"
#include "player/script/functions/functions.h"
#include "player/script/language/compiler.h"
#include "player/script/language/interpreter.h"
#include "player/script/language/plain_host.h"
#include "player/script/language/unserved_rows.h"
#include "player/shell/life_cycle.h"

namespace {

using namespace player;

void PrintInstructions(const Bytes& block) {
    for (size_t i = 0; i < block.size(); ++i)
        std::printf("%02X%c", block[i], i + 1 == block.size() ? '\n' : ' ');
    std::optional<CodeLayout> layout = ExprLayout(block);
    if (!layout) return;
    for (size_t at = layout->codeStart; at < layout->codeEnd; at += 4) {
        std::printf("%5zu  op %2d  %d\n", (at - layout->codeStart) / 4, LoadU16(&block[at]),
                    LoadU16(&block[at + 2]));
    }
    std::string text = ExprDecompile(PlainHost::kIcon, block);
    std::printf("text   %s\n", text.c_str());
}

void PrintMissing() {
    for (const std::string& row : UnservedRows()) std::puts(row.c_str());
}

// "\r" outside of quotes is a line end.
std::string JoinLines(const std::string& line) {
    std::string text;
    bool inQuotes = false;
    for (size_t i = 0; i < line.size(); ++i) {
        bool isPair = line[i] == '\\' && i + 1 < line.size();
        if (isPair && !inQuotes && line[i + 1] == 'r') {
            text.push_back('\r');
            ++i;
        } else {
            if (line[i] == '"') inQuotes = !inQuotes;
            text.push_back(line[i]);
            if (isPair && inQuotes) text.push_back(line[++i]);
        }
    }
    return text;
}

// The bytes of a line "stored 20 00 02 ..."; none for other lines.
Bytes ReadStored(const std::string& line) {
    constexpr std::string_view kMark = "stored ";
    Bytes block;
    if (!line.starts_with(kMark)) return block;
    std::istringstream numbers(line.substr(kMark.size()));
    numbers >> std::hex;
    for (unsigned number; numbers >> number;) block.push_back(static_cast<uint8_t>(number));
    return block;
}

class Console {
 public:
    explicit Console(bool showsCode) : showsCode_(showsCode) {
        SetScriptHost(&host_);
        SetCalculationContext(true);
    }

    void Run(const std::string& text) {
        Bytes block = ReadStored(text);
        SourcePart part;
        ScriptError error = block.empty() ? Compile(text, block, part) : ScriptError::kNone;
        if (error != ScriptError::kNone) return PrintError(error, text, part);
        if (showsCode_) PrintInstructions(block);
        ScriptValue value;
        error = EvalCompiled(PlainHost::kIcon, CompiledCode(std::move(block)), value, true);
        if (error == ScriptError::kUnknownFunction || error == ScriptError::kUnknownVariable) {
            std::printf("error %d: This needs a running piece.\n", static_cast<int>(error));
            return;
        }
        if (error != ScriptError::kNone) return PrintError(error, text, part);
        std::puts(ValueToString(value).c_str());
    }

 private:
    ScriptError Compile(const std::string& text, Bytes& block, SourcePart& part) {
        SourceKind kind = IsBlock(text) ? SourceKind::kStatements : SourceKind::kExpression;
        for (;;) {
            ScriptError error = ExprCompileText(PlainHost::kIcon, text, kind, {}, block, part);
            bool isNew = error == ScriptError::kUnknownVariable && IsAssigned(text, part);
            if (!isNew) return error;
            host_.DefineVariable(std::string_view(text).substr(part.position, part.length));
        }
    }

    static bool IsBlock(const std::string& text) {
        std::string_view firstWord = std::string_view(text).substr(0, text.find_first_of(" \r("));
        return text.find('\r') != std::string::npos || firstWord == "if" || firstWord == "repeat" ||
               firstWord == "exit";
    }

    // Whether an assignment follows the name: ":=", or "=" and "in" after "with".
    static bool IsAssigned(const std::string& text, SourcePart part) {
        std::string_view before = std::string_view(text).substr(0, part.position);
        std::string_view after = std::string_view(text).substr(part.position + part.length);
        after.remove_prefix(std::min(after.find_first_not_of(' '), after.size()));
        bool inLoop = before.ends_with("with ");
        return after.starts_with(":=") || (inLoop && (after.starts_with("=") || after.starts_with("in ")));
    }

    static void PrintError(ScriptError error, const std::string& text, SourcePart part) {
        std::printf("error %d: %s\n", static_cast<int>(error), ExprErrorText(error, text, part).c_str());
    }

    PlainHost host_;
    bool showsCode_;
};

}  // namespace

int main(int argumentCount, char** argumentTexts) {
    platform::MachineOptions options;
    options.userFolder = platform::UserFolder();
    platform::Machine machine(std::move(options));
    platform::ChooseCodePage();
    StrInit();
    InitIntlSeparators();
    bool showsCode = false;
    std::ifstream file;
    for (int i = 1; i < argumentCount; ++i) {
        std::string argument = argumentTexts[i];
        if (argument == "--missing") return WithModulesStarted(PrintMissing) ? 0 : 1;
        if (argument == "--code") {
            showsCode = true;
        } else {
            file.open(argument);
            if (!file) {
                std::fprintf(stderr, "%s cannot be read\n", argument.c_str());
                return 1;
            }
        }
    }
    StartScriptFunctions();
    RefuseUnservedRows();
    Console console(showsCode);
    std::string line;
    while (std::getline(file.is_open() ? file : std::cin, line)) console.Run(JoinLines(line));
    return 0;
}
