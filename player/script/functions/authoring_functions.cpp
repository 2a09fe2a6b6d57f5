// Functions that act only in an authoring program. Pieces that call them must still run, so they answer here as if
// there were nothing to act on; a wizard reaches the real ones through CallTarget.
#include "player/script/functions/functions.h"
#include "player/script/language/function_table.h"
#include "player/script/language/variable_table.h"

namespace player {

namespace {

// The arguments are not looked at, so neither wrong types nor names of icons that do not exist can
// cause an error here.
ScriptValue Zero(const CallArguments&) { return 0; }
// An empty text and not an empty value, for callers that go on to treat the answer as text.
ScriptValue NoText(const CallArguments&) { return ""; }
// For functions whose answer could be of various types: the value is left without one.
ScriptValue NoValue(const CallArguments&) { return {}; }
// Makes a new list at each call, so a script that adds to its answer does not change what the next
// call returns. Loops over the elements simply run zero times.
ScriptValue NoElements(const CallArguments&) { return NewObjectValue(ValueType::kLinearList); }

// Scripts look at IOStatus after such a call. Without the 0 they would find the code that an
// earlier file function had left there and take it for a failure of this one.
ScriptValue NoFileError(const CallArguments&) {
    KeepVariable(VariableId("IOStatus"), 0);
    return 0;
}

// Each row ties the id of a function to its answer. A function listed here has to give the type
// that its callers expect, which is why not all rows can use Zero. FUNCTION_ROW takes an
// expression in place of a handler.
constexpr FunctionHandler kHandlers[] = {
    {FunctionId("SetVariable"), Zero},
    {FunctionId("SetInitialValue"), Zero},
    {FunctionId("SetIconTitle"), Zero},
    {FunctionId("SelectIcon"), Zero},
    {FunctionId("CutIcons"), Zero},
    {FunctionId("CopyIcons"), Zero},
    {FunctionId("PasteIcons"), Zero},
    {FunctionId("ClearIcons"), Zero},
    {FunctionId("GroupIcons"), Zero},
    {FunctionId("UngroupIcons"), Zero},
    {FunctionId("SetPasteHand"), Zero},
    {FunctionId("GetPasteHand"), Zero},
    {FunctionId("SetCalc"), Zero},
    {FunctionId("SetEmpty"), Zero},
    {FunctionId("SetPostPoint"), Zero},
    {FunctionId("SetPostSize"), Zero},
    {FunctionId("NewVariable"), Zero},
    {FunctionId("SetFileProperty"), Zero},
    {FunctionId("SaveFile"), Zero},
    {FunctionId("OpenFile"), Zero},
    {FunctionId("OpenLibrary"), Zero},
    {FunctionId("SaveLibrary"), Zero},
    {FunctionId("PackageFile"), Zero},
    {FunctionId("PackageLibrary"), Zero},
    {FunctionId("IsCourseChanged"), Zero},
    {FunctionId("IsLibraryChanged"), Zero},
    {FunctionId("InsertIcon"), Zero},
    {FunctionId("CommandRefresh"), Zero},
    {FunctionId("MTRefresh"), Zero},
    {FunctionId("GetCalc"), NoText},
    {FunctionId("GetVariable"), NoValue},
    {FunctionId("GetInitialValue"), NoValue},
    {FunctionId("GetFileProperty"), NoValue},
    {FunctionId("GetFunctionList"), NoValue},
    {FunctionId("GetVariableList"), NoValue},
    {FunctionId("GetLibraryInfo"), NoElements},
    {FunctionId("GetExternalMedia"), NoElements},
    {FunctionId("GetSelectedIcons"), NoElements},
    {FunctionId("PasteModel"), NoFileError},
    {FunctionId("ImportMedia"), NoFileError},

    // Of the authoring program's windows, and of other platforms.
    {FunctionId("ShowWindow"), Zero},
    {FunctionId("ShowTitleBar"), Zero},
    {FunctionId("ShowTaskBar"), Zero},
    {FunctionId("Trace"), Zero},
    {FunctionId("SetDispText"), Zero},
    {FunctionId("DisableCmdSpace"), NoText},
    FUNCTION_ROW("Application", "ZUR "),
};

}  // namespace

void StartAuthoringFunctions() { SetFunctionHandlers(kHandlers); }

}  // namespace player
