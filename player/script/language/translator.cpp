// From stored instructions to a Program.
#include <algorithm>
#include <optional>

#include "player/core/char_map.h"
#include "player/script/language/program.h"
#include "player/script/language/variable_table.h"
#include "player/script/values/symbols.h"

namespace player {

// Follows the code along its jumps, each part once. The stack is known at every instruction.
class Translator {
 public:
    // Keeps references to the layout and the program, so both must outlive the translator.
    // freeCells must not be negative, as it is turned into an unsigned size.
    Translator(std::span<const uint8_t> block, const CodeLayout& layout, int freeCells, Program& program)
        : block_(block), layout_(layout), freeCells_(static_cast<size_t>(freeCells)), program_(program) {}

    // Translates the straight path from instruction 0 first, then the places that conditional
    // jumps left in waiting_. A false result means that the block as a whole is refused; an error
    // that belongs to one path becomes a kFail step instead and leaves the result true.
    bool Run() {
        if (!ReadInstructions()) return false;
        Continue(0, {});
        while (isSound_ && !waiting_.empty()) {
            // Moved out before the entry is removed, because Continue can add to waiting_ and
            // would invalidate a reference into it.
            Waiting next = std::move(waiting_.back());
            waiting_.pop_back();
            if (firstStep_[next.at] == kNotYet) {
                Continue(next.at, std::move(next.stack));
            } else {
                // Another way got here first and its steps are in the plan, so nothing is
                // translated again; it only has to agree on the stack.
                isSound_ &= stackAt_[next.at] == next.stack;
            }
        }
        if (!isSound_) return false;
        // Forward jumps get their step numbers only now, as the place they lead to may have been
        // translated long after the jump. LeadTo queued each of these places, so the loop above
        // has given them all a first step.
        for (const ForwardJump& jump : forwardJumps_) program_.plan_[jump.step].jump = firstStep_[jump.to];
        // Comes last because CellAt raises the count during the whole translation, also for cells
        // above the stack that are used for a moment.
        program_.cells_.resize(cellCount_);
        return true;
    }

 private:
    using Place = Program::Place;
    using Operand = Program::Operand;

    static constexpr int32_t kNotYet = -1;

    // What the operand means depends on the opcode: an offset into the block, a small number, a
    // token, a signed count, or the index of the instruction to jump to.
    struct Instruction {
        Opcode opcode;
        uint16_t operand;
    };

    // What a stack cell stands for.
    struct Entry {
        enum Kind : uint8_t {
            kValue,      // the operand
            kReference,  // a reference to the operand, a variable
            kPlayers,    // a reference to one of the player's own variables; operand.index is its site
            kReferred,   // a cell that holds a reference, made while the code runs
        };
        Kind kind = kValue;
        Operand operand;
        // Stacks are compared entry by entry with this, so two ways meet only if kind, place and
        // index all agree.
        bool operator==(const Entry&) const = default;
    };
    using Stack = std::vector<Entry>;

    struct Waiting {
        size_t at;
        Stack stack;
    };
    // A conditional step whose jump is still to be filled in. The stack is kept because JumpTo
    // compares it when it wants to reach the same exit without a jump.
    struct ForwardJump {
        size_t step;
        size_t to;    // an instruction
        Stack stack;  // that it brings there
    };

    // --- Reading the block ---

    bool ReadInstructions() {
        // Decodes all instructions before any is translated, because translating looks ahead
        // (Follows, IsCountingLoop) and has to know by then which instructions are jump targets.
        size_t count = layout_.InstructionCount();
        code_.resize(count);
        isTarget_.resize(count + 1);
        firstStep_.assign(count, kNotYet);
        stackAt_.resize(count);
        for (size_t i = 0; i < count; ++i) {
            // Each instruction takes four bytes: two for the opcode, then two for the operand.
            const uint8_t* at = &block_[layout_.codeStart + 4 * i];
            code_[i] = {static_cast<Opcode>(LoadU16(at)), LoadU16(at + 2)};
            if (!ExprOperandSize(block_, layout_, LoadU16(at), LoadU16(at + 2))) return false;
        }
        for (size_t i = 0; i < count; ++i) {
            Opcode opcode = code_[i].opcode;
            // The range test relies on the jump opcodes standing side by side in Opcode.
            if (opcode < Opcode::kAndJump || opcode > Opcode::kJump) continue;
            // Only loops lead back, and they do it without a condition.
            bool leadsOn = code_[i].operand > i || (opcode == Opcode::kJump && code_[i].operand < i);
            // At instruction 5, a conditional jump to 3 or 5 is refused and so is a plain jump to
            // 5, while a plain jump to 3 is a loop. A target past the last instruction is refused
            // too.
            if (!leadsOn || code_[i].operand >= count) return false;
            isTarget_[code_[i].operand] = true;
        }
        // The body of a counting loop counts as a target so that Continue records its first step,
        // which Count jumps to. This needs the finished jump targets, as IsCountingLoop reads
        // them.
        for (size_t i = 0; i < count; ++i) {
            if (IsCountingLoop(i)) isTarget_[i + kLoopHead] = true;
        }
        // With kEnd in the last place, code that runs straight on comes to a stop there.
        return code_.back().opcode == Opcode::kEnd;
    }

