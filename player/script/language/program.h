// Program: compiled code in the form in which it runs. Stored instructions push and pop values; a program names
// the places of its operands instead: a variable, a constant, or one of its own cells, where the stack's values
// would lie. So `n := n + i` is one step, and so is a turn of a counting loop.
//
// The translator follows the stack through the code and leaves loads undone until something uses them. It also
// checks the code: whatever reaches outside of its block, takes more than it pushed, or meets itself with another
// stack is refused as a whole.
//
// Before it runs, a program is linked: operands become pointers, variables are looked up for the icon that the
// code runs for, and each step gets the address of the machine code that carries it out (interpreter.cpp).
//
// A new step is one line in SCRIPT_STEPS, one label in the interpreter's Execute, and its use in translator.cpp.
#pragma once

#include <vector>

#include "player/script/language/code.h"

namespace player {

// Steps that write to a cell or, as ...Variable, to a variable. `a`, `b` and `target` as the comments say.
#define SCRIPT_STEPS(STEP)                                                                        \
    STEP(End)        /* a: the result */                                                          \
    STEP(Fail)       /* site.id: the error */                                                     \
    STEP(Refuse)     /* an assignment where none is allowed */                                    \
    STEP(Copy)       /* target = a */                                                             \
    STEP(AssignCopy) /* variable target = a */                                                    \
    STEP(AssignMove) /* variable target = a, a cell that is done with */                          \
    STEP(Add)        /* target = a + b */                                                         \
    STEP(Subtract)                                                                                \
    STEP(Multiply)                                                                                \
    STEP(Divide)                                                                                  \
    STEP(Power)                                                                                   \
    STEP(AddVariable) /* variable target = a + b */                                               \
    STEP(SubtractVariable)                                                                        \
    STEP(MultiplyVariable)                                                                        \
    STEP(DivideVariable)                                                                          \
    STEP(PowerVariable)                                                                           \
    STEP(Concat)         /* target = a ^ b */                                                     \
    STEP(AppendVariable) /* variable target = target ^ b */                                       \
    STEP(Negate)         /* target = -a */                                                        \
    STEP(Not)                                                                                     \
    STEP(Equal) /* target = a = b; the order of these and the next is that of the tokens */       \
    STEP(Greater)                                                                                 \
    STEP(Less)                                                                                    \
    STEP(LessOrEqual)                                                                             \
    STEP(GreaterOrEqual)                                                                          \
    STEP(NotEqual)                                                                                \
    STEP(JumpUnlessEqual)                                                                         \
    STEP(JumpUnlessGreater)                                                                       \
    STEP(JumpUnlessLess)                                                                          \
    STEP(JumpUnlessLessOrEqual)                                                                   \
    STEP(JumpUnlessGreaterOrEqual)                                                                \
    STEP(JumpUnlessNotEqual)                                                                      \
    STEP(LoopIfEqual) /* back to the top of a loop */                                             \
    STEP(LoopIfGreater)                                                                           \
    STEP(LoopIfLess)                                                                              \
    STEP(LoopIfLessOrEqual)                                                                       \
    STEP(LoopIfGreaterOrEqual)                                                                    \
    STEP(LoopIfNotEqual)                                                                          \
    STEP(Jump)                                                                                    \
    STEP(JumpUnless)    /* a */                                                                   \
    STEP(AndJump)       /* jumps when target is false, which becomes 0 */                         \
    STEP(OrJump)        /* jumps when target is true, which becomes 1 */                          \
    STEP(CountUp)       /* variable target += 1; jumps when it is <= b */                         \
    STEP(CountDown)     /* variable target -= 1; jumps when it is >= b */                         \
    STEP(GetElement)    /* target = a[b] */                                                       \
    STEP(SetElement)    /* a[b] = target */                                                       \
    STEP(NextElement)   /* target = a[b]; jumps when there is none */                             \
    STEP(NewList)       /* target; site.id: the kind */                                           \
    STEP(AppendElement) /* a: the list, b */                                                      \
    STEP(AddProperty)   /* a: the list, b: the name, target: the value */                         \
    STEP(Call)          /* site: the function; arguments from target on, where the result goes */ \
    STEP(GetSystem)     /* target = the player's variable site.id */                              \
    STEP(SetSystem)     /* the player's variable site.id = a */                                   \
    STEP(GetOfIcon)     /* target = variable site.id of the icon a */                             \
    STEP(ReferToIcon)   /* target = reference to variable site.id of the icon a */                \
    STEP(SetReferred)   /* the variable that cell target refers to = a */                         \
    STEP(Dereference)   /* cell target = the value of the variable it refers to */

enum class StepKind : uint8_t {
#define STEP_NAME(name) k##name,
    SCRIPT_STEPS(STEP_NAME)
#undef STEP_NAME
        kCount
};

struct StepSite {
    uint16_t id = 0;
    uint16_t icon = 0;   // node number named with "@"
    uint16_t count = 0;  // arguments
    uint16_t depth = 0;  // stack cells in use meanwhile
};

struct Step {
    const void* handler = nullptr;
    ScriptValue* a = nullptr;
    ScriptValue* b = nullptr;
    ScriptValue* target = nullptr;
    union {
        const Step* jump = nullptr;
        const StepSite* site;
    };
};

class Program {
 public:
    // Translates a block for a stack with so many free cells. Null for damaged code.
    static std::unique_ptr<Program> Translate(std::span<const uint8_t> block, int freeCells);

    // Looks variables up for an icon and makes the steps ready to run. Does nothing when they are.
    void Link(NodeId icon, bool assignmentsLocked, const void* const* handlers);

    // Whether this step ends a loop that does nothing but look at the player's variables until they change.
    bool EndsWaitingLoop(size_t step) const;

    const Step* steps() const { return steps_.data(); }
    int stackDepth() const { return stackDepth_; }  // at most
    void ClearCells() {
        for (ScriptValue& cell : cells_) cell.Clear();
    }

    bool isRunning = false;

 private:
    friend class Translator;

    enum class Place : uint8_t { kNone, kCell, kConstant, kVariable };
    struct Operand {
        Place place = Place::kNone;
        uint16_t index = 0;
        bool operator==(const Operand&) const = default;
    };
    struct PlannedStep {
        StepKind kind = StepKind::kEnd;
        Operand a, b, target;
        int32_t jump = -1;  // a step
        int32_t site = -1;
    };
    struct Binding {
        uint16_t id = 0;
        uint16_t icon = 0;
        bool operator==(const Binding&) const = default;
    };

    static constexpr size_t kClearedConstant = 0;

    ScriptValue* Find(Operand operand, bool isWritten);

    std::vector<PlannedStep> plan_;
    std::vector<Step> steps_;
    std::vector<StepSite> sites_;
    std::vector<ScriptValue> cells_;
    int stackDepth_ = 0;
    std::vector<ScriptValue> constants_ = std::vector<ScriptValue>(1);
    std::vector<Binding> bindings_;
    std::vector<VariablePlace*> places_;  // of the bindings; null: there is no such variable
    VariablePlace nowhere_;               // takes what is assigned to those

    NodeId linkedIcon_ = 0;
    NodeId linkedContext_ = 0;
    uint32_t linkedVersion_ = 0;  // of the host's places; 0: not linked
    bool linkedLocked_ = false;
};

}  // namespace player
