// A movie driver for "*.rel": green frames of 40 x 30, of which it plays one with each tick. The file holds their number
// as a text. The driver writes what it is told into REEL.LOG in the folder that the player was started in. A file called
// LIVE.REL has a caption, takes left and right clicks, and asks for the keyboard at a left one.
#include <fstream>
#include <string>

#include "outside/movie_driver.h"

namespace {

const Q6Services* services = nullptr;

struct Reel {
    XmoOpen open;
    int32_t frame = 0, end = 0, frameCount = 0;
    int16_t isLive = 0;
};

template <class Record>
Record& As(intptr_t argument) {
    return *reinterpret_cast<Record*>(argument);
}

void Log(const std::string& text) { std::ofstream("REEL.LOG", std::ios::app) << text << ' '; }

void Describe(int16_t command, intptr_t argument) {
    if (command == XMO_INFO) As<XmoInfo>(argument) = {XMO_KIND, 0, 1};
    if (command == XMO_TYPE) As<XmoType>(argument) = {1, "Reel", 0};
    if (command == XMO_DESCRIBE) As<XmoDescription>(argument) = {0, "Reels|*.rel|"};
}

bool Load(Reel& reel, const char* path) {
    reel.isLive = std::string(path).ends_with("LIVE.REL");
    char* hostPath = services->hostPath(path);
    std::ifstream(hostPath) >> reel.frameCount;
    services->freeBlock(hostPath);
    return reel.frameCount > 0;
}

}  // namespace

void q6_attach(const Q6Services* lent) { services = lent; }

int16_t xmo_entry(void* instance, int16_t command, intptr_t argument) {
    if (instance == nullptr) return Describe(command, argument), 0;
    Reel*& reel = *static_cast<Reel**>(instance);
    std::string told = std::to_string(command);
    switch (command) {
        case XMO_OPEN: reel = new Reel{As<XmoOpen>(argument)}; break;
        case XMO_FREE: delete reel; break;
        case XMO_MOVIE_INFO: As<XmoMovieInfo>(argument) = {{0, 0, 40, 30}, reel->frameCount, 12.5}; break;
        case XMO_LOAD:
            if (!Load(*reel, As<const char*>(argument))) return 1;
            break;
        case XMO_OPTIONS:
            As<XmoOptions>(argument) = {0, reel->isLive, 0, reel->isLive, reel->isLive, 0};
            break;
        case XMO_CAPTION: As<XmoCaption>(argument).height = 8; break;
        case XMO_POINTER: return 0;
        case XMO_RIGHT_DOWN: Log(told); return 1;
        case XMO_LEFT_DOWN:
            Log(told + ':' + std::to_string(As<XmoPoint>(argument).x));
            reel->open.notify(XMO_NOTIFY_ACTIVATE, reel->open.icon);
            return 1;
        case XMO_ACTIVATE:
        case XMO_KEY_DOWN:
        case XMO_KEY_UP:
        case XMO_CHARACTER: told += ':' + std::to_string(As<int32_t>(argument)); break;
        case XMO_HANDLE: As<int32_t>(argument) = 4711; return 0;
        case XMO_FRAME: As<int32_t>(argument) = reel->frame; return 0;
        case XMO_SEEK:
            reel->frame = reel->end = static_cast<int32_t>(argument);
            told += ':' + std::to_string(argument);
            break;
        case XMO_PLAY:
            reel->end = As<XmoPlay>(argument).endFrame;
            told += ':' + std::to_string(reel->end) + (As<XmoPlay>(argument).forwards ? ">" : "<");
            break;
        case XMO_PAUSE: reel->end = reel->frame; break;
        case XMO_TICK:
            if (reel->frame == reel->end) return 1;
            reel->frame += reel->frame < reel->end ? 1 : -1;
            reel->open.notify(XMO_NOTIFY_REDRAW, reel->open.icon);
            return 0;
        case XMO_DRAW:
            services->fillRect(As<XmoDraw>(argument).canvas, As<XmoDraw>(argument).rect,
                               (200 + reel->frame) << 8);
            return 0;
        default: break;
    }
    Log(told);
    return 0;
}