    // Offsets count from the start of the block, not from the start of some part of it.
    uint16_t PoolU16(size_t at) const { return LoadU16(&block_[at]); }

    // An index past the end gives false, so callers may ask about at + 1 or at + 2 without
    // checking the bounds.
    bool Is(size_t at, Opcode opcode) const { return at < code_.size() && code_[at].opcode == opcode; }
    // Whether the instruction follows the one before it and nothing else leads to it.
    bool Follows(size_t at, Opcode opcode) const { return Is(at, opcode) && !isTarget_[at]; }

    // --- Operands ---

    Operand Constant(ScriptValue value) {
        // Equal constants are not shared, so their operands differ. This does no harm where stacks
        // meet, since PutAllInCells has replaced constants by cells before that.
        program_.constants_.push_back(std::move(value));
        return {Place::kConstant, static_cast<uint16_t>(program_.constants_.size() - 1)};
    }
    Operand Variable(VariableReference reference) {
        Program::Binding binding{reference.id, reference.icon};
        auto found = std::ranges::find(program_.bindings_, binding);
        // Taken before the push, which may invalidate the iterator. If nothing was found it is the
        // old size, which is just where the new binding goes: with three bindings and no match, 3.
        // As each variable has one binding, equal operands mean the same variable.
        size_t index = static_cast<size_t>(found - program_.bindings_.begin());
        if (found == program_.bindings_.end()) program_.bindings_.push_back(binding);
        return {Place::kVariable, static_cast<uint16_t>(index)};
    }
    VariableReference ReferenceAt(uint16_t operand) const {
        // Three 16-bit fields. Bindings and sites take only the id and the icon from them, not the
        // middle one.
        return {PoolU16(operand), PoolU16(operand + 2u), PoolU16(operand + 4u)};
    }
    static bool IsPlayers(uint16_t id) { return ClassifyVariableId(id) == VariableClass::kSystem; }
    Operand CellAt(size_t position) {
        // Positions above the stack count as well, so a step may use a cell there without pushing
        // it: CellAt(5) makes room for at least six cells.
        cellCount_ = std::max(cellCount_, position + 1);
        return {Place::kCell, static_cast<uint16_t>(position)};
    }

    // --- Steps ---

    size_t Emit(StepKind kind, Operand a = {}, Operand b = {}, Operand target = {}) {
        // The jump and the site start as -1, for none. The returned index stays valid while the
        // plan grows, unlike a reference to the step, so callers use it to fill these in.
        program_.plan_.push_back({kind, a, b, target, -1, -1});
        return program_.plan_.size() - 1;
    }
    // The site is passed by value because callers hand over elements of sites_ itself, and the
    // push below may move that vector.
    void EmitSite(StepKind kind, StepSite site, Operand a = {}, Operand target = {}) {
        size_t step = Emit(kind, a, {}, target);
        // The height at this moment. For a call it still includes the arguments, as Call shrinks
        // the stack only afterwards.
        site.depth = static_cast<uint16_t>(stack_.size());
        program_.sites_.push_back(site);
        program_.plan_[step].site = static_cast<int32_t>(program_.sites_.size() - 1);
    }
    // Where a conditional step leads. The stack must lie in its cells. A way back must pass a plain jump, which can
    // stop an endless loop.
    void LeadTo(size_t to) {
        // Takes the last step in the plan as the jump, so the caller must emit it immediately
        // before, after any copies that bring the stack into cells.
        size_t step = program_.plan_.size() - 1;
        if (firstStep_[to] != kNotYet) {
            CheckMeeting(to);
            // The place is already in the plan, before this step. The jump is set aside, and
            // Continue gives it a plain jump to go through.
            lateJumps_.push_back({step, to, stack_});
        } else {
            // The plan only grows, so a place translated later stands behind this step and can be
            // jumped to directly.
            forwardJumps_.push_back({step, to, stack_});
            waiting_.push_back({to, stack_});
        }
    }
    // Ends this path with a step that carries the error. The other paths are still translated, and
    // the error counts only if the code gets here.
    void Fail(ScriptError error) {
        EmitSite(StepKind::kFail, {.id = static_cast<uint16_t>(error)});
        isOver_ = true;
    }

    // --- The stack ---

