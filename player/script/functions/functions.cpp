/*
 * Gives the player one call that runs the start functions of the language in turn: code conversion
 * first, then the function families, the variable groups and the property values. It keeps no
 * state itself.
 */
#include "player/script/functions/functions.h"

#include "player/script/language/code.h"
#include "player/script/language/property_value.h"
#include "player/script/variables/piece_variables.h"

namespace player {

void StartScriptFunctions() {
    StartCodeConversion();
    StartEvaluationFunctions();
    StartMathFunctions();
    StartTextFunctions();
    StartListFunctions();
    StartRectFunctions();
    StartDateFunctions();
    StartFileFunctions();
    StartVariableFunctions();
    StartAuthoringFunctions();
    StartPlainVariables();
    StartFileVariables();
    StartIconVariables();

    StartPieceVariables();
    StartPropertyValues();
}

}  // namespace player
