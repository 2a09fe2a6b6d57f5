/*
 * Turns a query into a flat list of ints by recursive descent, and runs that list against a test
 * for single terms. Tokens are read one ahead; Expression and Term call each other for
 * parentheses, which leave no words of their own in the code. Both ways to run the code carry one
 * result from left to right: the evaluator jumps over operands that cannot matter, while the
 * collector visits them all and recurses into right operands. Terms are kept as places in the
 * query, so whoever tests them needs the same query text.
 */
#include "player/text/search/boolean_query.h"

#include <optional>
#include <span>
#include <utility>

#include "player/core/str.h"
#include "player/core/str_width.h"

namespace player {

namespace {

// Tokens, of which some are words of the code as well.
enum Word : int { kOpenQuote = -1, kEnd, kOpen, kClose, kAnd, kOr, kNot, kTerm, kNegated };
constexpr size_t kTermWords = 3;

class QueryCompiler {
 public:
    QueryCompiler(std::string_view query, BooleanQuery& code) : query_(query), code_(code) {}

    QueryError Compile() {
        NextQueryToken();
        QueryError error = Expression();
        // An open quote is looked at first, because Term has already answered it with an error of
        // its own: "abc without its closing quote would otherwise be reported as kBadFirstTerm.
        if (token_ == kOpenQuote) return QueryError::kBadEnd;
        if (error != QueryError::kNone || token_ == kEnd) return error;
        return token_ == kClose ? QueryError::kMissingLeftParenthesis : QueryError::kBadEnd;
    }

 private:
    // Signs count in their wide forms too.
    uint16_t Character() const {
        return HalfWidthOfChar(query_.substr(at_), kWidthLetters | kWidthDigits | kWidthSymbols);
    }
    void Step() { at_ += StrCharLength(query_, at_); }
    void StepOverEscaped() {
        if (Character() == '\\') Step();
        Step();
    }
    bool EndsTerm() const {
        return at_ == query_.size() ||
               (Character() < 0x80 &&
                std::string_view("&|!() ").find(static_cast<char>(Character())) != std::string_view::npos);
    }

    Word ReadTerm() {
        size_t start = at_;
        while (!EndsTerm() && Character() != '"') StepOverEscaped();
        bool quoted = !EndsTerm();
        if (quoted) {
            Step();
            for (start = at_; Character() != '"'; StepOverEscaped()) {
                if (at_ == query_.size()) return kOpenQuote;
            }
        }
        term_ = {static_cast<int>(start), static_cast<int>(at_ - start), quoted};
        if (quoted) Step();
        return kTerm;
    }

    Word ReadToken() {
        while (at_ < query_.size() && TextIsSpace(query_, at_)) Step();
        if (at_ == query_.size()) return kEnd;
        // After an operand, a blank means "and": for a b this returns kAnd without moving on, and
        // the next call, which no longer follows an operand, reads b. The sign ! is left in place
        // likewise, so a !b reads as a & !b.
        bool followsOperand = token_ == kTerm || token_ == kClose;
        constexpr std::pair<char, Word> kSigns[] = {
            {'(', kOpen}, {')', kClose}, {'&', kAnd}, {'|', kOr}, {'!', kNot}};
        for (auto [sign, word] : kSigns) {
            if (Character() != sign || (word == kNot && followsOperand)) continue;
            Step();
            return word;
        }
        return followsOperand ? kAnd : ReadTerm();
    }
    void NextQueryToken() { token_ = ReadToken(); }

    QueryError Term(QueryError missing) {
        bool negated = token_ == kNot;
        if (negated) {
            code_.push_back(kNegated);
            NextQueryToken();
        }
        if (token_ == kTerm) {
            code_.insert(code_.end(), {kTerm, term_.start, term_.length, term_.quoted});
        } else if (token_ == kOpen) {
            NextQueryToken();
            // Whatever goes wrong inside is reported as kBadInParentheses, so () gives that and
            // not kBadFirstTerm.
            if (Expression() != QueryError::kNone) return QueryError::kBadInParentheses;
            if (token_ != kClose) return QueryError::kMissingRightParenthesis;
        } else {
            return missing;
        }
        NextQueryToken();
        if (negated) code_.push_back(kNot);
        return QueryError::kNone;
    }

    QueryError Expression() {
        QueryError error = Term(QueryError::kBadFirstTerm);
        while (error == QueryError::kNone && (token_ == kAnd || token_ == kOr)) {
            code_.insert(code_.end(), {token_, 0});
            // An index and not a pointer, since code_ may move as it grows. The skip is filled in
            // once the operand's length is known and counts from its own slot: in a&b the slot is
            // 5 and the code ends at 10, so the skip is 5.
            size_t skipAt = code_.size() - 1;
            NextQueryToken();
            error = Term(QueryError::kBadOperand);
            code_[skipAt] = static_cast<int>(code_.size() - skipAt);
        }
        return error;
    }

    std::string_view query_;
    BooleanQuery& code_;
    size_t at_ = 0;
    Word token_ = kEnd;
    QueryTerm term_;
};

QueryTerm TermAt(std::span<const int> code, size_t at) { return {code[at], code[at + 1], code[at + 2] != 0}; }

// At one level just the leftmost term is read in place; right operands go through a recursive
// call. That term waits in `pending`, so that the right operands are appended before it.
bool Collect(std::span<const int> code, bool collects, const TermTest& test,
             std::vector<QueryTerm>& matched) {
    bool result = false;
    std::optional<QueryTerm> pending;
    auto takePending = [&] {
        if (pending && collects) matched.push_back(*pending);
        pending.reset();
    };
    for (size_t at = 0; at < code.size() && code[at] != kEnd;) {
        int word = code[at++];
        if (word == kTerm) {
            result = test(TermAt(code, at));
            if (result) pending = TermAt(code, at);
            at += kTermWords;
        } else if (word == kAnd || word == kOr) {
            auto skip = static_cast<size_t>(code[at]);
            bool right = Collect(code.subspan(at + 1, skip - 1), collects, test, matched);
            result = word == kAnd ? result && right : result || right;
            // After a failed "and" the term keeps waiting. In !(a & b) the closing kNot then turns
            // collecting on again before the term is taken at the end.
            if (result || word == kOr) takePending();
            at += skip;
        } else {
            collects = !collects;
            if (word == kNot) result = !result;
        }
    }
    takePending();
    return result;
}

}  // namespace

QueryError CompileBooleanQuery(std::string_view query, BooleanQuery& code) {
    code.clear();
    QueryError error = QueryCompiler(query, code).Compile();
    if (error != QueryError::kNone) code.clear();
    code.push_back(kEnd);
    return error;
}

bool EvalBooleanQuery(const BooleanQuery& code, const TermTest& test) {
    bool result = false;
    for (size_t at = 0; at < code.size() && code[at] != kEnd;) {
        int word = code[at++];
        if (word == kTerm) {
            result = test(TermAt(code, at));
            at += kTermWords;
        } else if (word == kAnd || word == kOr) {
            // False decides an "and", true an "or". If it is undecided, the right operand alone
            // gives the answer and may simply overwrite `result`. kNegated needs no branch here,
            // as the kNot behind the operand does the turning.
            bool isDecided = result == (word == kOr);
            at += isDecided ? static_cast<size_t>(code[at]) : 1;
        } else if (word == kNot) {
            result = !result;
        }
    }
    return result;
}

bool MatchBooleanQuery(const BooleanQuery& code, const TermTest& test, std::vector<QueryTerm>& matched) {
    return Collect(code, true, test, matched);
}

}  // namespace player
