// The record in which a call or its answer travels between the player and its partner. outside/partner.h has the layout.
// What comes in is checked against its size, and a list in it can name no variable and call no function but Rect and
// Point.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "platform/system/result.h"
#include "player/core/bytes.h"
#include "player/script/values/script_error.h"
#include "player/script/values/value.h"
#include "player/store/records/record_id.h"

namespace player {

struct PartnerRecordHead {
    uint16_t functionOrStatus = 0;
    uint16_t slots = 0;                  // of a record that was read
    std::array<uint32_t, 3> token = {};  // means something only to whoever made the call
};

platform::Result<Bytes, ScriptError> EncodePartnerRecord(const PartnerRecordHead& head,
                                                         std::span<const ScriptValue> values);

// Nothing when slots are missing.
std::optional<PartnerRecordHead> DecodePartnerHead(std::span<const uint8_t> record);
// Lists are read for the icon.
ScriptError DecodePartnerValues(std::span<const uint8_t> record, NodeId icon,
                                std::vector<ScriptValue>& values);

}  // namespace player
