// The host's dictionaries. Entries are sorted by the order in which their keys first came up, which makes the
// cache file the same for the same plug-ins.
#pragma once

#include <string>
#include <vector>

#include "player/host/runtime/plain_object.h"
#include "player/host/runtime/string_pool.h"
#include "zel/dictionary.h"

namespace player {

constexpr int32_t kZelDictTypeCount = 12;
// What a value of the type takes in a dictionary and in the cache file; 0: it says so itself.
int32_t ZelDictTypeSize(ZelDictType type);

class Dictionary : public PlainObject<IZelDict> {
 public:
    // Answered with the Dictionary itself: how the host knows its own among values that are dictionaries.
    static constexpr ZelID kOwnId = "5D0B8E45-7A33-4C5E-9F16-2B6E1D90A7C1";

    explicit Dictionary(ZelStringPool& keys) : keys_(keys.shared_from_this()) {}

    ZelError QueryInterface(const ZelID& id, void** out) override;
    ZelError Reserve(int32_t count) override;
    ZelError PutNewDict(const char* key, IZelDict** out) override;
    ZelError Get(ZelDictType type, void* buffer, int32_t size, const char* key) override;
    ZelError Put(ZelDictType type, const void* value, int32_t size, const char* key) override;
    ZelError Remove(const char* key) override;
    ZelError Count(int32_t* count) override;
    ZelError GetNth(int32_t index, ZelDictType* type, int32_t* size, const char** key) override;
    ZelError GetInfo(const char* key, ZelDictType* type, int32_t* size) override;
    const char* InternKey(const char* text) override;

    // --- For the host ---
    struct Entry {
        ZelStringPool::Text* key = nullptr;
        ZelDictType type = ZelDictType::kRaw;
        std::string bytes;        // texts with their zero
        ZelRef<IUnknown> object;  // of kDict and kObject
    };
    const std::vector<Entry>& entries() const { return entries_; }
    void Put(Entry entry);
    const Entry* Find(std::string_view key) const;
    std::string GetText(std::string_view key) const;  // of a text or raw bytes, up to the first zero
    int32_t GetLong(std::string_view key) const;      // 0 when absent
    bool GetFlag(std::string_view key) const;
    ZelID GetId(std::string_view key) const;
    void PutText(std::string_view key, std::string_view text);
    void PutLong(std::string_view key, int32_t number);
    void PutFlag(std::string_view key, bool flag);
    void PutId(std::string_view key, const ZelID& id);
    void RemoveObjects();  // values that hold objects, which may hold this dictionary in turn
    void Clear() { entries_.clear(); }
    ZelStringPool& keys() const { return *keys_; }

 private:
    std::vector<Entry>::iterator PlaceOf(const ZelStringPool::Text* key);
    const Entry* Find(const ZelStringPool::Text* key) const;
    void PutBytes(std::string_view key, ZelDictType type, const void* bytes, size_t size);

    const std::shared_ptr<ZelStringPool> keys_;  // a plug-in may keep a dictionary longer than the session
    std::vector<Entry> entries_;
};

}  // namespace player
