// Tables of expressions and the texts of their values.
#pragma once

#include <gtest/gtest.h>

#include "tests/script/script_runner.h"

namespace player {

struct ExpressionCase {
    const char* expression;
    const char* value;
};

inline void ExpectValues(ScriptRunner& runner, std::initializer_list<ExpressionCase> cases) {
    for (const ExpressionCase& each : cases)
        EXPECT_EQ(runner.Eval(each.expression), each.value) << each.expression;
}

inline void ExpectValues(std::initializer_list<ExpressionCase> cases) {
    ScriptRunner runner;
    ExpectValues(runner, cases);
}

}  // namespace player
