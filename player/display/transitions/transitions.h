// Transitions reveal what a screen pass has changed instead of showing it at once. The kind is a number: 0 none, the
// built-in ones of effects.h, and kTransitionKindModlet + n for the n-th of those that plug-ins offer. Duration and
// smoothness come from an icon, or from the jump record when the icon's piece has been closed.
//
// `item` tells an icon's two transitions apart: kTransitionTitleItem, or an interaction's kEraseTransitionTitleItem.
#pragma once

#include <string>
#include <string_view>

#include "player/core/bytes.h"
#include "player/display/transitions/effects.h"
#include "player/store/records/record_id.h"
#include "zel/assets.h"

namespace player {

// Copies `area`, or all of `whole` when the icon says so, and answers which. Icon 0: by the jump record.
platform::Rect RunTransition(platform::Canvas& window, platform::Canvas& picture, const platform::Rect& area,
                             const platform::Rect& whole, int kind, NodeId icon, uint16_t item);

struct IconTransition {
    int32_t smoothness = 0;  // against its name: 0 is the finest, kMostSmoothness the coarsest
    int32_t duration = 0;    // milliseconds
    bool wholeWindow = true;

    static constexpr int32_t kMostSmoothness = 128;
    int chunk() const { return smoothness < kMostSmoothness ? kMostSmoothness - smoothness : 1; }
};
IconTransition GetIconTransition(NodeId icon, uint16_t item);
// The kind that an icon stores, with a plug-in's looked up by its name.
int ResolveTransitionKind(int kind, NodeId icon, uint16_t item);

// The transition of a piece that jumps or returns to another.
struct JumpTransitionRecord {
    IconTransition timing;
    std::string name, title;  // these three of a plug-in's
    Bytes settings;
};
int KeepJumpTransition(NodeId root);  // while the piece is open; answers the kind

// --- What the plug-in host hands in at start-up ---
struct ModletTransitionRun {
    int position;  // from 1
    platform::Canvas& window;
    platform::Canvas& picture;
    platform::Rect rect;
    Bytes settings;  // as the icon or the jump record has them
    TransitionParams params;
};
struct ModletTransitions {
    // Its position; 0 when nobody offers it, which the learner is told under its title.
    int (*find)(std::string_view name, std::string_view title) = [](std::string_view, std::string_view) {
        return 0;
    };
    // Paced with TransitionStepWait (step_wait.h). False: it could not start.
    bool (*run)(ModletTransitionRun& run) = [](ModletTransitionRun&) { return false; };
};
void SetModletTransitions(ModletTransitions transitions);

}  // namespace player
