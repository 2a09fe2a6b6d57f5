// What the kernel keeps. Only kernel.cpp, kernel_state.cpp and calls.cpp look inside.
#pragma once

#include <vector>

#include "player/engine/walk/kernel.h"

namespace player {

// The icons entered last, in a ring that holds one more than the deepest log.
struct IconLog {
    static constexpr int kDeepest = 100;

    int depth = 0;
    std::vector<NodeId> ring;  // empty while nothing is logged
    int position = 0;          // of the newest
    bool wrapped = false;
    uint16_t record = 0;

    void Add(NodeId icon);
};

struct KernelData {
    KernelPlace place;
    NodeId lastCurrent = 0;
    ExecRequest request;
    NodeId leftScript = 0;  // the icon of KernelHasLeftScript
    bool saveRequested = false;
    bool paused = false;
    bool stopped = false;

    std::vector<CallListEntry> calls;
    uint16_t callRecord = 0;
    IconLog log;
    NavigationContext navigation;

    bool autoSave = false;
    bool repeatKeyArmed = false;
    bool repeatKeyTaken = false;
    bool trackAll = false;
    uint16_t resumeIcon = 0;  // its number
};
extern KernelData kernel;

}  // namespace player
