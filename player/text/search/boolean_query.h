// Boolean queries: words and "quoted phrases" joined by & (or a blank), | and !, with parentheses. & and | bind alike
// and from the left. A query is compiled to a flat code that ends with 0:
//
//     6 start length quoted    a term, by its place in the query      7 ... 5    what lies between is negated
//     3 skip ...               and, with its right operand            4 skip ... or
#pragma once

#include <functional>
#include <string_view>
#include <vector>

namespace player {

using BooleanQuery = std::vector<int>;

// Their numbers are those of the reasons in the message that a search has failed.
enum class QueryError {
    kNone = 0,
    kMissingRightParenthesis,
    kBadInParentheses,
    kBadOperand,
    kBadEnd,
    kBadFirstTerm,
    kMissingLeftParenthesis,
};
// After an error nothing satisfies the code.
QueryError CompileBooleanQuery(std::string_view query, BooleanQuery& code);

struct QueryTerm {
    int start = 0;
    int length = 0;
    bool quoted = false;
    friend bool operator==(const QueryTerm&, const QueryTerm&) = default;
};
using TermTest = std::function<bool(const QueryTerm& term)>;

bool EvalBooleanQuery(const BooleanQuery& code, const TermTest& test);  // tests no more terms than it must
// Tests all terms, and appends those that matched, right operands first. Of what is negated, only a lone term or the
// first of a failed "and" is appended.
bool MatchBooleanQuery(const BooleanQuery& code, const TermTest& test, std::vector<QueryTerm>& matched);

}  // namespace player