    void Push(Entry entry) {
        // At the limit nothing is pushed and the path ends. Code that goes on to use stack_.back()
        // after a push must therefore allow for the entry not being there.
        if (stack_.size() == freeCells_) return Fail(ScriptError::kTooComplex);
        stack_.push_back(entry);
        program_.stackDepth_ = std::max(program_.stackDepth_, static_cast<int>(stack_.size()));
    }
    void Push(Operand operand) { Push(Entry{Entry::kValue, operand}); }
    // A new cell on top, for a step to fill.
    Operand PushCell() {
        // The cell is chosen before the push, while the height is still the position of the new
        // entry. Callers that emit first and push afterwards get the same cell from
        // CellAt(stack_.size()).
        Operand cell = CellAt(stack_.size());
        Push(cell);
        return cell;
    }
    Entry Pop() {
        // An empty stack makes the whole block unsound but still returns an entry, so callers need
        // no check of their own; Continue stops after the current instruction.
        if (stack_.empty()) {
            isSound_ = false;
            return {};
        }
        Entry entry = stack_.back();
        stack_.pop_back();
        return entry;
    }
    bool Has(size_t count) {
        // Once isSound_ is false it stays so, and this then returns false even if the stack is
        // high enough.
        isSound_ &= stack_.size() >= count;
        return isSound_;
    }
    // The value of an entry for a step to read; references give themselves away as nothing.
    Operand ValueOf(const Entry& entry) {
        // A reference adds a new empty constant to the program each time it is asked for its
        // value.
        return entry.kind == Entry::kValue ? entry.operand : Constant(ScriptValue());
    }
    Operand PopValue() { return ValueOf(Pop()); }
    // Pops what has elements: a value, or a variable that holds it.
    Operand PopContainer() {
        // A plain variable is returned as itself, not as a copy, so that kSetElement works on the
        // variable's own list.
        Entry entry = Pop();
        switch (entry.kind) {
            case Entry::kPlayers: {
                // The position the container was popped from. An index or value popped before it
                // lies in a higher cell and is not overwritten.
                Operand cell = CellAt(stack_.size());
                EmitSite(StepKind::kGetSystem, program_.sites_[entry.operand.index], {}, cell);
                return cell;
            }
            // Replaces the reference in its cell by what it refers to, then uses that cell.
            case Entry::kReferred: Emit(StepKind::kDereference, {}, {}, entry.operand); [[fallthrough]];
            default: return entry.operand;
        }
    }

    // Brings a value into the cell of its own position. References need none, except as arguments.
    void PutInCell(size_t position, bool asArgument = false) {
        // Entries may stay constants, variables or lower cells for as long as possible; this emits
        // the copy once something needs the entry in its own place.
        Entry& entry = stack_[position];
        Operand cell = CellAt(position);
        if (entry.operand == cell) return;
        if (entry.kind == Entry::kReference || entry.kind == Entry::kPlayers) {
            // A reference is known in full while translating, so no step has to read it from a
            // cell. A called function does need it as a value, which is built below.
            if (!asArgument) return;
            VariableReference reference;
            if (entry.kind == Entry::kReference) {
                const Program::Binding& binding = program_.bindings_[entry.operand.index];
                reference = {binding.id, 0, binding.icon};
            } else {
                const StepSite& site = program_.sites_[entry.operand.index];
                reference = {site.id, 0, site.icon};
            }
            entry = {Entry::kReferred, Constant(reference)};
        }
        Emit(StepKind::kCopy, entry.operand, {}, cell);
        entry.operand = cell;
    }
    // Run before jumps and at targets, so that what lies in the cells does not depend on the way
    // the code came.
    void PutAllInCells() {
        for (size_t i = 0; i < stack_.size(); ++i) PutInCell(i);
    }
    // Variables that were loaded but not yet used must not see a later assignment.
    void SaveLoaded() {
        // A loaded variable is on the stack only by name. In x + f(), where f changes x, the sum
        // would otherwise see the new x. Constants and cells are not affected by assignments.
        for (size_t i = 0; i < stack_.size(); ++i) {
            if (stack_[i].kind == Entry::kValue && stack_[i].operand.place == Place::kVariable) PutInCell(i);
        }
    }

    // Two ways to one place must bring the same stack.
    void CheckMeeting(size_t at) { isSound_ &= stackAt_[at] == stack_; }

    // --- Translation ---

    void Continue(size_t at, Stack stack) {
        // Translates from one instruction until the path ends or runs into a part that is already
        // in the plan.
        stack_ = std::move(stack);
        isOver_ = false;
        while (isSound_ && !isOver_) {
            // Possible because Instruct can swallow several instructions at once.
            if (at >= code_.size()) {
                isSound_ = false;
                break;
            }
            if (isTarget_[at]) {
                PutAllInCells();
                if (firstStep_[at] != kNotYet) {
                    CheckMeeting(at);
                    // Joins the existing steps by a plain jump, the only kind of step used here to
                    // go back apart from those that close a loop.
                    program_.plan_[Emit(StepKind::kJump)].jump = firstStep_[at];
                    break;
                }
                // Recorded after the copies above, because those serve only the code that runs in
                // from before. Jumps arrive with their stack already in cells and must land behind
                // them: with 12 steps in the plan and two copies, the first step is 14.
                stackAt_[at] = stack_;
                firstStep_[at] = static_cast<int32_t>(program_.plan_.size());
            }
            at = Instruct(at);
        }
        // Conditional ways to what was already there go through a jump of their own.
        for (const ForwardJump& jump : std::exchange(lateJumps_, {})) {
            // The conditional step jumps forward to a plain jump appended here. The path above has
            // ended, so nothing runs into these jumps by itself.
            program_.plan_[jump.step].jump = static_cast<int32_t>(program_.plan_.size());
            program_.plan_[Emit(StepKind::kJump)].jump = firstStep_[jump.to];
        }
    }

