// What host folders hold, and by which names the player knows it. Used by the path and file code of this room
// only.
//
// A host name that the code page can hold is known by just that text. Any other name (other alphabets, a
// backslash, a wildcard character) gets a stand-in such as "___~1f3a0b77.txt", made from its bytes, so it
// stays the same from run to run. No two entries of a folder share a name. Host names that are not UTF-8 at
// all, as old archives leave them, are taken for texts of the code page themselves unless another file has that name
// already.
//
// Listings are kept while the folder's change time stays the same.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

struct FolderEntry {
    std::string hostName;
    std::string name;   // the player's
    std::string upper;  // the same in capitals
};

class FolderListing {
 public:
    explicit FolderListing(std::vector<std::string> hostNames);
    // The entry of exactly this name, else the first that differs only in letter case.
    const FolderEntry* Find(std::string_view name) const;
    // For a name such as STEAME~1.BMP: the entry that old systems gave this short form, by the order of names.
    const FolderEntry* FindShortForm(std::string_view name) const;
    const FolderEntry* FindHostName(std::string_view hostName) const;
    const std::vector<FolderEntry>& entries() const { return entries_; }  // by name, without regard to case

 private:
    std::vector<FolderEntry> entries_;
};

// Null when the folder can't be read.
std::shared_ptr<const FolderListing> ListHostFolder(const std::string& hostFolder);

// The host's name for a new file of this name; nothing when files can't have such a name.
std::optional<std::string> HostNameOf(std::string_view name);
// The player's name for an entry of the folder. Before there is one, HostNameOf knows it as well.
std::string PlayerNameOf(const std::string& hostFolder, const std::string& hostName);

}  // namespace platform
