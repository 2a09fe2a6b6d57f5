/*
 * Enters the viewer's asset in the registry for the formats that readers can deliver but no viewer
 * shows yet. Registrar only keeps the dictionary it is given and enters the two interfaces through
 * which the file is called again. The real work waits for that later call, when the entries of the
 * other files can be seen. LateRegistrar and FormatInterrogator both lead to RegisterFormats, and
 * the first of them to arrive uses up the kept dictionary.
 */
#include "modlets/viewer/generic/format_registration.h"

#include <algorithm>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "modlets/viewer/framework/viewer_file.h"
#include "zel/pixels.h"

namespace {

constexpr ZelID kTepViewer = "A292719A-DC1B-11CF-873A-0800076F51A0";
// Readers beyond this number are passed over and get no entry.
constexpr size_t kMostReaders = 64;

// From Register to the interrogation, which come to different instances. The dictionary is the registry's own.
IZelDict* keptModlet = nullptr;

// `keys` is borrowed from the registry. The entries serve only within RegisterFormats, which holds
// the registry meanwhile.
struct Entry {
    IZelDict* keys;
    ZelID classId;
};

// A reader's keys lie in two entries of its class: the receptors in one, the format in the other.
std::vector<Entry> ReaderEntries(IZelCache& registry) {
    // The list is complete before the first new entry is written, so RegisterFormats never comes
    // across its own additions.
    std::vector<Entry> entries;
    const auto collect = [](IZelDict* entry, const ZelID* classId, const ZelID* interfaceId, void* list) {
        if (*interfaceId == IZelReader::kId || *interfaceId == IZelAgent::kId)
            static_cast<std::vector<Entry>*>(list)->push_back({entry, *classId});
        return ZelError::kOk;
    };
    (void)registry.EnumEntries(collect, &entries);
    return entries;
}

// Get is told of one byte less than there is, so the last one stays zero and ends even a text of
// 256 characters. Nothing comes back when Get fails, which is how the caller tells the two entries
// of a reader apart.
std::optional<std::string> TextOf(const Entry& entry, const char* key) {
    char text[257] = {};
    if (entry.keys->Get(ZelDictType::kText, text, sizeof text - 1, key) != ZelError::kOk) return {};
    return text;
}

// False also for an entry without the list of receptors, such as the one that holds the format.
bool Feeds(const Entry& entry, const ZelID& receptorId) {
    std::array<ZelID, 32> ids;
    return entry.keys->Get(ZelDictType::kRaw, ids.data(), sizeof ids, kZelKeyUnderstoodReceptors) ==
               ZelError::kOk &&
           std::ranges::find(ids, receptorId) != ids.end();
}

ZelError RegisterFormats(IZelHostCallback& host) {
    // Taking the dictionary out makes a second call find null and do nothing, so the formats are
    // not entered twice when both callers come.
    IZelDict* const modlet = std::exchange(keptModlet, nullptr);
    if (modlet == nullptr) return ZelError::kOk;
    const ZelRef<IZelCache> registry(host.GetCache());
    if (!registry) return ZelError::kNoInterface;

    struct Reader {
        ZelID classId;
        bool isSound;
    };
    const std::vector<Entry> entries = ReaderEntries(*registry);
    std::vector<Reader> readers;
    std::vector<std::optional<std::string>> viewed;
    // This pass must be over before anything is written, since a viewer for a format may stand
    // anywhere in the list. A reader that feeds both sounds and pixels counts as a sound. An entry
    // without a format adds an empty value to `viewed`, which matches nothing below because empty
    // formats are skipped first.
    for (const Entry& entry : entries) {
        const bool isSound = Feeds(entry, IZelReceptorSoundStream::kId);
        if (Feeds(entry, IZelReceptorViewer::kId))
            viewed.push_back(TextOf(entry, kZelKeyFormat));
        else if ((isSound || Feeds(entry, IZelReceptorPixels::kId)) && readers.size() < kMostReaders)
            readers.push_back({entry.classId, isSound});
    }

    RegistryWriter writer(*registry, *modlet);
    for (const Entry& entry : entries) {
        // Matched by class and not by entry. Say a class has its receptors in entry 1 and its
        // format in entry 2: the first pass lists the class because of entry 1, and this one skips
        // entry 1, which has no format, and writes for entry 2.
        const auto reader = std::ranges::find(readers, entry.classId, &Reader::classId);
        const std::optional<std::string> format = TextOf(entry, kZelKeyFormat);
        if (reader == readers.end() || !format || std::ranges::find(viewed, format) != viewed.end()) continue;
        const auto copy = [&](std::initializer_list<const char*> keys) {
            for (const char* const key : keys)
                if (const std::optional<std::string> text = TextOf(entry, key))
                    writer.Text(key, text->c_str());
        };
        writer.Entry(kViewerFile.asset, IZelReader::kId);
        copy({kZelKeyFormat, kZelKeyName, kZelKeyFileCreator, kZelKeyFileTypes, kZelKeyMacScrapTypes,
              kZelKeyFileExts});
        writer.Text(kZelKeyFormatCategory, reader->isSound ? "Sound" : "Image");
        copy({kZelKeyFormatPlatforms});
        writer.Ids(kZelKeyUnderstoodReceptors, {IZelReceptorViewer::kId});
    }
    return writer.error();
}

class Registrar final : public ZelInterface<Registrar, IZelRegister, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError Register(IZelCache* registry, IZelDict* modlet) override {
        if (registry == nullptr || modlet == nullptr) return ZelError::kBadArgument;
        // Lasts only while the file is loaded. The next line therefore asks for Register at every
        // start; without it RegisterFormats would find null and enter nothing.
        keptModlet = modlet;
        (void)registry->SetAlwaysCallRegister(modlet);
        RegistryWriter writer(*registry, *modlet);
        return writer.Entry(kTepViewer, IZelXRegister::kId)
            .Entry(kTepViewer, IZelMMInterrogator::kId)
            .error();
    }
};

class LateRegistrar final : public ZelInterface<LateRegistrar, IZelXRegister, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError RegisterOthers() override { return RegisterFormats(host()); }
};

class FormatInterrogator final : public ZelInterface<FormatInterrogator, IZelMMInterrogator, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
    void Interrogate() override { (void)RegisterFormats(host()); }
};

}  // namespace

ZelClass FormatRegistrationClass() {
    return ZelMakeClass<ZelNoData, Registrar, LateRegistrar, FormatInterrogator>(kTepViewer, 1);
}