    // Translates one instruction, or several that belong together; returns the next one.
    size_t Instruct(size_t at) {
        const auto [opcode, operand] = code_[at];
        switch (opcode) {
            case Opcode::kEnd: {
                // A result needs exactly one entry, and it must be a value. An empty stack,
                // several entries or a lone reference give an empty value.
                bool hasResult = stack_.size() == 1 && stack_[0].kind == Entry::kValue;
                Emit(StepKind::kEnd, hasResult ? stack_[0].operand : Constant(ScriptValue()));
                isOver_ = true;
                break;
            }
            case Opcode::kReal: Push(Constant(ReadReal(operand))); break;
            case Opcode::kInteger: Push(Constant(static_cast<int32_t>(LoadU32(&block_[operand])))); break;
            // The operand is the number itself, with a sign: 0xFFFF is -1. The wider numbers above
            // are read from the block at the operand's offset.
            case Opcode::kSmall: Push(Constant(static_cast<int16_t>(operand))); break;
            case Opcode::kText:
            case Opcode::kHighText: Push(Constant(TextAt(operand))); break;
            case Opcode::kForeignText: Push(Constant(MappedText(operand))); break;
            case Opcode::kSymbol: Push(Constant(SymbolId(TextAt(operand), true))); break;
            case Opcode::kVariable: Load(ReferenceAt(operand)); break;
            case Opcode::kReference: Push(ReferenceTo(ReferenceAt(operand))); break;
            case Opcode::kIconVariable:
            case Opcode::kIconReference: {
                bool isReference = opcode == Opcode::kIconReference;
                Operand icon = PopValue();
                Operand cell = PushCell();
                EmitSite(isReference ? StepKind::kReferToIcon : StepKind::kGetOfIcon,
                         {.id = ReferenceAt(operand).id}, icon, cell);
                // If the push above hit the limit, the stack may be empty; the path is over then
                // and the kind no longer matters.
                if (isReference && !stack_.empty()) stack_.back().kind = Entry::kReferred;
                break;
            }
            // The operand names the variable here, while kAssignReference finds its reference on
            // the stack, below the value.
            case Opcode::kAssign: {
                Entry value = Pop();
                return Assign(at, ReferenceTo(ReferenceAt(operand)), value);
            }
            case Opcode::kAssignReference: {
                Entry value = Pop();
                return Assign(at, Pop(), value);
            }
            case Opcode::kUnary: Unary(static_cast<Token>(operand)); break;
            case Opcode::kBinary: return Binary(at);
            case Opcode::kCompare: return Compare(at);
            case Opcode::kCall: Call(operand); break;
            case Opcode::kDropSecond:
                if (Has(2)) {
                    Entry top = Pop();
                    stack_.back() = top;
                    // The kept entry is now one position lower than its cell, and the next push
                    // would overwrite that cell. With three entries, cell 2 is copied to cell 1.
                    // Constants and variables need no move.
                    if (top.operand.place == Place::kCell) PutInCell(stack_.size() - 1);
                }
                break;
            case Opcode::kDrop: Pop(); break;
            case Opcode::kAndJump:
            case Opcode::kOrJump:
                if (Has(1)) {
                    // Only the way that jumps keeps this entry, with the result in its cell.
                    // LeadTo notes the stack before the Pop below. On the other way the right side
                    // is then built in the same cell, so both ways meet with equal stacks.
                    stack_.back() = {Entry::kValue, ValueOf(stack_.back())};
                    PutAllInCells();
                    Emit(opcode == Opcode::kAndJump ? StepKind::kAndJump : StepKind::kOrJump, {}, {},
                         stack_.back().operand);
                    LeadTo(operand);
                    Pop();
                }
                break;
            case Opcode::kFalseJump: {
                Operand condition = PopValue();
                // The copies must come before the jump, or the way that jumps would miss them.
                // They write only below the popped condition.
                PutAllInCells();
                Emit(StepKind::kJumpUnless, condition);
                LeadTo(operand);
                break;
            }
            case Opcode::kJump: return JumpTo(operand);
            case Opcode::kNewList:
            case Opcode::kNewPropertyList: {
                ValueType kind =
                    opcode == Opcode::kNewList ? ValueType::kLinearList : ValueType::kPropertyList;
                EmitSite(StepKind::kNewList, {.id = static_cast<uint16_t>(kind)}, {}, CellAt(stack_.size()));
                PushCell();
                break;
            }
            case Opcode::kAppend:
                // The list itself stays on the stack for the next element; the step names no
                // target.
                if (Has(2)) {
                    Operand element = PopValue();
                    Emit(StepKind::kAppendElement, ValueOf(stack_.back()), element);
                }
                break;
            case Opcode::kAddProperty:
                if (Has(3)) {
                    Operand value = PopValue();
                    Operand name = PopValue();
                    Emit(StepKind::kAddProperty, ValueOf(stack_.back()), name, value);
                }
                break;
            case Opcode::kGetElement:
                if (Has(2)) {
                    Operand index = PopValue();
                    Operand container = PopContainer();
                    Emit(StepKind::kGetElement, container, index, CellAt(stack_.size()));
                    PushCell();
                }
                break;
            case Opcode::kSetElement:
                if (Has(3)) {
                    // The value is on top, then the index, then the container, which is why they
                    // are popped in this order.
                    Entry value = Pop();
                    Operand index = PopValue();
                    Operand container = PopContainer();
                    Emit(StepKind::kSetElement, container, index, ValueOf(value));
                    if (Follows(at + 1, Opcode::kDrop)) return at + 2;
                    Leave(value);
                }
                break;
            case Opcode::kListStep:
            case Opcode::kListStepElement: return ListStep(at);
            case Opcode::kDuplicate: Duplicate(static_cast<int16_t>(operand)); break;
            default: Fail(ScriptError::kInvalidCode);
        }
        return at + 1;
    }

