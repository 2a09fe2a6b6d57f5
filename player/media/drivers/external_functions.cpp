#include "player/media/drivers/external_functions.h"

#include <algorithm>
#include <unordered_map>

#include "player/core/resources.h"
#include "player/core/str.h"
#include "player/host/scripting/handler_functions.h"
#include "player/media/drivers/outside_services.h"
#include "player/media/drivers/prototype_call.h"
#include "player/script/language/function_table.h"
#include "player/store/files/file_spec_list.h"
#include "player/store/icons/node_record.h"
#include "player/store/icons/node_world.h"
#include "player/store/pieces/piece_file.h"
#include "player/store/records/record_items.h"
#include "player/store/records/record_types.h"
#include "player/ui/show_message.h"

namespace player {

namespace {

// --- Messages ---

enum Problem {
    kNoMemory = 1,
    kLibraryMissing = 2,
    kLibraryFailed = 3,
    kDamaged = 4,
    kRecordFailed = 5,
    kArgumentCount = 6,
    kEntryMissing = 7,
    kNoBlock = 8,
    kTextTooLong = 9,
    kTextNotEnded = 10,
    kLibraryRefused = 11,
};

bool suppressUserCodeErrors = false;

template <class... Arguments>
void ReportUserCodeError(Problem problem, const Arguments&... arguments) {
    constexpr int kMessage = 115, kNoFurtherErrors = 2;
    if (!suppressUserCodeErrors && ShowMessage(kMessage, problem, arguments...) == kNoFurtherErrors)
        suppressUserCodeErrors = true;
}

void ReportUserCodeRecordError() {
    ErrorCode error = RecordStoreLastError();
    if (error == ErrorCode::kOk) return ReportUserCodeError(kDamaged);
    if (error == ErrorCode::kMemoryFull) return ReportUserCodeError(kNoMemory, "");
    ReportUserCodeError(kRecordFailed, error);
}

void ReportLoadError(DllLoadError error, const FileSpec& file) {
    constexpr int kBits = 16;
    if (error == DllLoadError::kNotFound) return ReportUserCodeError(kLibraryMissing, file.Path());
    if (error == DllLoadError::kRefused) return ReportUserCodeError(kLibraryRefused, kBits, file.Path());
    ReportUserCodeError(kLibraryFailed, file.Path(), error);
}

// --- Libraries ---

struct NamedLibrary {
    FileSpec file;
    NativeLibraryPtr library;
};
std::vector<NamedLibrary> libraries;

bool SwapU32ForUcd(FileSpec& file) {
    return StrCompareNoCase(file.GetExtension(), "U32") == 0 && file.SetExtension("UCD") == ErrorCode::kOk;
}

bool SameLibraryFile(FileSpec a, FileSpec b) {
    SwapU32ForUcd(a);
    SwapU32ForUcd(b);
    return a.SameName(b);
}

// Of two tries for one library: that the second file is missing must not hide what is wrong with the first.
bool TellsMore(const LoadedLibrary& second, const LoadedLibrary& first) {
    return second.error() != DllLoadError::kNotFound || first.error() == DllLoadError::kNotFound;
}

LoadedLibrary LocateAndLoad(const FileSpec& file) {
    std::optional<FileSpec> found = LocateFileOnSearchPath(file);
    return found ? LoadLibraryOnPath(*found) : DllLoadError::kNotFound;
}

LoadedLibrary LoadForPiece(const FileSpec& file) {
    for (const NamedLibrary& known : libraries) {
        if (SameLibraryFile(known.file, file)) return known.library;
    }
    LoadedLibrary loaded = UserCodeLoadLibrary(file);
    if (loaded) libraries.push_back({file, *loaded});
    return loaded;
}

// --- What the file and the library say of a function ---

std::string StoredText(uint16_t slot, int16_t recordType, uint16_t id) {
    return UserCodeText(slot, recordType, id).substr(0, kNameLimit);
}

std::string StoredEntryName(uint16_t slot, uint16_t id) {
    std::string name = StoredText(slot, kFunctionEntriesRecord, id);
    return name == "%" ? "" : name;
}

std::optional<FileSpec> UserCodeLibrarySpec(uint16_t slot, uint16_t id) {
    std::optional<Bytes> stored = fg_get_hand_g(WorldRecordOfType(slot, kFunctionLibrariesRecord), id);
    if (!stored) return std::nullopt;
    auto list = FileSpecList::Load(*stored);
    return list ? list->Resolve() : std::nullopt;
}

NativeLibraryPtr UserCodeGetLibrary(uint16_t slot, uint16_t id, bool report) {
    constexpr int kUsualExtension = 1497;
    std::optional<FileSpec> file = UserCodeLibrarySpec(slot, id);
    if (!file) return nullptr;
    LoadedLibrary loaded = LoadForPiece(*file);
    if (FileSpec usual = *file;
        !loaded && usual.SetExtension(LoadResString(kUsualExtension)) == ErrorCode::kOk) {
        if (LoadedLibrary second = LoadForPiece(usual); TellsMore(second, loaded)) {
            loaded = second;
            file = usual;
        }
    }
    if (!loaded && report) ReportLoadError(loaded.error(), *file);
    return loaded ? *loaded : nullptr;
}

// Texts one after another, each with its zero; null when the library has none of that name.
const char* FindHeader(const NativeLibrary& library, const std::string& name) {
    return static_cast<const char*>(library.Find("DLL_HEADER_" + name));
}

std::string_view NextText(const char*& texts) {
    std::string_view text = texts;
    texts += text.size() + 1;
    return text;
}

struct Description {
    std::string library;
    std::string prototype;
};

Description DescriptionOf(const NativeLibrary& library, uint16_t slot, uint16_t id) {
    std::string name = StoredEntryName(slot, id);
    if (name.empty()) name = StoredText(slot, kFunctionNamesRecord, id);
    const char* texts = name == "1" ? nullptr : FindHeader(library, name);  // that would be the aliases
    if (texts == nullptr) return {};
    std::string_view other = NextText(texts), result = NextText(texts), arguments = NextText(texts);
    if (result.empty() || arguments.empty()) return {std::string(other), ""};
    return {std::string(other), result[0] + std::string(arguments)};
}

std::string UserCodeGetEntryName(const NativeLibrary& library, uint16_t slot, uint16_t id) {
    if (std::string stored = StoredEntryName(slot, id); !stored.empty()) return stored;
    std::string name = StoredText(slot, kFunctionNamesRecord, id);
    for (const char* lines = FindHeader(library, "1"); lines != nullptr && *lines != '\0';) {
        std::string_view line = NextText(lines);
        size_t sign = line.find('=');
        if (StrCompareNoCase(line.substr(0, std::min(sign, kNameLimit)), name) != 0) continue;
        if (sign != line.npos)
            line.remove_prefix(std::min(line.find_first_not_of(" \t", sign + 1), line.size()));
        return std::string(line.substr(0, kNameLimit));
    }
    return name;
}

std::optional<UserCodePrototype> UserCodeFind(uint16_t slot, uint16_t id) {
    std::string text = UserCodeText(slot, kFunctionPrototypesRecord, id);
    if (text.empty()) {
        if (NativeLibraryPtr library = UserCodeGetLibrary(slot, id, false))
            text = DescriptionOf(*library, slot, id).prototype;
    }
    return UserCodePrototype::Parse(text);
}

// --- Binding ---

struct BoundFunction {
    NativeLibraryPtr library;
    PrototypeCall call;
};
using BoundFunctionPtr = std::shared_ptr<BoundFunction>;
std::unordered_map<uint32_t, BoundFunctionPtr> boundFunctions;  // by slot and id

// Null after the learner has been told why not.
BoundFunctionPtr Bind(NodeId icon, uint16_t id, size_t argumentCount) {
    constexpr size_t kLongestTitle = 31;
    const uint16_t slot = SlotOf(icon);
    ClearRecordStoreError();
    std::optional<UserCodePrototype> prototype = UserCodeFind(slot, id);
    if (!prototype) {
        ReportUserCodeRecordError();
        return nullptr;
    }
    if (prototype->arguments.size() != argumentCount && !UserCodeLibrarySpec(slot, id)) {
        ReportUserCodeError(kArgumentCount, GetIconTitle(icon).substr(0, kLongestTitle));
        return nullptr;
    }
    NativeLibraryPtr library = UserCodeGetLibrary(slot, id, true);
    if (!library) return nullptr;
    std::string entryName = UserCodeGetEntryName(*library, slot, id);
    if (entryName.empty()) {
        ReportUserCodeRecordError();
        return nullptr;
    }
    if (std::string other = DescriptionOf(*library, slot, id).library; !other.empty()) {
        LoadedLibrary redirected = LoadForPiece(FileSpec(other));
        library = redirected ? *redirected : nullptr;
    }
    void* entry = library ? library->Find(entryName) : nullptr;
    if (entry == nullptr) {
        ReportUserCodeError(kEntryMissing, entryName);
        return nullptr;
    }
    return BoundFunctionPtr(new BoundFunction{library, {*prototype, entry, entryName, AcceptReturnedBlock}});
}

}  // namespace

ScriptValue CallUserFunction(NodeId icon, uint16_t id, std::span<ScriptValue> arguments) {
    const uint32_t key = MakeId(SlotOf(icon), id);
    BoundFunctionPtr function;
    if (auto found = boundFunctions.find(key); found != boundFunctions.end()) {
        function = found->second;
    } else {
        if (std::optional<ScriptValue> result = ScriptModletHandlerCall(SlotOf(icon), id, arguments))
            return *result;
        function = Bind(icon, id, arguments.size());
        if (!function) return {};
        boundFunctions[key] = function;
    }
    return function->call(arguments);
}

void UnloadUserCodeLibraries() {
    // A library may call back as it goes.
    auto functions = std::exchange(boundFunctions, {});
    auto files = std::exchange(libraries, {});
}

int UserCodeArgCount(uint16_t slot, uint16_t id) {
    if (UserCodeIsModletHandler(slot, id)) return ScriptModletHandlerArgCount(slot, id);
    std::optional<UserCodePrototype> prototype = UserCodeFind(slot, id);
    return prototype ? static_cast<int>(prototype->arguments.size()) : -1;
}

ValueType UserCodeArgType(uint16_t slot, uint16_t id, int n) {
    if (UserCodeIsModletHandler(slot, id))
        return static_cast<ValueType>(ScriptModletHandlerArgType(slot, id, n));
    std::optional<UserCodePrototype> prototype = UserCodeFind(slot, id);
    return prototype ? prototype->ArgumentType(static_cast<size_t>(n)) : ValueType::kNone;
}

bool UserCodeHasLibrary(uint16_t slot, uint16_t id) {
    return ScriptModletFileSpec(slot, id) || UserCodeLibrarySpec(slot, id);
}

LoadedLibrary UserCodeLoadLibrary(FileSpec file) {
    FolderVisit visit(PieceFile());
    LoadedLibrary first = LocateAndLoad(file);
    if (first || !SwapU32ForUcd(file)) return first;
    LoadedLibrary second = LocateAndLoad(file);
    return TellsMore(second, first) ? second : first;
}

std::string AcceptReturnedBlock(const void* block, std::string_view entryName) {
    constexpr size_t kLongestText = 30000;
    if (block == nullptr) return {};
    std::optional<Bytes> bytes = TakeOutsideBlock(block);
    if (!bytes || bytes->empty()) {
        ReportUserCodeError(kNoBlock, entryName);
        return {};
    }
    auto scanned = std::span(*bytes).first(std::min(bytes->size(), kLongestText + 1));
    auto end = std::ranges::find(scanned, 0);
    if (end == scanned.end()) {
        ReportUserCodeError(bytes->size() > kLongestText ? kTextTooLong : kTextNotEnded, entryName,
                            kLongestText);
        --end;
    }
    return {scanned.begin(), end};
}

}  // namespace player
