// The piece as plug-ins see it (IZelPiece in zel/services.h): its variables, icons and files.
#include "player/display/drawing/piece_palette.h"
#include "player/display/objects/screen_pass.h"
#include "player/display/pictures/picture_play.h"
#include "player/host/registry/player_classes.h"
#include "player/host/runtime/error_map.h"
#include "player/host/services/graphics_context.h"
#include "player/host/services/player_services.h"
#include "player/host/services/zel_values.h"
#include "player/script/language/compiler.h"
#include "player/script/language/interpreter.h"
#include "player/script/language/names.h"
#include "player/store/files/file_layer.h"
#include "player/store/files/path_text.h"
#include "player/store/icons/icon_settings.h"
#include "player/store/icons/node_record.h"
#include "player/store/pieces/library_links.h"
#include "player/store/pieces/piece_file.h"
#include "player/store/records/record_store.h"
#include "zel/services.h"
#include "zel/text.h"

namespace player {
namespace {

// Stands in as the icon wherever a plug-in names none. Its validity is also what PieceIsRunning
// tests.
constexpr NodeId kPieceRoot = MakeId(kPieceSlot, kPieceRootNumber);
constexpr size_t kLongestFileName = 143;

// Brings the script's error numbers into the plug-in's, so that the methods below can return
// either kind through one type.
ZelError FromScript(ScriptError error) { return ZelErrorFromScriptError(static_cast<int>(error)); }

// A variable as a plug-in names it: of the piece, or of an icon.
struct NamedVariable {
    // Icon 0 means a variable of the piece: the owner stays 0 while the name is resolved at the
    // root. Otherwise the icon is both owner and context. The name is not looked up when the
    // context is invalid, so `error` has to be checked before `reference` is used.
    NamedVariable(const char* name, int32_t icon)
        : owner(static_cast<NodeId>(icon)), context(owner == 0 ? kPieceRoot : owner) {
        error = NodeIsValid(context) ? ExprResolveName(context, name, std::nullopt, reference)
                                     : ScriptError::kUnknownIcon;
    }
    // The order matters: context is initialised from owner, and members are initialised as they
    // are declared.
    const NodeId owner, context;
    VariableReference reference;
    ScriptError error;
};

// Has the same signature as PictToDib, so that HandOutPicture can take either. Empty bytes mean
// that no metafile could be made, which ends as handle 0.
Bytes PictToMetafileBytes(const Picture& picture, PictureOwner owner) {
    const std::optional<platform::Metafile> metafile = PictToMetafile(picture, owner);
    return metafile ? Bytes(metafile->bytes().begin(), metafile->bytes().end()) : Bytes();
}

// Holds no data of its own: each method works on the running piece, reached through the player's
// functions and ServiceHooks. Results that are blocks of memory leave as handles of the host's
// memory service.
class Piece final : public ZelInterface<Piece, IZelPiece, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;

    // Compiles the text and runs it at once, as statements when `options` is not 0 and as one
    // expression otherwise. It belongs to the icon being evaluated, or to the root when there is
    // none. The error positions are written only when compiling fails; an error while running
    // leaves them untouched.
    ZelError EvaluateText(const char* text, ZelMMValue* result, int16_t options, int16_t, int32_t* errorStart,
                          int32_t* errorEnd) override {
        if (text == nullptr) return ZelError::kBadArgument;
        if (!PieceIsRunning()) return ZelError::kNotFound;
        const NodeId icon = GetEvalIcon() != 0 ? GetEvalIcon() : kPieceRoot;
        const SourceKind kind = options != 0 ? SourceKind::kStatements : SourceKind::kExpression;
        Bytes block;
        SourcePart wrong;
        if (const ScriptError error = ExprCompileText(icon, text, kind, {}, block, wrong);
            error != ScriptError::kNone) {
            if (errorStart != nullptr) *errorStart = static_cast<int32_t>(wrong.position);
            // The end lies one past the wrong part: position 5 and length 3 give 5 and 8.
            if (errorEnd != nullptr) *errorEnd = static_cast<int32_t>(wrong.position + wrong.length);
            return FromScript(error);
        }
        ScriptValue value;
        const ScriptError error = EvalCompiled(icon, CompiledCode(std::move(block)), value, true);
        // A null result is allowed for a caller that wants just the effect; then the script's own
        // outcome is returned.
        return error == ScriptError::kNone && result != nullptr ? ZelValueFromVar(value, *result)
                                                                : FromScript(error);
    }

