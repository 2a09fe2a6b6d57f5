// Libraries of outside code: functions that scripts call, drivers, the libraries of OLE. They are shared objects of
// this machine under the old file and entry names; outside/library.h says what all of them have in common. Any other
// file is refused, the 16-bit and 32-bit libraries of the old machines too, and so is every internet address.
//
// A file is loaded once, however many hold it, and unloaded when the last one lets go. Whoever calls an entry holds
// the library meanwhile, since outside code may call back.
#pragma once

#include <memory>
#include <string_view>

#include "platform/system/modules.h"
#include "platform/system/result.h"
#include "player/store/files/file_spec.h"

namespace player {

class NativeLibrary {
 public:
    explicit NativeLibrary(platform::Module module) : module_(module) {}
    ~NativeLibrary();
    NativeLibrary(const NativeLibrary&) = delete;
    NativeLibrary& operator=(const NativeLibrary&) = delete;

    // As it is written, else in capitals; "@12" is the entry with the ordinal 12. Null when it is missing.
    void* Find(std::string_view name) const;
    template <class Function>
    Function* Entry(std::string_view name) const {
        return reinterpret_cast<Function*>(Find(name));
    }

    const platform::Module& module() const { return module_; }

 private:
    platform::Module module_;
};
using NativeLibraryPtr = std::shared_ptr<const NativeLibrary>;

// Messages show these numbers.
enum class DllLoadError : int32_t {
    kNotFound = 1,
    kRefused = 3,  // no library of this kind of machine
    kFailed = 11,  // it is one, but damaged, for another processor, or it needs what is not there
};

using LoadedLibrary = platform::Result<NativeLibraryPtr, DllLoadError>;
LoadedLibrary LoadLibraryOnPath(const FileSpec& file);  // that very file: nothing is searched

NativeLibraryPtr LibraryOfCode(const void* address);  // null: in none of the loaded ones

}  // namespace player
