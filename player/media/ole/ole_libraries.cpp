#include "player/media/ole/ole_libraries.h"

#include <algorithm>
#include <span>
#include <vector>

#include "player/core/resources.h"
#include "player/media/drivers/native_library.h"
#include "player/store/files/file_layer.h"
#include "player/store/records/record_store.h"
#include "player/store/records/record_types.h"
#include "player/ui/file_dialog.h"
#include "player/ui/show_message.h"

namespace player {

namespace {

constexpr int kLibraryNames = 7408;  // texts
constexpr int kPlayerClassId = 7187;
constexpr int kCannotLoad = 203, kBrowse = 1;  // message, and its button

OleEntries entries;
std::vector<NativeLibraryPtr> libraries;  // all four, or none

// --- Binding ---

void* FindOrdinal(const NativeLibrary& library, int ordinal) {
    return library.Find('@' + std::to_string(ordinal));
}

template <class Function>
bool Bind(const NativeLibrary& library, int ordinal, Function*& entry) {
    entry = reinterpret_cast<Function*>(FindOrdinal(library, ordinal));
    return entry != nullptr;
}

bool HasAll(const NativeLibrary& library, std::span<const int> ordinals) {
    return std::ranges::all_of(ordinals,
                               [&](int ordinal) { return FindOrdinal(library, ordinal) != nullptr; });
}

bool BindOle(const NativeLibrary& from, OleEntries& to) {
    return Bind(from, 2, to.initialize) && Bind(from, 3, to.uninitialize) && Bind(from, 12, to.load) &&
           Bind(from, 13, to.save) && Bind(from, 27, to.createItemMoniker) &&
           Bind(from, 29, to.composeMonikers) && Bind(from, 41, to.setMenuDescriptor) &&
           Bind(from, 54, to.createLockBytes) && Bind(from, 55, to.getBlockOfLockBytes) &&
           Bind(from, 58, to.draw) && Bind(from, 86, to.setContainedObject) &&
           HasAll(from, ole::kOtherOleEntries);
}

bool BindStorage(const NativeLibrary& from, OleEntries& to) {
    return Bind(from, 2, to.createCompoundFile) && Bind(from, 4, to.openCompoundFile);
}

bool BindComponents(const NativeLibrary& from, OleEntries& to) {
    return Bind(from, 18, to.isEqualId) && Bind(from, 20, to.idFromText);
}

bool BindCompanion(const NativeLibrary& from, OleEntries& to) {
    return Bind(from, 8, to.extentToPixels) && Bind(from, 16, to.askForInterface) &&
           Bind(from, 23, to.createTemporaryStorage) && Bind(from, 29, to.switchAspect) &&
           Bind(from, 100, to.drawShading) && HasAll(from, ole::kOtherCompanionEntries);
}

struct OleLibrary {
    int number;  // of its name
    bool (*bind)(const NativeLibrary& from, OleEntries& to);
};
constexpr OleLibrary kLoadingOrder[] = {
    {3, BindOle}, {1, BindStorage}, {2, BindComponents}, {0, BindCompanion}};

// --- Loading ---

std::optional<std::string> OleLocateLibrary(const std::string& name) {
    FileQuestion question;
    question.title = FileDialogTitle(FileTitle::kWhereIs, name);
    question.filters = FileDialogFilters(FileFilter::kAllFiles);
    question.name = name;
    question.folder = FolderSetting::kPlayer;
    return ShowFileDialog(question);
}

NativeLibraryPtr OleLoadLibrary(const OleLibrary& wanted, OleEntries& bound) {
    const std::string& ownName = LoadResString(wanted.number, kLibraryNames);
    std::string name = ownName;
    // Never beside the piece: it names no such library, so a file of that name there is a stray.
    std::optional<FileSpec> file = FindInstalledFile(FileSpec(name));
    for (;;) {
        const LoadedLibrary library = file ? LoadLibraryOnPath(*file) : DllLoadError::kNotFound;
        if (library && wanted.bind(**library, bound)) return *library;
        if (ShowMessage(kCannotLoad, name) != kBrowse) return nullptr;
        const std::optional<std::string> chosen = OleLocateLibrary(ownName);
        if (!chosen) return nullptr;
        name = *chosen;
        file = FileSpec(name);
    }
}

bool PieceUsesOle() {
    const RecordPtr table = LoadRecord(MakeId(kPieceSlot, kNodeTableNumber));
    if (!table) return false;
    ByteReader in(table->bytes);
    in.Seek(kNeedsOleWord);
    return in.U16() != 0;
}

}  // namespace

void OleLoadLibraries() {
    if (OleIsAvailable() || !PieceUsesOle()) return;
    OleEntries bound = {};
    std::vector<NativeLibraryPtr> loaded;
    for (const OleLibrary& wanted : kLoadingOrder) {
        loaded.push_back(OleLoadLibrary(wanted, bound));
        if (!loaded.back()) return;
    }
    ole::Id classId = {};  // the player offers no class of its own, so nobody ever asks for it
    bound.idFromText(LoadResString(kPlayerClassId).c_str(), &classId);
    if (bound.initialize(nullptr) < 0) return;
    entries = bound;
    libraries = std::move(loaded);
}

void OleShutdown() {
    if (!OleIsAvailable()) return;
    entries.uninitialize();
    libraries.clear();
    entries = {};
}

bool OleIsAvailable() { return !libraries.empty(); }

const OleEntries& Ole() { return entries; }

}  // namespace player
