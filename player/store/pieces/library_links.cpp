#include "player/store/pieces/library_links.h"

#include <algorithm>
#include <array>
#include <vector>

#include "player/core/grow_buf.h"
#include "player/core/resources.h"
#include "player/core/str.h"
#include "player/store/files/file_spec_list.h"
#include "player/store/icons/icon_items.h"
#include "player/store/records/record_items.h"
#include "player/store/records/record_store.h"
#include "player/store/records/record_types.h"

namespace player {
namespace {

// Stored, links and libraries are arrays of elements of a fixed size, the first of which counts the others:
//   first    { u8 0, u8 0x80, u16 0, u16 0, i32 count }
//   link     { u8 flags, u8, u16, u16 library, u16 icon, u16 icon type, u16, u32 name }
//   library  { u8 flags, u8 kind, u16 number of its stored file name, ... }
constexpr size_t kLinkSize = 16;
constexpr size_t kLibrarySize = 512;
constexpr uint8_t kInUse = 1;       // of the flags
constexpr uint8_t kIsInternal = 1;  // of a library's kind

struct Link {
    bool inUse = false;
    bool bound = false;
    uint16_t library = 0;  // of the list of libraries, 0 for none
    uint16_t icon = 0;     // its number in the library's file
    uint16_t iconType = 0;
    uint32_t nameAt = 0;
};
struct FileLinks {
    std::vector<Link> links;  // link n stands at n - 1
    std::optional<GrowBuf> names;
};
struct Library {
    bool inUse = false;
    bool internal = false;  // its icons lie in the piece's own file
    bool asked = false;     // the person is asked for its file only once
    FileSpec file;
    uint16_t slot = 0;  // 0 while closed
};

std::array<FileLinks, kLastSlot + 1> fileLinks;
std::vector<Library> libraries;  // number n stands at n - 1; numbers are taken again when free

Library* FindLibrary(uint16_t number) {
    return number >= 1 && number <= libraries.size() && libraries[number - 1].inUse ? &libraries[number - 1]
                                                                                    : nullptr;
}

// The library of that file; 0 for none, and for a file without a name.
uint16_t LibraryOfFile(const FileSpec& file, uint16_t except = 0) {
    if (file.GetName().empty()) return 0;
    std::string path = GetFileSpecFullPath(file);
    for (uint16_t number = 1; number <= libraries.size(); ++number) {
        const Library* library = FindLibrary(number);
        if (!library || number == except || library->file.GetName().empty()) continue;
        if (StrCompareNoCase(GetFileSpecFullPath(library->file), path) == 0) return number;
    }
    return 0;
}

uint16_t AddLibrary(Library library) {
    auto place = std::ranges::find(libraries, false, &Library::inUse);
    if (place == libraries.end()) place = libraries.insert(place, Library());
    *place = std::move(library);
    return static_cast<uint16_t>(place - libraries.begin() + 1);
}

// The elements behind the first; none when the record doesn't begin as such an array does.
std::vector<std::span<const uint8_t>> ReadArray(std::span<const uint8_t> record, size_t elementSize) {
    ByteReader header(record);
    bool sound = header.U8() == 0 && header.U8() >= 0x80 && header.U16() == 0 && header.U16() == 0;
    int32_t count = header.I32();
    std::vector<std::span<const uint8_t>> elements;
    if (!sound || !header.ok()) return elements;
    for (size_t i = 1; static_cast<int64_t>(i) <= count && (i + 1) * elementSize <= record.size(); ++i) {
        elements.push_back(record.subspan(i * elementSize, elementSize));
    }
    return elements;
}

// Whether the file's links find their icons again by name when an icon has moved.
bool LinksByName(uint16_t slot) { return Setting(MakeId(slot, kPieceRootNumber), kPieceLinksByName); }

// The numbers in the list of the libraries that a file names, by its own numbers for them.
std::vector<uint16_t> EnterLibraries(uint16_t slot) {
    std::vector<uint16_t> numbers;
    RecordPtr record = LoadRecord(WorldRecordOfType(slot, kLibrariesRecord));
    if (!record) return numbers;
    for (std::span<const uint8_t> element : ReadArray(record->bytes, kLibrarySize)) {
        ByteReader reader(element);
        const uint8_t flags = reader.U8(), kind = reader.U8();
        if ((flags & kInUse) == 0) {
            numbers.push_back(0);
            continue;
        }
        std::optional<Bytes> stored =
            fg_get_hand_g(WorldRecordOfType(slot, kLibraryFilesRecord), reader.U16());
        Library library{
            .inUse = true, .internal = (kind & kIsInternal) != 0, .asked = false, .file = {}, .slot = 0};
        auto names = FileSpecList::Load(stored.value_or(Bytes()));
        if (names) library.file = names->Resolve().value_or(FileSpec());
        uint16_t known = library.internal ? uint16_t{0} : LibraryOfFile(library.file);
        if (known != 0) libraries[known - 1].asked = false;
        numbers.push_back(known != 0 ? known : AddLibrary(std::move(library)));
    }
    return numbers;
}

// 0 for a link that isn't bound.
NodeId ResolveLibraryLink(uint16_t slot, uint16_t link) {
    if (!IsSlot(slot) || link == 0 || link > fileLinks[slot].links.size()) return 0;
    const Link& found = fileLinks[slot].links[link - 1];
    const Library* library = found.bound ? FindLibrary(found.library) : nullptr;
    return library && library->slot != 0 && found.icon != 0 ? MakeId(library->slot, found.icon) : 0;
}

}  // namespace

// --- Following a link ---

NodeId LibraryIconOf(NodeId icon) {
    uint16_t link = NodeGetLibraryLink(icon);
    return link == 0 ? 0 : ResolveLibraryLink(SlotOf(icon), link);
}

NodeId ResolveIconLink(NodeId icon) { return NodeGetLibraryLink(icon) == 0 ? icon : LibraryIconOf(icon); }

NodeId ResolveIconRef(NodeId icon) {
    NodeId resolved = ResolveIconLink(icon);
    NodeId linked = NodeGetLinkedNode(resolved);
    return linked != 0 ? linked : resolved;
}

NodeId ResolveIconLinkForProperty(NodeId icon, uint16_t property) {
    constexpr uint16_t kLastOfContent = 2998;
    return property >= kFirstModletExpression && property <= kLastOfContent ? ResolveIconLink(icon) : icon;
}

bool NodeHasItem73(NodeId icon) {
    return !WorldGetNodeItemPtr(ResolveIconLink(icon), kLinkedFileItem).empty();
}

// --- The libraries ---

std::optional<FileSpec> GetLibraryName(uint16_t library) {
    const Library* found = FindLibrary(library);
    if (!found || found->file.empty()) return std::nullopt;
    return found->file;
}

std::string LibraryDisplayName(uint16_t library) {
    constexpr int kInternal = 1514;
    const Library* found = FindLibrary(library);
    if (!found) return {};
    return found->internal ? LoadResString(kInternal) : found->file.GetName();
}

int QueryLibraryFileOpen(const FileSpec& file) {
    for (const Library& library : libraries) {
        int answer = library.inUse && library.slot != 0 ? RecordStoreMatches(file, library.slot) : 2;
        if (answer != 2) return answer;
    }
    return 2;
}

// --- Files open and close ---

void LoadFileLibraryLinks(uint16_t slot) {
    FileLinks& file = fileLinks[slot];
    file = {};
    RecordPtr record = LoadRecord(WorldRecordOfType(slot, kLinksRecord));
    if (!record) return;
    for (std::span<const uint8_t> element : ReadArray(record->bytes, kLinkSize)) {
        ByteReader reader(element);
        Link link;
        link.inUse = reader.U8() & kInUse;
        reader.Skip(3);
        link.library = reader.U16();
        link.icon = reader.U16();
        link.iconType = reader.U16();
        reader.Skip(2);
        link.nameAt = reader.U32();
        file.links.push_back(link);
    }
    if (file.links.empty()) return;
    RecordPtr names = LoadRecord(WorldRecordOfType(slot, kLinkedNamesRecord));
    if (names) file.names = GrowBuf::Attach(names->bytes);

    std::vector<uint16_t> numbers = EnterLibraries(slot);
    for (Link& link : file.links) {
        link.library =
            link.library >= 1 && link.library <= numbers.size() ? numbers[link.library - 1] : uint16_t{0};
    }
}

void UnloadFileLibraryLinks(uint16_t slot) {
    if (IsSlot(slot)) fileLinks[slot] = {};
}

namespace {

// --- Opening libraries and binding the piece's links to them ---

bool NameMatches(NodeId icon, std::string_view name) {
    std::string linkName = WorldGetLinkName(icon);
    if (linkName.empty()) linkName = NodeGetName(icon);
    return StrCompareNoCase(linkName, name) == 0;
}

class LibraryOpener {
 public:
    LibraryOpener(uint16_t pieceSlot, const LibraryHost& host)
        : pieceSlot_(pieceSlot), file_(fileLinks[pieceSlot]), byName_(LinksByName(pieceSlot)), host_(host) {}

