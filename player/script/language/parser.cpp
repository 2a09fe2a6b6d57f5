/*
 * Compiles tokens to stack code in one pass, each routine emitting instructions as it recognizes
 * its piece of the grammar. ExprParse builds a Parser, whose constructor filters the tokens;
 * ParseExpression or ParseStatements then fills code_ and pool_, and Assemble joins both with a
 * header and the token stream. An expression leaves one value on the stack, while a statement
 * leaves the stack as it found it, which is what lets jumps leave nested statements without
 * cleaning up. Forward jumps are emitted with operand 0 and patched once their target is reached.
 * Parsing stops at an error, though a caller may replace it with a more fitting one.
 */
#include "player/script/language/parser.h"

#include <algorithm>
#include <charconv>

#include "player/script/language/function_table.h"

namespace player {

namespace {

// The largest size_t, which no index into code_ reaches. It marks "no enclosing loop" in
// continueTarget_ and "no jump yet" in Comparison.
constexpr size_t kNoPlace = ~size_t{0};
constexpr int kDeepest = 2000;  // levels of the descent; each "else if" of a chain is one

// Takes four bytes in the block. Depending on the opcode, the operand is a small value, a token
// kind, an offset in the block or an index into code_.
struct Instruction {
    Opcode opcode = Opcode::kEnd;
    uint16_t operand = 0;
};

// Recursive descent over the tokens. Every routine returns false on an error, which error_ then holds.
class Parser {
 public:
    Parser(NodeId icon, const TokenizedSource& source, bool inCalculation)
        : icon_(icon), source_(source), inCalculation_(inCalculation) {
        pool_.Zeros(6);  // the header comes later
        // After this loop tokens_ has no blanks and no two line ends in a row, so one token of
        // lookahead is enough to see what follows a line end. The token list must close with kEnd,
        // since the skipping routines stop there.
        for (const SourceToken& token : source.tokens) {
            bool repeatedLineEnd =
                token.kind == Token::kLineEnd && !tokens_.empty() && tokens_.back().kind == Token::kLineEnd;
            if (!IsBlankToken(token.kind) && !repeatedLineEnd) tokens_.push_back(token);
        }
    }

    // An empty text is a valid expression: its code is the lone kEnd that Assemble adds.
    bool ParseExpression() { return Kind() == Token::kEnd || (Expression() && AtEnd()); }
    bool ParseStatements() {
        if (!StatementList()) return false;
        if (Kind() == Token::kLineEnd) Advance();
        return AtEnd();
    }

    ScriptError error() const { return error_; }
    // The end of the text stands for all of it.
    SourcePart errorPart(size_t textLength) const {
        const SourceToken& token = tokens_[errorAt_];
        return token.kind == Token::kEnd ? SourcePart{0, textLength} : token.source;
    }

    // No bytes when the block would be too long.
    Bytes Assemble() {
        // Call this once, after a successful parse. For an empty expression the pool's 6 header
        // bytes are padded to 8, so codeStart is 8 and is stored as 2, and tokensStart is 8 + 4 =
        // 12.
        Emit(Opcode::kEnd);
        while (pool_.size() % 4 != 0) pool_.U8(0);
        size_t codeStart = pool_.size();
        size_t tokensStart = codeStart + 4 * code_.size();
        size_t length = tokensStart + source_.stream.size();
        if (length > kCodeLimit) return {};
        for (Instruction instruction : code_) {
            pool_.U16(static_cast<uint16_t>(instruction.opcode));
            pool_.U16(instruction.operand);
        }
        pool_.Raw(source_.stream);
        pool_.PatchU16(0, static_cast<uint16_t>(length));
        pool_.PatchU16(2, static_cast<uint16_t>(codeStart / 4));
        pool_.PatchU16(4, static_cast<uint16_t>(tokensStart));
        return pool_.Take();
    }

 private:
    // --- Tokens ---

