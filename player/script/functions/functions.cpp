#include "player/script/functions/functions.h"

#include <malloc.h>

#include "player/script/variables/piece_variables.h"
#include "player/script/language/property_value.h"

namespace player {

void StartScriptFunctions() {
    // Scripts make and drop long lists and texts in loops. Memory that goes back to the system each time would have
    // to be fetched again page by page, which takes longer than filling it.
    constexpr int kKeptBytes = 64 << 20;
    mallopt(M_TRIM_THRESHOLD, kKeptBytes);
    mallopt(M_MMAP_THRESHOLD, kKeptBytes / 2);

    StartCodeConversion();
    StartEvaluationFunctions();
    StartMathFunctions();
    StartTextFunctions();
    StartListFunctions();
    StartRectFunctions();
    StartDateFunctions();
    StartFileFunctions();
    StartVariableFunctions();
    StartPlainVariables();
    StartFileVariables();
    StartIconVariables();

    StartPieceVariables();
    StartPropertyValues();
}

}  // namespace player
