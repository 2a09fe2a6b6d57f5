// Functions about icons: walking the tree, the icon log, displaying and erasing, and paths of decisions.
#include <algorithm>
#include <cstdlib>
#include <optional>

#include "player/display/drawing/symbols.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/responses/entry_field.h"
#include "player/engine/responses/response_kinds.h"
#include "player/engine/scripting/engine_functions.h"
#include "player/engine/showing/display_icon.h"
#include "player/engine/showing/positioning.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/walk/erasing.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/kernel.h"
#include "player/script/language/compiler.h"
#include "player/script/language/function_table.h"
#include "player/script/language/interpreter.h"
#include "player/script/language/names.h"
#include "player/script/language/variable_table.h"
#include "player/script/values/symbols.h"
#include "player/script/values/text_pattern.h"
#include "player/store/icons/icon_items.h"
#include "player/store/pieces/index_slices.h"

namespace player {

namespace {

// The icon of an argument, 0 when there is none such.
NodeId IconAt(const CallArguments& arguments, int i) {
    // Scripts hand icons over as plain integers, so any number can arrive here. One that names no
    // icon becomes 0, and the callers either test for that or pass it on to the tree functions.
    auto icon = static_cast<NodeId>(arguments.Integer(i));
    return NodeIsValid(icon) ? icon : 0;
}

// Narrower than IconAt: nodes numbered up to kLastFixedNode also come back as 0, so the functions
// for titles, displaying and responses treat them like no icon.
NodeId OwnIconAt(const CallArguments& arguments, int i) {
    NodeId icon = IconAt(arguments, i);
    return NumberOf(icon) > kLastFixedNode ? icon : 0;
}

// --- The tree ---

// Scripts count a framework's lists 0 (its pages), 1 and 2. No icon hangs in list 0 of the tree.
int ListAt(const CallArguments& arguments, int i) {
    // A list of 1 becomes kChildrenList + 1. A negative number or one past the exit panes becomes
    // 0, so the query finds nothing instead of reading another list.
    int32_t list = arguments.Integer(i);
    return list >= 0 && list <= kExitPaneList - kChildrenList ? kChildrenList + list : 0;
}

// Positions count from 1, so the number of children is also the position of the last one. An empty
// list gives 0 without asking for a child.
ScriptValue IconLastChild(const CallArguments& arguments) {
    NodeId parent = IconAt(arguments, 0);
    int list = ListAt(arguments, 1);
    int count = NodeCountChildren(parent, list);
    return count > 0 ? NodeNthChild(count, parent, list) : 0;
}

// The position belongs to the child of the parent that ChildOnPath yields for the second argument.
// A child that hangs in a list other than the one asked for gives 0, just like no child at all.
ScriptValue ChildIDToNum(const CallArguments& arguments) {
    NodeId parent = IconAt(arguments, 0);
    NodeId icon = ChildOnPath(parent, IconAt(arguments, 1));
    bool inList = icon != 0 && NodeBranchSlot(parent, icon) == ListAt(arguments, 2);
    return inList ? NodeBranchPosition(icon) : 0;
}

// Counterpart of ChildIDToNum, with the same counting from 1. Zero and negative numbers are
// answered with 0 before the tree is asked.
ScriptValue ChildNumToID(const CallArguments& arguments) {
    int32_t number = arguments.Integer(1);
    if (number <= 0) return 0;
    return NodeNthChild(number, IconAt(arguments, 0), ListAt(arguments, 2));
}

// The type comes from the script and may be any integer, so it is checked against the first and
// last icon type before its name is looked up. Outside that range the answer is empty text.
ScriptValue IconTypeName(const CallArguments& arguments) {
    int32_t type = arguments.Integer(0);
    return type >= kDisplayIcon && type <= kMentorixIcon ? NameOfType(type) : std::string();
}

ScriptValue IconTitle(const CallArguments& arguments) {
    NodeId icon = OwnIconAt(arguments, 0);
    return icon == 0 ? std::string() : GetIconTitle(icon);
}

// Takes either a title, searched for from the calling icon, or a bare icon number. Both ways end
// in the same error report, and the id is returned only when there was no error.
ScriptValue IconID(const CallArguments& arguments) {
    NodeId icon = 0;
    ScriptError error = ScriptError::kNone;
    if (arguments[0].IsString()) {
        // An empty title counts as an unknown icon and is never searched for.
        std::string_view title = arguments.Text(0);
        error = title.empty() ? ScriptError::kUnknownIcon : ExprFindIcon(arguments.icon(), title, icon);
    } else {
        // The number lacks the slot part of an id, so the piece's slot is added before the check.
        // IconAt differs: it takes its integer as a complete id.
        icon = MakeId(kPieceSlot, static_cast<uint32_t>(arguments.Integer(0)));
        if (!NodeIsValid(icon)) error = ScriptError::kUnknownIcon;
    }
    // Runs after success too, with kNone, so the outcome is reported either way and not just the
    // failures.
    ReportEvaluation(error, ValueText(arguments[0]));
    return error == ScriptError::kNone ? icon : 0;
}

ScriptValue IconTitleShort(const CallArguments& arguments) {
    NodeId icon = OwnIconAt(arguments, 0);
    return icon == 0 ? std::string() : PreparePattern(GetIconTitle(icon));
}

ScriptValue Keywords(const CallArguments& arguments) {
    NodeId icon = IconAt(arguments, 0);
    std::string words = icon == 0 ? std::string() : LoadMappedStringList(icon);
    // The words are separated by zero characters. One at the very end goes first, as it would
    // otherwise turn into a trailing space: "red\0blue\0" becomes "red blue".
    if (words.ends_with('\0')) words.pop_back();
    std::ranges::replace(words, '\0', ' ');
    return words;
}

// Climbs from the icon and keeps the last ancestor passed in page. When the walk stops at a
// framework, page is therefore the child directly below it. For an icon in a map M on page P of
// framework F, page becomes M, then P, and the stop at F returns P. A walk that reaches the top
// without stopping gives 0.
ScriptValue PageContaining(const CallArguments& arguments) {
    NodeId page = IconAt(arguments, 0), wanted = IconAt(arguments, 1);
    // A second argument that is given but is no framework gives 0; it does not fall back to the
    // nearest framework.
    if (page == 0 || (arguments.Has(1) && NodeGetType(wanted) != kFrameworkIcon)) return 0;
    NodeId framework = NodeForEachChild(page, NodeWalk::kAncestors, [&](NodeId parent) {
        // With a framework named, other frameworks on the way up are passed like any ancestor, so
        // the page may contain a whole inner framework. Without one, the nearest framework ends
        // the walk.
        if (wanted != 0 ? parent == wanted : NodeGetType(parent) == kFrameworkIcon) return false;
        page = parent;
        return true;
    });
    return framework != 0 ? page : 0;
}

// --- Stored places, sizes and objects ---

std::optional<platform::Rect> AreaOfResponse(NodeId response) {
    // A text entry keeps its area with its field, the other three kinds in the rectangle for their
    // kind. Any further kind has no area, which GetPost turns into an empty value.
    switch (NodeGetKind(response)) {
        case kTextEntryResponse: return StoredFieldRect(response);
        case kHotSpotResponse:
        case kTargetAreaResponse:
        case kButtonResponse: return NodeGetKindRect(response);
        default: return std::nullopt;
    }
}

// A display without a stored position counts as placed at (0, 0), so scripts get a point here and
// not an empty value.
std::optional<Point> PointOfDisplay(NodeId icon) {
    return ReadIconPoint(icon, kPositionItem).value_or(Point());
}
std::optional<Point> PointOfResponse(NodeId response) {
    // A time limit has no area, only the place of its clock. The stored point is the clock's lower
    // right corner as this subtraction treats it, and the result is the upper left: (100, 80) with
    // a clock of 32 by 32 gives (68, 48).
    if (NodeGetKind(response) == kTimeLimitResponse) {
        platform::Size clock = GetSymbolSize(SymbolBitmapId(MarkSymbol::kClock));
        return ReadIconPoint(response, kClockPositionItem).value_or(Point()) -
               Point(clock.width, clock.height);
    }
    std::optional<platform::Rect> area = AreaOfResponse(response);
    return area ? std::optional(area->origin()) : std::nullopt;
}

std::optional<Point> SizeOfDisplay(NodeId icon) { return StoredDisplaySize(icon); }
// A time limit response has a point but no size, because its clock is handled in PointOfResponse
// alone.
std::optional<Point> SizeOfResponse(NodeId response) {
    std::optional<platform::Rect> area = AreaOfResponse(response);
    return area ? std::optional(Point(area->width(), area->height())) : std::nullopt;
}

// What an icon has stored for its display or, when it is a response, for its area.
template <std::optional<Point> (*ofDisplay)(NodeId), std::optional<Point> (*ofResponse)(NodeId)>
ScriptValue GetPost(const CallArguments& arguments) {
    NodeId icon = IconAt(arguments, 0);
    std::optional<Point> stored;
    // The symbol has to fit the icon. "display" for a type without a display, or "response" for an
    // icon whose parent fails the check, leaves stored unset and gives an empty value.
    if (arguments.SymbolAt(1) == SymbolId("display") && NodeTypeHasDisplay(NodeGetType(icon))) {
        stored = ofDisplay(icon);
    } else if (arguments.SymbolAt(1) == SymbolId("response") && NodeParentIsType4(icon)) {
        stored = ofResponse(icon);
    }
    return stored ? NewPointValue(stored->x, stored->y) : ScriptValue();
}

// Answers 1 when the motion icon refers to the object afterwards, and 0 when the arguments are
// refused or the item could not be written.
ScriptValue SetMotionObject(const CallArguments& arguments) {
    constexpr size_t kItemSize = 8;
    NodeId motion = IconAt(arguments, 0);
    if (arguments.count() != 2 || NodeGetType(motion) != kMotionIcon) return 0;
    uint16_t object = NumberOf(static_cast<NodeId>(arguments.Integer(1)));
    std::span<const uint8_t> old = WorldGetNodeItemPtr(motion, kPlacedObjectItem);
    Bytes item(old.begin(), old.end());
    // Fills a missing or short item with zeros up to eight bytes, so that the load and the store
    // below stay inside the buffer.
    item.resize(kItemSize);
    // When the object is already the one wanted, nothing is written and the call still counts as a
    // success.
    if (LoadU16(item.data()) == object) return 1;
    StoreU32(item.data(), object);  // and kind 0; the point behind them stays
    return WorldSetNodeItemData(motion, kPlacedObjectItem, item) == ErrorCode::kOk;
}

// --- The icon log ---

ScriptValue IconLogTitle(const CallArguments& arguments) {
    // With a single argument the range is that one entry.
    int from = arguments.Integer(0), to = arguments.Integer(1, from);
    int depth = GetIconLogDepth();
    // A range wholly beyond one end is empty and has to be caught before the clamping. At a depth
    // of 10, entries 12 to 15 would otherwise both clamp to 10 and yield its title, while 8 to 15
    // rightly becomes 8 to 10.
    if ((from < 0 && to < 0) || (from > depth && to > depth)) return "";
    from = std::clamp(from, 0, depth);
    to = std::clamp(to, 0, depth);
    std::string titles;
    for (int i = 0; i <= std::abs(to - from); ++i) {
        // The entries come in the order asked for: from 3 to 1 gives 3, 2, 1.
        NodeId icon = GetIconLogEntry(from < to ? from + i : from - i);
        if (icon == 0) continue;
        if (!titles.empty()) titles += '\r';
        titles += GetIconTitle(icon);
    }
    return titles;
}

// --- Displaying and erasing ---

// Scripts that run meanwhile may call the same function: that does nothing.
class OnlyOnce {
 public:
    // first_ takes the flag as it was before the body sets it, so it is true just for the
    // outermost call.
    explicit OnlyOnce(bool& running) : running_(running), first_(!running) { running_ = true; }
    ~OnlyOnce() {
        // A nested call must leave the flag alone. If it cleared it, a third call could get
        // through while the first is still running.
        if (first_) running_ = false;
    }
    OnlyOnce(const OnlyOnce&) = delete;
    OnlyOnce& operator=(const OnlyOnce&) = delete;
    explicit operator bool() const { return first_; }