    const SourceToken& Current() const { return tokens_[at_]; }
    // Looking past the end yields the last token, so callers may peek without checking the range.
    Token Kind(size_t ahead = 0) const { return tokens_[std::min(at_ + ahead, tokens_.size() - 1)].kind; }
    void Advance() {
        // Stays on the last token, which keeps at_ a valid index however often this is called.
        if (at_ + 1 < tokens_.size()) ++at_;
    }
    bool Accept(Token kind) {
        if (Kind() != kind) return false;
        Advance();
        return true;
    }
    bool Expect(Token kind, ScriptError otherwise) { return Accept(kind) || Fail(otherwise); }
    bool AtEnd() { return Kind() == Token::kEnd || Fail(ScriptError::kSyntax); }
    bool Fail(ScriptError error) { return FailAt(at_, error); }
    // Overwrites an error that is already held. Operand and ListElement rely on this to restate
    // what a deeper routine reported.
    bool FailAt(size_t token, ScriptError error) {
        error_ = error;
        errorAt_ = token;
        return false;
    }

    // Every ring of routines that call each other goes through here.
    bool Descend(bool (Parser::*parse)()) {
        // Gives up with an error before deep nesting can exhaust the native stack. The count is
        // taken back after a failed parse too.
        if (depth_ == kDeepest) return Fail(ScriptError::kTooComplex);
        ++depth_;
        bool whole = (this->*parse)();
        --depth_;
        return whole;
    }
    bool Expression() { return Descend(&Parser::AssignmentOrLogical); }
    bool IconOperand() { return Descend(&Parser::Unary); }
    bool Statement() { return Descend(&Parser::StatementByKind); }

    // --- Code ---

    size_t Emit(Opcode opcode, size_t operand = 0) {
        // Operands are cut to 16 bits without a check here; the size of the whole block is tested
        // only in Assemble. The returned index is what JumpHere needs later.
        code_.push_back({opcode, static_cast<uint16_t>(operand)});
        return code_.size() - 1;
    }
    size_t Emit(Opcode opcode, Token token) { return Emit(opcode, static_cast<size_t>(token)); }
    void EmitText(Opcode opcode, std::string_view text) {
        // The offset counts from the start of the block, because the pool already begins with the
        // header's bytes: the first constant lies at 6. It must be read before the text is
        // written.
        Emit(opcode, pool_.size());
        pool_.ZeroEnded(text);
    }
    void EmitVariable(Opcode opcode, const SourceToken& variable) {
        Emit(opcode, pool_.size());
        pool_.Text(source_.TextOf(variable));
    }
    void EmitCall(int count, uint16_t id) {
        // A call needs two numbers but an instruction has one operand, so the count and the id go
        // to the pool as four bytes.
        Emit(Opcode::kCall, pool_.size());
        pool_.U16(static_cast<uint16_t>(count));
        pool_.U16(id);
    }
    // The count may be negative, as in RepeatTo, and then keeps its bit pattern: -1 becomes 65535.
    void EmitDuplicate(int cells) { Emit(Opcode::kDuplicate, static_cast<uint16_t>(cells)); }
    // Targets are indexes of instructions, not byte offsets. The jump lands on whatever is emitted
    // next, so call this before emitting the target.
    void JumpHere(size_t jump) { code_[jump].operand = static_cast<uint16_t>(code_.size()); }

    // --- Expressions ---

    bool AssignmentOrLogical() {
        // A target needs a reference where an operand needs a value, and the two use different
        // opcodes. The choice must therefore be made by looking ahead, before anything is emitted.
        if (Kind() != Token::kVariable || !AssignmentFollows()) return Logical();
        bool hasSubscript = false;
        return Target(hasSubscript) && Assignment(hasSubscript);
    }

    // From the ":=" on.
    bool Assignment(bool hasSubscript) {
        size_t operatorAt = at_;
        if (!Expect(Token::kAssign, ScriptError::kAssignmentExpected)) return false;
        // Parsing a whole expression on the right makes a := b := 3 group to the right: both
        // references are pushed, then 3, then two stores, the inner one leaving its value for the
        // outer.
        if (!Operand(operatorAt, &Parser::Expression)) return false;
        Emit(hasSubscript ? Opcode::kSetElement : Opcode::kAssignReference);
        return true;
    }

    // What follows an operator: when nothing does, the operator is to blame.
    bool Operand(size_t operatorAt, bool (Parser::*parse)()) {
        if ((this->*parse)()) return true;
        // In "1 + 2 *" the missing operand is first blamed on "*". The outer call for "+" then
        // sees kOperandMissing instead of kExpressionExpected and leaves the position alone.
        bool isMissing = error_ == ScriptError::kExpressionExpected;
        return isMissing ? FailAt(operatorAt, ScriptError::kOperandMissing) : false;
    }

