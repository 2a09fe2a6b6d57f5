// DmList: an ordered list of records that are found by a 32-bit id. It owns its records; they never move, so
// a pointer to one holds until it is removed. Ids come from one counter for the whole program. A record may
// hold a list of its own. (Display objects, which have several holders, keep to display_list.h.)
//
// Callbacks may add and remove records while a list is walked. During a walk a removed record is only marked:
// walks and searches pass it over, and it is destroyed when the outermost walk ends.
// Nothing in the player uses this.
//
//     for (Record& record : list.Forwards()) record.Handle(message);
//
// A Record has a field `uint32_t id`, which the list stamps.
#pragma once

#include <cstdint>
#include <iterator>
#include <list>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace player {

uint32_t DmListNextId();  // gives the counter's value and moves it on; it starts at 1
void DmListSetNextId(uint32_t id);

template <class Record>
class DmList {
    struct Entry {
        std::unique_ptr<Record> record;
        bool removed = false;
    };
    using Entries = std::list<Entry>;

 public:
    DmList() = default;
    DmList(const DmList&) = delete;
    DmList& operator=(const DmList&) = delete;

    bool empty() const { return First() == nullptr; }
    size_t Count() const { return count_; }

    // The new id.
    uint32_t Append(std::unique_ptr<Record> record) { return Put(entries_.end(), std::move(record)); }
    // Before the record with the given id; at the end when there is none.
    uint32_t Insert(uint32_t beforeId, std::unique_ptr<Record> record) {
        return Put(PlaceOf(beforeId), std::move(record));
    }
    bool Remove(uint32_t id) {
        auto place = PlaceOf(id);
        if (place == entries_.end()) return false;
        --count_;
        if (walks_ == 0) {
            Entry gone = std::move(*place);  // its destructor may look at this list
            entries_.erase(place);
        } else {
            place->removed = true;
            hasRemoved_ = true;
        }
        return true;
    }
    void Clear() {
        for (Entry& entry : entries_) entry.removed = true;
        count_ = 0;
        hasRemoved_ = true;
        if (walks_ == 0) Sweep();
    }

    Record* First() const {
        for (const Entry& entry : entries_) {
            if (!entry.removed) return entry.record.get();
        }
        return nullptr;
    }
    Record* Last() const {
        for (auto entry = entries_.rbegin(); entry != entries_.rend(); ++entry) {
            if (!entry->removed) return entry->record.get();
        }
        return nullptr;
    }
    Record* Find(uint32_t id) const {
        for (const Entry& entry : entries_) {
            if (entry.record->id == id && !entry.removed) return entry.record.get();
        }
        return nullptr;
    }
    // Also in the lists of groups, depth first in list order. membersOf(record) gives a group's list, null
    // for any other record.
    template <class MembersOf>
    Record* FindDeep(uint32_t id, const MembersOf& membersOf) const {
        for (const Entry& entry : entries_) {
            if (entry.removed) continue;
            if (entry.record->id == id) return entry.record.get();
            const DmList* members = membersOf(*entry.record);
            if (members == nullptr) continue;
            if (Record* found = members->FindDeep(id, membersOf)) return found;
        }
        return nullptr;
    }

    // A walk over the list, for a range-based loop; the list must outlive it.
    class Walk {
        using Place = typename Entries::iterator;

     public:
        class Position {
         public:
            Position(Entries& entries, Place at, bool forwards)
                : entries_(entries), at_(at), forwards_(forwards) {
                PassRemoved();
            }
            Record& operator*() const { return *at_->record; }
            Position& operator++() {
                Step();
                PassRemoved();
                return *this;
            }
            bool operator==(std::default_sentinel_t) const { return at_ == entries_.end(); }

         private:
            void Step() {
                if (forwards_) {
                    ++at_;
                } else {
                    at_ = at_ == entries_.begin() ? entries_.end() : std::prev(at_);
                }
            }
            void PassRemoved() {
                while (at_ != entries_.end() && at_->removed) Step();
            }
            Entries& entries_;
            Place at_;
            bool forwards_;
        };

        Walk(DmList& list, bool forwards) : list_(list), forwards_(forwards) { ++list_.walks_; }
        ~Walk() {
            if (--list_.walks_ == 0 && list_.hasRemoved_) list_.Sweep();
        }
        Walk(const Walk&) = delete;
        Walk& operator=(const Walk&) = delete;
        Position begin() const {
            Entries& entries = list_.entries_;
            return {entries, forwards_ || entries.empty() ? entries.begin() : std::prev(entries.end()),
                    forwards_};
        }
        std::default_sentinel_t end() const { return {}; }

     private:
        DmList& list_;
        bool forwards_;
    };
    Walk Forwards() { return Walk(*this, true); }
    Walk Backwards() { return Walk(*this, false); }

 private:
    typename Entries::iterator PlaceOf(uint32_t id) {
        auto place = entries_.begin();
        while (place != entries_.end() && (place->removed || place->record->id != id)) ++place;
        return place;
    }
    uint32_t Put(typename Entries::iterator place, std::unique_ptr<Record> record) {
        uint32_t id = record->id = DmListNextId();
        entries_.insert(place, Entry{std::move(record)});
        ++count_;
        return id;
    }
    void Sweep() {
        hasRemoved_ = false;
        Entries gone;  // destroyed last: a record's destructor may look at this list
        for (auto entry = entries_.begin(); entry != entries_.end();) {
            auto next = std::next(entry);
            if (entry->removed) gone.splice(gone.end(), entries_, entry);
            entry = next;
        }
    }

    Entries entries_;
    size_t count_ = 0;
    int walks_ = 0;
    bool hasRemoved_ = false;
};

// --- The stored form: one block of 64 KB segments that no record crosses ---

// The records of a stored list in order, each with its size and id words, up to the first damage.
std::vector<std::span<const uint8_t>> ReadDmList(std::span<const uint8_t> stored);

// Records begin with a size word and their 32-bit id; the size word is written here. Nothing when a record is
// shorter than these or longer than 32766 bytes: its size would read as a gap.
std::optional<std::vector<uint8_t>> WriteDmList(std::span<const std::vector<uint8_t>> records);

}  // namespace player
