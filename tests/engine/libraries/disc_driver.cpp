// A videodisc driver with the player "Spinner", which plays ten frames each time it is asked whether it is busy, and
// the overlay "Glass", which refuses red as its key. It writes what it is told into DISC.LOG in the folder that the
// player was started in.
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <string>

#include "outside/video_driver.h"

namespace {

int32_t frame = 1, end = 1;

}  // namespace

int16_t vdo_entry(VdoInstance*, int16_t command, intptr_t argument) {
    void* const record = reinterpret_cast<void*>(argument);
    std::string told = std::to_string(argument);
    switch (command) {
        case VDO_INFO: *static_cast<VdoInfo*>(record) = {VDO_KIND, 0, 1, 1}; return 0;
        case VDO_NAME: {
            VdoName& asked = *static_cast<VdoName*>(record);
            std::strcpy(asked.name, asked.kind == VDO_PLAYER ? "Spinner" : "Glass");
            return 0;
        }
        case VDO_ABILITIES:
        case VDO_OVERLAY_ABILITIES:
        case VDO_RESPONDING: return 0;
        case VDO_FRAME:
        case VDO_POSITION: *static_cast<int32_t*>(record) = frame; return 0;
        case VDO_BUSY: frame += std::clamp(end - frame, -10, 10); return frame != end;
        case VDO_SEND: {
            const VdoSend& send = *static_cast<VdoSend*>(record);
            std::snprintf(send.reply, 256, "%s!", send.command);
            return 0;
        }
        case VDO_OPEN: told = static_cast<const char*>(record); break;
        case VDO_SEEK: frame = end = static_cast<int32_t>(argument); break;
        case VDO_STOP: end = frame; break;
        case VDO_PLAY:
            end = static_cast<VdoPlay*>(record)->frame;
            told = std::to_string(end);
            break;
        case VDO_TEXT: told = static_cast<VdoText*>(record)->text; break;
        case VDO_COLOR_KEY: {
            const uint32_t color = static_cast<VdoColorKey*>(record)->color;
            if (color == 0x0000FF) return 1;
            told = std::to_string(color);
            break;
        }
        case VDO_WINDOW: {
            const Q6Rect rect = static_cast<VdoWindow*>(record)->rect;
            told = std::to_string(rect.left);
            for (const int edge : {rect.top, rect.right, rect.bottom}) told += ',' + std::to_string(edge);
            break;
        }
        default: break;
    }
    std::ofstream("DISC.LOG", std::ios::app) << command << ':' << told << ' ';
    return 0;
}
