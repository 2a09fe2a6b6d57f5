/*
 * Compiles a script or expression against the names of a piece that is still being made.
 * CompileScript installs a NamesHost through which the compiler looks up variables, icons and
 * outside functions, then takes it away and returns either the code or a message that quotes the
 * faulty line.
 */
#include "tools/piece/piece_scripts.h"

#include "player/core/str.h"
#include "player/script/functions/functions.h"
#include "player/script/language/compiler.h"
#include "player/script/language/host.h"

namespace piece {
namespace {

using namespace player;

// Ids are positions counted from 1, which leaves 0 for a name that isn't there. Case is ignored,
// and of two equal names the first wins.
uint16_t IdOf(const std::vector<std::string>& names, std::string_view name) {
    for (size_t i = 0; i < names.size(); ++i) {
        if (StrCompareNoCase(names[i], name) == 0) return static_cast<uint16_t>(i + 1);
    }
    return 0;
}

// The names of the piece that is being made; nothing runs here.
class NamesHost : public ScriptHost {
 public:
    explicit NamesHost(const PieceNames& names) : names_(names) {}

    VariablePlace* FindPlace(NodeId, NodeId, uint16_t) override { return nullptr; }
    uint16_t FindVariable(NodeId, std::string_view name) override { return IdOf(names_.variables, name); }
    std::string GetVariableName(NodeId, uint16_t id) override {
        return id >= 1 && id <= names_.variables.size() ? names_.variables[id - 1u] : std::string();
    }
    // Goes on after a match, because a second icon with the same title makes the name ambiguous,
    // which must be reported rather than settled by order.
    ScriptError FindIcon(NodeId, std::string_view title, NodeId& found) override {
        found = 0;
        for (const NamedIcon& icon : names_.icons) {
            if (StrCompareNoCase(icon.title, title) != 0) continue;
            if (found != 0) return ScriptError::kAmbiguousIcon;
            found = icon.icon;
        }
        return found != 0 ? ScriptError::kNone : ScriptError::kUnknownIcon;
    }
    // An icon without a title counts as not valid here, the same as one that is not in the list.
    bool IconIsValid(NodeId icon) override { return !GetIconTitle(icon).empty(); }
    std::string GetIconTitle(NodeId icon) override {
        for (const NamedIcon& each : names_.icons) {
            if (each.icon == icon) return each.title;
        }
        return {};
    }
    uint16_t FindExternalFunction(NodeId, std::string_view name) override {
        return IdOf(names_.functions, name);
    }
    int ExternalArgumentCount(NodeId, uint16_t) override { return 0; }
    bool ExternalLibraryIsThere(NodeId, uint16_t) override { return true; }

 private:
    const PieceNames& names_;
};

}  // namespace

platform::Result<CompiledScript, std::string> CompileScript(const PieceNames& names, NodeId icon,
                                                            std::string_view source, bool expression) {
    // The host is a local object, so the pointer to it must be cleared before every return; both
    // returns stand after SetScriptHost(nullptr). A compilation cannot be nested in another, as
    // the inner one would leave the outer without a host.
    NamesHost host(names);
    SetScriptHost(&host);
    CompiledScript script;
    SourcePart part;
    // Statements are compiled with the calculation context on, expressions with it off. The
    // earlier setting is put back whether or not compiling succeeds.
    bool before = SetCalculationContext(!expression);
    ScriptError error =
        ExprCompileText(icon, source, expression ? SourceKind::kExpression : SourceKind::kStatements,
                        {'.', ','}, script.code, part);
    if (error == ScriptError::kNone && expression) script.dependencies = ExprDependencies(script.code);
    SetCalculationContext(before);
    SetScriptHost(nullptr);
    if (error == ScriptError::kNone) return script;
    std::string told = ExprErrorText(error, source, part);
    if (told.empty()) told = "An \"if\" or \"repeat\" is not whole.";  // the player has no words for that
    // Lines end with '\r', as BlockText joins them. Without an earlier return rfind gives npos,
    // and npos + 1 wraps to 0. In "a := 1\rb := " with an error at 10, the return is at 6 and the
    // quoted line starts at 7.
    size_t start = source.substr(0, part.position).rfind('\r') + 1;
    return told + " In: " + std::string(source.substr(start, source.find('\r', start) - start));
}

}  // namespace piece
