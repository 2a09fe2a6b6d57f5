// The assets' block names two records, or has zeros when there is no asset:
//
//     index   for each asset u16 number of its icon, u32 where its state begins; at last u16 0 and u32 the end
//     data    the states, one after another
#include "player/engine/playing/sprite_icon.h"

#include <array>
#include <map>
#include <utility>

#include "player/engine/playing/sprite_object.h"
#include "player/engine/showing/display_icon.h"
#include "player/engine/state/records_file.h"
#include "player/engine/state/run_state.h"
#include "player/engine/walk/executors.h"
#include "player/host/assets/external_assets.h"
#include "player/host/registry/object_state.h"
#include "player/host/registry/session.h"
#include "player/store/records/record_cache.h"

namespace player {
namespace {

enum { kIndex, kData };
using Records = std::array<uint16_t, 2>;
Records records = {};
std::map<NodeId, Bytes> away;  // the states of assets whose plug-in is missing, for the records

void Drop(const Records& numbers) {
    for (uint16_t number : numbers) {
        if (number != 0) DropRecord(number);
    }
}

// The earlier records go only when the new ones stand.
ErrorCode Save(std::span<uint8_t> block) {
    std::array<ByteWriter, 2> parts;
    auto addEntry = [&](NodeId icon) {
        parts[kIndex].U16(NumberOf(icon));
        parts[kIndex].U32(static_cast<uint32_t>(parts[kData].size()));
    };
    std::map<NodeId, Bytes> states = away;
    for (const ModletAssetPtr& asset : AllAssets()) {
        // An asset that cannot tell its state begins anew.
        (void)SaveModletObject(*ZelGetSession(), asset->asset(), states[asset->icon()]);
    }
    for (const auto& [icon, state] : states) {
        addEntry(icon);
        parts[kData].Raw(state);
    }
    Records written = {};
    if (parts[kIndex].size() != 0) {
        addEntry(0);
        for (size_t part : {kIndex, kData}) {
            written[part] = NewRecord();
            ErrorCode error =
                written[part] == 0 ? ErrorCode::kMemoryFull : WriteRecord(written[part], parts[part].Take());
            if (error == ErrorCode::kOk) continue;
            Drop(written);
            return error;
        }
    }
    Drop(std::exchange(records, written));
    StoreU16(&block[0], records[kIndex]);
    StoreU16(&block[2], records[kData]);
    return ErrorCode::kOk;
}

// An asset that fails now is told of when its icon runs.
ErrorCode Restore(std::span<const uint8_t> block) {
    records = {LoadU16(&block[0]), LoadU16(&block[2])};
    if (records == Records{}) return ErrorCode::kOk;
    std::optional<Bytes> index = LoadRecordsRecord(records[kIndex]), data = LoadRecordsRecord(records[kData]);
    if (!index || !data) return ErrorCode::kWrongSize;
    ByteReader entries(*index);
    uint16_t number = entries.U16();
    for (uint32_t begin = entries.U32(), end = 0; entries.left() != 0; begin = end) {
        NodeId icon = MakeId(kPieceSlot, std::exchange(number, entries.U16()));
        end = entries.U32();
        if (NodeGetType(icon) != kSpriteIcon) continue;
        std::span<const uint8_t> state;
        if (begin < end && end <= data->size()) state = std::span(*data).subspan(begin, end - begin);
        ModletAssetPtr asset;
        if (FindOrCreateAsset(icon, asset) == ZelError::kOk) {
            (void)LoadModletObject(*ZelGetSession(), asset->asset(), state);
        } else {
            away[icon] = {state.begin(), state.end()};
        }
    }
    return ErrorCode::kOk;
}

void FreeAssets() {
    FreeAssetTable();
    away.clear();
}

ErrorCode StartNew(bool) {
    records = {};
    return ErrorCode::kOk;
}

uint16_t ExecSpriteIcon(const IconExecMessage& message) {
    if (message.code == kMsgStart) DisplayExec(message.icon, kKeepsSequence | kErasesFirst | kTakesLayer);
    return 0;
}

}  // namespace

void StartSpriteIcons() {
    StartSpriteObjects();
    SetIconExecutor(kSpriteIcon, ExecSpriteIcon);
    SetRunStateHandler(
        RunStateModule::kAssets,
        {.startNew = StartNew, .restore = Restore, .save = Save, .release = FreeAssets, .reset = [] {
             FreeAssets();
             Drop(std::exchange(records, {}));
         }});
    GetRecordCache().SetNeighbour(RecordCache::kAssets,
                                  {[] { return static_cast<uint64_t>(AssetMemoryInUse()); },
                                   [](uint64_t bytes) { PurgeAssets(static_cast<int64_t>(bytes)); }});
}

}  // namespace player
