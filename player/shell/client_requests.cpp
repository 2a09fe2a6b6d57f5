/*
 * Answers messages from outside code by finding the message number in a table and calling the
 * function in its row. Most rows go through a template that turns the LParam into a typed record
 * and refuses it when it is null or no piece is open. Requests for objects, palette and sound
 * reply directly, while those for expressions and variables return a ScriptError and write their
 * results into the caller's record. Compiled code and result texts are handed out as outside
 * blocks; the code pointer that compiling returns is what evaluating expects back.
 */
#include "player/shell/client_requests.h"

#include <algorithm>

#include "outside/requests.h"
#include "player/display/drawing/piece_palette.h"
#include "player/engine/playing/sound_channel.h"
#include "player/engine/plugins/external_object.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/walk/script_host.h"
#include "player/media/drivers/outside_services.h"
#include "player/script/language/compiler.h"
#include "player/script/language/interpreter.h"
#include "player/script/language/names.h"
#include "player/store/pieces/piece_file.h"

namespace player {

using namespace platform;

namespace {

constexpr auto kBadRequest = static_cast<ScriptError>(20);

// Names and expressions are looked up as seen from the current icon, or from the root when there
// is none.
NodeId Context() { return KernelCurrentIcon() != 0 ? KernelCurrentIcon() : kRootIcon; }

// --- Objects ---

LResult CreateObject(const Q6NewObject& request, WParam) {
    return ExternalObject::Create(request, Context());
}

LResult EraseObject(WParam, LParam id) {
    if (auto object = ExternalObject::Find(static_cast<uint32_t>(id))) MarkObjectErased(*object);
    return 0;
}

// A missing value counts as 0. An unknown object also gives 0, so the sender can't tell it from an
// object that answered 0.
LResult TellObject(const Q6ObjectEvent& event, WParam argument) {
    auto object = ExternalObject::Find(static_cast<uint32_t>(event.id));
    return object ? object->Call(event.code, event.value ? *event.value : 0, static_cast<uint16_t>(argument))
                  : 0;
}

LResult MoveObject(const Q6ObjectPlace& place, WParam) {
    if (auto object = ExternalObject::Find(static_cast<uint32_t>(place.id)))
        object->MoveTo(RectFromOutside(place.bounds));
    return 0;
}

LResult SetHomePass(WParam pass, LParam number) {
    NodeId icon = MakeId(kPieceSlot, static_cast<unsigned>(number));
    DisplayObjectPtr picture = FindIconObject(ObjectKind::kFunctionPicture, icon);
    if (!picture) return -1;
    // The number is tested before the cast, so no value outside the enumeration gets into the
    // trailer. Such a number changes nothing and the reply is still 0.
    if (IsDrawPass(static_cast<int>(pass))) TrailerOf(*picture).homePass = static_cast<DrawPass>(pass);
    return 0;
}

// --- Palette and sound ---

constexpr size_t kMostColors = std::extent_v<decltype(Q6Palette::colors)>;

// The reply points to a static record, which outlives the call but is overwritten by the next
// request. Entries from count onwards may be left from an earlier palette.
LResult GetPalette(WParam, LParam) {
    static Q6Palette lent;
    const Palette* palette = GetPiecePalette();
    if (palette == nullptr) return 0;
    lent.count = static_cast<uint16_t>(std::min(palette->colors.size(), kMostColors));
    std::copy_n(palette->colors.begin(), lent.count, lent.colors);
    return reinterpret_cast<LResult>(&lent);
}

LResult SetPalette(WParam address, LParam flags) {
    constexpr unsigned kAdopt = 2;
    ClearDisplayTransition();
    Palette palette;
    // Without an address the palette stays empty and is passed on so. The given count is cut to
    // the size of the array, and bits outside kWhite are dropped from each colour.
    if (const auto* given = reinterpret_cast<const Q6Palette*>(address)) {
        for (uint32_t color : std::span(given->colors, std::min<size_t>(given->count, kMostColors)))
            palette.colors.push_back(color & kWhite);
    }
    // Bit 2 of the flags is also passed as a bool: flags of 3 give 3 & 2 = 2, so true, while 1
    // gives false.
    return ChangePiecePalette(std::move(palette), static_cast<uint16_t>(flags), (flags & kAdopt) != 0);
}

LResult ResetPalette(WParam, LParam) {
    ClearDisplayTransition();
    ResetPiecePalette();
    return 0;
}

LResult Silence(WParam, LParam) {
    StopSound();
    return 0;
}

// --- Expressions and variables ---

ScriptError Deliver(const ScriptValue& value, Q6Value& result) {
    if (result.kind == kQ6OwnKind)
        result.kind = value.IsInteger() ? kQ6Integer : value.IsReal() ? kQ6Real : kQ6Text;
    if (result.kind == kQ6Integer) {
        result.as.integer = ValueToInteger(value);
    } else if (result.kind == kQ6Real) {
        result.as.real = ValueToReal(value);
    } else if (result.kind == kQ6Text) {
        ByteWriter text;
        text.ZeroEnded(ValueText(value));
        result.as.text = static_cast<char*>(NewOutsideBlock(text.Take()));
    } else {
        return kBadRequest;
    }
    return ScriptError::kNone;
}

ScriptError Compile(Q6Expression& expression) {
    Bytes code;
    SourcePart part;
    ScriptError error = ExprCompileText(Context(), expression.text ? expression.text : "",
                                        SourceKind::kExpression, {}, code, part);
    expression.errorPosition = static_cast<uint16_t>(part.position);
    expression.errorLength = static_cast<uint16_t>(part.length);
    // The size has to be read before the next line moves the code away. Like the error's position
    // and length, it is filled in even when compiling fails; the code pointer is then null.
    if (expression.codeSize != nullptr) *expression.codeSize = static_cast<uint32_t>(code.size());
    expression.code = error == ScriptError::kNone ? NewOutsideBlock(std::move(code)) : nullptr;
    return error;
}

ScriptError Evaluate(Q6Expression& expression) {
    expression.result.as.real = 0;
    // The pointer is looked up among the blocks and not read through directly, so one without a
    // block ends as kBadRequest.
    const Bytes* code = FindOutsideBlock(expression.code);
    if (code == nullptr) return kBadRequest;
    ScriptValue value;
    ScriptError error = EvalCompiled(Context(), CompiledCode(*code), value, true);
    return error != ScriptError::kNone ? error : Deliver(value, expression.result);
}

ScriptError CompileAndEvaluate(Q6Expression& expression) {
    expression.result.as.real = 0;
    ScriptError error = Compile(expression);
    if (error == ScriptError::kNone) error = Evaluate(expression);
    // The code serves this one evaluation, so its block is taken back whether or not that
    // succeeded. The exchange leaves null in the record, so the caller keeps no pointer to it.
    TakeOutsideBlock(std::exchange(expression.code, nullptr));
    return error;
}

// `owner` gets the icon whose variable it is, 0 for none.
ScriptError Resolve(const Q6Variable& variable, VariableReference& reference, NodeId& owner) {
    if (variable.name == nullptr) return ScriptError::kUnknownVariable;
    if (variable.owner == nullptr && variable.icon != 0) {
        owner = variable.icon;
        if (!RunVariables().IconIsValid(owner)) return ScriptError::kUnknownIcon;
        reference.id = RunVariables().FindIconVariable(owner, variable.name);
        return reference.id != 0 ? ScriptError::kNone
                                 : ExprResolveName(Context(), variable.name, "", reference);
    }
    // No title and an empty title are different arguments: a null owner leaves this unset, while
    // "" is passed on as a title.
    std::optional<std::string_view> title;
    if (variable.owner != nullptr) title = variable.owner;
    ScriptError error = ExprResolveName(Context(), variable.name, title, reference);
    // The reference holds a bare icon number, which is completed with the slot of the context's
    // icon.
    owner = reference.icon != 0 ? MakeId(SlotOf(Context()), reference.icon) : 0;
    return error;
}

ScriptError ReadVariable(Q6Variable& variable) {
    variable.value.as.real = 0;
    VariableReference reference;
    NodeId owner = 0;
    ScriptError error = Resolve(variable, reference, owner);
    return error != ScriptError::kNone ? error
                                       : Deliver(GetVariable(Context(), owner, reference.id), variable.value);
}

ScriptError WriteVariable(Q6Variable& variable) {
    VariableReference reference;
    NodeId owner = 0;
    ScriptError error = Resolve(variable, reference, owner);
    // Creation is for a plain name alone: a request that also gives an owner or an icon keeps its
    // kUnknownVariable.
    bool mayCreate =
        (variable.flags & kQ6CreateVariable) != 0 && variable.name && !variable.owner && !variable.icon;
    if (error == ScriptError::kUnknownVariable && mayCreate) {
        reference.id = RunVariables().CreateRuntimeVariable(Context(), variable.name);
        error = reference.id != 0 ? ScriptError::kNone : ScriptError::kOutOfMemory;
    }
    if (error != ScriptError::kNone) return error;
    if (!VariableIsAssignable(reference)) return ScriptError::kImproperAssignment;
    const Q6Value& given = variable.value;
    // This test relies on the order of the kinds. Whatever is not above kQ6Real and is neither
    // integer nor real is read below as a text, with null as the empty one.
    if (given.kind > kQ6Real) return kBadRequest;
    SetVariable(Context(), owner, reference.id,
                given.kind == kQ6Integer ? ScriptValue(given.as.integer)
                : given.kind == kQ6Real  ? ScriptValue(given.as.real)
                                         : ScriptValue(given.as.text ? given.as.text : ""));
    return ScriptError::kNone;
}

// --- The table ---

template <class Record, LResult (*serve)(const Record&, WParam)>
LResult WithRecord(WParam wParam, LParam record) {
    return record != 0 && PieceIsOpen() ? serve(*reinterpret_cast<const Record*>(record), wParam) : 0;
}

// For requests that reply with a ScriptError: here a missing record or piece is kInternal, since 0
// could be taken for success.
template <class Record, ScriptError (*serve)(Record&)>
LResult WithStatus(WParam, LParam record) {
    return static_cast<LResult>(record != 0 && PieceIsOpen() ? serve(*reinterpret_cast<Record*>(record))
                                                             : ScriptError::kInternal);
}

struct Request {
    MessageNumber number;
    LResult (*serve)(WParam, LParam);
};
// Rows that name a function directly skip the templates' tests, so those functions have to cope
// with any arguments and with no open piece.
constexpr Request kRequests[] = {
    {kQ6CreateObject, WithRecord<Q6NewObject, CreateObject>},
    {kQ6EraseObject, EraseObject},
    {kQ6TellObject, WithRecord<Q6ObjectEvent, TellObject>},
    {kQ6MoveObject, WithRecord<Q6ObjectPlace, MoveObject>},
    {kQ6GetPalette, GetPalette},
    {kQ6SetPalette, SetPalette},
    {kQ6ResetPalette, ResetPalette},
    {kQ6Compile, WithStatus<Q6Expression, Compile>},
    {kQ6Evaluate, WithStatus<Q6Expression, Evaluate>},
    {kQ6CompileAndEvaluate, WithStatus<Q6Expression, CompileAndEvaluate>},
    {kQ6SetHomePass, SetHomePass},
    {kQ6GetVariable, WithStatus<Q6Variable, ReadVariable>},
    {kQ6SetVariable, WithStatus<Q6Variable, WriteVariable>},
    {kQ6StopSound, Silence},
};

}  // namespace

// An empty result means the message is not in the table, which is different from a request that
// was served and replied 0.
std::optional<LResult> HandleClientRequest(MessageNumber message, WParam wParam, LParam lParam) {
    const Request* request = std::ranges::find(kRequests, message, &Request::number);
    if (request == std::end(kRequests)) return std::nullopt;
    return request->serve(wParam, lParam);
}

}  // namespace player