    // --- Loading and assigning ---

    double ReadReal(uint16_t operand) const { return ByteReader(block_.subspan(operand, 8)).F64(); }
    // The text ends at its first zero byte, so the block must contain one after the offset. The
    // view points into the block.
    std::string_view TextAt(uint16_t operand) const {
        return reinterpret_cast<const char*>(&block_[operand]);
    }
    std::string MappedText(uint16_t operand) const {
        // A copy, because the mapping changes the characters in place and the block is read-only.
        std::string text(TextAt(operand));
        if (GetCharMap().MapsStringValues())
            GetCharMap().MapCharactersInPlace(text, kPlatformMac, kPlatformWin);
        return text;
    }

    void Load(VariableReference reference) {
        // An ordinary variable costs no step here: it goes on the stack by name and is read by the
        // step that uses it. A player's variable is read at once into a cell.
        if (!IsPlayers(reference.id)) return Push(Variable(reference));
        Operand cell = CellAt(stack_.size());
        EmitSite(StepKind::kGetSystem, {.id = reference.id, .icon = reference.icon}, {}, cell);
        Push(cell);
    }
    Entry ReferenceTo(VariableReference reference) {
        if (!IsPlayers(reference.id)) return {Entry::kReference, Variable(reference)};
        // This site belongs to no step yet. It serves as a pattern for later reads and writes,
        // which copy it and set their own depth.
        program_.sites_.push_back({.id = reference.id, .icon = reference.icon});
        return {Entry::kPlayers, {Place::kNone, static_cast<uint16_t>(program_.sites_.size() - 1)}};
    }

    // What an assignment leaves behind as its value.
    void Leave(Entry value) {
        // Pushes without the limit check of Push, because the caller has popped at least as much.
        // A value from a higher cell is copied down to its new position.
        stack_.push_back({Entry::kValue, ValueOf(value)});
        if (stack_.back().operand.place == Place::kCell) PutInCell(stack_.size() - 1);
    }

    // Both are popped. A statement drops the value afterwards.
    size_t Assign(size_t at, Entry reference, Entry value) {
        if (!isSound_) return at;
        // The drop is translated together with the assignment, so no value has to be kept for it.
        bool isDropped = Follows(at + 1, Opcode::kDrop);
        // A counting loop goes on with its variable.
        bool isCounter = reference.kind == Entry::kReference && at >= 4 && IsCountingLoop(at - 4);
        // Must come before the step that assigns, while the variable still has its old value.
        SaveLoaded();
        Operand operand = ValueOf(value);
        switch (reference.kind) {
            case Entry::kReference: {
                // The cell may be emptied only if nobody reads it again. With height 2 after both
                // pops, a value in cell 3 is moved, while a duplicate that names cell 1 is copied,
                // since the entry at 1 still needs it.
                bool isDone = (isDropped || isCounter) && operand.place == Place::kCell &&
                              operand.index > stack_.size();
                Emit(isDone ? StepKind::kAssignMove : StepKind::kAssignCopy, operand, {}, reference.operand);
                break;
            }
            case Entry::kPlayers:
                EmitSite(StepKind::kSetSystem, program_.sites_[reference.operand.index], operand);
                break;
            case Entry::kReferred: Emit(StepKind::kSetReferred, operand, {}, reference.operand); break;
            case Entry::kValue: break;  // nothing to assign to
        }
        if (isDropped) return at + 2;
        // For a counter the moved cell is no longer usable, so the variable itself stands for the
        // value and the comparison with the limit reads it.
        Leave(isCounter ? Entry{Entry::kValue, reference.operand} : value);
        return at + 1;
    }

