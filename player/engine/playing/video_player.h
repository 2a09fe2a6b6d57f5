// What the videodisc player is told, by video icons, by scripts and by the controller's buttons. One icon at a time is
// current; its frames are the range that is played. Nothing of this is saved.
#pragma once

#include <cstdint>

#include "platform/system/types.h"

namespace player {

struct VideoRange {
    int32_t start = 1;
    int32_t end = 65535;
};
const VideoRange& GetVideoRange();
void SetVideoRange(VideoRange range);

// 1 to 5 plays to the range's end, 3 at normal speed; below 0 back to its start; 0 stops.
void VideoPlayAtSpeed(int32_t speed);
void VideoPlayTo(int32_t frame, bool reverse);
void VideoSeek(int32_t frame);
void VideoSetSpeed(int32_t speed);
int32_t VideoGetSpeed();
void VideoSetChannels(bool first, bool second);
bool VideoSetColorKey(platform::Color color);

int32_t VideoFrame();
bool VideoIsDone();  // never while the controller is open

void StartVideoFunctions();  // start-up: the rows of scripts

}  // namespace player
