// Shared objects loaded on demand: plug-ins, drivers, outside functions. Each has symbols of its own, none
// sees another's. A module stays loaded, since objects made by one may live on, unless each Load gets its Unload.
#pragma once

#include <string>
#include <string_view>

namespace platform {

class Module {
 public:
    Module() = default;
    // By player path. `failure` gets a text for whoever made the file, when it cannot be loaded.
    static Module Load(std::string_view path, std::string* failure = nullptr);
    explicit operator bool() const { return handle_ != nullptr; }
    void* Symbol(const std::string& name) const;  // null when the module itself has none
    bool Holds(const void* address) const;        // whether that code or constant is the module's
    void Unload();
    friend bool operator==(const Module&, const Module&) = default;

 private:
    void* handle_ = nullptr;
};

std::string ModulePathOf(const void* address);  // the file that holds this code or constant; empty: none
std::string ProgramPath();                      // the player's own file, as player path
std::string ProgramFolder();                    // with the last backslash

}  // namespace platform