 private:
    bool& running_;
    bool first_;
};

ScriptValue Display(const CallArguments& arguments, bool staysUntilErased) {
    // DisplayIcon and DisplayIconNoErase both come through here and share this flag, so either
    // one, called while the other is running, does nothing.
    static bool running = false;
    OnlyOnce once(running);
    NodeId icon = OwnIconAt(arguments, 0);
    if (once && NodeTypeHasDisplay(NodeGetType(icon))) RedisplayIcon(icon, staysUntilErased);
    return 0;
}

ScriptValue DisplayIcon(const CallArguments& arguments) { return Display(arguments, false); }
ScriptValue DisplayIconNoErase(const CallArguments& arguments) { return Display(arguments, true); }

// Each instantiation has a flag of its own. A script that runs while a response is being displayed
// can therefore still erase one, but not display another.
template <bool kShow>
ScriptValue ShowResponse(const CallArguments& arguments) {
    static bool running = false;
    OnlyOnce once(running);
    NodeId response = OwnIconAt(arguments, 0);
    if (once && NodeParentIsType4(response)) {
        CallResponseHandler(response, {kShow ? ResponseMsg::kShow : ResponseMsg::kHide});
        FlushDisplay();
    }
    return 0;
}

ScriptValue EraseAll(const CallArguments&) {
    EraseAllIconObjects();
    return 0;
}

ScriptValue EraseIcon(const CallArguments& arguments) {
    constexpr int32_t kEverything = -1;
    if (arguments.Integer(0) == kEverything) return EraseAll(arguments);
    NodeId icon = IconAt(arguments, 0);
    // The icon that the kernel is at is never erased from here; the call is simply ignored.
    if (icon == 0 || icon == KernelCurrentIcon()) return 0;
    // What a calculation icon shows is held as a function picture, so erasing it as a display
    // would miss it.
    bool isCalculation = NodeGetType(icon) == kCalculationIcon;
    EraseIconObject(icon, isCalculation ? ObjectKind::kFunctionPicture : ObjectKind::kDisplay);
    return 0;
}

// The icon is optional and comes second, after the layer. Left out, it is the kernel's current
// icon; an invalid one becomes 0 and does not fall back to the current icon.
ScriptValue LayerDisplay(const CallArguments& arguments) {
    NodeId icon = arguments.Has(1) ? IconAt(arguments, 1) : KernelCurrentIcon();
    if (!NodeTypeHasDisplay(NodeGetType(icon))) return 0;
    SetIconDisplayLayer(icon, arguments.Integer(0));
    return 0;
}

// --- Paths of decisions ---

void MakeAvailable(NodeId path) { IconRunStateSet(path, IconField::kAvailable, 1); }

// The callback returns true so that the walk goes on to the last path.
void MakeAllAvailable(NodeId decision) {
    NodeForEachChild(decision, NodeWalk::kChildren, [](NodeId path) {
        MakeAvailable(path);
        return true;
    });
}

// The decision entered last gives back the path that it took last; all of them when each is taken only once and
// none is left.
void ReplaceLastPath() {
    NodeId decision = GetLastDecisionIcon();
    // A value of 0 means that no path is noted as taken, so there is nothing to give back.
    if (decision == 0 || BranchDataOf(decision).value == 0) return;
    Branching branching = Setting(decision, kDecisionBranching);
    bool takesEachOnce = branching != Branching::kRandomAny && branching != Branching::kCalculated;
    // The callback returns true for used paths, so the walk stops at the first one still
    // available. With A and B used and C not, it stops at C, and the result other than 0 says that
    // some are left.
    bool someLeft = NodeForEachChild(decision, NodeWalk::kChildren, [](NodeId path) {
                        return IconRunStateGet(path, IconField::kAvailable) == 0;
                    }) != 0;
    // Take three paths that are each taken once. With one still left, just the last one taken
    // returns; with all three used, all three become available again. The random-any and
    // calculated kinds get back the last path in both cases.
    if (someLeft || !takesEachOnce) {
        MakeAvailable(BranchDataOf(decision).value);
    } else {
        MakeAllAvailable(decision);
    }
}

// Without an argument it acts on the decision entered last. A decision icon frees all of its
// paths, an icon that passes the parent check frees itself, and anything else changes nothing.
ScriptValue ReplaceSelection(const CallArguments& arguments) {
    if (!arguments.Has(0)) {
        ReplaceLastPath();
        return 0;
    }
    NodeId icon = IconAt(arguments, 0);
    if (NodeGetType(icon) == kDecisionIcon) {
        MakeAllAvailable(icon);
    } else if (NodeParentIsType5(icon)) {
        MakeAvailable(icon);
    }
    return 0;
}

ScriptValue PostPict(const CallArguments&) {
    SetEvalError(ScriptError::kUnknownFunction);
    return "";
}

// FUNCTION_ROW is for answers that fit in one expression, in which arguments stands for the call's
// arguments. Functions that need steps have their own handler. The texts are the names that
// scripts call, so changing one breaks the scripts that use it.
constexpr FunctionHandler kFunctions[] = {
    FUNCTION_ROW("IconNext", NodeNextSibling(IconAt(arguments, 0))),
    FUNCTION_ROW("IconPrev", NodePrevSibling(IconAt(arguments, 0))),
    FUNCTION_ROW("IconNumChildren", NodeCountChildren(IconAt(arguments, 0), ListAt(arguments, 1))),
    FUNCTION_ROW("IconFirstChild", NodeListHead(IconAt(arguments, 0), ListAt(arguments, 1))),
    {FunctionId("IconLastChild"), IconLastChild},
    FUNCTION_ROW("IconParent", NodeGetParent(IconAt(arguments, 0))),
    {FunctionId("ChildIDToNum"), ChildIDToNum},
    {FunctionId("ChildNumToID"), ChildNumToID},
    FUNCTION_ROW("IconType", int32_t{NodeGetType(IconAt(arguments, 0))}),
    {FunctionId("IconTypeName"), IconTypeName},
    {FunctionId("IconID"), IconID},
    {FunctionId("IconTitle"), IconTitle},
    {FunctionId("IconTitleShort"), IconTitleShort},
    {FunctionId("Keywords"), Keywords},
    {FunctionId("PageContaining"), PageContaining},
    {FunctionId("GetPostPoint"), GetPost<PointOfDisplay, PointOfResponse>},
    {FunctionId("GetPostSize"), GetPost<SizeOfDisplay, SizeOfResponse>},
    {FunctionId("SetMotionObject"), SetMotionObject},
    FUNCTION_ROW("IconLogID", GetIconLogEntry(arguments.Integer(0))),
    {FunctionId("IconLogTitle"), IconLogTitle},
    {FunctionId("DisplayIcon"), DisplayIcon},
    {FunctionId("DisplayIconNoErase"), DisplayIconNoErase},
    {FunctionId("DisplayResponse"), ShowResponse<true>},
    {FunctionId("EraseResponse"), ShowResponse<false>},
    {FunctionId("EraseAll"), EraseAll},
    {FunctionId("EraseIcon"), EraseIcon},
    {FunctionId("LayerDisplay"), LayerDisplay},
    {FunctionId("ReplaceSelection"), ReplaceSelection},
    {FunctionId("PostPict"), PostPict},
};

}  // namespace

// The table has static storage, so it stays valid after this call.
void StartIconFunctions() { SetFunctionHandlers(kFunctions); }

}  // namespace player
