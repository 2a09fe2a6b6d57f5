/*
 * Turns the registry's tree into one block of bytes and back. EncodeRegistry writes the key texts,
 * then the dictionaries level by level, and puts the checksum in last, once the other bytes are
 * fixed. RegistryReader follows the same order: signature, keys, checksum, then nested lists of
 * folders, files, Modlets and entries. Its cursor and damage flag serve the whole walk, so one
 * refusal ends every list that is still open. Dictionaries name their keys by stored id, which is
 * why the keys must come first.
 */
#include "player/host/registry/registry_cache.h"

#include <algorithm>
#include <string_view>

namespace player {
namespace {

constexpr std::string_view kSignature = "ZelCacheWin16_32";
constexpr std::string_view kRunTimePrefix = "_rt_";
constexpr int32_t kEndOfList = -1;
constexpr size_t kStoredEntrySize = 12;
constexpr size_t kChecksumOffset = 12;  // in the first folder: behind count, room and the key id of "DirSpec"
constexpr int kDeepestNesting = 16;

// Of the file with zeros in the checksum's place.
uint32_t Checksum(std::span<const uint8_t> bytes, size_t checksumAt) {
    uint32_t sum = 0x811C9DC5;
    // The difference is unsigned, so one comparison finds the four bytes: with checksumAt 40,
    // positions 40 to 43 give 0 to 3, while 39 wraps round to a huge number. They count as zeros,
    // so the sum is the same before and after it has been put in.
    for (size_t at = 0; at < bytes.size(); ++at)
        sum = (sum ^ (at - checksumAt < 4 ? 0 : bytes[at])) * 0x01000193;
    return sum;
}

// --- Writing. What is read and written again gives the same bytes. ---

bool IsKept(const Dictionary::Entry& entry) {
    return entry.type != ZelDictType::kObject && !entry.key->text.starts_with(kRunTimePrefix);
}

// Ids are handed out afresh from 1 in the pool's bucket order and left in storedId, which
// WriteDictionary reads, so this must run before it. The count is known only at the end and goes
// into the four bytes held free for it.
void WriteKeys(ZelStringPool& keys, ByteWriter& writer) {
    int32_t count = 0;
    const size_t countAt = writer.size();
    writer.I32(0);
    for (const auto& bucket : keys.buckets()) {
        for (const auto& text : bucket) {
            text->storedId = ++count;
            writer.I32(count);
            writer.I16(static_cast<int16_t>(text->text.size() + 1));
            writer.ZeroEnded(text->text);
        }
    }
    writer.PatchU32(countAt, static_cast<uint32_t>(count));
}

void WriteDictionary(const Dictionary& dictionary, ByteWriter& writer, int depth) {
    std::vector<const Dictionary::Entry*> kept;
    for (const Dictionary::Entry& entry : dictionary.entries())
        if (IsKept(entry)) kept.push_back(&entry);
    std::ranges::sort(kept, {}, [](const Dictionary::Entry* entry) { return entry->key->storedId; });
    writer.I32(static_cast<int32_t>(kept.size()));
    writer.I32(static_cast<int32_t>(kept.size()));
    for (const Dictionary::Entry* const entry : kept) {
        const bool isDictionary = entry->type == ZelDictType::kDict;
        const size_t size = isDictionary ? 4 : entry->bytes.size();
        writer.I32(entry->key->storedId);
        const size_t valueAt = writer.size();
        if (!isDictionary && size <= 4) writer.Text(entry->bytes);
        // Fills the value's place up to 4 bytes: a value of 2 bytes gets two zeros, a longer one
        // or a dictionary gets four.
        writer.Zeros(valueAt + 4 - writer.size());
        writer.U16(static_cast<uint16_t>(size));
        writer.U8(static_cast<uint8_t>(entry->type));
        writer.U8(1);
    }
    for (const Dictionary::Entry* const entry : kept) {
        if (entry->type == ZelDictType::kDict) {
            ZelRef<Dictionary> inner;
            // An object that does not answer to kOwnId has no form here. Its head is already
            // written, so a -1 stands where its count would, and ReadEntry leaves the value out
            // without calling the file damaged.
            const ZelError error = entry->object->QueryInterface(Dictionary::kOwnId, inner.OutAny());
            if (error != ZelError::kOk || depth == kDeepestNesting) {
                writer.I32(kEndOfList);
            } else {
                WriteDictionary(*inner, writer, depth + 1);
            }
        } else if (entry->bytes.size() > 4) {
            writer.Text(entry->bytes);
        }
    }
}

// --- Reading ---

class RegistryReader {
 public:
    RegistryReader(std::span<const uint8_t> bytes, ZelStringPool& keys)
        : bytes_(bytes), reader_(bytes), keys_(keys) {}

