/*
 * Keeps typed values under pooled keys in one vector, sorted by the order number of the key. Calls
 * by name first turn the text into the pool's Text through Intern, then find the entry by binary
 * search and compare keys by address. Plain values are copied into the entry's bytes, while
 * dictionaries and objects are held by reference. The plug-in calls check types and sizes and
 * answer with errors; the host's short forms give a default or do nothing instead. Both kinds of
 * writing end in Put(Entry), which keeps the order.
 */
#include "player/host/runtime/dictionary.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace player {
namespace {

// Indexed by the type's number. Types count from 1, so the first element only fills the place of
// 0.
constexpr std::array<int32_t, kZelDictTypeCount + 1> kSizes = {0, 4, 4, 4, 4, 8, 1, 16, 0, 0, 8, 8, 16};

bool IsType(ZelDictType type) {
    const int32_t number = static_cast<int32_t>(type);
    return number >= 1 && number <= kZelDictTypeCount;
}

bool HoldsObject(ZelDictType type) { return type == ZelDictType::kDict || type == ZelDictType::kObject; }

// Objects live outside bytes, which is empty for them, so their size is given as 4 whatever a
// pointer takes.
int32_t StoredSize(const Dictionary::Entry& entry) {
    return HoldsObject(entry.type) ? 4 : static_cast<int32_t>(entry.bytes.size());
}

}  // namespace

int32_t ZelDictTypeSize(ZelDictType type) { return IsType(type) ? kSizes[static_cast<size_t>(type)] : 0; }

// The pointer handed out for kOwnId is a Dictionary*, so the void* must be cast back to exactly
// that. The caller gets a reference of its own and has to release it.
ZelError Dictionary::QueryInterface(const ZelID& id, void** out) {
    if (id != kOwnId) return PlainObject::QueryInterface(id, out);
    AddRef();
    *out = this;
    return ZelError::kOk;
}

// Only makes room. A count of 0 or less is accepted and changes nothing.
ZelError Dictionary::Reserve(int32_t count) {
    if (count > kZelValueLimit) return ZelError::kNoMemory;
    if (count > 0) entries_.reserve(static_cast<size_t>(count));
    return ZelError::kOk;
}

// The new dictionary shares this one's key pool. The caller gets the pointer without a reference
// of its own, so it is good only while the entry stays or the caller has called AddRef.
ZelError Dictionary::PutNewDict(const char* key, IZelDict** out) {
    *out = nullptr;
    ZelStringPool::Text* const pooled = keys_->Intern(key);
    if (pooled == nullptr) return ZelError::kNoMemory;
    Dictionary* const made = new Dictionary(*keys_);
    Put(Entry{pooled, ZelDictType::kDict, {}, ZelRef<IUnknown>(made)});
    *out = made;
    return ZelError::kOk;
}

ZelError Dictionary::Get(ZelDictType type, void* buffer, int32_t size, const char* key) {
    const ZelStringPool::Text* const pooled = keys_->Intern(key);
    if (pooled == nullptr) return ZelError::kNoMemory;
    const Entry* const entry = Find(pooled);
    if (entry == nullptr) return ZelError::kNoKey;
    // There is no conversion: the type asked for must be the stored one.
    if (entry->type != type) return ZelError::kWrongType;
    if (type == ZelDictType::kDict) {
        if (size < static_cast<int32_t>(sizeof(IZelDict*))) return ZelError::kWrongSize;
        // Copies the bare pointer without AddRef; the entry keeps the reference.
        IZelDict* const dict = static_cast<IZelDict*>(entry->object.get());
        std::memcpy(buffer, &dict, sizeof(dict));
    } else if (type == ZelDictType::kObject) {
        if (size < static_cast<int32_t>(sizeof(IUnknown*))) return ZelError::kWrongSize;
        IUnknown* const object = entry->object.get();
        std::memcpy(buffer, &object, sizeof(object));
    } else {
        if (size < StoredSize(*entry)) return ZelError::kWrongSize;
        std::memcpy(buffer, entry->bytes.data(), entry->bytes.size());
    }
    return ZelError::kOk;
}

