/*
 * Turns a planned program into one that can run: Link walks plan_ and fills steps_ with handler
 * addresses and with the operand pointers that Find supplies. It looks the variables up first,
 * because Find reads places_. The result depends on the host's version of its places, the icon,
 * the variable context and the assignment lock, so Link remembers these and returns early while
 * they are unchanged. EndsWaitingLoop reads plan_ alone and needs no linking.
 */
#include "player/script/language/program.h"

namespace player {

// A variable without a place reads as the constant at kClearedConstant, while a write to it lands
// in nowhere_, so that the shared constant keeps its value.
ScriptValue* Program::Find(Operand operand, bool isWritten) {
    switch (operand.place) {
        case Place::kCell: return &cells_[operand.index];
        case Place::kConstant: return &constants_[operand.index];
        case Place::kVariable:
            if (places_[operand.index] != nullptr) return &places_[operand.index]->value;
            return isWritten ? &nowhere_.value : &constants_[kClearedConstant];
        default: return nullptr;
    }
}

bool Program::EndsWaitingLoop(size_t step) const {
    if (step >= plan_.size() || plan_[step].kind != StepKind::kJump) return false;
    const int32_t top = plan_[step].jump, end = static_cast<int32_t>(step);
    bool looks = false;
    int32_t exit = -1;
    for (int32_t at = top; at < end; ++at) {
        const PlannedStep& planned = plan_[static_cast<size_t>(at)];
        auto isIn = [&planned](StepKind first, StepKind last) {
            return planned.kind >= first && planned.kind <= last;
        };
        const bool reads = planned.kind == StepKind::kGetSystem;
        const bool isIdle = reads || planned.kind == StepKind::kCopy ||
                            isIn(StepKind::kAdd, StepKind::kPower) ||
                            isIn(StepKind::kNegate, StepKind::kJumpUnlessNotEqual) ||
                            isIn(StepKind::kJumpUnless, StepKind::kOrJump);
        // One step that writes a variable or is not on the idle list means that the loop does
        // work.
        if (!isIdle || planned.target.place == Place::kVariable) return false;
        looks |= reads;
        // In a loop of steps 4 to 9, a jump to 6 stays inside, while a jump to 10 is the way out.
        if (planned.jump < 0 || (planned.jump >= top && planned.jump <= end)) continue;
        // A second way out is a branch of the body, which may work.
        if (exit >= 0 && exit != planned.jump) return false;
        exit = planned.jump;
    }
    return looks;
}

void Program::Link(NodeId icon, bool assignmentsLocked, const void* const* handlers) {
    ScriptHost& host = GetScriptHost();
    NodeId context = host.VariableContext();
    if (linkedVersion_ == host.placesVersion() && linkedIcon_ == icon && linkedContext_ == context &&
        linkedLocked_ == assignmentsLocked) {
        return;
    }
    places_.clear();
    for (Binding binding : bindings_) {
        NodeId owner = binding.icon == 0 ? 0 : MakeId(SlotOf(icon), binding.icon);
        places_.push_back(host.FindPlace(icon, owner, binding.id));
    }
    steps_.resize(plan_.size());  // stays in place: the code may be running
    for (size_t i = 0; i < plan_.size(); ++i) {
        const PlannedStep& planned = plan_[i];
        // These steps take target as an input, so a variable without a place must resolve to the
        // cleared constant, and the lock does not concern them.
        bool readsTarget = planned.kind == StepKind::kSetElement || planned.kind == StepKind::kAddProperty;
        bool assigns = (planned.target.place == Place::kVariable && !readsTarget) ||
                       planned.kind == StepKind::kSetSystem || planned.kind == StepKind::kSetReferred;
        StepKind kind = assigns && assignmentsLocked ? StepKind::kRefuse : planned.kind;
        Step& step = steps_[i];
        step.handler = handlers[static_cast<size_t>(kind)];
        step.a = Find(planned.a, false);
        step.b = Find(planned.b, false);
        step.target = Find(planned.target, !readsTarget);
        // jump and site share storage in Step, so a planned step may have only one of them.
        if (planned.jump >= 0) step.jump = &steps_[static_cast<size_t>(planned.jump)];
        if (planned.site >= 0) step.site = &sites_[static_cast<size_t>(planned.site)];
    }
    linkedVersion_ = host.placesVersion();
    linkedIcon_ = icon;
    linkedContext_ = context;
    linkedLocked_ = assignmentsLocked;
}

}  // namespace player