    // Damage is reported before a short file. On an error folders may already hold the nodes read
    // so far, so the caller must not use them.
    ZelError Read(std::vector<ZelRef<RegisteredFolder>>& folders) {
        const std::string signature = reader_.Text(kSignature.size());
        if (signature != kSignature) return ZelError::kInputOutput;
        ReadKeys();
        ReadList(folders, [this](RegisteredFolder& folder) {
            ReadList(folder.files, [this](RegisteredFile& file) {
                ReadList(file.modlets, [this](RegisteredModlet& modlet) {
                    ReadList(modlet.entries, [](RegistryEntry&) {});
                });
                if (file.modlets.size() > 1) Refuse();  // a plug-in file is one Modlet
            });
        });
        if (isDamaged_) return ZelError::kWrongState;
        return reader_.ok() ? ZelError::kOk : ZelError::kEndOfData;
    }

 private:
    bool Goes() const { return reader_.ok() && !isDamaged_; }
    void Refuse() { isDamaged_ = true; }

    // Behind the keys. A file without folders has no checksum, and nothing to lose.
    bool IsUnchanged() const {
        ByteReader ahead = reader_;
        if (ahead.I32() == kEndOfList) return true;
        const size_t checksumAt = reader_.position() + kChecksumOffset;
        ahead.Seek(checksumAt);
        return ahead.U32() == Checksum(bytes_, checksumAt);
    }

    // A count of things that take at least `size` bytes each.
    size_t Count(size_t size) {
        const int32_t count = reader_.I32();
        // Dividing what is left avoids the overflow that count * size could have: with 30 bytes
        // left and 12 each, 2 passes and 3 does not. Only a count that could be read is called
        // damage; a read past the end is left to the reader's own state.
        if (count >= 0 && static_cast<size_t>(count) <= reader_.left() / size)
            return static_cast<size_t>(count);
        if (reader_.ok()) Refuse();
        return 0;
    }

    void ReadKeys() {
        // A key takes at least 4 bytes of id, 2 of length and 1 for its zero, so 7. Slot 0 stays
        // null because ids begin at 1.
        texts_.assign(Count(7) + 1, nullptr);
        std::vector<std::pair<size_t, std::string>> read;  // the pool keeps what it gets, so that comes last
        for (size_t i = 1; i < texts_.size() && Goes(); ++i) {
            const int32_t id = reader_.I32();
            const int16_t length = reader_.I16();
            if (id < 1 || static_cast<size_t>(id) >= texts_.size() || length < 1 ||
                static_cast<size_t>(length) > ZelStringPool::kLongestText + 1)
                return Refuse();
            const std::string text = reader_.Text(static_cast<size_t>(length));
            if (!reader_.ok()) return;
            if (text.find('\0') != text.size() - 1) return Refuse();
            read.emplace_back(static_cast<size_t>(id), text.c_str());
        }
        if (!IsUnchanged()) return Refuse();
        // If an id came twice, the later text wins and some other slot stays null; ReadEntry
        // refuses a value that uses that one.
        for (const auto& [id, text] : read) texts_[id] = keys_.Intern(text);
    }

    template <typename Node, typename Below>
    void ReadList(std::vector<ZelRef<Node>>& list, Below readBelow) {
        while (Goes()) {
            ZelRef<Node> node(new Node(keys_));
            if (!ReadDictionary(*node, 0)) return;
            list.push_back(node);
            readBelow(*node);
        }
    }