ZelError Dictionary::Put(ZelDictType type, const void* value, int32_t size, const char* key) {
    if (!IsType(type)) return ZelError::kWrongType;
    ZelStringPool::Text* const pooled = keys_->Intern(key);
    if (pooled == nullptr) return ZelError::kNoMemory;
    if (value == nullptr) return ZelError::kBadArgument;
    Entry entry{pooled, type, {}, {}};
    if (HoldsObject(type)) {
        // Whichever of these sizes is given, value must point to a whole pointer, since the copy
        // below reads one.
        if (size != 0 && size != 4 && size != static_cast<int32_t>(sizeof(void*)))
            return ZelError::kWrongSize;
        IUnknown* object = nullptr;
        std::memcpy(&object, value, sizeof(object));
        if (object == nullptr) return ZelError::kBadArgument;
        entry.object = ZelRef<IUnknown>::Share(object);
    } else {
        int32_t stored = ZelDictTypeSize(type);
        if (type == ZelDictType::kRaw) {
            stored = size;
            if (size <= 0) return ZelError::kWrongSize;
        } else if (type == ZelDictType::kText) {
            // The closing zero counts: "abc" is stored as 4 bytes, so a given size of 3 is
            // refused, while 0 or 10 is accepted and still stores 4.
            const size_t length = strnlen(static_cast<const char*>(value), kZelValueLimit) + 1;
            stored = static_cast<int32_t>(length);
            if (size != 0 && size < stored) return ZelError::kWrongSize;
        } else if (size != 0 && size != stored) {
            return ZelError::kWrongSize;
        }
        // Also catches a text with no zero within the limit: its length then comes to
        // kZelValueLimit + 1.
        if (stored > kZelValueLimit) return ZelError::kWrongSize;
        entry.bytes.assign(static_cast<const char*>(value), static_cast<size_t>(stored));
    }
    Put(std::move(entry));
    return ZelError::kOk;
}

// PlaceOf gives either the entry with this key or the spot where a new one keeps the vector
// sorted.
void Dictionary::Put(Entry entry) {
    const auto place = PlaceOf(entry.key);
    if (place != entries_.end() && place->key == entry.key) {
        std::swap(*place, entry);  // the old value goes last: its object may look into this dictionary
    } else {
        entries_.insert(place, std::move(entry));
    }
}

ZelError Dictionary::Remove(const char* key) {
    const ZelStringPool::Text* const pooled = keys_->Intern(key);
    const auto place = PlaceOf(pooled);
    if (pooled == nullptr || place == entries_.end() || place->key != pooled) return ZelError::kNoKey;
    // Moved out first, so that the value is let go on return, when the vector is whole again and
    // its object may call back into it.
    const Entry removed = std::move(*place);
    entries_.erase(place);
    return ZelError::kOk;
}

ZelError Dictionary::Count(int32_t* count) {
    *count = static_cast<int32_t>(entries_.size());
    return ZelError::kOk;
}

// Index follows the key order, not the order of insertion. A Put with a new key can land in the
// middle, and a Remove moves later entries down, so an index holds only until the next such
// change.
ZelError Dictionary::GetNth(int32_t index, ZelDictType* type, int32_t* size, const char** key) {
    if (index < 0 || static_cast<size_t>(index) >= entries_.size()) return ZelError::kNoKey;
    const Entry& entry = entries_[static_cast<size_t>(index)];
    if (type != nullptr) *type = entry.type;
    if (size != nullptr) *size = StoredSize(entry);
    if (key != nullptr) *key = entry.key->text.c_str();
    return ZelError::kOk;
}

ZelError Dictionary::GetInfo(const char* key, ZelDictType* type, int32_t* size) {
    const Entry* const entry = Find(std::string_view(key));
    if (entry == nullptr) return ZelError::kNoKey;
    if (type != nullptr) *type = entry->type;
    if (size != nullptr) *size = StoredSize(*entry);
    return ZelError::kOk;
}

