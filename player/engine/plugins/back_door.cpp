#include "player/engine/plugins/back_door.h"

#include <algorithm>

#include "player/core/mem_block.h"
#include "player/display/drawing/bitmap_cache.h"
#include "player/display/objects/screen_pass.h"
#include "player/engine/playing/sound_channel.h"
#include "player/engine/plugins/event_sources.h"
#include "player/host/assets/external_assets.h"
#include "player/script/language/function_table.h"
#include "player/script/variables/piece_variables.h"
#include "player/store/icons/icon_items.h"
#include "player/store/icons/node_record.h"
#include "player/store/pieces/library_links.h"
#include "player/store/records/record_cache.h"
#include "player/store/records/record_file.h"
#include "player/store/records/record_store.h"

namespace player {

namespace {

enum Operation {
    kSetBufferMode = 1,
    kGetBufferMode = 2,
    kCoversFrame = 3,
    kFlashUpdates = 4,
    kLimitRecordCache = 5,
    kLimitBitmapCache = 6,
    kMoveMemoryCeiling = 7,
    kStopSound = 10,
    kIndexVariables = 11,
    kEventSources = 12,
    kAssetTypes = 13,
    kLibraryPath = 18,
    kRecordCount = 22,
};

// These do nothing in a player; all others that do nothing give 0.
constexpr int kGiveNoValue[] = {8, 9, 15, 17, 19, 25, 26};
constexpr int kGiveOne[] = {16, 20};

int32_t SetBufferMode(int32_t mode) {
    constexpr int kBothBuffers = 3;
    return SetScreenBufferMode(mode == 1 || mode == 2 ? mode : kBothBuffers);
}

int32_t LimitBitmapCache(int32_t entries) {
    constexpr int32_t kMostEntries = 1000;
    InitBitmapCache(std::clamp(entries, 0, kMostEntries));
    return 1;
}

int32_t MoveMemoryCeiling(int64_t bytes) {
    constexpr int64_t kHighest = 0x3FFFFFFF;
    return MemCeiling = static_cast<int32_t>(std::clamp<int64_t>(MemCeiling + bytes, 0, kHighest));
}

ScriptValue IndexVariables(bool on) {
    (on ? BuildVariableIndex : ForgetVariableIndex)(kPieceSlot);
    return on ? ScriptValue(1) : ScriptValue();
}

std::string LibraryPath(int32_t number) {
    if (!IsSlot(static_cast<unsigned>(number))) return {};
    return GetLibraryName(static_cast<uint16_t>(number)).value_or(FileSpec()).Path();
}

uint32_t GetRecordTableCount(int32_t slot) {
    const RecordFile* file = GetRecordFile(static_cast<uint16_t>(std::clamp<int32_t>(slot, 1, kLastSlot)));
    return file ? file->header().count : 0;
}

ScriptValue BackDoor(const CallArguments& arguments) {
    const int32_t operation = arguments.Integer(0), number = arguments.Integer(1);
    const bool isInteger = arguments[1].IsInteger();
    const auto icon = static_cast<NodeId>(number);
    switch (operation) {
        case kSetBufferMode: return isInteger ? SetBufferMode(number) : 0;
        case kGetBufferMode: return SetScreenBufferMode(0);
        case kCoversFrame: return isInteger && NodeIsValid(icon) && Setting(icon, kDisplayCoversFrame);
        case kFlashUpdates:
            if (isInteger) SetDisplayOption(static_cast<uint16_t>(number));
            return {};
        case kLimitRecordCache:
            if (isInteger) GetRecordCache().SetLimit(number);
            return {};
        case kLimitBitmapCache: return isInteger ? LimitBitmapCache(number) : -1;
        case kMoveMemoryCeiling: return arguments.Has(1) ? MoveMemoryCeiling(number) : 0;
        case kStopSound: StopSound(); return {};
        case kIndexVariables:
            return isInteger && !arguments.Has(2) ? IndexVariables(number != 0) : ScriptValue();
        case kEventSources: return EventSourceQuery(arguments.Rest(1));
        case kAssetTypes: return AssetTypesText();
        case kLibraryPath: return LibraryPath(number);
        case kRecordCount: return isInteger ? GetRecordTableCount(number) : 0;
        default:
            if (std::ranges::count(kGiveNoValue, operation) != 0) return {};
            return std::ranges::count(kGiveOne, operation);
    }
}

}  // namespace

void StartBackDoor() {
    constexpr FunctionHandler kHandlers[] = {{FunctionId("BackDoor"), BackDoor}};
    SetFunctionHandlers(kHandlers);
}

}  // namespace player
