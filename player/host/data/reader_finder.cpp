/*
 * Finds the readers that can feed a given receptor, by matching the formats a data object offers
 * with those named in the modlet registry. Formats are compared as numbers, which a list of names
 * shared by the whole process hands out. FindReaders yields the matches, NewReaderEnumerator wraps
 * them for plug-ins, and each info it returns creates its reader through the host only when asked.
 * FormatOfFile takes the other way in, from a file name to a format number.
 */
#include "player/host/data/reader_finder.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "platform/system/codepage.h"
#include "platform/system/files.h"
#include "player/host/runtime/plain_object.h"
#include "zel/reader.h"
#include "zel/text.h"

namespace player {
namespace {

// A name's place in this list plus one is its format number, so names may be appended but never
// removed or reordered.
std::vector<std::string>& FormatNames() {
    static std::vector<std::string> names;
    return names;
}

// Asks for the size first, then for the ids themselves. An entry without the key understands
// nothing.
bool Understands(IZelDict& entry, const ZelID& receptorId) {
    int32_t size = 0;
    if (entry.GetInfo(kZelKeyUnderstoodReceptors, nullptr, &size) != ZelError::kOk) return false;
    // One element more than needed, so that data() is valid even for size 0 and a trailing partial
    // id has room. For two ids this makes three, and pop_back drops the spare one again.
    std::vector<ZelID> ids(static_cast<size_t>(size) / sizeof(ZelID) + 1);
    if (entry.Get(ZelDictType::kRaw, ids.data(), size, kZelKeyUnderstoodReceptors) != ZelError::kOk)
        return false;
    ids.pop_back();
    return std::ranges::find(ids, receptorId) != ids.end();
}

// Does not own the dictionary: an Entry is only good while the registry keeps that entry, so it
// serves within one search.
struct Entry {
    RegistryEntry* dictionary;
    ZelID classId, interfaceId;
};

std::vector<Entry> EntriesOf(const ModletRegistry& registry) {
    std::vector<Entry> entries;
    registry.VisitEntries([&](RegistryEntry& entry) {
        const ZelID interfaceId = entry.GetId(kZelKeyInterfaceId);
        // Agents are collected too, because FindReaders may need an agent's entry to learn the
        // format of a reader of the same class.
        if (interfaceId == IZelReader::kId || interfaceId == IZelAgent::kId)
            entries.push_back({&entry, entry.GetId(kZelKeyClassId), interfaceId});
    });
    return entries;
}

std::vector<uint16_t> FormatsOf(IZelDataObject& object) {
    std::vector<uint16_t> formats;
    ZelRef<IZelEnumFormats> enumerator;
    // An object that cannot list its formats counts as offering none, so FindReaders finds no
    // reader for it.
    if (object.EnumFormats(1, enumerator.Out()) != ZelError::kOk || !enumerator) return formats;
    ZelFormatRecord record;
    while (enumerator->Next(1, &record, nullptr) == ZelError::kOk) formats.push_back(record.format);
    return formats;
}

// Holds its own copy of the match and its own reference to the host, and so does not depend on the
// enumerator that made it.
class ReaderInfo final : public PlainObject<IZelTepAgentInfo> {
 public:
    ReaderInfo(const FoundReader& reader, ZelRef<IZelHostCallback> host)
        : reader_(reader), host_(std::move(host)) {}
    ZelError GetName(int32_t size, char* buffer) override {
        return ZelCopyText(reader_.description->GetText(kZelKeyName), buffer, size, ZelError::kOk);
    }
    ZelError GetFormat(uint16_t* format, IUnknown** object) override {
        *format = reader_.format;
        if (object != nullptr) *object = nullptr;
        return ZelError::kOk;
    }
    ZelError Reserved5() override { return ZelError::kNotOffered; }
    // If the new reader refuses the data, out stays null and the local reference releases the
    // reader on return. Only success passes that reference on to the caller.
    ZelError GetReader(IZelDataObject* object, IZelReader** out) override {
        *out = nullptr;
        ZelRef<IZelReader> reader;
        ZelError error = host_->CreateInstance(reader_.classId, IZelReader::kId, reader.OutAny());
        if (error != ZelError::kOk) return error;
        error = reader->SetReaderDataSource(object);
        if (error == ZelError::kOk) *out = reader.Detach();
        return error;
    }
    ZelError Reserved7() override { return ZelError::kNotOffered; }
    // The temporary copy adds a reference and Detach hands it over, so the caller has to release
    // the entry.
    ZelError GetEntry(IZelDict** entry, int32_t* reserved) override {
        *entry = ZelRef<RegistryEntry>(reader_.description).Detach();
        if (reserved != nullptr) *reserved = 0;
        return ZelError::kOk;
    }