    // --- Operators ---

    void Unary(Token op) {
        // A plus sign emits nothing; the operand stays as it is, but there must be one.
        if (op == Token::kPlus) return void(Has(1));
        if (op != Token::kMinus && op != Token::kNot) return Fail(ScriptError::kInvalidOperator);
        Operand operand = PopValue();
        Emit(op == Token::kMinus ? StepKind::kNegate : StepKind::kNot, operand, {}, CellAt(stack_.size()));
        PushCell();
    }

    static std::optional<StepKind> KindOf(Token op) {
        switch (op) {
            case Token::kPlus: return StepKind::kAdd;
            case Token::kMinus: return StepKind::kSubtract;
            case Token::kTimes: return StepKind::kMultiply;
            case Token::kDivide: return StepKind::kDivide;
            case Token::kPower: return StepKind::kPower;
            case Token::kConcat: return StepKind::kConcat;
            default: return std::nullopt;
        }
    }

    size_t Binary(size_t at) {
        std::optional<StepKind> kind = KindOf(static_cast<Token>(code_[at].operand));
        if (!kind) {
            Fail(ScriptError::kInvalidOperator);
            return at + 1;
        }
        if (!Has(2)) return at;
        // The right side was pushed last and so comes off first.
        Operand right = PopValue();
        Operand left = PopValue();
        // x := a + b, as a statement, writes straight to x.
        bool isAssigned = Follows(at + 1, Opcode::kAssignReference) && Follows(at + 2, Opcode::kDrop) &&
                          !stack_.empty() && stack_.back().kind == Entry::kReference;
        Operand variable = isAssigned ? stack_.back().operand : Operand();
        // Joining text goes straight to the variable only as x := x ^ b, because the step appends
        // to what x holds. With any other left side the result is built in a cell first.
        if (isAssigned && (*kind != StepKind::kConcat || left == variable)) {
            stack_.pop_back();
            // Both operands are off the stack by now and keep naming their variables; only the
            // entries below are saved from the assignment.
            SaveLoaded();
            // Relies on the steps that write to a variable standing in the same order as the plain
            // ones, from kAdd to kPower.
            constexpr int kToVariable =
                static_cast<int>(StepKind::kAddVariable) - static_cast<int>(StepKind::kAdd);
            StepKind direct = *kind == StepKind::kConcat
                                  ? StepKind::kAppendVariable
                                  : static_cast<StepKind>(static_cast<int>(*kind) + kToVariable);
            Emit(direct, left, right, variable);
            // Binary operator, assignment and drop are done in one step.
            return at + 3;
        }
        // The target can be the cell that holds the left side: with three entries, left is at 1,
        // right at 2, and the result goes to 1.
        Emit(*kind, left, right, CellAt(stack_.size()));
        PushCell();
        return at + 1;
    }

    static StepKind Comparison(StepKind first, Token op) {
        // The distance of the token from kEqual is added to the first step kind, so the comparison
        // tokens and each run of comparison steps must keep the same order.
        return static_cast<StepKind>(static_cast<int>(first) + static_cast<int>(op) -
                                     static_cast<int>(Token::kEqual));
    }

    size_t Compare(size_t at) {
        Token op = static_cast<Token>(code_[at].operand);
        if (!IsComparisonToken(op)) {
            Fail(ScriptError::kInvalidOperator);
            return at + 1;
        }
        if (!Has(2)) return at;
        Operand right = PopValue();
        if (!Follows(at + 1, Opcode::kDropSecond)) {  // the left value is compared again
            // The left value stays below the result, for the next comparison.
            stack_.back() = {Entry::kValue, ValueOf(stack_.back())};
            Emit(Comparison(StepKind::kEqual, op), stack_.back().operand, right, CellAt(stack_.size()));
            PushCell();
            return at + 1;
        }
        Operand left = PopValue();
        if (Follows(at + 2, Opcode::kFalseJump)) {
            // Comparison, drop and jump become one step, with no cell for the truth value. The
            // copies go first so that both ways find the stack in its cells.
            PutAllInCells();
            Emit(Comparison(StepKind::kJumpUnlessEqual, op), left, right);
            LeadTo(code_[at + 2].operand);
            return at + 3;
        }
        Emit(Comparison(StepKind::kEqual, op), left, right, CellAt(stack_.size()));
        PushCell();
        return at + 2;
    }

    void Call(uint16_t operand) {
        size_t count = PoolU16(operand);
        if (!Has(count)) return;
        // The function may assign to variables that the entries below the arguments have loaded.
        SaveLoaded();
        size_t first = stack_.size() - count;
        for (size_t i = first; i < stack_.size(); ++i) PutInCell(i, true);
        // Arguments lie in consecutive cells and the result replaces the first. With five entries
        // and two arguments these are cells 3 and 4, the result goes to 3 and the height becomes
        // 4. Without arguments it goes to a new cell on top.
        EmitSite(StepKind::kCall, {.id = PoolU16(operand + 2u), .count = static_cast<uint16_t>(count)}, {},
                 CellAt(first));
        stack_.resize(first);
        PushCell();
    }

