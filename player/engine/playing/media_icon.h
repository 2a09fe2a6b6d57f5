// What movie, sound and video icons have in common: the script functions and variables that name any of them
// (MediaPlay, MediaPosition ...), and for movies and sounds the executor, which walks their sync points. The owner of a
// type says at start-up what is its own.
#pragma once

#include <cstdint>

#include "player/store/icons/node_record.h"

namespace player {

// Positions and lengths are frames, or milliseconds of a sound. What a type leaves out does nothing and answers 0.
struct IconMedia {
    void (*play)(NodeId icon) = nullptr;
    void (*pause)(NodeId icon, bool pauses) = nullptr;
    void (*seek)(NodeId icon, int32_t position) = nullptr;
    bool (*isPlaying)(NodeId icon) = nullptr;
    int32_t (*position)(NodeId icon) = nullptr;
    int32_t (*length)(NodeId icon) = nullptr;
    int32_t (*rate)(NodeId icon) = nullptr;

    // With these two the type gets the executor. Whoever plays calls MediaEnded at the end.
    void (*start)(NodeId icon) = nullptr;      // the walk has reached it
    bool (*holdsWalk)(NodeId icon) = nullptr;  // once no sync point is left
};
void SetIconMedia(IconType type, const IconMedia& media);

// To be called when a movie or sound is over: the walk goes on, unless a sync point still holds it. When the walk has
// waited for that end, only those hold it whose time came, or will come, while it was elsewhere or the piece closed;
// otherwise, and when the medium could not play, all that can still come.
void MediaEnded(NodeId icon, bool hasPlayed);
void EndIdleMediaWaits();  // ends the waits for media that are gone, or do not play in a restored run

void StartMediaFunctions();

}  // namespace player