    bool Open(uint16_t number) {
        if (libraries[number - 1].internal) {
            libraries[number - 1].slot = pieceSlot_;
            ForEachLinkTo(number, [](Link& link) { link.bound = true; });
            return true;
        }
        if (OpenFile(number)) return true;
        return AskForFile(number);
    }

 private:
    void ForEachLinkTo(uint16_t number, const std::function<void(Link&)>& callback) {
        for (Link& link : file_.links) {
            if (link.inUse && link.library == number) callback(link);
        }
    }

    // Two names may lead to one file: then the library is known by its first number.
    uint16_t MergeWithOther(uint16_t number, const FileSpec& file) {
        uint16_t other = LibraryOfFile(file, number);
        if (other == 0) return number;
        ForEachLinkTo(number, [other](Link& link) { link.library = other; });
        libraries[number - 1] = {};
        return other;
    }

    // The number changes when another one has the same file.
    bool OpenFile(uint16_t& number) {
        FolderVisit visit(PieceFile());
        if (libraries[number - 1].slot == 0) {
            FileSpec file = libraries[number - 1].file;
            if (file.empty()) return false;
            if (auto found = host_.locate(file)) file = *found;
            number = MergeWithOther(number, file);
            if (libraries[number - 1].slot == 0) {
                uint16_t slot = FreeSlotFor(number);
                if (slot == 0) libraries[number - 1].asked = true;  // no other file would help
                if (slot == 0 || host_.open(slot, file) != ErrorCode::kOk) return false;
                libraries[number - 1].slot = slot;  // the list may have grown meanwhile
                libraries[number - 1].file = FileSpec(GetFileSpecFullPath(file));
                WorldSetLibraryFlag(slot, true);
            }
        }
        ForEachLinkTo(number, [&](Link& link) { Bind(link, libraries[number - 1].slot); });
        return true;
    }