    bool Logical() {
        if (!Comparison()) return false;
        // Both operators have the same rank and group to the left. With one instruction per
        // operand, a | b & c becomes a, kOrJump 3, b, kAndJump 5, c, so the first jump lands on
        // the second one.
        while (Kind() == Token::kAnd || Kind() == Token::kOr) {
            size_t operatorAt = at_;
            size_t jump = Emit(Kind() == Token::kAnd ? Opcode::kAndJump : Opcode::kOrJump);
            Advance();
            if (!Operand(operatorAt, &Parser::Comparison)) return false;
            JumpHere(jump);
        }
        return true;
    }

    // x > 1 & < 10 compares one value several times.
    bool Comparison() {
        if (!Concatenation()) return false;
        if (!IsComparisonToken(Kind())) return true;
        // The compared value stays on the stack below each result. x > 1 & < 10 becomes x, 1,
        // kCompare, kAndJump 6, 10, kCompare, and instruction 6 is the kDropSecond that removes x
        // whether or not the jump was taken.
        size_t jump = kNoPlace;
        for (;;) {
            size_t operatorAt = at_;
            Token op = Kind();
            Advance();
            if (!Operand(operatorAt, &Parser::Concatenation)) return false;
            Emit(Opcode::kCompare, op);
            if (jump != kNoPlace) JumpHere(jump);
            // The second token decides: in x > 1 & y the "&" has no comparison sign after it, so
            // it is left for Logical.
            bool goesOn = (Kind() == Token::kAnd || Kind() == Token::kOr) && IsComparisonToken(Kind(1));
            if (!goesOn) break;
            jump = Emit(Kind() == Token::kAnd ? Opcode::kAndJump : Opcode::kOrJump);
            Advance();
        }
        Emit(Opcode::kDropSecond);
        return true;
    }

    bool Binary(std::initializer_list<Token> operators, bool (Parser::*operand)()) {
        // Emitting the operator right after its right operand groups to the left: 8 - 3 - 2 gives
        // 3, and 2 ** 3 ** 2 gives 64. Callers pass the next higher rank as the operand.
        if (!(this->*operand)()) return false;
        while (std::ranges::find(operators, Kind()) != operators.end()) {
            size_t operatorAt = at_;
            Token op = Kind();
            Advance();
            if (!Operand(operatorAt, operand)) return false;
            Emit(Opcode::kBinary, op);
        }
        return true;
    }
    bool Concatenation() { return Binary({Token::kConcat}, &Parser::Sum); }
    bool Sum() { return Binary({Token::kPlus, Token::kMinus}, &Parser::Product); }
    bool Product() { return Binary({Token::kTimes, Token::kDivide}, &Parser::Power); }
    bool Power() { return Binary({Token::kPower}, &Parser::Unary); }

    bool Unary() {
        // A sign binds tighter than "**", since Power takes its operands from here: -2 ** 2 is 4.
        // Primary follows the sign, so a second sign in a row is an error.
        Token op = Kind();
        if (op != Token::kPlus && op != Token::kMinus && op != Token::kNot) return Primary();
        Advance();
        if (!Primary()) return false;
        Emit(Opcode::kUnary, op);
        return true;
    }

    bool Primary() {
        const SourceToken& token = Current();
        std::string_view text = source_.TextOf(token);
        switch (token.kind) {
            case Token::kInteger: {
                int32_t number = 0;
                std::from_chars(text.data(), text.data() + text.size(), number);
                EmitInteger(number);
                break;
            }
            case Token::kReal: {
                double number = 0;
                std::from_chars(text.data(), text.data() + text.size(), number, std::chars_format::fixed);
                Emit(Opcode::kReal, pool_.size());
                pool_.F64(number);
                break;
            }
            case Token::kString: EmitText(Opcode::kText, text); break;
            case Token::kStringHigh: EmitText(Opcode::kHighText, text); break;
            case Token::kStringForeign: EmitText(Opcode::kForeignText, text); break;
            case Token::kSymbol: EmitText(Opcode::kSymbol, text); break;
            case Token::kFalse:
            case Token::kOff: Emit(Opcode::kSmall, 0); break;
            case Token::kTrue:
            case Token::kOn: Emit(Opcode::kSmall, 1); break;
            // Brackets, variables, calls, tests and lists move past their own tokens and return
            // directly. Only the operands of a single token reach the shared Advance below.
            case Token::kOpen:
                Advance();
                return Expression() && Expect(Token::kClose, ScriptError::kMissingClose);
            case Token::kVariable: return Variable();
            case Token::kFunction: return Call();
            case Token::kTest: return Test();
            case Token::kOpenBracket: return List();
            default: return Fail(ScriptError::kExpressionExpected);
        }
        Advance();
        return true;
    }

