#include "platform/system/paths_listing.h"

#include <dirent.h>
#include <sys/stat.h>

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <ctime>
#include <unordered_map>
#include <unordered_set>

#include "platform/system/codepage.h"
#include "platform/system/paths.h"

namespace platform {
namespace {

// The length is given because the last character is a zero byte, at which the text would otherwise
// end.
constexpr std::string_view kForbidden("\\/:*?\0", 6);
constexpr size_t kFoldersKept = 256;

bool IsAscii(std::string_view text) {
    return std::all_of(text.begin(), text.end(), [](char c) { return static_cast<uint8_t>(c) < 0x80; });
}

bool IsAllowed(std::string_view name) { return AnsiFind(name, kForbidden) == std::string_view::npos; }

// The player's text for a host name that the code page holds whole.
std::optional<std::string> PlainName(const std::string& hostName) {
    if (!IsAllowed(hostName)) return std::nullopt;
    if (IsAscii(hostName)) return hostName;
    std::string name = AnsiFromUtf8(hostName);
    // The text must lead back to the very same bytes, or the file could not be found by it.
    if (!IsAllowed(name) || Utf8FromAnsi(name) != hostName) return std::nullopt;
    return name;
}

// `attempt` tells apart names that would otherwise meet.
std::string StandInMark(const std::string& hostName, unsigned attempt) {
    // Made from the host's bytes and the attempt alone, so the mark is the same under every code
    // page. FindNamesake relies on that.
    uint32_t hash = 2166136261u + attempt;
    for (char c : hostName) hash = (hash ^ static_cast<uint8_t>(c)) * 16777619u;
    char mark[10];
    std::snprintf(mark, sizeof mark, "~%08x", static_cast<unsigned>(hash));
    return mark;
}

std::string StandInName(const std::string& hostName, unsigned attempt) {
    const std::string mark = StandInMark(hostName, attempt);
    std::string name = IsUtf8(hostName) ? AnsiFromUtf8(hostName) : hostName;
    for (size_t at = 0; (at = AnsiFind(name, kForbidden, at)) != std::string::npos;) name[at] = '_';
    // A host file "A:B.TXT" becomes "A_B", the mark, then ".TXT", so the extension stays last.
    // Without a dot, or with one only at the start, the mark goes to the end.
    size_t dot = name.rfind('.');
    return name.insert(dot == std::string::npos || dot == 0 ? name.size() : dot, mark);
}

constexpr size_t kShortBase = 8, kShortExtension = 3;

struct NameParts {
    std::string_view base, extension;
};
// The parts are views into `name`, which has to outlive them. "A.B.TXT" gives "A.B" and "TXT".
NameParts PartsOf(std::string_view name) {
    const size_t dot = std::min(name.rfind('.'), name.size());
    return {name.substr(0, dot), name.substr(std::min(dot + 1, name.size()))};
}

// What old systems kept of a long name's part for its short form, without blanks and points.
std::string ShortPart(std::string_view part, size_t size) {
    std::string kept;
    ForEachCharacter(part, [&](AnsiCharacter character, size_t at) {
        if (character == ' ' || character == '.') return;
        const bool isSign =
            character < 0x80 && std::string_view("+,;=[]").find(part[at]) != std::string_view::npos;
        kept += isSign ? "_" : part.substr(at, AnsiCharLength(part, at));
    });
    return kept.substr(0, AnsiFit(kept, size));
}

// Stand-ins that were given to names before there was a file. Who makes it gives it its own name.
std::unordered_map<std::string, std::string> namesToCome;

// A listing is used again only while device, inode, time of change and code page all match; the
// last because the player's names depend on it.
struct KeptListing {
    dev_t device = 0;
    ino_t inode = 0;
    timespec changed = {};
    int codePage = 0;
    // False when the folder changed so shortly before it was read that a later change may bear the same time.
    bool settled = false;
    std::shared_ptr<const FolderListing> listing;
};

bool IsSettled(const timespec& changed) {
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    // Some file systems count whole or even seconds only.
    double margin = changed.tv_nsec == 0 ? 2.5 : 0.025;
    // A folder changed at a whole second and read 2 s later is not settled; where the time has a
    // fraction, 0.1 s is enough. A clock that was set back gives a negative age, which is not
    // settled either.
    double age = static_cast<double>(now.tv_sec - changed.tv_sec) +
                 static_cast<double>(now.tv_nsec - changed.tv_nsec) * 1e-9;
    return age > margin;
}

}  // namespace

FolderListing::FolderListing(std::vector<std::string> hostNames) {
    std::sort(hostNames.begin(), hostNames.end());
    std::unordered_set<std::string> taken;
    std::vector<std::string> others;
    for (std::string& hostName : hostNames) {
        if (std::optional<std::string> name = PlainName(hostName)) {
            taken.insert(*name);
            entries_.push_back({std::move(hostName), *name, AnsiUpper(*name)});
        } else {
            others.push_back(std::move(hostName));
        }
    }
    for (std::string& hostName : others) {
        std::string name = hostName;
        bool fits = !IsUtf8(hostName) && IsAllowed(hostName) && taken.insert(name).second;
        for (unsigned attempt = 0; !fits; ++attempt) {
            name = StandInName(hostName, attempt);
            fits = taken.insert(name).second;
        }
        // Made before `name` is moved away below.
        std::string upper = AnsiUpper(name);
        entries_.push_back({std::move(hostName), std::move(name), std::move(upper)});
    }
    // Find's binary search needs this order, and FindShortForm counts by it.
    std::sort(entries_.begin(), entries_.end(), [](const FolderEntry& a, const FolderEntry& b) {
        return a.upper != b.upper ? a.upper < b.upper : a.name < b.name;
    });
}

const FolderEntry* FolderListing::Find(std::string_view name) const {
    std::string upper = AnsiUpper(name);
    auto first =
        std::lower_bound(entries_.begin(), entries_.end(), upper,
                         [](const FolderEntry& entry, const std::string& key) { return entry.upper < key; });
    if (first == entries_.end() || first->upper != upper) return nullptr;
    // With A.TXT and a.txt in the folder, "a.txt" finds the second and "A.Txt" the first.
    for (auto entry = first; entry != entries_.end() && entry->upper == upper; ++entry) {
        if (entry->name == name) return &*entry;
    }
    return &*first;
}

const FolderEntry* FolderListing::FindShortForm(std::string_view name) const {
    // For "STEAME~1.BMP" the mark is at 6, the number is 1 and the room 8 - 2 = 6. STEAMENGINE cut
    // to six characters is STEAME, so STEAMENGINE.BMP is found; "STEAME~2.BMP" means the second
    // such entry.
    const std::string upper = AnsiUpper(name);
    const auto [base, extension] = PartsOf(upper);
    const size_t mark = AnsiFindLast(base, "~");
    if (mark == std::string_view::npos || base.size() > kShortBase) return nullptr;
    unsigned number = 0;
    const char* end = base.data() + base.size();
    // Turns away "A~1X", where something follows the number, and "A~", where the number stays 0.
    if (std::from_chars(base.data() + mark + 1, end, number).ptr != end || number == 0) return nullptr;

    const size_t room = kShortBase - (base.size() - mark);  // before the number
    const FolderEntry* found = nullptr;
    for (const FolderEntry& entry : entries_) {
        const auto [longBase, longExtension] = PartsOf(entry.upper);
        const bool isShort =
            ShortPart(longBase, kShortBase) == longBase && longExtension.size() <= kShortExtension;
        if (isShort || ShortPart(longBase, room) != base.substr(0, mark)) continue;
        if (ShortPart(longExtension, kShortExtension) != extension) continue;
        found = &entry;
        if (--number == 0) break;  // where there are fewer, the last one will do
    }
    return found;
}

const FolderEntry* FolderListing::FindHostName(std::string_view hostName) const {
    auto found = std::find_if(entries_.begin(), entries_.end(),
                              [&](const FolderEntry& entry) { return entry.hostName == hostName; });
    return found == entries_.end() ? nullptr : &*found;
}

std::shared_ptr<const FolderListing> ListHostFolder(const std::string& hostFolder) {
    static std::unordered_map<std::string, KeptListing> kept;

    struct stat status;
    if (stat(hostFolder.c_str(), &status) != 0) return nullptr;
    auto known = kept.find(hostFolder);
    if (known != kept.end()) {
        const KeptListing& old = known->second;
        if (old.settled && old.codePage == CodePage() && old.device == status.st_dev &&
            old.inode == status.st_ino && old.changed.tv_sec == status.st_ctim.tv_sec &&
            old.changed.tv_nsec == status.st_ctim.tv_nsec) {
            return old.listing;
        }
    }

    // Judged before the folder is read: a change to a settled folder during the reading gets a
    // later time than the one kept, so the next call reads anew.
    bool settled = IsSettled(status.st_ctim);
    DIR* folder = opendir(hostFolder.c_str());
    if (!folder) return nullptr;
    std::vector<std::string> names;
    while (const dirent* entry = readdir(folder)) {
        std::string_view name = entry->d_name;
        if (name != "." && name != "..") names.emplace_back(name);
    }
    closedir(folder);

    auto listing = std::make_shared<const FolderListing>(std::move(names));
    // Callers share ownership of their listings, so those in use outlive this.
    if (kept.size() >= kFoldersKept) kept.clear();
    kept[hostFolder] = {status.st_dev, status.st_ino, status.st_ctim, CodePage(), settled, listing};
    return listing;
}

std::optional<std::string> HostNameOf(std::string_view name) {
    if (!IsAllowed(name)) return std::nullopt;
    const auto toCome = namesToCome.find(std::string(name));
    if (toCome != namesToCome.end()) return toCome->second;
    return IsAscii(name) ? std::string(name) : Utf8FromAnsi(name);
}

std::string FindNamesake(std::string_view path, std::string_view folder, std::string_view extension) {
    const std::string host = HostPath(path).value_or(""), name = host.substr(host.rfind('/') + 1);
    const std::string end = '.' + std::string(extension), own = name.substr(0, name.rfind('.')) + end;
    const std::string standIn = StandInMark(name, 0) + end;
    const auto listing = ListHostFolder(HostPath(folder).value_or(""));
    if (name.empty() || !listing) return {};
    const auto found = std::ranges::find_if(listing->entries(), [&](const FolderEntry& entry) {
        return entry.hostName == own || entry.hostName.ends_with(standIn);
    });
    if (found == listing->entries().end()) return {};
    namesToCome[found->name] = found->hostName;  // also when it is made anew
    return found->name;
}

std::string PlayerNameOf(const std::string& hostFolder, const std::string& hostName) {
    if (std::optional<std::string> plain = PlainName(hostName)) return *plain;
    if (std::shared_ptr<const FolderListing> listing = ListHostFolder(hostFolder)) {
        if (const FolderEntry* entry = listing->FindHostName(hostName)) return entry->name;
    }
    std::string name = StandInName(hostName, 0);
    namesToCome[name] = hostName;
    return name;
}

}  // namespace platform
