// Which installed reader can bring a data object into a receptor. The registry knows: what a reader can feed
// stands in its entry for IZelReader; its format, name and extensions stand there too (viewers), or in the
// entry of the same class for IZelAgent (plain readers).
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "player/host/registry/registry.h"
#include "zel/data.h"
#include "zel/modlet.h"
#include "zel/registry.h"

namespace player {

// Formats by name; a number stands for the same name as long as the player runs. 0: none.
uint16_t FormatIdFromName(std::string_view name);
std::string FormatNameFromId(uint16_t format);

struct FoundReader {
    ZelID classId;
    uint16_t format = 0;
    ZelRef<RegistryEntry> description;  // the entry that has "Format"
};

// In the registry's order. No data object: of any format.
std::vector<FoundReader> FindReaders(const ModletRegistry& registry, IZelDataObject* object,
                                     const ZelID& receptorId);

// Of a file, by the extensions that readers and viewers name; 0 when nobody knows it.
uint16_t FormatOfFile(const ModletRegistry& registry, std::string_view path);

// What FindReaders of the data services hands out.
IZelEnumTepAgentInfo* NewReaderEnumerator(std::vector<FoundReader> readers, IZelHostCallback& host);

}  // namespace player
