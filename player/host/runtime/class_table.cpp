/*
 * Resolves a pair of class and interface to the file that serves it, through hash chains linked by
 * index into rows_. Add first lets YieldsToOthers settle which version of the class stays, then
 * replaces the row of the same pair or puts a new one at the head of its chain. Rows point to the
 * caller's records and libraries, which must stay in place while the table is used.
 */
#include "player/host/runtime/class_table.h"

namespace player {

// Both ids choose the bucket: data1 of 1000 and 2000 give 3000 % 1021 = 958. Other pairs can land
// there too, hence the full comparison.
const ClassTable::Row* ClassTable::FindRow(const ZelID& classId, const ZelID& interfaceId) const {
    int32_t row = heads_[BucketOf(classId, interfaceId)];
    while (row != kNone) {
        const Row& candidate = rows_[static_cast<size_t>(row)];
        if (candidate.interfaceId == interfaceId && candidate.classId == classId) return &candidate;
        row = candidate.next;
    }
    return nullptr;
}

ClassTable::Provider ClassTable::Find(const ZelID& classId, const ZelID& interfaceId) const {
    const Row* row = FindRow(classId, interfaceId);
    // A row for the class itself goes before one that serves all classes.
    if (row == nullptr) row = FindRow(kZelAnyClassID, interfaceId);
    return row == nullptr ? Provider{} : Provider{row->library, &row->record->classId};
}

// Looks at the other versions of the record's class: removes the older ones, and answers true for a newer
// one.
bool ClassTable::YieldsToOthers(const ModletGetClassInfoRec& record) {
    // Version 0 takes no part: such a record neither pushes out other versions nor is pushed out
    // here.
    if (record.version == 0) return false;
    const bool isFactory = record.interfaceId == IClassFactory::kId;
    // The bucket depends on the interface as well, so the rows of one class are scattered and all
    // chains have to be walked.
    for (int32_t& head : heads_) {
        int32_t* link = &head;
        while (*link != kNone) {
            Row& row = rows_[static_cast<size_t>(*link)];
            const ModletGetClassInfoRec& other = *row.record;
            if (other.version == 0 || other.classId != record.classId) {
                link = &row.next;
                continue;
            }
            if (other.version > record.version) return true;
            // Unlinks the row whatever its interface: when version 3 arrives, an interface that
            // only version 2 offered goes too. The link stays where it is, since it now leads to
            // the next row.
            if (other.version < record.version) {
                *link = row.next;
                continue;
            }
            if (isFactory && other.interfaceId == IClassFactory::kId &&
                other.interfaceVersion == record.interfaceVersion)
                hasDuplicates_ = true;
            link = &row.next;
        }
    }
    return false;
}

void ClassTable::Add(const ModletGetClassInfoRec& record, ModletLibrary* library) {
    if (YieldsToOthers(record)) return;
    if (const Row* const known = FindRow(record.classId, record.interfaceId)) {
        const ModletGetClassInfoRec& other = *known->record;
        // By now the two versions are equal or one of them is 0.
        if (other.version > record.version || other.interfaceVersion > record.interfaceVersion) return;
        if (record.version != 0 && other.version == record.version && record.interfaceVersion != 0 &&
            other.interfaceVersion == record.interfaceVersion)
            hasDuplicates_ = true;
        Row& row = rows_[static_cast<size_t>(known - rows_.data())];
        row.record = &record;
        row.library = library;
        return;
    }
    int32_t& head = heads_[BucketOf(record.classId, record.interfaceId)];
    rows_.push_back({record.classId, record.interfaceId, head, &record, library});
    head = static_cast<int32_t>(rows_.size()) - 1;
}

}  // namespace player
