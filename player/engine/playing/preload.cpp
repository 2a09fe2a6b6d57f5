/*
 * Brings what icons need into memory before they run, and lets it go again, at the request of
 * scripts. Both directions use WalkIcons, which visits an icon and what hangs on it. Preload works
 * out a budget in bytes, which Charge lowers record by record, and the walk ends at the first icon
 * that does not fit or cannot be read. Unload goes through the same icons without stopping.
 */
#include "player/engine/playing/preload.h"

#include <algorithm>
#include <functional>
#include <unordered_set>

#include "platform/system/clock.h"
#include "player/core/mem_block.h"
#include "player/display/drawing/bitmap_cache.h"
#include "player/display/pictures/picture_play.h"
#include "player/engine/playing/driver_movie.h"
#include "player/engine/playing/sound_channel.h"
#include "player/host/assets/external_assets.h"
#include "player/media/drivers/movie_drivers.h"
#include "player/media/import/media_object.h"
#include "player/script/language/function_table.h"
#include "player/store/pieces/library_links.h"

namespace player {

namespace {

// Each icon before what hangs on it, until an answer of false. Links that form a ring lead to no icon twice.
bool WalkIcons(NodeId top, const std::function<bool(NodeId)>& visit) {
    // The icons still to visit, used as a stack. The flag is false for the top alone and tells
    // whether its branches may be followed.
    std::vector<std::pair<NodeId, bool>> ahead = {{top, false}};
    std::unordered_set<NodeId> seen = {top};
    while (!ahead.empty()) {
        const auto [icon, goesDown] = ahead.back();
        ahead.pop_back();
        if (!visit(icon)) return false;
        const size_t first = ahead.size();
        const auto add = [&, icon = icon](int list) {
            // A list is left at the first icon already seen, which also ends a ring of siblings.
            for (NodeId child = NodeListHead(icon, list); child != 0 && seen.insert(child).second;
                 child = NodeNextSibling(child))
                ahead.emplace_back(child, true);
        };
        const uint8_t type = NodeGetType(icon);
        if (type == kFrameworkIcon) {
            add(kEntryPaneList);
            add(kExitPaneList);
        }
        const bool hasBranches = type == kInteractionIcon || type == kDecisionIcon || type == kFrameworkIcon;
        // An interaction, decision or framework given as the top is visited without its branches;
        // met further down, it brings them along. A framework's panes are added in both cases.
        if (NodeIsType6or15(icon) || (goesDown && hasBranches)) add(kChildrenList);
        // The last entry is taken first, so the new ones are turned round: A, B, C become C, B, A,
        // and A comes next with all that hangs on it before B.
        std::reverse(ahead.begin() + static_cast<ptrdiff_t>(first), ahead.end());
    }
    return true;
}

// Empty when the icon's media cannot be loaded, which callers take as nothing to do.
std::optional<MediaImport> ImportOf(NodeId icon) {
    MediaObject media;
    if (media.Load(icon, WorldGetNodeItemPtr(ResolveIconLink(icon), kMediaItem)) != ErrorCode::kOk) return {};
    return media.importer;
}

// --- Preload ---

bool Charge(int32_t& budget, RecordId record) {
    // Raising the budget to at least 0 keeps a negative one from turning into a huge unsigned
    // number. With 5000 left, a record of 3000 passes and leaves 2000; a second one is refused and
    // takes nothing.
    if (GetRecordSize(record) > static_cast<uint32_t>(std::max(budget, 0))) return false;
    budget -= static_cast<int32_t>(GetRecordSize(record));
    return true;
}

bool PreloadMedia(NodeId icon, int32_t& budget, bool whole) {
    const IconRecordList records = GetIconRecordList(icon);
    // Records in the list are numbered from 1. Each is charged before it is loaded, so one that is
    // too large is never read.
    for (size_t n = 1; n <= IconRecordListLength(records); ++n) {
        if (!Charge(budget, IconRecordListRecord(records, n)) || !IconRecordListLoadRecord(records, n))
            return false;
    }
    // The importer's own result is dropped; only the records decide whether the icon counts as
    // loaded.
    if (std::optional<MediaImport> importer = ImportOf(icon)) (void)importer->Preload(whole);
    return true;
}

bool PreloadIcon(NodeId icon, int32_t& budget, bool whole) {
    platform::Sleep(0);
    // The pages of the icon's data are paid for first, and the call after the loop is made for its
    // effect alone.
    for (RecordId page : WorldPagesToLoad(icon)) {
        if (!Charge(budget, page)) return false;
    }
    (void)WorldNodeDataPtr(icon);
    const RecordId picture = ResolveIconRef(icon);
    ModletAssetPtr asset;
    switch (NodeGetType(icon)) {
        case kDisplayIcon:
        case kInteractionIcon:
            // A picture that is not available leaves nothing to load and does not stop the walk.
            return !IsRecordAvailable(picture) ||
                   PreloadPicture(picture, icon, budget, whole) == PigResult::kOk;
        case kMovieIcon:
            // A movie played by a driver is opened without being charged to the budget.
            return IsDriverMovie(icon) ? PreloadExtMovie(icon) : PreloadMedia(icon, budget, whole);
        case kSoundIcon: return PreloadMedia(icon, budget, whole);
        case kSpriteIcon:
            if (LookupAsset(icon)) return true;
            if (!Charge(budget, picture)) return false;
            // An asset that cannot be made or loaded still counts as done; for this kind of icon
            // only the budget ends the walk.
            if (FindOrCreateAsset(icon, asset) == ZelError::kOk) (void)asset->LoadMedia();
            return true;
        default: return true;
    }
}

// Those from the top down to the icon's parent. They fail with it; other icons that hold it count all the same.
int32_t InteractionsAbove(NodeId icon, NodeId top) {
    int32_t count = 0;
    if (icon == top) return count;
    NodeForEachChild(icon, NodeWalk::kAncestors, [&](NodeId above) {
        // The test for the top comes after the count, so the top is included when it is an
        // interaction.
        count += NodeGetType(above) == kInteractionIcon;
        return above != top;
    });
    return count;
}

// The number of icons, negated when not all of them could be had.
int32_t Preload(const CallArguments& arguments) {
    constexpr int64_t kReserve = 65536;
    const auto top = static_cast<NodeId>(arguments.Integer(0));
    if (!NodeIsValid(top)) return 0;
    // Without a second argument everything is loaded; with one, only the value 1 asks for that.
    const bool whole = arguments.count() < 2 || arguments.Integer(1) == 1;
    const RecordCache& cache = GetRecordCache();
    // Unused bytes in the record cache count as room. With a ceiling of 16,000,000, 6,000,000 in
    // use, 2,000,000 of that unused and 1,000,000 in assets, 11,000,000 less the reserve leaves
    // 10,934,464. The sum is done in 64 bits, and a negative one becomes 0.
    auto budget = static_cast<int32_t>(std::max<int64_t>(
        int64_t{MemCeiling} - cache.memoryInUse() + cache.unusedBytes() - AssetMemoryInUse() - kReserve, 0));
    int32_t count = 0;
    const bool isComplete = WalkIcons(top, [&](NodeId icon) {
        const bool isThere = PreloadIcon(icon, budget, whole);
        // The interactions above were counted when the walk passed them and are now taken back:
        // after 5 icons, a failure beneath 2 interactions leaves 3, and the answer is -3. A
        // failure at the top itself gives 0.
        count += isThere ? 1 : -InteractionsAbove(icon, top);
        return isThere;
    });
    return isComplete ? count : -count;
}

// --- Unload ---

bool UnloadIcon(NodeId icon) {
    const uint8_t type = NodeGetType(icon);
    const RecordId picture = ResolveIconRef(icon);
    if (type == kDisplayIcon || type == kInteractionIcon) {
        // The media in the picture goes first, while the picture's record is still there.
        UnloadPictureMedia(picture, icon);
        RemoveFromBitmapCache(picture);
        DiscardRecord(picture);
    } else if (type == kSpriteIcon) {
        RemoveAsset(icon);
        DiscardRecord(picture);
    } else if (type == kMovieIcon) {
        CloseExtMovie(icon);
        IconRecordListDiscard(GetIconRecordList(icon));
    } else if (type == kSoundIcon && icon != CurrentSoundIcon()) {
        // The icon whose sound is current never gets here, so its media and records stay loaded.
        if (const std::optional<MediaImport> importer = ImportOf(icon)) importer->Unload();
        IconRecordListDiscard(GetIconRecordList(icon));
    }
    // Always true, so that the walk reaches the remaining icons.
    return true;
}

int32_t Unload(int32_t number) {
    constexpr int32_t kEverything = -1;
    // This clears the assets, driver movies and bitmaps as a whole, without a walk. Any other
    // number that is no valid icon is ignored.
    if (number == kEverything) {
        for (const ModletAssetPtr& asset : AllAssets()) RemoveAsset(asset->icon());
        CloseAllExtMovies();
        FlushBitmapCache();
    } else if (const auto icon = static_cast<NodeId>(number); NodeIsValid(icon)) {
        WalkIcons(icon, UnloadIcon);
    }
    return 0;
}

constexpr FunctionHandler kFunctions[] = {
    FUNCTION_ROW("Preload", Preload(arguments)),
    FUNCTION_ROW("NetPreload", Preload(arguments)),
    FUNCTION_ROW("Unload", Unload(arguments.Integer(0))),
};

}  // namespace

void StartPreloading() { SetFunctionHandlers(kFunctions); }

}  // namespace player
