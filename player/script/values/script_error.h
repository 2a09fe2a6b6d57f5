// How compiling and running scripts fail. Positive codes have a text in the string table (8720 + code), may be
// seen by scripts (EvalStatus) and name a part of the source text; negative ones end an evaluation quietly.
#pragma once

#include <cstdint>

namespace player {

enum class ScriptError : int16_t {
    kRunChanged = -6,  // the run was paused, restarted or left: not an error for whoever asked
    kStackEmpty = -4,
    kInvalidOperator = -3,
    kInvalidCode = -1,

    kNone = 0,
    kTooLong = 1,
    kPartTooLong = 2,
    kMissingQuote = 3,
    kUnknownOperator = 4,
    kSyntax = 5,
    kTestArguments = 7,
    kMissingClose = 8,
    kMissingOpen = 9,
    kTooComplex = 10,
    kOutOfMemory = 11,
    kImproperAssignment = 12,
    kAssignmentExpected = 13,
    kOperandMissing = 14,
    kTooManyArguments = 15,
    kArgumentNotVariable = 16,
    kStatementExpected = 17,
    kInternal = 18,
    kExpressionExpected = 19,
    kUnknownFunction = 21,
    kUnknownVariable = 22,
    kUnknownIcon = 23,
    kNoIconAllowed = 24,
    kUserVariableWithIcon = 25,
    kAmbiguousIcon = 26,
    kNameTooLong = 27,
    kReservedTitle = 28,
    kTooFewArguments = 29,
    kCalculationFunction = 30,
    kReservedWord = 31,
    kIconInLibrary = 32,
    kNoStatement = 33,
    kIfMissing = 34,
    kThenMissing = 35,
    kEndMissing = 36,
    kLineEndMissing = 37,
    kWhileOrWithMissing = 38,
    kRepeatMissing = 39,
    kMalformedRepeat = 40,
    kOutsideLoop = 41,
    kUnknownExternal = 42,
    kInvalidSymbol = 43,
    kInvalidList = 44,
    kMissingBracket = 45,
    kInvalidSubscript = 46,
    kNotOnTarget = 47,
    kNoTarget = 48,
    kTargetDialog = 49,
    kTargetRunning = 50,
    kTargetToolbox = 51,
    kBadParameter = 52,
    kBadVariableName = 53,
    kVariableExists = 54,
    kOperationFailed = 55,
    kCalculationVariable = 56,
};

constexpr int kLastScriptError = 57;

}  // namespace player