    void EmitInteger(int32_t number) {
        // Values from -32768 to 32767 fit the operand. 40000 would turn into -25536 when cast, so
        // the comparison fails and the number goes to the pool as four bytes.
        if (number == static_cast<int16_t>(number)) {
            Emit(Opcode::kSmall, static_cast<uint16_t>(number));
        } else {
            Emit(Opcode::kInteger, pool_.size());
            pool_.I32(number);
        }
    }

    static bool HasIconAtRunTime(std::string_view reference) {
        // Needs a text of at least four bytes. A nonzero byte at 2 or 3 means that an operand
        // giving the icon follows the variable in the tokens.
        return reference[2] != 0 || reference[3] != 0;
    }

    // The variable itself, without subscripts.
    bool VariableAlone(bool asReference) {
        // This reference stays valid while the icon's operand is parsed, because tokens_ no longer
        // changes after construction.
        const SourceToken& token = Current();
        bool iconAtRunTime = HasIconAtRunTime(source_.TextOf(token));
        size_t variableAt = at_;
        Advance();
        // The icon's code comes before the variable's instruction, so its value is already on the
        // stack when that instruction runs.
        if (iconAtRunTime && !Operand(variableAt, &Parser::IconOperand)) return false;
        EmitVariable(asReference ? (iconAtRunTime ? Opcode::kIconReference : Opcode::kReference)
                                 : (iconAtRunTime ? Opcode::kIconVariable : Opcode::kVariable),
                     token);
        return true;
    }

    bool Variable() {
        bool hasSubscript = false;
        if (!VariableAlone(false) || !Subscripts(hasSubscript)) return false;
        if (hasSubscript) Emit(Opcode::kGetElement);
        return true;
    }
    // Leaves a reference, or a container and an index.
    bool Target(bool& hasSubscript) { return VariableAlone(true) && Subscripts(hasSubscript); }

    // Leaves out the instruction that would use the last subscript.
    bool Subscripts(bool& hasSubscript) {
        while (Accept(Token::kOpenBracket)) {
            do {
                // Each new subscript first applies the one before it. x[1, 2] and x[1][2] both
                // give x, 1, kGetElement, 2; Variable then adds another kGetElement, while an
                // assignment ends in kSetElement. The flag must be false on entry.
                if (hasSubscript) Emit(Opcode::kGetElement);
                hasSubscript = true;
                if (!Expression()) return false;
            } while (Accept(Token::kListSeparator));
            if (!Expect(Token::kCloseBracket, ScriptError::kInvalidSubscript)) return false;
        }
        return true;
    }

    // Whether the variable here, with its icon and subscripts, stands before a ":=".
    bool AssignmentFollows() const { return tokens_[SkipOperand(at_, 0)].kind == Token::kAssign; }
    // Follows the grammar of Unary and Primary without emitting or reporting anything, and returns
    // the index after the operand. A change to the syntax of operands must be made here as well,
    // or assignments will be mistaken for comparisons and the reverse.
    size_t SkipOperand(size_t at, int depth) const {
        if (depth == kDeepest) return at;  // parsing it will fail
        Token kind = tokens_[at].kind;
        if (kind == Token::kPlus || kind == Token::kMinus || kind == Token::kNot) kind = tokens_[++at].kind;
        if (kind == Token::kEnd) return at;
        if (kind == Token::kOpen || kind == Token::kOpenBracket) return SkipBrackets(at);
        ++at;
        if (kind == Token::kFunction || kind == Token::kTest) {
            return tokens_[at].kind == Token::kOpen ? SkipBrackets(at) : at;
        }
        if (kind != Token::kVariable) return at;
        if (HasIconAtRunTime(source_.TextOf(tokens_[at - 1]))) at = SkipOperand(at, depth + 1);
        while (tokens_[at].kind == Token::kOpenBracket) at = SkipBrackets(at);
        return at;
    }
    size_t SkipBrackets(size_t at) const {
        // Start on an opening bracket. Round and square ones count alike, so a mismatch passes
        // here and is reported by the real parse; an unclosed bracket ends at kEnd, which is no
        // ":=".
        for (int depth = 0; tokens_[at].kind != Token::kEnd; ++at) {
            Token kind = tokens_[at].kind;
            if (kind == Token::kOpen || kind == Token::kOpenBracket) ++depth;
            if ((kind == Token::kClose || kind == Token::kCloseBracket) && --depth == 0) return at + 1;
        }
        return at;
    }

