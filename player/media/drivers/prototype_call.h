// A call of an outside function as its prototype says: outside/functions.h explains the letters. Script values become
// the arguments of this machine's calling convention, and the result becomes a script value.
#pragma once

#include <ffi.h>

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "player/script/values/value.h"

namespace player {

struct UserCodePrototype {
    char result = 0;
    bool takesContext = false;
    std::string arguments;  // a letter for each that scripts give

    static constexpr size_t kMostArguments = 64;
    static std::optional<UserCodePrototype> Parse(std::string_view text);  // nothing: empty, or too long
    ValueType ArgumentType(size_t n) const;  // kNone: of no fixed type, or there is no such argument
};

class PrototypeCall {
 public:
    // Makes the text of the block that a function with the result letter S has returned.
    using BlockReader = std::string (*)(const void* block, std::string_view entryName);

    PrototypeCall(UserCodePrototype prototype, void* entry, std::string entryName, BlockReader readBlock);
    PrototypeCall(const PrototypeCall&) = delete;
    PrototypeCall& operator=(const PrototypeCall&) = delete;

    // With an unknown result letter nothing is called, and the value is a cleared one.
    ScriptValue operator()(std::span<const ScriptValue> arguments);

 private:
    UserCodePrototype prototype_;
    void* entry_;
    std::string entryName_;
    BlockReader readBlock_;
    std::vector<ffi_type*> types_;
    ffi_cif interface_ = {};
    bool isCallable_ = false;
};

}  // namespace player
