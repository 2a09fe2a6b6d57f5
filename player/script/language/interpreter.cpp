/*
 * Runs compiled code: a block is translated into steps that point at their operands and at the
 * machine code of their handlers, and Execute goes from step to step until one of them ends the
 * run. EvalCompiled is the way in: it sets up the shared evaluation state, runs the code on the
 * free part of the stack and puts the outer state back, so evaluations can nest. Called functions
 * report errors through that state, which is looked at straight after the call. Because a call may
 * also move variables, the program is linked again before its next step.
 */
#include "player/script/language/interpreter.h"

#include <cmath>
#include <limits>
#include <type_traits>

#include "platform/system/clock.h"
#include "player/core/internal_error.h"
#include "player/script/language/function_table.h"
#include "player/script/language/names.h"
#include "player/script/language/program.h"
#include "player/script/language/script_watch.h"
#include "player/script/language/variable_table.h"
#include "player/script/values/list_object.h"

namespace player {

namespace {

ScriptHost* scriptHost = nullptr;

// Shared by all evaluations, which nest.
struct EvaluationState {
    // Set from outside through SetEvalError and by the run itself; EvalCompiled reads it at the
    // end.
    ScriptError error = ScriptError::kNone;
    // Variables and titles are resolved from this icon, and its slot completes the short icon
    // numbers in references.
    NodeId icon = 0;
    int locks = 0;      // running evaluations that may not assign
    // Brought up to date just before a step calls out, so that a nested evaluation starts above
    // the cells still in use.
    int usedCells = 0;  // of the stack, by all running evaluations
};
EvaluationState state;

// Loops ask the host now and then whether to go on: after so many turns, fewer when they call functions or make
// lists, and at the next turn when the clock says so (script_watch.h).
constexpr int kPatience = 10000;
// A turn with one call costs 21 of the 10000, so such a loop asks the host at its 477th turn
// unless the clock is sooner.
constexpr int kPatienceForCall = 20;
// A loop that only waits, as "repeat while ~MouseDown", sleeps between its turns once its patience has run out.
constexpr uint32_t kWaitingNap = 4;  // ms

// A variable's value is the first thing in its place.
static_assert(std::is_standard_layout_v<VariablePlace>);
// Steps hold the address of the value, not of its place. The cast is therefore right for variables
// only, never for a cell of the stack.
inline void MarkChanged(ScriptValue* variable) { reinterpret_cast<VariablePlace*>(variable)->NoteChanged(); }

// Integers are added, subtracted and multiplied as unsigned bits, because signed overflow is
// undefined in C++. So 2147483647 + 1 gives -2147483648.
int32_t Wrap(uint32_t number) { return static_cast<int32_t>(number); }
uint32_t Bits(const ScriptValue& value) { return static_cast<uint32_t>(value.integer()); }

// --- Steps for values of any type ---

[[gnu::noinline]] void SlowArithmetic(Token op, ScriptValue& target, const ScriptValue& a,
                                      const ScriptValue& b) {
    // The work is done in a copy because target may also be b, which must keep its value until it
    // has been read.
    ScriptValue result = a;
    ValueArithmetic(op, result, b);
    target = std::move(result);
}

// Works in place when target is the operand itself; otherwise the operand keeps its value.
[[gnu::noinline]] void Unary(Token op, ScriptValue& target, const ScriptValue& a) {
    if (&a != &target) target = a;
    ValueUnaryOp(op, target);
}

// The comparison overwrites its left operand with the answer, hence the copy. An answer that is
// not an integer counts as false.
[[gnu::noinline]] bool SlowCompare(Token op, const ScriptValue& a, const ScriptValue& b) {
    ScriptValue result = a;
    ValueCompareOp(op, result, b);
    return result.IsInteger() && result.integer() != 0;
}

// When target is also the left operand, b is appended in place, which spares copying a text that
// grows in a loop. For another target the result is built apart, since that target may be b.
[[gnu::noinline]] void Concat(ScriptValue& target, const ScriptValue& a, const ScriptValue& b) {
    if (&target == &a) {
        ValueConcat(target, b);
    } else {
        ScriptValue result = a;
        ValueConcat(result, b);
        target = std::move(result);
    }
}

// The element of a container: by its position, or by name in a property list. False when there is none.
[[gnu::noinline]] bool GetElement(const ScriptValue& container, const ScriptValue& index,
                                  ScriptValue& element) {
    const ScriptObject* object = container.object();
    // Kept apart because element may be the very cell that holds the container or the index; both
    // must last until the lookup is over.
    ScriptValue found;
    bool exists = object != nullptr &&
                  (object->IsPropertyKind() ? ObjectGetProperty(*object, index, found)
                                            : object->GetAt(ValueToInteger(index), found)) == ErrorCode::kOk;
    element = std::move(found);
    return exists;
}

// Without an object nothing happens, and a position or name that the object refuses is dropped: no
// error code is passed on.
[[gnu::noinline]] void SetElement(const ScriptValue& container, const ScriptValue& index,
                                  const ScriptValue& value) {
    ScriptObject* object = container.object();
    if (object == nullptr) return;
    if (object->IsPropertyKind()) {
        (void)ObjectPutProperty(*object, index, value);
    } else {
        (void)object->SetAt(ValueToInteger(index), value);
    }
}

// --- Variables of icons that are worked out while the code runs ---

struct IconVariable {
    NodeId icon = 0;  // 0: no such icon or variable
    uint16_t id = 0;
};

// Takes a title or an icon number and gives the icon together with the number that the variable
// has there. For a library icon, titles are searched from the host's variable context if there is
// one. Every failure comes back as icon 0, which the callers test.
IconVariable FindIconVariable(const ScriptValue& value, uint16_t id) {
    ScriptHost& host = GetScriptHost();
    IconVariable found{0, id};
    NodeId context = host.IconIsInLibrary(state.icon) ? host.VariableContext() : 0;
    NodeId searchedFrom = context != 0 ? context : state.icon;
    if (value.IsString()) {
        if (ExprFindIcon(searchedFrom, value.text(), found.icon) != ScriptError::kNone) return {};
    } else {
        found.icon = static_cast<NodeId>(ValueToInteger(value));
        if (!host.IconIsValid(found.icon)) return {};
    }
    // User variables are numbered for each file, so the number is translated when the icon lies in
    // another slot. System and run-time variables keep theirs.
    if (SlotOf(found.icon) != SlotOf(state.icon) && ClassifyVariableId(id) == VariableClass::kUser) {
        found.id = host.TranslateVariableId(state.icon, id, found.icon);
    }
    return found.id == 0 ? IconVariable() : found;
}

ScriptValue GetOfIcon(const ScriptValue& icon, uint16_t id) {
    IconVariable found = FindIconVariable(icon, id);
    return found.icon == 0 ? ScriptValue() : GetVariable(state.icon, found.icon, found.id);
}

// A reference has room only for the icon's number, and OwnerOf adds the slot of the running icon.
// An icon in another slot would come back as a different one, so it gives the empty value instead.
ScriptValue ReferToIcon(const ScriptValue& icon, uint16_t id) {
    IconVariable found = FindIconVariable(icon, id);
    if (found.icon == 0 || SlotOf(found.icon) != SlotOf(state.icon)) return {};
    return VariableReference{found.id, 0, NumberOf(found.icon)};
}

// Number 0 means that no icon was named, and must stay 0 rather than become an id in the running
// icon's slot.
NodeId OwnerOf(VariableReference reference) {
    return reference.icon == 0 ? 0 : MakeId(SlotOf(state.icon), reference.icon);
}

// The arguments lie side by side, and the result replaces the first. Even a call without arguments
// therefore needs one cell.
void CallFunction(const StepSite& site, ScriptValue* arguments) {
    ScriptValue result;
    if (IsSysFunc(site.id)) {
        result = CallSysFunc(state.icon, site.id, {arguments, site.count});
    } else {
        result = scriptHost->CallExternalFunction(state.icon, site.id, arguments, site.count);
    }
    // Texts that the arguments still held could not grow in place.
    for (int i = 1; i < site.count; ++i) arguments[i].Clear();
    *arguments = std::move(result);
}

}  // namespace

// Only the pointer is kept: the host still belongs to the caller and must outlive its use here.
void SetScriptHost(ScriptHost* host) { scriptHost = host; }
ScriptHost& GetScriptHost() { return *scriptHost; }

// Marks the innermost evaluation only. EvalCompiled restores the outer state afterwards, so an
// error of nested code reaches the outer run only if whoever started that code sets it again.
void SetEvalError(ScriptError error) { state.error = error; }
NodeId GetEvalIcon() { return state.icon; }
bool AssignmentsLocked() { return state.locks > 0; }

// A variable for which the host finds no place reads as the empty value; SetVariable ignores an
// assignment to it.
ScriptValue GetVariable(NodeId icon, NodeId owner, uint16_t id) {
    if (IsSysVar(id)) return GetSysVarValue(icon, owner, id);
    const VariablePlace* place = scriptHost->FindPlace(icon, owner, id);
    return place == nullptr ? ScriptValue() : place->value;
}

void SetVariable(NodeId icon, NodeId owner, uint16_t id, const ScriptValue& value) {
    if (IsSysVar(id)) return SetSysVarValue(icon, owner, id, value);
    VariablePlace* place = scriptHost->FindPlace(icon, owner, id);
    if (place == nullptr) return;
    place->value = value.IsCleared() ? ScriptValue(0) : value;
    place->NoteChanged();
}

// Runs programs.
class Evaluator {
 public:
    static ScriptValue Evaluate(const CompiledCode& code, int base);