    void Duplicate(int count) {
        // A positive count copies entries as they are, a negative one copies what references refer
        // to. Order is kept: a count of 2 turns a b into a b a b.
        size_t cells = static_cast<size_t>(std::abs(count));
        if (!Has(cells)) return;
        size_t first = stack_.size() - cells;
        for (size_t i = first; i < first + cells && !isOver_; ++i) {
            Entry entry = stack_[i];
            // Same operand, other kind: the copy now stands for the variable's value, without a
            // step.
            if (count < 0 && entry.kind == Entry::kReference) entry.kind = Entry::kValue;
            if (count < 0 && entry.kind == Entry::kPlayers) {
                const StepSite& site = program_.sites_[entry.operand.index];
                Load({site.id, 0, site.icon});
                continue;
            }
            Push(entry);
            // Other copies may share the operand of the original. After a failed push there is no
            // copy on top to work on.
            if (entry.kind != Entry::kReferred || isOver_) continue;
            // The copy needs a cell of its own, since dereferencing overwrites the reference and
            // the original must keep it.
            PutInCell(stack_.size() - 1);
            if (count < 0) {
                Emit(StepKind::kDereference, {}, {}, stack_.back().operand);
                stack_.back().kind = Entry::kValue;
            }
        }
    }

    // --- Loops ---

    // The head of "repeat with i := ..." from its top on:
    //   duplicate the reference; then its value; 1; + or -; assign; limit; <= or >=; drop second; jump to the exit
    static constexpr size_t kLoopHead = 9;

    // Tests for exactly this sequence, because Count replaces all nine instructions by one step
    // and skips anything that differs.
    bool IsCountingLoop(size_t top) const {
        if (top + kLoopHead >= code_.size()) return false;
        const Instruction* code = &code_[top];
        bool isDown = code[3].operand == static_cast<uint16_t>(Token::kMinus);
        Token comparison = isDown ? Token::kGreaterOrEqual : Token::kLessOrEqual;
        // The limit is read again in each round by that single step, so it must be a constant or
        // an ordinary variable; a player's variable would need a step of its own.
        bool limitIsPlain =
            code[5].opcode == Opcode::kSmall || code[5].opcode == Opcode::kInteger ||
            code[5].opcode == Opcode::kReal ||
            (code[5].opcode == Opcode::kVariable && !IsPlayers(ReferenceAt(code[5].operand).id));
        for (size_t i = 1; i < kLoopHead; ++i) {
            // A jump into the middle would rely on steps that are left out. Only the assignment at
            // 4 may be a target, as a loop can be entered there with its start value on the stack.
            if (i != 4 && isTarget_[top + i]) return false;
        }
        return code[0].opcode == Opcode::kDuplicate && code[0].operand == 1 &&
               code[1].opcode == Opcode::kDuplicate && code[1].operand == 0xFFFF &&
               code[2].opcode == Opcode::kSmall && code[2].operand == 1 &&
               code[3].opcode == Opcode::kBinary &&
               (isDown || code[3].operand == static_cast<uint16_t>(Token::kPlus)) &&
               code[4].opcode == Opcode::kAssignReference && limitIsPlain &&
               code[6].opcode == Opcode::kCompare && code[6].operand == static_cast<uint16_t>(comparison) &&
               code[7].opcode == Opcode::kDropSecond && code[8].opcode == Opcode::kFalseJump;
    }

    // Returning the target emits no jump: Continue goes on there, translating it in place or
    // joining it if it is in the plan. Loops that fit get a shorter way back.
    size_t JumpTo(size_t to) {
        if (to + kLoopHead < code_.size() && IsCountingLoop(to) && firstStep_[to + kLoopHead] != kNotYet &&
            !stack_.empty() && stack_.back().kind == Entry::kReference) {
            return Count(to);
        }
        PutAllInCells();
        size_t topStep = static_cast<size_t>(firstStep_[to]);
        // Nothing to repeat yet: the target is untranslated, or it has a recorded first step that
        // was not emitted.
        if (firstStep_[to] == kNotYet || topStep >= program_.plan_.size()) return to;
        // A loop whose top is a comparison compares again at its end instead of jumping there. It then goes on
        // where the comparison leads when it fails, which is right only with the stack that the comparison left.
        const Program::PlannedStep top = program_.plan_[topStep];
        auto exit = std::ranges::find(forwardJumps_, topStep, &ForwardJump::step);
        if (top.kind < StepKind::kJumpUnlessEqual || top.kind > StepKind::kJumpUnlessNotEqual ||
            exit == forwardJumps_.end() || exit->stack != stack_) {
            return to;
        }
        CheckMeeting(to);
        constexpr int kToLoop =
            static_cast<int>(StepKind::kLoopIfEqual) - static_cast<int>(StepKind::kJumpUnlessEqual);
        // Compares the same operands with the opposite sense of jumping. With the top at step 7,
        // it leads to step 8 while the comparison holds and otherwise runs on to the exit, which
        // is returned as the next instruction.
        size_t step = Emit(static_cast<StepKind>(static_cast<int>(top.kind) + kToLoop), top.a, top.b);
        program_.plan_[step].jump = firstStep_[to] + 1;
        return exit->to;
    }

