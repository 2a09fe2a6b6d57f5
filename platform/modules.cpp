#include "platform/modules.h"

#include <dlfcn.h>

#include <filesystem>
#include <system_error>

#include "platform/paths.h"

namespace platform {
namespace {

constexpr int kFileNotFound = 2;
constexpr int kNotAModule = 11;

}  // namespace

Module Module::Load(std::string_view path, int& error) {
    Module module;
    std::optional<std::string> host = HostPath(path);
    std::error_code ignored;
    // Only a file at a place of its own: a bare name would be looked for among the system's libraries.
    if (!host || !host->starts_with('/') || !std::filesystem::is_regular_file(*host, ignored)) {
        error = kFileNotFound;
        return module;
    }
    module.handle_ = dlopen(host->c_str(), RTLD_NOW | RTLD_LOCAL);
    error = module.handle_ == nullptr ? kNotAModule : 0;
    return module;
}

void* Module::Symbol(const std::string& name) const {
    return handle_ == nullptr ? nullptr : dlsym(handle_, name.c_str());
}

std::string ProgramPath() {
    std::error_code error;
    std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe", error);
    return error ? std::string() : PlayerPath(program.string());
}

std::string ProgramFolder() {
    std::string path = ProgramPath();
    return path.substr(0, path.rfind('\\') + 1);
}

}  // namespace platform
