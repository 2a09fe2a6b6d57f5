// Which plug-in file provides which interface of which class. Built once from the class lists of all files;
// every creation and every query goes through Find.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "zel/modlet.h"

namespace player {

class ModletLibrary;

class ClassTable {
 public:
    struct Provider {
        ModletLibrary* library = nullptr;  // null: nobody
        const ZelID* classId =
            nullptr;  // in the file's class list; kZelAnyClassID when it serves all classes
    };

    // Of two files with the same class the one with the higher version keeps all of it. At equal versions the
    // one that is added later is used, and hasDuplicates tells.
    void Add(const ModletGetClassInfoRec& record, ModletLibrary* library);
    bool hasDuplicates() const { return hasDuplicates_; }

    Provider Find(const ZelID& classId, const ZelID& interfaceId) const;

    // Calls back with each record and its library, until an answer of false. The table may not change
    // meanwhile.
    template <typename Callback>
    void ForEach(Callback callback) const {
        for (const int32_t first : heads_)
            for (int32_t row = first; row != kNone; row = rows_[static_cast<size_t>(row)].next)
                if (!callback(*rows_[static_cast<size_t>(row)].record,
                              rows_[static_cast<size_t>(row)].library))
                    return;
    }

 private:
    static constexpr int32_t kNone = -1;
    static constexpr uint32_t kBuckets = 1021;
    struct Row {
        ZelID classId, interfaceId;  // here too, since they are compared all the time
        int32_t next = kNone;
        const ModletGetClassInfoRec* record = nullptr;
        ModletLibrary* library = nullptr;
    };

    static uint32_t BucketOf(const ZelID& classId, const ZelID& interfaceId) {
        return (classId.data1 + interfaceId.data1) % kBuckets;
    }
    const Row* FindRow(const ZelID& classId, const ZelID& interfaceId) const;
    bool YieldsToOthers(const ModletGetClassInfoRec& record);

    std::array<int32_t, kBuckets> heads_ = [] {
        std::array<int32_t, kBuckets> heads;
        heads.fill(kNone);
        return heads;
    }();
    std::vector<Row> rows_;  // removed ones are in no bucket any more
    bool hasDuplicates_ = false;
};

}  // namespace player