    // One step counts, compares and leads back to the loop's body.
    size_t Count(size_t top) {
        // Called with the loop's reference on top of the stack. The limit comes from the
        // instructions of the head, as no entry holds it here.
        const Instruction* code = &code_[top];
        Operand variable = stack_.back().operand;
        Operand limit;
        switch (code[5].opcode) {
            case Opcode::kSmall: limit = Constant(static_cast<int16_t>(code[5].operand)); break;
            case Opcode::kInteger:
                limit = Constant(static_cast<int32_t>(LoadU32(&block_[code[5].operand])));
                break;
            case Opcode::kReal: limit = Constant(ReadReal(code[5].operand)); break;
            default: limit = Variable(ReferenceAt(code[5].operand));
        }
        PutAllInCells();
        // The body must find the stack as it was when the head first ran into it.
        CheckMeeting(top + kLoopHead);
        bool isDown = code[3].operand == static_cast<uint16_t>(Token::kMinus);
        size_t step = Emit(isDown ? StepKind::kCountDown : StepKind::kCountUp, {}, limit, variable);
        program_.plan_[step].jump = firstStep_[top + kLoopHead];
        // When the count is finished the step runs on, so translation continues where the head's
        // own jump leaves the loop.
        return code[8].operand;
    }

    // Takes the next element for the loop variable, or leaves the loop by the jump that follows.
    //   loop variable, counter, loop variable, counter, list -> loop variable, counter
    size_t ListStep(size_t at) {
        bool hasIndex = code_[at].opcode == Opcode::kListStepElement;
        // The step also does the work of the jump behind it. Without that jump, or if something
        // else leads to it, the block is refused.
        if (!Has(hasIndex ? 4 : 3) || !Follows(at + 1, Opcode::kFalseJump)) {
            isSound_ = false;
            return at;
        }
        Operand list = PopValue();
        Operand counter = PopValue();
        Operand index = hasIndex ? PopValue() : Operand();
        Entry variable = Pop();
        // With five entries and no index, three are popped from cells 2 to 4 and the element goes
        // to cell 5. It is not pushed, so the way out of the loop does not carry it.
        Operand element = CellAt(stack_.size() + (hasIndex ? 4 : 3));  // above all that is still read
        PutAllInCells();
        Emit(StepKind::kNextElement, list, counter, element);
        LeadTo(code_[at + 1].operand);
        if (hasIndex) {
            // Put back for a moment so that PopContainer can resolve it at its own position.
            stack_.push_back(variable);
            Operand container = PopContainer();
            Emit(StepKind::kSetElement, container, index, element);
            return at + 2;
        }
        switch (variable.kind) {
            // The element's cell is not used again, so its value can be moved out.
            case Entry::kReference: Emit(StepKind::kAssignMove, element, {}, variable.operand); break;
            case Entry::kPlayers:
                EmitSite(StepKind::kSetSystem, StepSite(program_.sites_[variable.operand.index]), element);
                break;
            case Entry::kReferred: Emit(StepKind::kSetReferred, element, {}, variable.operand); break;
            case Entry::kValue: break;
        }
        return at + 2;
    }

    std::span<const uint8_t> block_;
    // Belongs to the caller, here Translate, which keeps it alive during Run.
    const CodeLayout& layout_;
    size_t freeCells_;
    Program& program_;

    std::vector<Instruction> code_;
    // Jump targets and the bodies of counting loops. Instructions marked here are not merged into
    // the one before them.
    std::vector<bool> isTarget_;
    std::vector<int32_t> firstStep_;  // of targets that are translated
    std::vector<Stack> stackAt_;      // what they expect
    std::vector<Waiting> waiting_;
    // Stays complete until Run fills in the jumps, since JumpTo looks up loop exits in it.
    std::vector<ForwardJump> forwardJumps_;
    std::vector<ForwardJump> lateJumps_;

    Stack stack_;
    size_t cellCount_ = 0;
    bool isOver_ = false;  // nothing follows the last step
    // Once false it stays false, and Run reports failure.
    bool isSound_ = true;
};

// Returns null if the block has no valid layout or its stack does not work out. A program that
// contains kFail steps is still returned.
std::unique_ptr<Program> Program::Translate(std::span<const uint8_t> block, int freeCells) {
    std::optional<CodeLayout> layout = ExprLayout(block);
    if (!layout) return nullptr;
    auto program = std::make_unique<Program>();
    if (!Translator(block, *layout, freeCells, *program).Run()) return nullptr;
    return program;
}

}  // namespace player