    ZelError FindIconByTitle(const char* title, int32_t* icon) override {
        if (title == nullptr || icon == nullptr) return ZelError::kBadArgument;
        NodeId found = 0;
        // The search starts at the root. On failure the caller gets icon 0 along with the error,
        // never a leftover number.
        const ScriptError error = ExprFindIcon(kPieceRoot, title, found);
        *icon = error == ScriptError::kNone ? static_cast<int32_t>(found) : 0;
        return FromScript(error);
    }

    ZelError GetVariable(const char* name, int32_t icon, ZelMMValue* out) override {
        if (name == nullptr || out == nullptr) return ZelError::kBadArgument;
        const NamedVariable variable(name, icon);
        if (variable.error != ScriptError::kNone) return FromScript(variable.error);
        // Qualified with the namespace because the method of the same name would hide the
        // function.
        return ZelValueFromVar(player::GetVariable(variable.context, variable.owner, variable.reference.id),
                               *out);
    }

    // Creates the variable first if it is unknown and the caller asked for that. The value is
    // converted before it is stored, so a cell that cannot be converted leaves the old value in
    // place, though a variable just created remains.
    ZelError SetVariable(const char* name, int32_t icon, int32_t create, const ZelMMValue* cell) override {
        if (name == nullptr || cell == nullptr) return ZelError::kBadArgument;
        NamedVariable variable(name, icon);
        // An unknown icon is a different error and never leads to a new variable. Without the
        // hook, kUnknownVariable is reported like the other errors.
        if (variable.error == ScriptError::kUnknownVariable && create != 0 && ServiceHooks().createVariable) {
            variable.reference.id = ServiceHooks().createVariable(variable.context, name);
            if (variable.reference.id == 0) return ZelError::kNoMemory;
        } else if (variable.error != ScriptError::kNone) {
            return FromScript(variable.error);
        }
        if (!VariableIsAssignable(variable.reference)) return ZelError::kNotAssignable;
        ScriptValue value;
        const ZelError error = ZelValueToVar(*cell, value);
        if (error == ZelError::kOk)
            player::SetVariable(variable.context, variable.owner, variable.reference.id, value);
        return error;
    }

    // Leaves the piece's folder current, also when nothing is found.
    ZelError FindFile(const char* name, char* buffer, int32_t size) override {
        // The null test must come before strlen, and names beyond 143 characters are refused
        // before the current folder is touched.
        if (name == nullptr || std::strlen(name) > kLongestFileName || buffer == nullptr || size < 1)
            return ZelError::kBadArgument;
        (void)ChangeToSpecFolder(PieceFile());
        const std::optional<FileSpec> found = LocateFileOnSearchPath(FileSpec(NormalizePathText(name)));
        if (!found) return ZelError::kNotFound;
        return ZelCopyText(GetFileSpecFullPath(*found), buffer, size, ZelError::kBadPath);
    }

    ZelError GetIconPictureDib(int32_t* handle, int16_t, int32_t icon) override {
        return HandOutPicture(static_cast<NodeId>(icon), PictToDib, handle);
    }

    ZelError GetIconPictureMetafile(int32_t* handle, int32_t icon) override {
        return HandOutPicture(static_cast<NodeId>(icon), PictToMetafileBytes, handle);
    }

    ZelError GetPalette(int32_t* handle) override {
        // Without a palette set for the piece, a newly created one is encoded, so the plug-in gets
        // colours in either case.
        if (handle == nullptr) return ZelError::kBadArgument;
        *handle = NewHandleOf(EncodePalette(GetPiecePalette() ? *GetPiecePalette() : CreatePiecePalette()));
        return *handle != 0 ? ZelError::kOk : ZelError::kNoMemory;
    }