    bool Test() {
        Advance();
        if (!Expect(Token::kOpen, ScriptError::kMissingOpen) || !Expression()) return false;
        // Both ways leave exactly one value. test(x, 7) becomes x, kFalseJump 4, 7, kJump 5, 0:
        // without a third argument, the false way yields 0.
        size_t toElse = Emit(Opcode::kFalseJump);
        if (!Expect(Token::kListSeparator, ScriptError::kTestArguments) || !Expression()) return false;
        size_t toEnd = Emit(Opcode::kJump);
        JumpHere(toElse);
        if (!Accept(Token::kListSeparator)) {
            Emit(Opcode::kSmall, 0);
        } else if (!Expression()) {
            return false;
        }
        JumpHere(toEnd);
        return Expect(Token::kClose, ScriptError::kMissingClose);
    }

    bool List() {
        Advance();
        if (Accept(Token::kCloseBracket)) {
            Emit(Opcode::kNewList);
            return true;
        }
        if (Accept(Token::kColon)) {
            Emit(Opcode::kNewPropertyList);
            return Expect(Token::kCloseBracket, ScriptError::kInvalidList);
        }
        // The container is created before its elements, so that each one can be added as soon as
        // its code has run. The index is kept because code_ may move as it grows.
        size_t listAt = Emit(Opcode::kNewList);
        bool hasNames = false;
        for (bool isFirst = true;; isFirst = false) {
            if (!ListElement()) return false;
            // The first element settles the kind of list, and the instruction already emitted is
            // changed to match. After that [a: 1, 2] fails for want of a colon, and [1, 2: 3]
            // fails at its colon.
            if (isFirst && Kind() == Token::kColon) {
                hasNames = true;
                code_[listAt].opcode = Opcode::kNewPropertyList;
            }
            if (hasNames && !(Expect(Token::kColon, ScriptError::kInvalidList) && ListElement()))
                return false;
            Emit(hasNames ? Opcode::kAddProperty : Opcode::kAppend);
            if (!Accept(Token::kListSeparator))
                return Expect(Token::kCloseBracket, ScriptError::kMissingBracket);
        }
    }
    bool ListElement() {
        if (Expression()) return true;
        // Renaming the error also keeps an outer Operand from moving it: in 1 + [2,] the blame
        // stays inside the list, not on the "+".
        return error_ == ScriptError::kExpressionExpected ? FailAt(errorAt_, ScriptError::kInvalidList)
                                                          : false;
    }

    // --- Calls ---

    // What a function takes; outside functions have no limit.
    struct Signature {
        uint16_t id = 0;
        bool isSystem = false;
        int required = 0;
        int limit = kNoArgumentLimit;
    };

