/*
 * Loads shared objects and makes sure that each loaded module has one NativeLibrary, which its
 * users share. A file must carry the right signature before the system may load it; a module that
 * is already known yields the existing object. New ones are entered in a list and then given the
 * player's services.
 */
#include "player/media/drivers/native_library.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <vector>

#include "outside/library.h"
#include "platform/system/files.h"
#include "player/core/internal_error.h"
#include "player/media/drivers/outside_services.h"

namespace player {

namespace {

// Weak entries, so the list itself keeps nothing loaded. Expired ones are dropped when the next
// new library is added.
std::vector<std::weak_ptr<const NativeLibrary>> loaded;

template <class Test>
NativeLibraryPtr FindLoaded(Test test) {
    for (const auto& entry : loaded) {
        if (NativeLibraryPtr library = entry.lock(); library && test(library->module())) return library;
    }
    return nullptr;
}

bool IsNative(const platform::File& file) {
    constexpr std::array<uint8_t, 4> kSignature = {0x7F, 'E', 'L', 'F'};
    std::array<uint8_t, 4> first = {};
    return file.ReadAt(0, first) && first == kSignature;
}

// "@12" becomes "ordinal_12". Without a readable number the ordinal stays 0, so "@" alone becomes
// "ordinal_0".
std::string ResolveIndirectName(std::string_view name) {
    if (!name.starts_with('@')) return std::string(name);
    unsigned ordinal = 0;
    std::from_chars(name.data() + 1, name.data() + name.size(), ordinal);
    return "ordinal_" + std::to_string(ordinal);
}

}  // namespace

// The windows go first, because their procedures lie in the module and still receive messages
// while being destroyed.
NativeLibrary::~NativeLibrary() {
    DestroyOutsideWindows(module_);
    module_.Unload();
}

void* NativeLibrary::Find(std::string_view name) const {
    std::string symbol = ResolveIndirectName(name);
    if (void* entry = module_.Symbol(symbol)) return entry;
    for (char& letter : symbol) {
        if (letter >= 'a' && letter <= 'z') letter = static_cast<char>(letter - 'a' + 'A');
    }
    return module_.Symbol(symbol);
}

LoadedLibrary LoadLibraryOnPath(const FileSpec& file) {
    if (file.kind() != FileSpec::Kind::kDisk) return DllLoadError::kNotFound;
    auto opened = platform::File::Open(file.Path(), platform::Access::kRead);
    if (!opened) return DllLoadError::kNotFound;
    if (!IsNative(*opened)) return DllLoadError::kRefused;
    std::string failure;
    platform::Module module = platform::Module::Load(opened->path(), &failure);
    if (!module) {
        WriteErrorLog("Library", opened->path() + " cannot be loaded: " + failure);
        return DllLoadError::kFailed;
    }

    // The module was loaded a second time, so that load is given back; the known object's
    // destructor unloads the remaining one.
    if (NativeLibraryPtr known = FindLoaded([&](const platform::Module& other) { return other == module; })) {
        module.Unload();
        return known;
    }
    NativeLibraryPtr library = std::make_shared<NativeLibrary>(module);
    std::erase_if(loaded, [](const auto& entry) { return entry.expired(); });
    // The library is listed before its attach entry runs, so LibraryOfCode can find it if that
    // code calls back.
    loaded.push_back(library);
    if (auto* attach = library->Entry<decltype(q6_attach)>("q6_attach")) attach(&OutsideServices());
    return library;
}

NativeLibraryPtr LibraryOfCode(const void* address) {
    return FindLoaded([&](const platform::Module& module) { return module.Holds(address); });
}

}  // namespace player