    // The handle changes owner on success alone: it is freed after the palette has been taken
    // over, and on failure it stays with the caller, who may use it again.
    ZelError ChangePalette(int16_t handle, int16_t adopt, int16_t flags, int16_t) override {
        const auto memory = ZelQuery<IZelHostMemory>(host());
        const auto* const stored = static_cast<const uint8_t*>(memory ? memory->LockHandle(handle) : nullptr);
        if (stored == nullptr) return ZelError::kNoMemory;
        std::optional<Palette> palette =
            platform::DecodePalette({stored, static_cast<size_t>(memory->GetHandleSize(handle))});
        // Only the low byte of `adopt` counts: 0x0100 is taken as no, 0x0101 as yes.
        if (!palette ||
            !ChangePiecePalette(std::move(*palette), static_cast<uint16_t>(flags), (adopt & 0xFF) != 0))
            return ZelError::kNoMemory;
        memory->FreeHandle(handle);
        return ZelError::kOk;
    }

    ZelError ResetPalette() override {
        ResetPiecePalette();
        return ZelError::kOk;
    }

    ZelError GetPresentationGC(IZelMMGC** out) override {
        if (out == nullptr) return ZelError::kBadArgument;
        *out = nullptr;
        // The canvas moves into the new context, which keeps it from then on. Without one, `out`
        // stays null and the answer is kNoWindow.
        std::optional<Canvas> canvas = ScreenGetDC();
        return canvas ? CreateWindowContext(host(), std::move(*canvas), ScreenWindow(), out)
                      : ZelError::kNoWindow;
    }

    ZelError SendEvent(int32_t name, IUnknown* sender, int32_t count, const ZelMMValue* arguments) override {
        // The reply number is left out and so stays empty, which tells the receiver that no answer
        // is awaited.
        return ServiceHooks().postEvent({name, sender, count, arguments});
    }
    ZelError SendEventWithReply(int32_t name, IUnknown* sender, int32_t count, const ZelMMValue* arguments,
                                int32_t replyRefcon) override {
        // Setting the optional asks for a reply, even when the number is 0.
        return ServiceHooks().postEvent({name, sender, count, arguments, replyRefcon});
    }

 private:
    // Copies bytes into a new handle. The result is 0 when the memory service is absent, the bytes
    // are empty or the handle cannot be made; GetPalette reports that as kNoMemory, while
    // HandOutPicture passes the 0 on.
    int32_t NewHandleOf(const Bytes& bytes) const {
        const auto memory = ZelQuery<IZelHostMemory>(host());
        const int32_t handle =
            memory && !bytes.empty() ? memory->NewHandle(static_cast<int32_t>(bytes.size())) : 0;
        if (handle != 0) std::memcpy(memory->LockHandle(handle), bytes.data(), bytes.size());
        return handle;
    }

    // A picture that cannot be drawn is no error: its handle is 0.
    ZelError HandOutPicture(NodeId icon, Bytes (*convert)(const Picture&, PictureOwner),
                            int32_t* handle) const {
        // The icon is checked for validity before its type is read, and anything but a display
        // icon is refused as a bad argument.
        if (handle == nullptr || !NodeIsValid(icon) || NodeGetType(icon) != kDisplayIcon)
            return ZelError::kBadArgument;
        const RecordId id = ResolveIconRef(icon);
        // The record is held in a local until the conversion is over, as the picture handed to
        // `convert` draws on its bytes.
        const RecordPtr record = id != 0 ? LoadRecord(id) : RecordPtr();
        *handle = record ? NewHandleOf(convert({record->bytes, SlotOf(id)}, {.icon = icon})) : 0;
        return ZelError::kOk;
    }
};

}  // namespace

// The services ask this before they touch the piece; with no valid root there is nothing to
// evaluate or hand out.
bool PieceIsRunning() { return NodeIsValid(kPieceRoot); }

ZelClass PieceObjectClass() { return ZelMakeClass<ZelNoData, Piece>(kZelPieceObject, 1); }

}  // namespace player