    // Saved icon ids depend on a library's slot. The slots behind belong to the learner's records and downloads.
    static uint16_t FreeSlotFor(uint16_t number) {
        constexpr uint16_t kLastOfOwnSlot = 20;
        constexpr uint16_t kSpareSlot = 24;
        uint16_t slot = number <= kLastOfOwnSlot ? static_cast<uint16_t>(number + 1) : kSpareSlot;
        return GetRecordFile(slot) ? uint16_t{0} : slot;
    }

    void Bind(Link& link, uint16_t slot) {
        std::string name =
            byName_ && file_.names ? std::string(file_.names->ReadString(link.nameAt)) : std::string();
        auto matches = [&](NodeId icon) {
            return NodeIsValid(icon) && NodeGetType(icon) == link.iconType &&
                   (!byName_ || NameMatches(icon, name));
        };
        link.bound = matches(MakeId(slot, link.icon));
        if (!link.bound && byName_) {
            NodeId found = NodeForEachChild(MakeId(slot, kLibraryRootNumber), NodeWalk::kAll,
                                            [&](NodeId icon) { return !matches(icon); });
            link.bound = found != 0;
            link.icon = NumberOf(found);
        }
        if (!link.bound) link.icon = 0;
    }

    bool AskForFile(uint16_t number) {
        while (!libraries[number - 1].asked && host_.ask) {
            std::optional<FileSpec> file = host_.ask(LibraryDisplayName(number));
            if (!file) break;
            number = MergeWithOther(number, *file);
            libraries[number - 1].file = *file;
            if (OpenFile(number)) return true;
        }
        libraries[number - 1].asked = true;
        return false;
    }

    uint16_t pieceSlot_;
    FileLinks& file_;
    bool byName_;
    const LibraryHost& host_;
};

}  // namespace

bool LinkPieceLibraries(uint16_t pieceSlot, const LibraryHost& host) {
    bool allOpen = true;
    LibraryOpener opener(pieceSlot, host);
    // Opening a library may add those that it names itself.
    for (uint16_t number = 1; number <= libraries.size(); ++number) {
        if (FindLibrary(number) && !opener.Open(number)) allOpen = false;
    }
    return allOpen;
}

void CloseAllLibraries(const LibraryHost& host) {
    for (Library& library : libraries) {
        if (library.inUse && library.slot != 0 && !library.internal) host.close(library.slot);
    }
    libraries.clear();
}

}  // namespace player
