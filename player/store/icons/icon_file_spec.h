// The file that an icon names in one of its properties, as an expression of the scripting language: media,
// plug-ins and displays ask for it here. While the piece runs, a script may have set another file for the
// icon; that one counts first.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "player/core/error_code.h"
#include "player/store/files/file_spec.h"
#include "player/store/icons/icon_items.h"

namespace player {

// What the engine hands in at start-up; without it no icon names a file.
struct IconTextHost {
    std::function<std::string(NodeId icon)> runtimeFile;  // what a script has set, or nothing
    // The value of the property's expression; nothing when the icon has no such property.
    std::function<std::optional<std::string>(NodeId icon, uint16_t property)> property;
    // Compiles the expression and makes it the property; false when that fails.
    std::function<bool(NodeId icon, uint16_t property, const std::string& expression)> setProperty;
};
void SetIconTextHost(IconTextHost host);

class IconFileSpec {
 public:
    explicit IconFileSpec(NodeId icon, uint16_t property = kFileExpression)
        : icon_(icon), property_(property) {}

    std::string GetText() const;  // the property's value as it is
    // Nothing in the player uses this.
    std::string GetPath() const;  // the same as a path of this player
    std::optional<FileSpec> Resolve() const;
    bool ResolvesToAddress() const;
    // Nothing in the player uses this.
    ErrorCode SetFile(const FileSpec& spec) const;   // kNothingToResolve when it can't be stored
    std::optional<std::string> CurrentText() const;  // what a script has set, else the property's value

 private:
    NodeId icon_;
    uint16_t property_;
};

}  // namespace player
