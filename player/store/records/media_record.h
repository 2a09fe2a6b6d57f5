// What a piece stores about one image or sound: where its bytes are, and how it is placed. It stands in a picture's
// media record, in a sound icon's kMediaItem, beside a button's sound, and in the learner's records.
//
//    0 u16 2     4 name     36 u16 kind     38 size and 42 offset of the import block
//   46 size and 50 offset of the trailer     54 u8 placement     55 u8 alignment     56 import block, trailer
//
// Every import block begins with u16 2, u16 0 and the u16 property that names a file. Then, by its kind:
//
//   kRecord    format (256), u32 record          kChunks  format (256)
//   kEmbedded  u32 0, format (256), u32 length, the data
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "player/core/bytes.h"
#include "player/core/error_code.h"

namespace player {

enum class MediaKind : uint16_t {
    kNone = 0,
    kFile = 1,      // or address, named by an expression of the icon
    kRecord = 2,    // one record of the icon's file
    kChunks = 3,    // the records that the icon lists, one behind the other
    kCallback = 4,  // records that a caller lists; never stored
    kEmbedded = 6,
};

// Stored records may hold other numbers: nothing is drawn then.
enum class MediaPlacement : uint8_t { kScaled = 0, kCropped = 1, kOwnSize = 2 };

// An alignment is row * 3 + column, each of them 0 to 2.
constexpr uint8_t kNotAligned = 0x80;

using SharedBytes = std::shared_ptr<const Bytes>;

struct MediaSource {
    MediaKind kind = MediaKind::kNone;
    uint16_t property = 0;
    std::string format = {};  // "kZelCfFormat_WAV"; a file's follows from its name
    uint16_t record = 0;
    SharedBytes data = {};
};

struct MediaRecord {
    static constexpr uint32_t kHeader = 2;

    uint32_t header = kHeader;  // below that, a picture's source rectangle does not count
    std::string name = {};      // like the trailer, it is only kept
    MediaSource source = {};
    MediaPlacement placement = MediaPlacement::kScaled;
    uint8_t alignment = 0;
    Bytes trailer = {};
};

// kRecordDamaged, or kNoSuchFile for kCallback; `out` then stays as it was.
ErrorCode LoadMediaRecord(std::span<const uint8_t> stored, MediaRecord& out);
Bytes SaveMediaRecord(const MediaRecord& record);  // of an even size

}  // namespace player