 private:
    static ScriptValue Run(Program& program, int base);
    // Carries the steps out. Without a program it only gives the addresses of their machine code.
    static const void* const* Execute(Program* program, int base, ScriptValue* result);
};

ScriptValue Evaluator::Evaluate(const CompiledCode& code, int base) {
    // The outer evaluations hold the cells below base: with base 12, 28 of the 40 are left.
    int freeCells = kStackCells - base;
    // The translation stays with the code for later runs. It is made for the whole stack, so
    // whether it fits above base is tested at each run.
    if (code.program_ == nullptr) code.program_ = Program::Translate(code.block(), kStackCells);
    if (code.program_ == nullptr) {
        WriteErrorLog("script", "damaged code in icon " + std::to_string(NumberOf(state.icon)) + " \"" +
                                    scriptHost->GetIconTitle(state.icon) + '"');
        state.error = ScriptError::kInvalidCode;
        return {};
    }
    // Code that runs inside itself, or on a stack that is nearly full, gets a program of its own.
    if (!code.program_->isRunning && code.program_->stackDepth() <= freeCells)
        return Run(*code.program_, base);
    // Cells and links belong to the program, so a nested run of the same one would overwrite those
    // of the run that is waiting. This one is dropped after the run.
    std::unique_ptr<Program> own = Program::Translate(code.block(), freeCells);
    return Run(*own, base);
}

ScriptValue Evaluator::Run(Program& program, int base) {
    ScriptValue result;
    program.isRunning = true;
    // Label addresses can be taken only inside Execute, so a call without a program fetches them
    // first. Linking must precede the run, which jumps through the handlers in the steps.
    program.Link(state.icon, state.locks > 0, Execute(nullptr, 0, nullptr));
    Execute(&program, base, &result);
    // Comes after Execute has copied the result out of its cell. Without it, a program that is
    // kept would hold on to texts and lists until its next run.
    program.ClearCells();
    program.isRunning = false;
    return result;
}

const void* const* Evaluator::Execute(Program* program, int base, ScriptValue* result) {
    // Each entry of SCRIPT_STEPS needs a label with "do" before its name below; the table has the
    // order of that list.
    static const void* const kHandlers[] = {
#define STEP_ADDRESS(name) &&do##name,
        SCRIPT_STEPS(STEP_ADDRESS)
#undef STEP_ADDRESS
    };
    if (program == nullptr) return kHandlers;

    const Step* step = program->steps();
    // Compared after each call, to notice that the host has paused or changed the piece meanwhile.
    const uint32_t runState = scriptHost->runState();
    int patience = kPatience;
    ScriptWatch watch;
    // With patience at 0 the next way back asks the host. Code that runs straight on is not
    // interrupted.
    auto countSlowStep = [&] {
        if (watch.HostIsDue()) patience = 0;
    };

// There is no common loop: each handler jumps to the next itself. One that ends without a jump or
// return would fall into the handler below it.
#define GO_ON goto * step->handler
#define NEXT    \
    do {        \
        ++step; \
        GO_ON;  \
    } while (false)
#define JUMP               \
    do {                   \
        step = step->jump; \
        GO_ON;             \
    } while (false)
// A way back: endless loops must end some time.
#define LOOP                                \
    do {                                    \
        if (--patience < 0) goto isEndless; \
        JUMP;                               \
    } while (false)
// Ends a step that may have taken much time or memory.
#define NEXT_AFTER_SLOW                                \
    do {                                               \
        if (watch.IsOutOfMemory()) goto isOutOfMemory; \
        countSlowStep();                               \
        NEXT;                                          \
    } while (false)

    GO_ON;

doEnd:
    // Statements leave no value: a is null then, and the result stays empty.
    if (step->a != nullptr) *result = *step->a;
    return kHandlers;
doFail:
    // Going through 16 signed bits brings back a negative code that was stored as an id: 65535
    // becomes -1.
    state.error = static_cast<ScriptError>(static_cast<int16_t>(step->site->id));
    return kHandlers;
doRefuse:
    state.error = ScriptError::kImproperAssignment;
    return kHandlers;

doCopy:
    *step->target = *step->a;
    NEXT;
// Unlike in doCopy, the target is a variable, so a cleared value becomes 0 and the change is
// noted.
doAssignCopy:
    *step->target = *step->a;
    if (step->target->IsCleared()) step->target->SetInteger(0);
    MarkChanged(step->target);
    NEXT;
// Takes the value out of its source, which must not be read again before it is set anew.
doAssignMove:
    *step->target = std::move(*step->a);
    if (step->target->IsCleared()) step->target->SetInteger(0);
    MarkChanged(step->target);
    NEXT;

// Two integers or two reals are handled here; everything else, even a mix such as 1 + 2.5, goes to
// SlowArithmetic. The target may be one of the operands, since both are read before it is written.
// ofIntegers is a whole setter call because quotients and powers of integers are stored as reals.
#define ARITHMETIC(name, token, ofIntegers, ofReals, mark)  \
    do ##name : {                                           \
            const ScriptValue& a = *step->a;                \
            const ScriptValue& b = *step->b;                \
            if (ScriptValue::BothIntegers(a, b)) {          \
                step->target->ofIntegers;                   \
            } else if (ScriptValue::BothReals(a, b)) {      \
                step->target->SetReal(ofReals);             \
            } else {                                        \
                SlowArithmetic(token, *step->target, a, b); \
                mark;                                       \
                NEXT_AFTER_SLOW;                            \
            }                                               \
            mark;                                           \
            NEXT;                                           \
        }
// Makes two steps of each operation; the one with "Variable" in its name also notes the change.
#define ARITHMETIC_STEPS(name, token, ofIntegers, ofReals) \
    ARITHMETIC(name, token, ofIntegers, ofReals, (void)0)  \
    ARITHMETIC(name##Variable, token, ofIntegers, ofReals, MarkChanged(step->target))
// A zero divisor gives the largest double, whatever the sign of x, so no infinity arises from it.
#define QUOTIENT(x, y) ((y) == 0.0 ? std::numeric_limits<double>::max() : (x) / (y))

    // Sums, differences and products of integers wrap; 7 / 2 gives the real 3.5.
    ARITHMETIC_STEPS(Add, Token::kPlus, SetInteger(Wrap(Bits(a) + Bits(b))), a.real() + b.real())
    ARITHMETIC_STEPS(Subtract, Token::kMinus, SetInteger(Wrap(Bits(a) - Bits(b))), a.real() - b.real())
    ARITHMETIC_STEPS(Multiply, Token::kTimes, SetInteger(Wrap(Bits(a) * Bits(b))), a.real() * b.real())
    ARITHMETIC_STEPS(Divide, Token::kDivide, SetReal(QUOTIENT(static_cast<double>(a.integer()), b.integer())),
                     QUOTIENT(a.real(), b.real()))
    ARITHMETIC_STEPS(Power, Token::kPower, SetReal(std::pow(a.integer(), b.integer())),
                     std::pow(a.real(), b.real()))

doConcat:
    Concat(*step->target, *step->a, *step->b);
    NEXT_AFTER_SLOW;
// The variable is its own left operand, so Concat takes its way in place.
doAppendVariable:
    Concat(*step->target, *step->target, *step->b);
    MarkChanged(step->target);
    NEXT_AFTER_SLOW;
doNegate:
    Unary(Token::kMinus, *step->target, *step->a);
    NEXT_AFTER_SLOW;
doNot:
    Unary(Token::kNot, *step->target, *step->a);
    NEXT_AFTER_SLOW;

#define HOLDS(token, op)                            \
    (ScriptValue::BothIntegers(*step->a, *step->b)  \
         ? step->a->integer() op step->b->integer() \
         : (countSlowStep(), SlowCompare(token, *step->a, *step->b)))
// Three steps from one comparison: leave 1 or 0, jump when it fails, or go back while it holds.
// The jumping ones need no cell for the answer, and only the one that goes back costs patience.
#define COMPARISON(name, token, op)                         \
    do ##name : step->target->SetInteger(HOLDS(token, op)); \
    NEXT;                                                   \
    doJumpUnless##name : if (!HOLDS(token, op)) JUMP;       \
    NEXT;                                                   \
    doLoopIf##name : if (HOLDS(token, op)) LOOP;            \
    NEXT;

    COMPARISON(Equal, Token::kEqual, ==)
    COMPARISON(Greater, Token::kGreater, >)
    COMPARISON(Less, Token::kLess, <)
    COMPARISON(LessOrEqual, Token::kLessOrEqual, <=)
    COMPARISON(GreaterOrEqual, Token::kGreaterOrEqual, >=)
    COMPARISON(NotEqual, Token::kNotEqual, !=)

doJump:
    // This jump may lead back, so it costs patience.
    LOOP;
doJumpUnless:
    if (!ValueIsTrue(*step->a)) JUMP;
    NEXT;
// The target holds the left operand. If that is false the result is 0 and the right one is
// skipped; if true, the steps that follow work out the right one.
doAndJump:
    if (ValueIsTrue(*step->target)) NEXT;
    step->target->SetInteger(0);
    JUMP;
// A true left operand decides the result and becomes 1, except that an object stays as it is.
doOrJump:
    if (!ValueIsTrue(*step->target)) NEXT;
    if (!step->target->IsObject()) step->target->SetInteger(1);
    JUMP;

// Changes the variable by 1, compares it with the limit and goes back, all in one step. With limit
// 3, CountUp takes 2 to 3 and goes on, then takes 3 to 4 and leaves the loop, so the variable ends
// as 4.
#define COUNT(name, token, sign, comparison, op)                           \
    do ##name : {                                                          \
            ScriptValue& variable = *step->target;                         \
            bool goesOn;                                                   \
            MarkChanged(&variable);                                        \
            if (ScriptValue::BothIntegers(variable, *step->b)) {           \
                int32_t next = Wrap(Bits(variable) sign 1u);               \
                variable.SetInteger(next);                                 \
                goesOn = next op step->b->integer();                       \
            } else {                                                       \
                countSlowStep();                                           \
                SlowArithmetic(token, variable, variable, ScriptValue(1)); \
                goesOn = SlowCompare(comparison, variable, *step->b);      \
            }                                                              \
            if (goesOn) LOOP;                                              \
            NEXT;                                                          \
        }
    COUNT(CountUp, Token::kPlus, +, Token::kLessOrEqual, <=)
    COUNT(CountDown, Token::kMinus, -, Token::kGreaterOrEqual, >=)

doGetElement : {
    const ScriptValue& container = *step->a;
    // The short way for a linear list and an integer position. A position without an element gives
    // the empty value, not an error.
    if (container.type() == ValueType::kLinearList && step->b->IsInteger()) {
        const ScriptValue* element =
            static_cast<const ListObject*>(container.object())->At(step->b->integer());
        if (element != nullptr) {
            *step->target = *element;
        } else {
            step->target->Clear();
        }
    } else {
        GetElement(container, *step->b, *step->target);
        countSlowStep();
    }
    NEXT;
}
// Here target is the value to be stored, not the destination. The short way counts only if
// SetPlain reports success; objects and refused positions go through SetElement.
doSetElement : {
    const ScriptValue& container = *step->a;
    bool isDone = container.type() == ValueType::kLinearList && step->b->IsInteger() &&
                  !step->target->IsObject() &&
                  static_cast<ListObject*>(container.object())->SetPlain(step->b->integer(), *step->target);
    if (isDone) NEXT;
    SetElement(container, *step->b, *step->target);
    NEXT_AFTER_SLOW;
}
// Jumps out of the loop when there is no element at position b. No length is remembered, so a list
// that changes during the loop is followed as it is now.
doNextElement:
    countSlowStep();
    if (!GetElement(*step->a, *step->b, *step->target)) JUMP;
    NEXT;
doNewList:
    // Making a list costs as much patience as a call, so a loop that piles up lists soon reaches
    // isEndless, where memory is checked.
    patience -= kPatienceForCall;
    *step->target = NewObjectValue(static_cast<ValueType>(step->site->id));
    NEXT;
doAppendElement:
    if (ScriptObject* list = step->a->object()) (void)list->Append(*step->b);
    NEXT;
doAddProperty:
    if (ScriptObject* list = step->a->object()) (void)ObjectAddProperty(*list, *step->b, *step->target);
    NEXT;

doCall:
    // Code that the function runs starts above these cells: with base 5 and depth 3, at cell 8.
    state.usedCells = base + step->site->depth;
    CallFunction(*step->site, step->target);
    goto wasOutside;
doGetSystem:
    *step->target =
        GetSysVarValue(state.icon, OwnerOf({step->site->id, 0, step->site->icon}), step->site->id);
    NEXT;
doSetSystem:
    state.usedCells = base + step->site->depth;
    SetSysVarValue(state.icon, OwnerOf({step->site->id, 0, step->site->icon}), step->site->id, *step->a);
    goto wasOutside;
doGetOfIcon:
    *step->target = GetOfIcon(*step->a, step->site->id);
    NEXT;
doReferToIcon:
    *step->target = ReferToIcon(*step->a, step->site->id);
    NEXT;
// A target that is no reference, as when its icon was not found, is passed over and the script
// goes on.
doSetReferred:
    if (step->target->type() == ValueType::kReference) {
        VariableReference reference = step->target->reference();
        SetVariable(state.icon, OwnerOf(reference), reference.id, *step->a);
    }
    goto wasOutside;
// Replaces a reference by the value of its variable; other values stay. The reference is copied
// first because its own cell is overwritten.
doDereference:
    if (step->target->type() == ValueType::kReference) {
        VariableReference reference = step->target->reference();
        *step->target = GetVariable(state.icon, OwnerOf(reference), reference.id);
    }
    NEXT;

wasOutside:  // where errors come from, and where variables may have moved
    patience -= kPatienceForCall;
    if (state.error != ScriptError::kNone) return kHandlers;
    // An error of the call itself goes first. This one ends the script quietly, as EvalCompiled
    // reports it as kNone.
    if (scriptHost->runState() != runState) {
        state.error = ScriptError::kRunChanged;
        return kHandlers;
    }
    // Must precede the next step, whose addresses may be out of date. Nested evaluations have put
    // icon and locks back by now.
    program->Link(state.icon, state.locks > 0, kHandlers);
    NEXT_AFTER_SLOW;

isOutOfMemory:
    state.error = ScriptError::kOutOfMemory;
    return kHandlers;

// Comes from a way back whose patience is used up. The step is still the jump itself, so JUMP
// below completes the turn.
isEndless:
    if (watch.IsOutOfMemory()) goto isOutOfMemory;
    patience = kPatience;
    // Patience stays at 0 for a waiting loop, so it sleeps and asks the host again at its very
    // next turn, not after another 10000.
    if (program->EndsWaitingLoop(static_cast<size_t>(step - program->steps()))) {
        platform::Sleep(kWaitingNap);
        patience = 0;
    }
    watch.NoteHostAsked();
    if (!scriptHost->ShouldStop()) JUMP;
    state.error = ScriptError::kRunChanged;
    return kHandlers;
}

ScriptError EvalCompiled(NodeId icon, const CompiledCode& code, ScriptValue& result,
                         bool assignmentsAllowed) {
    result.Clear();
    // Nesting ends here when the outer evaluations have left no cell free.
    if (state.usedCells >= kStackCells) return ScriptError::kTooComplex;
    EvaluationState outer = state;
    state.error = ScriptError::kNone;
    state.icon = icon;
    // The count carries over from the outer evaluation, so code that may assign still cannot when
    // it runs inside a condition.
    if (!assignmentsAllowed) ++state.locks;
    ScriptValue value = Evaluator::Evaluate(code, outer.usedCells);
    ScriptError error = state.error;
    // Restores icon, locks, cells and the outer error together; the inner error has to be read
    // before this.
    state = outer;
    if (error == ScriptError::kNone) result = std::move(value);
    return error == ScriptError::kRunChanged ? ScriptError::kNone : error;
}

}  // namespace player
