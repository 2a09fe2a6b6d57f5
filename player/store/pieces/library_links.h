// Links from icons of a piece to icons of library files. An icon's content may live in a library that many pieces
// share; the piece then holds only a link. Here are kept the links of each open file, and one list of the libraries
// that the open files name. Libraries are opened and the piece's links bound when the piece opens; from then on an
// icon id is turned into the library icon that it stands for. A library's own links to further libraries stay
// unbound.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "player/core/error_code.h"
#include "player/store/files/file_spec.h"
#include "player/store/records/record_id.h"

namespace player {

// --- Following a link ---
NodeId LibraryIconOf(NodeId icon);    // 0 for an icon without a link
NodeId ResolveIconLink(NodeId icon);  // the library's icon, or the icon itself without a link
NodeId ResolveIconRef(NodeId icon);   // the same, then the link within the file
// Only properties 1600 to 2998 belong to a linked icon's content.
NodeId ResolveIconLinkForProperty(NodeId icon, uint16_t property);
bool NodeHasItem73(NodeId icon);  // whether the icon, links followed, names a linked file

// --- The libraries, by number from 1 ---
std::optional<FileSpec> GetLibraryName(uint16_t library);
std::string LibraryDisplayName(uint16_t library);
int QueryLibraryFileOpen(const FileSpec& file);  // 2 not open here, 1 for writing, 0 for reading

// --- For whoever opens and closes files ---
void LoadFileLibraryLinks(uint16_t slot);  // damaged ones lead nowhere
void UnloadFileLibraryLinks(uint16_t slot);

struct LibraryHost {
    std::function<std::optional<FileSpec>(const FileSpec& file)> locate;  // along the search path
    std::function<ErrorCode(uint16_t slot, const FileSpec& file)> open;   // with its node world
    std::function<void(uint16_t slot)> close;
    // Asks the person where a library is; none when they cancel.
    std::function<std::optional<FileSpec>(const std::string& name)> ask;
};

// Opens every library and binds the piece's links. False when one stayed closed.
bool LinkPieceLibraries(uint16_t pieceSlot, const LibraryHost& host);
void CloseAllLibraries(const LibraryHost& host);

}  // namespace player