const char* Dictionary::InternKey(const char* text) {
    const ZelStringPool::Text* const pooled = keys_->Intern(text);
    return pooled == nullptr ? nullptr : pooled->text.c_str();
}

std::vector<Dictionary::Entry>::iterator Dictionary::PlaceOf(const ZelStringPool::Text* key) {
    if (key == nullptr) return entries_.end();
    // Finds the first entry whose order is not below the key's. With orders 2, 5 and 9, a key of
    // order 7 gives the place of 9, and inserting there keeps the order. This needs a different
    // order number for each key.
    return std::ranges::lower_bound(entries_, key->order, {},
                                    [](const Entry& entry) { return entry.key->order; });
}

const Dictionary::Entry* Dictionary::Find(const ZelStringPool::Text* key) const {
    const auto place = std::ranges::lower_bound(entries_, key->order, {},
                                                [](const Entry& entry) { return entry.key->order; });
    return place != entries_.end() && place->key == key ? &*place : nullptr;
}

// A key that cannot be interned counts as absent, so the getters below answer it with their
// defaults.
const Dictionary::Entry* Dictionary::Find(std::string_view key) const {
    const ZelStringPool::Text* const pooled = keys_->Intern(key);
    return pooled == nullptr ? nullptr : Find(pooled);
}

std::string Dictionary::GetText(std::string_view key) const {
    const Entry* const entry = Find(key);
    if (entry == nullptr || (entry->type != ZelDictType::kText && entry->type != ZelDictType::kRaw))
        return {};
    // Raw bytes may have no zero; find then gives npos and substr takes them whole.
    return entry->bytes.substr(0, entry->bytes.find('\0'));
}

int32_t Dictionary::GetLong(std::string_view key) const {
    int32_t number = 0;
    const Entry* const entry = Find(key);
    // A value of another type counts as absent and gives 0, as in the other getters that return a
    // default.
    if (entry != nullptr && entry->type == ZelDictType::kLong)
        std::memcpy(&number, entry->bytes.data(), sizeof(number));
    return number;
}

bool Dictionary::GetFlag(std::string_view key) const {
    const Entry* const entry = Find(key);
    return entry != nullptr && entry->type == ZelDictType::kByte && entry->bytes[0] != 0;
}

ZelID Dictionary::GetId(std::string_view key) const {
    ZelID id;
    const Entry* const entry = Find(key);
    if (entry != nullptr && entry->type == ZelDictType::kId)
        std::memcpy(&id, entry->bytes.data(), sizeof(id));
    return id;
}

// Does nothing when the key cannot be interned. The checks of the plug-in's Put are not made here,
// so the size has to fit the type.
void Dictionary::PutBytes(std::string_view key, ZelDictType type, const void* bytes, size_t size) {
    if (ZelStringPool::Text* const pooled = keys_->Intern(key))
        Put(Entry{pooled, type, std::string(static_cast<const char*>(bytes), size), {}});
}

void Dictionary::PutText(std::string_view key, std::string_view text) {
    // The copy provides a zero after the text, which a string_view need not have; "ab" is stored
    // as 3 bytes.
    const std::string ended(text);
    PutBytes(key, ZelDictType::kText, ended.c_str(), ended.size() + 1);
}

void Dictionary::PutLong(std::string_view key, int32_t number) {
    PutBytes(key, ZelDictType::kLong, &number, sizeof(number));
}

void Dictionary::PutFlag(std::string_view key, bool flag) { PutBytes(key, ZelDictType::kByte, &flag, 1); }

void Dictionary::PutId(std::string_view key, const ZelID& id) {
    PutBytes(key, ZelDictType::kId, &id, sizeof(id));
}

void Dictionary::RemoveObjects() {
    // Holds the entries until the erasing is done. Their objects are let go when the function
    // returns, so one that calls back finds the vector in order. Nested dictionaries stay.
    std::vector<Entry> removed;
    std::erase_if(entries_, [&](Entry& entry) {
        if (entry.type != ZelDictType::kObject) return false;
        removed.push_back(std::move(entry));
        return true;
    });
}

}  // namespace player