    bool Call() {
        size_t functionAt = at_;
        Signature function;
        function.id = LoadU16(reinterpret_cast<const uint8_t*>(source_.TextOf(Current()).data()));
        function.isSystem = IsSysFunc(function.id);
        if (function.isSystem) {
            bool onlyInCalculations = kSysFuncTable[function.id - kFirstSysFunc].context == kCalculationOnly;
            if (onlyInCalculations && !inCalculation_) return Fail(ScriptError::kCalculationFunction);
            function.required = SysFuncMinArgs(function.id);
            function.limit = SysFuncMaxArgs(function.id);
        } else {
            // For an outside function the host supplies the count, and a negative one means that
            // it does not know the function.
            function.required = GetScriptHost().ExternalArgumentCount(icon_, function.id);
            if (function.required < 0) return Fail(ScriptError::kUnknownExternal);
        }
        Advance();
        if (!Expect(Token::kOpen, ScriptError::kMissingOpen)) return false;
        int count = 0;
        if (Kind() != Token::kClose) {
            do {
                // Checked before the argument is parsed, so the error points at the first one too
                // many. Too few arguments have no token of their own, and the function's name is
                // blamed instead.
                if (count == function.limit) return Fail(ScriptError::kTooManyArguments);
                if (!Argument(function, count++)) return false;
            } while (Accept(Token::kListSeparator));
        }
        if (!Expect(Token::kClose, ScriptError::kMissingClose)) return false;
        if (count < function.required && !IsForgiven(function)) {
            return FailAt(functionAt, ScriptError::kTooFewArguments);
        }
        EmitCall(count, function.id);
        return true;
    }

    // The library itself checks the number of arguments when it is there.
    bool IsForgiven(const Signature& function) const {
        return !function.isSystem && GetScriptHost().ExternalLibraryIsThere(icon_, function.id);
    }

    bool Argument(const Signature& function, int number) {
        // Only an argument with a comma after it can be left out: f(, 5) passes 0 and 5, but f(5,)
        // fails for want of an expression. This comes before the check for a reference, which a
        // left-out argument thus escapes.
        if (Kind() == Token::kListSeparator) {  // left out
            Emit(Opcode::kSmall, 0);
            return true;
        }
        ValueType type = function.isSystem ? SysFuncArgType(function.id, number)
                                           : GetScriptHost().ExternalArgumentType(icon_, function.id, number);
        if (type == ValueType::kReference) {
            // Takes the bare variable, so a subscript after it fails in Call, where a comma or the
            // closing bracket is expected. Beyond the required arguments, anything but a variable
            // is parsed as an ordinary value.
            if (Kind() == Token::kVariable) return VariableAlone(true);
            if (number < function.required) return Fail(ScriptError::kArgumentNotVariable);
        }
        return Expression();
    }

    // --- Statements ---

    static bool BeginsStatement(Token kind) {
        switch (kind) {
            case Token::kVariable:
            case Token::kFunction:
            case Token::kTest:
            case Token::kIf:
            case Token::kRepeat:
            case Token::kExit:
            case Token::kNext: return true;
            default: return false;
        }
    }

    // Leaves the line end before whatever begins no statement to the caller.
    bool StatementList() {
        // The line end is taken only when a statement follows. In an empty block it thus remains
        // for Block, which needs one before "else" or "end".
        if (Kind() == Token::kLineEnd && BeginsStatement(Kind(1))) Advance();
        if (!BeginsStatement(Kind())) return true;
        for (;;) {
            if (!Statement()) return false;
            if (Kind() != Token::kLineEnd || !BeginsStatement(Kind(1))) return true;
            Advance();
        }
    }

    // The lines of an "if", "else" or "repeat", with the line end before the word that ends them.
    bool Block() {
        // The current token is looked at after the statements are parsed, so a text that stops
        // inside the block is reported as a missing "end".
        return StatementList() && Expect(Token::kLineEnd, Kind() == Token::kEnd ? ScriptError::kEndMissing
                                                                                : ScriptError::kSyntax);
    }

    bool StatementByKind() {
        switch (Kind()) {
            case Token::kIf: return If();
            case Token::kRepeat: return Repeat();
            case Token::kExit:
                Advance();
                if (Accept(Token::kRepeat)) return LeaveLoop();
                Emit(Opcode::kEnd);
                return true;
            case Token::kNext:
                Advance();
                if (!Expect(Token::kRepeat, ScriptError::kRepeatMissing)) return false;
                // "repeat" has just been consumed, so the token before the current one is the word
                // to blame.
                if (continueTarget_ == kNoPlace) return FailAt(at_ - 1, ScriptError::kOutsideLoop);
                // The loop's top is already known, so this jump needs no patching, unlike those
                // that LeaveLoop collects.
                Emit(Opcode::kJump, continueTarget_);
                return true;
            case Token::kVariable: {
                bool hasSubscript = false;
                if (!Target(hasSubscript) || !Assignment(hasSubscript)) return false;
                break;
            }
            case Token::kFunction:
                if (!Call()) return false;
                break;
            case Token::kTest:
                if (!Test()) return false;
                break;
            default: return Fail(ScriptError::kNoStatement);
        }
        // Assignments, calls and tests each leave a value that nobody uses; without this drop the
        // stack would grow with each round of a loop. The cases that leave nothing return before
        // it.
        Emit(Opcode::kDrop);
        return true;
    }