    // False at the end of a list, and for anything damaged.
    bool ReadDictionary(Dictionary& dictionary, int depth) {
        ByteReader ahead = reader_;
        if (ahead.I32() == kEndOfList) {
            reader_.Skip(4);
            return false;
        }
        const size_t count = Count(kStoredEntrySize);
        reader_.Skip(4);  // how much room it had
        // Takes all heads in one piece, 24 bytes for 2 values, which moves reader_ on to the
        // bodies. From here both readers advance side by side, and ReadEntry takes from reader_
        // only what did not fit in a head.
        ByteReader heads(reader_.Span(count * kStoredEntrySize));
        for (size_t i = 0; i < count && Goes(); ++i) ReadEntry(dictionary, heads, depth);
        return Goes();
    }

    void ReadEntry(Dictionary& dictionary, ByteReader& heads, int depth) {
        const int32_t id = heads.I32();
        const std::string value = heads.Text(4);
        const size_t size = heads.U16();
        const auto type = static_cast<ZelDictType>(heads.U8());
        heads.Skip(1);
        ZelStringPool::Text* const key =
            id > 0 && static_cast<size_t>(id) < texts_.size() ? texts_[static_cast<size_t>(id)] : nullptr;
        if (key == nullptr || key->text.starts_with(kRunTimePrefix)) return Refuse();
        Dictionary::Entry entry{key, type, {}, {}};
        if (type == ZelDictType::kDict) {
            if (size != 4 || depth == kDeepestNesting) return Refuse();
            const ZelRef<Dictionary> inner(new Dictionary(keys_));
            const bool isThere = ReadDictionary(*inner, depth + 1);
            if (!isThere) return;  // none was kept, or damage that has been noted
            entry.object = ZelRef<IUnknown>::Share(inner.get());
        } else {
            entry.bytes = size <= 4 ? value.substr(0, size) : reader_.Text(size);
            if (!reader_.ok()) return;
            if (!SizeFits(type, entry.bytes)) return Refuse();
        }
        dictionary.Put(std::move(entry));
    }

    // Raw and text values vary in length but may not be empty, and a text ends with its only zero.
    // Other types must have exactly the size ZelDictTypeSize gives; where that is 0, and for
    // objects, the value is refused.
    static bool SizeFits(ZelDictType type, const std::string& bytes) {
        if (type == ZelDictType::kRaw) return !bytes.empty();
        if (type == ZelDictType::kText) return !bytes.empty() && bytes.find('\0') == bytes.size() - 1;
        const int32_t size = ZelDictTypeSize(type);
        return type != ZelDictType::kObject && size != 0 && bytes.size() == static_cast<size_t>(size);
    }

    const std::span<const uint8_t> bytes_;
    ByteReader reader_;
    ZelStringPool& keys_;
    std::vector<ZelStringPool::Text*> texts_;  // by stored id
    bool isDamaged_ = false;
};

}  // namespace

Bytes EncodeRegistry(const std::vector<ZelRef<RegisteredFolder>>& folders, ZelStringPool& keys) {
    ByteWriter writer;
    writer.Text(kSignature);
    WriteKeys(keys, writer);
    const size_t foldersAt = writer.size();
    for (const auto& folder : folders) {
        // Not the player's own classes, and no root, whose short name would stand in the checksum's place.
        if (folder->GetText("DirSpec").size() < 4) continue;
        WriteDictionary(*folder, writer, 0);
        for (const auto& file : folder->files) {
            WriteDictionary(*file, writer, 0);
            for (const auto& modlet : file->modlets) {
                WriteDictionary(*modlet, writer, 0);
                for (const auto& entry : modlet->entries) WriteDictionary(*entry, writer, 0);
                writer.I32(kEndOfList);
            }
            writer.I32(kEndOfList);
        }
        writer.I32(kEndOfList);
    }
    writer.I32(kEndOfList);
    Bytes bytes = writer.Take();
    const size_t checksumAt = foldersAt + kChecksumOffset;
    // Without folders the list is just a -1, so the bytes end at foldersAt + 4, short of foldersAt
    // + 12, and nothing is patched.
    if (bytes.size() > checksumAt) {
        const uint32_t sum = Checksum(bytes, checksumAt);
        for (size_t i = 0; i < 4; ++i) bytes[checksumAt + i] = static_cast<uint8_t>(sum >> 8 * i);
    }
    return bytes;
}

ZelError DecodeRegistry(std::span<const uint8_t> bytes, ZelStringPool& keys,
                        std::vector<ZelRef<RegisteredFolder>>& folders) {
    return RegistryReader(bytes, keys).Read(folders);
}

}  // namespace player