 private:
    const FoundReader reader_;
    const ZelRef<IZelHostCallback> host_;
};

class ReaderEnumerator final : public PlainObject<IZelEnumTepAgentInfo> {
 public:
    ReaderEnumerator(std::vector<FoundReader> readers, IZelHostCallback& host)
        : readers_(std::move(readers)), host_(ZelRef<IZelHostCallback>::Share(&host)) {}
    // At the end this very error tells the viewer services to try the data as a sound.
    ZelError Next(int32_t count, IZelTepAgentInfo** out, int32_t* fetched) override {
        if (fetched != nullptr) *fetched = 0;
        // Only one info can be fetched per call; other counts are refused without moving on.
        if (count != 1 || out == nullptr) return ZelError::kBadArgument;
        *out = nullptr;
        if (next_ >= readers_.size()) return ZelError::kNoReader;
        *out = new ReaderInfo(readers_[next_++], host_);
        if (fetched != nullptr) *fetched = 1;
        return ZelError::kOk;
    }
    ZelError Skip(int32_t count) override {
        // Negative counts move nothing, and the end is the limit: with 3 readers and next_ at 2,
        // skipping 5 stops at 3, and Next then reports kNoReader.
        next_ = std::min(next_ + static_cast<size_t>(std::max(count, 0)), readers_.size());
        return ZelError::kOk;
    }
    ZelError Reset() override {
        next_ = 0;
        return ZelError::kOk;
    }

 private:
    const std::vector<FoundReader> readers_;
    const ZelRef<IZelHostCallback> host_;
    size_t next_ = 0;
};

}  // namespace

// Gives the same name the same number for as long as the process runs, and registers names it has
// not met. The comparison is exact, including case.
uint16_t FormatIdFromName(std::string_view name) {
    std::vector<std::string>& names = FormatNames();
    const auto known = std::ranges::find(names, name);
    // Worked out before the append, which may invalidate the iterator. For an unknown name the
    // iterator is the end, so with 2 names known the new one gets 3, just the place it is about to
    // take.
    const auto number = static_cast<uint16_t>(known - names.begin() + 1);
    if (known == names.end()) names.emplace_back(name);
    return number;
}

std::string FormatNameFromId(uint16_t format) {
    const std::vector<std::string>& names = FormatNames();
    // 0 is never a valid number; it and numbers not yet given out yield an empty string.
    return format >= 1 && format <= names.size() ? names[format - 1u] : std::string();
}

// Without an object, the formats are not compared and each reader with a named format that
// understands the receptor is returned. Results keep the order of the registry.
std::vector<FoundReader> FindReaders(const ModletRegistry& registry, IZelDataObject* object,
                                     const ZelID& receptorId) {
    const std::vector<uint16_t> offered = object == nullptr ? std::vector<uint16_t>() : FormatsOf(*object);
    const std::vector<Entry> entries = EntriesOf(registry);
    std::vector<FoundReader> found;
    for (const Entry& entry : entries) {
        if (entry.interfaceId != IZelReader::kId || !Understands(*entry.dictionary, receptorId)) continue;
        RegistryEntry* description = entry.dictionary;
        std::string name = description->GetText(kZelKeyFormat);
        // A reader's own entry may lack a format. Then the agents of the same class are tried
        // until one names it, and that agent's entry also becomes the description from which
        // ReaderInfo takes its display name.
        for (size_t i = 0; i < entries.size() && name.empty(); ++i) {
            if (entries[i].classId != entry.classId || entries[i].interfaceId != IZelAgent::kId) continue;
            description = entries[i].dictionary;
            name = description->GetText(kZelKeyFormat);
        }
        if (name.empty()) continue;
        // Registers the name even if the object does not offer it, so a search can add to the list
        // of formats.
        const uint16_t format = FormatIdFromName(name);
        if (object == nullptr || std::ranges::find(offered, format) != offered.end())
            found.push_back({entry.classId, format, ZelRef<RegistryEntry>::Share(description)});
    }
    return found;
}

uint16_t FormatOfFile(const ModletRegistry& registry, std::string_view path) {
    // Only the part behind the last backslash is matched, so patterns never see the folders.
    const std::string_view name = path.substr(platform::AnsiFindLast(path, "\\") + 1);
    for (const Entry& entry : EntriesOf(registry)) {
        const std::string format = entry.dictionary->GetText(kZelKeyFormat);
        const std::string patterns = entry.dictionary->GetText(kZelKeyFileExts);
        // Walks a list separated by semicolons. For "*.mid;*.rmi" the first piece ends at 5 and
        // the next starts at 6; no further semicolon is found, so the end becomes the size, 11,
        // and from = 12 ends the loop. Entries without a format are passed over.
        for (size_t from = 0; from < patterns.size() && !format.empty();) {
            const size_t to = std::min(patterns.find(';', from), patterns.size());
            const std::string_view pattern = std::string_view(patterns).substr(from, to - from);
            // Empty pieces, as between two semicolons, are skipped. The first match in registry
            // order decides.
            if (!pattern.empty() && platform::MatchesPattern(name, pattern)) return FormatIdFromName(format);
            from = to + 1;
        }
    }
    // No entry matched; FormatIdFromName starts at 1, so this cannot be mistaken for a format.
    return 0;
}

IZelEnumTepAgentInfo* NewReaderEnumerator(std::vector<FoundReader> readers, IZelHostCallback& host) {
    return new ReaderEnumerator(std::move(readers), host);
}

}  // namespace player