    bool LeaveLoop() {
        if (continueTarget_ == kNoPlace) return FailAt(at_ - 1, ScriptError::kOutsideLoop);
        // The end of the loop is not known yet; Body patches the jump when it gets there.
        exits_.push_back(Emit(Opcode::kJump));
        return true;
    }

    bool If() {
        Advance();
        if (!Expression() || !Expect(Token::kThen, ScriptError::kThenMissing)) return false;
        size_t toElse = Emit(Opcode::kFalseJump);
        // A line end after "then" opens a block that needs "end if", unless an "else" takes over.
        // Otherwise one statement follows on the same line, and no "end if" belongs to it.
        if (Kind() == Token::kLineEnd) {
            if (!Block()) return false;
            if (Kind() == Token::kElse) return Else(toElse);
            JumpHere(toElse);
            return EndOf(Token::kIf, ScriptError::kIfMissing);
        }
        if (!Statement()) return false;
        // The line end is consumed only when "else" comes next; otherwise it must remain to
        // separate this statement from the following one.
        if (Kind() == Token::kLineEnd && Kind(1) == Token::kElse) Advance();
        if (Kind() == Token::kElse) return Else(toElse);
        JumpHere(toElse);
        return true;
    }

    bool Else(size_t toElse) {
        Advance();
        // This jump has to come before the false branch's target, or the "then" part would run on
        // into the "else" part. With y := 1 and y := 2 as the branches of if x, kFalseJump goes to
        // 7 and this jump, at 6, goes to 11.
        size_t toEnd = Emit(Opcode::kJump);
        JumpHere(toElse);
        if (Kind() == Token::kLineEnd) {
            if (!Block() || !EndOf(Token::kIf, ScriptError::kIfMissing)) return false;
        } else if (!Statement()) {
            return false;
        }
        JumpHere(toEnd);
        return true;
    }

    bool EndOf(Token word, ScriptError otherwise) {
        return Expect(Token::kEndWord, ScriptError::kEndMissing) && Expect(word, otherwise);
    }

    bool Repeat() {
        Advance();
        // The outer loop's state is set aside so that Body patches this loop's exits alone. It is
        // put back after a failure as well.
        size_t outerTarget = std::exchange(continueTarget_, kNoPlace);
        std::vector<size_t> outerExits = std::exchange(exits_, {});
        bool whole = false;
        if (Accept(Token::kWhile)) {
            whole = RepeatWhile();
        } else if (Accept(Token::kWith)) {
            whole = RepeatWith();
        } else {
            Fail(ScriptError::kWhileOrWithMissing);
        }
        continueTarget_ = outerTarget;
        exits_ = std::move(outerExits);
        return whole;
    }

    bool RepeatWhile() {
        // Taken before the condition, so each round and each "next repeat" works it out again.
        size_t top = code_.size();
        return Expression() && Body(top);
    }

    // The condition is on the stack. Leaves the loop's end as the next instruction.
    bool Body(size_t top) {
        exits_.push_back(Emit(Opcode::kFalseJump));
        continueTarget_ = top;
        if (Kind() != Token::kLineEnd) return Fail(ScriptError::kLineEndMissing);
        if (!Block() || !EndOf(Token::kRepeat, ScriptError::kRepeatMissing)) return false;
        // The jump back must be emitted before the exits are patched; otherwise they would land on
        // it and the loop could not be left.
        Emit(Opcode::kJump, top);
        for (size_t jump : exits_) JumpHere(jump);
        return true;
    }

