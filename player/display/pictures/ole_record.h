// The stored form of an object of another program: the body of a picture's kPigOle record, and what the learner's
// records keep of it. The object's data are a compound file that only the OLE libraries read.
//
//   0  size of it all     10 rectangle     18 trigger     20 its verb     22 a kept word     24 iconic
//   26 place and 30 size of the picture     34 place and 38 size of the data     42 the data, then the picture
#pragma once

#include <optional>
#include <span>

#include "platform/system/types.h"
#include "player/core/bytes.h"
#include "player/store/records/byte_swap.h"

namespace player {

enum OleTrigger : uint16_t { kOleNoTrigger = 0, kOleOnClick = 1, kOleOnDoubleClick = 2 };

struct OleObjectRecord {
    platform::Rect rect;
    uint16_t trigger = kOleNoTrigger;
    int32_t triggerVerb = -1;
    uint16_t keptWord = 1;
    uint16_t iconic = 0;
    Bytes data;
    Bytes picture;  // a packed bitmap of how it looked; may be empty
};

// Nothing when the data lie outside the bytes; a picture that does is left out.
std::optional<OleObjectRecord> LoadOleObjectRecord(std::span<const uint8_t> stored);
Bytes SaveOleObjectRecord(const OleObjectRecord& record);
void SwapOleObjectRecord(ByteSwapper& stored);

}  // namespace player
