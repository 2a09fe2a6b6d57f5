#include "platform/system/modules.h"

#include <dlfcn.h>
#include <link.h>

#include <filesystem>
#include <fstream>
#include <system_error>

#include "platform/system/codepage.h"
#include "platform/system/paths.h"

namespace platform {
namespace {

// The system maps a module without looking whether all of it is there. A file that was cut off would end the
// player as soon as the missing part is touched.
bool IsWhole(const std::string& path) {
    std::error_code error;
    const uint64_t size = std::filesystem::file_size(path, error);
    std::ifstream file(path, std::ios::binary);
    const auto read = [&file](auto& record) {
        return static_cast<bool>(file.read(reinterpret_cast<char*>(&record), sizeof(record)));
    };
    ElfW(Ehdr) header;
    ElfW(Phdr) segment;
    if (error || !read(header) || header.e_phentsize != sizeof(segment)) return false;
    file.seekg(static_cast<std::streamoff>(header.e_phoff));
    for (int i = 0; i < header.e_phnum; ++i) {
        if (!read(segment)) return false;
        if (segment.p_type == PT_LOAD &&
            (segment.p_filesz > size || segment.p_offset > size - segment.p_filesz))
            return false;
    }
    return true;
}

}  // namespace

Module Module::Load(std::string_view path, std::string* failure) {
    Module module;
    const auto fail = [failure](std::string_view why) {
        if (failure != nullptr) *failure = why;
        return Module();
    };
    std::optional<std::string> host = HostPath(path);
    std::error_code ignored;
    // Only a file at a place of its own: a bare name would be looked for among the system's libraries.
    if (!host || !host->starts_with('/') || !std::filesystem::is_regular_file(*host, ignored))
        return fail("there is no such file");
    if (!IsWhole(*host)) return fail("it is no library of this machine, or not all of it is there");
    module.handle_ = dlopen(host->c_str(), RTLD_NOW | RTLD_LOCAL);
    return module ? module : fail(AnsiFromUtf8(dlerror()));
}

void* Module::Symbol(const std::string& name) const {
    // The system also looks into the libraries that the module needs.
    void* symbol = handle_ == nullptr ? nullptr : dlsym(handle_, name.c_str());
    return Holds(symbol) ? symbol : nullptr;
}

bool Module::Holds(const void* address) const {
    Dl_info ignored;
    void *own = nullptr, *found = nullptr;
    return handle_ != nullptr && dlinfo(handle_, RTLD_DI_LINKMAP, &own) == 0 &&
           dladdr1(address, &ignored, &found, RTLD_DL_LINKMAP) != 0 && found == own;
}

void Module::Unload() {
    if (handle_ != nullptr) dlclose(handle_);
    handle_ = nullptr;
}

std::string ModulePathOf(const void* address) {
    Dl_info module;
    return dladdr(address, &module) != 0 && module.dli_fname != nullptr ? PlayerPath(module.dli_fname) : "";
}

std::string ProgramPath() {
    std::error_code error;
    std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe", error);
    return error ? std::string() : PlayerPath(program.string());
}

std::string ProgramFolder() {
    std::string path = ProgramPath();
    return path.substr(0, AnsiFindLast(path, "\\") + 1);
}

}  // namespace platform