    bool RepeatWith() {
        if (Kind() != Token::kVariable) return Fail(ScriptError::kMalformedRepeat);
        bool hasSubscript = false;
        if (!Target(hasSubscript)) return false;
        // A plain variable is one reference; a subscripted one is a container and an index. These
        // cells stay below the loop's other values until the drops after the loop, where its exits
        // land.
        int cells = hasSubscript ? 2 : 1;  // that name the loop's variable
        bool whole = false;
        if (Accept(Token::kIn)) {
            whole = RepeatIn(hasSubscript, cells);
            Emit(Opcode::kDrop);  // the counter
        } else if (Accept(Token::kAssign)) {
            whole = RepeatTo(hasSubscript, cells);
        } else {
            return Fail(ScriptError::kMalformedRepeat);
        }
        for (int i = 0; i < cells; ++i) Emit(Opcode::kDrop);
        return whole;
    }

    bool RepeatTo(bool hasSubscript, int cells) {
        // For i := 1 to 3 the code is kReference, kDuplicate 1, 1, kJump 8, then from 4 the step:
        // two duplicates, 1 and kBinary. The store at 8 serves both the start value and each step,
        // and its value is compared with 3. The store precedes the test, so i is 4 after the loop
        // has run out.
        EmitDuplicate(cells);
        if (!Expression()) return false;
        bool isDown = Accept(Token::kDown);
        if (!Expect(Token::kTo, ScriptError::kMalformedRepeat)) return false;
        size_t toStore = Emit(Opcode::kJump);
        size_t top = code_.size();
        EmitDuplicate(cells);
        // The first copy waits for the store; this second one supplies the old value for the
        // addition.
        EmitDuplicate(-cells);
        if (hasSubscript) Emit(Opcode::kGetElement);
        Emit(Opcode::kSmall, 1);
        Emit(Opcode::kBinary, isDown ? Token::kMinus : Token::kPlus);
        JumpHere(toStore);
        Emit(hasSubscript ? Opcode::kSetElement : Opcode::kAssignReference);
        // The limit's code lies inside the loop, so it is worked out again before each round.
        if (!Expression()) return false;
        Emit(Opcode::kCompare, isDown ? Token::kGreaterOrEqual : Token::kLessOrEqual);
        Emit(Opcode::kDropSecond);
        return Body(top);
    }

    bool RepeatIn(bool hasSubscript, int cells) {
        // The counter sits above the variable's cells. It is raised at the top of each round, so
        // the first round uses 1, and "next repeat" moves on to the following element.
        Emit(Opcode::kSmall, 0);
        size_t top = code_.size();
        Emit(Opcode::kSmall, 1);
        Emit(Opcode::kBinary, Token::kPlus);
        // Copies the variable's cells and the counter together for the list step, while the
        // originals remain for the next round. The list's expression is worked out anew each time.
        EmitDuplicate(cells + 1);
        if (!Expression()) return false;
        Emit(hasSubscript ? Opcode::kListStepElement : Opcode::kListStep);
        return Body(top);
    }

    NodeId icon_;
    // Held by reference, so the source must outlive the parser.
    const TokenizedSource& source_;
    bool inCalculation_;
    std::vector<SourceToken> tokens_;  // without blanks
    size_t at_ = 0;
    int depth_ = 0;
    // Starts with room for the header, followed by constants in the order in which they are
    // parsed.
    ByteWriter pool_;
    std::vector<Instruction> code_;
    size_t continueTarget_ = kNoPlace;  // the top of the innermost loop
    std::vector<size_t> exits_;         // jumps to its end
    ScriptError error_ = ScriptError::kNone;
    size_t errorAt_ = 0;
};

}  // namespace

ScriptError ExprParse(NodeId icon, const TokenizedSource& source, SourceKind kind, bool inCalculation,
                      Bytes& block, SourcePart& part) {
    // Needs at least one token. The last one's end gives the length of the text, including blanks
    // that the parser drops.
    size_t textLength = source.tokens.back().source.position + source.tokens.back().source.length;
    Parser parser(icon, source, inCalculation);
    if (!(kind == SourceKind::kExpression ? parser.ParseExpression() : parser.ParseStatements())) {
        part = parser.errorPart(textLength);
        return parser.error();
    }
    // The caller's block is written only after a successful parse; a syntax error leaves it as it
    // was, and a block that is too long leaves it empty.
    block = parser.Assemble();
    part = {0, textLength};
    return block.empty() ? ScriptError::kTooLong : ScriptError::kNone;
}

}  // namespace player
