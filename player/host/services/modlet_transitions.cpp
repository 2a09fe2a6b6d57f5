/*
 * Gathers the transition entries that plug-ins have registered into a list sorted by symbol, then
 * gives the display side two functions, one to find a transition and one to run it. Finding yields
 * a position counted from 1, and running takes that position back, so the list must not change
 * between the two. Collection therefore finishes before the functions are handed over, and at the
 * end they are withdrawn before the list is emptied. A run makes a fresh actor from the entry,
 * cues it, lets it continue until it is done or the time is up, and finishes it.
 */
#include "player/host/services/modlet_transitions.h"

#include <algorithm>
#include <set>
#include <string>
#include <vector>

#include "platform/system/clock.h"
#include "player/core/str.h"
#include "player/display/objects/screen_pass.h"
#include "player/display/transitions/step_wait.h"
#include "player/display/transitions/transitions.h"
#include "player/host/registry/object_state.h"
#include "player/host/registry/session.h"
#include "player/host/services/change_collector.h"
#include "player/host/services/graphics_context.h"
#include "player/ui/show_message.h"

namespace player {
namespace {

constexpr size_t kLongestSymbol = 32;
constexpr int kMissingTransitionMessage = 24;
constexpr int kOnlyLook = -1;         // as a step: actors pace themselves
constexpr uint32_t kPauseOfTurn = 2;  // milliseconds between two questions to the actor

// Compares without regard to case and stops after 32 characters, the most that an entry's symbol
// can hold here. A longer name thus still matches an entry that agrees with it in its first 32
// characters.
struct SymbolOrder {
    bool operator()(std::string_view a, std::string_view b) const {
        return StrCompareNoCase(a.substr(0, kLongestSymbol), b.substr(0, kLongestSymbol)) < 0;
    }
};

struct ModletTransitionEntry {
    std::string symbol;
    ZelRef<IZelDict> entry;
};
std::vector<ModletTransitionEntry> offered;  // sorted, each symbol once
std::set<std::string, SymbolOrder> reportedMissing;

// Gives the run of equal symbols, which holds one entry at most. When it is empty, its begin is
// the place where the symbol belongs, and the insertion relies on that to keep the list sorted.
auto PlaceOf(std::string_view symbol) {
    return std::ranges::equal_range(offered, symbol, SymbolOrder(), &ModletTransitionEntry::symbol);
}

// An entry without a usable symbol is left out alone: it must not cost the learner the transitions behind it.
ZelError CollectTransitionEntry(IZelDict*, const char*, uint32_t, uint32_t, int32_t, IZelDict*,
                                IZelDict* entry, const ZelID*, const ZelID* interfaceId, void*) {
    int32_t actorType = 0;
    // One byte more than is asked for below, and zeroed, so the text ends properly even when a
    // symbol fills all 32 places.
    char symbol[kLongestSymbol + 1] = {};
    if (*interfaceId != IZelMMXAsset::kId ||
        entry->Get(ZelDictType::kLong, &actorType, sizeof actorType, kZelKeyActorType) != ZelError::kOk ||
        actorType != kZelTransitionActorType ||
        entry->Get(ZelDictType::kText, symbol, kLongestSymbol, kZelKeySymbolString) != ZelError::kOk)
        return ZelError::kOk;
    // The first entry with a symbol wins; later ones that differ in case alone are passed over.
    if (const auto same = PlaceOf(symbol); same.empty())
        offered.insert(same.begin(), {symbol, ZelRef<IZelDict>::Share(entry)});
    return ZelError::kOk;
}

int FindModletTransition(std::string_view name, std::string_view title) {
    if (const auto same = PlaceOf(name); !same.empty())
        return static_cast<int>(same.begin() - offered.begin()) + 1;
    // The set remembers titles, so a missing transition is announced once and not at each use.
    if (reportedMissing.emplace(title).second)
        ShowMessage(kMissingTransitionMessage, std::string(title).c_str());
    return 0;
}

ZelRef<IZelMMTransitionActor> NewActor(IZelDict& entry, const Bytes& settings) {
    ZelSession& session = *ZelGetSession();
    ZelRef<IZelMMXAsset> asset;
    ZelError error = session.registry().GetSavedInstance(&entry, &IZelMMXAsset::kId, asset.OutAny());
    if (error == ZelError::kOk && !settings.empty()) {
        ZelRef<IZelStream> stream;
        error = OpenStreamOfCopy(session, settings, stream);
        if (error == ZelError::kOk) error = asset->StreamInProps(stream.get());
    }
    // The asset is needed just to make the actor, and its reference ends with this function.
    void* actor = nullptr;
    if (error != ZelError::kOk || asset->NewXActor(&actor) != ZelError::kOk) return {};
    return ZelRef(static_cast<IZelMMTransitionActor*>(actor));
}

bool RunModletTransition(ModletTransitionRun& run) {
    if (run.position < 1 || run.position > std::ssize(offered)) return false;
    const auto actor = NewActor(*offered[static_cast<size_t>(run.position - 1)].entry, run.settings);
    const LentContext window(run.window, ScreenWindow()), picture(run.picture);
    const ZelRect rect = ZelRectFrom(run.rect);
    TransitionParams& params = run.params;
    if (!actor || window.get() == nullptr || picture.get() == nullptr ||
        actor->Cue(window.get(), picture.get(), rect, params) != ZelError::kOk)
        return false;

    // Unsigned subtraction keeps the elapsed time right even when the millisecond clock wraps
    // round to 0 during the run.
    const uint32_t start = platform::ClockMs();
    const auto noteTime = [&] { params.elapsed = static_cast<int32_t>(platform::ClockMs() - start); };
    while (TransitionStepWait(start, params.duration, params.chunk, kOnlyLook)) {
        noteTime();
        int32_t done = 0;
        if (IsFailure(actor->Continue(window.get(), picture.get(), rect, params, &done)) || done != 0) break;
        platform::Sleep(kPauseOfTurn);
    }
    // Finish gets the time as it is now, and is called after a failed Continue too, since Cue has
    // succeeded by then.
    noteTime();
    return !IsFailure(actor->Finish(window.get(), picture.get(), rect, params));
}

}  // namespace

void RegisterModletTransitions() {
    ZelForEachFolderEntry(CollectTransitionEntry, nullptr);
    SetModletTransitions({FindModletTransition, RunModletTransition});
}

void FreeModletTransitions() {
    SetModletTransitions({});
    offered.clear();
    reportedMissing.clear();
}

}  // namespace player
