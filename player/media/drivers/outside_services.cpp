/*
 * Implements the services that outside libraries call: memory blocks, windows, drawing and paths.
 * Blocks live in a table under their address, and both sides go through that table to find or
 * release them. Windows made by libraries share one host class, whose procedure looks up the
 * library's own procedure and forwards messages to it. When a library is unloaded, its windows are
 * destroyed while its code is still present.
 */
#include "player/media/drivers/outside_services.h"

#include <map>
#include <unordered_map>

#include "platform/system/paths.h"
#include "platform/windows/windows.h"
#include "player/media/drivers/native_library.h"
#include "player/store/files/file_spec.h"

namespace player {

using namespace platform;

namespace {

// --- Blocks ---

std::unordered_map<const void*, Bytes> blocks;

// Sizes up to and including 268435456 bytes are tried. Lack of memory gives null as well, so that
// no exception passes into outside code.
void* NewBlock(size_t size) {
    constexpr size_t kLargest = size_t{1} << 28;
    try {
        return size > kLargest ? nullptr : NewOutsideBlock(Bytes(size));
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

// 0 means either an empty block or an address that is not in the table.
size_t BlockSize(const void* block) {
    const Bytes* bytes = FindOutsideBlock(block);
    return bytes ? bytes->size() : 0;
}

// --- Files ---

char* HostPathOf(const char* path) {
    if (path == nullptr || *path == 0) return nullptr;
    const std::optional<std::string> host = HostPath(GetFileSpecFullPath(FileSpec(path)));
    if (!host) return nullptr;
    // The block includes the closing zero, so a path of 10 characters takes 11 bytes. The caller
    // owns it and returns it through freeBlock.
    return static_cast<char*>(NewOutsideBlock(Bytes(host->c_str(), host->c_str() + host->size() + 1)));
}

// --- Windows ---

constexpr std::string_view kHostClass = "Q6Outside";

struct OutsideWindow {
    std::string className;
    Q6WindowProcedure* procedure = nullptr;
    const void* code() const { return reinterpret_cast<const void*>(procedure); }
};
std::map<WindowId, OutsideWindow> windows;

LResult HostProc(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    // For this message lParam is the very pointer that CreateOutsideWindow passed, and the record
    // is copied because the original lives on that function's stack.
    if (message == kWmNcCreate) windows[window] = *reinterpret_cast<const OutsideWindow*>(lParam);
    auto found = windows.find(window);
    if (found == windows.end()) return DefWindowProc(window, message, wParam, lParam);
    Q6WindowProcedure* procedure = found->second.procedure;
    // Holding the library keeps its code loaded until the procedure returns, even if the procedure
    // makes others let go of it. The procedure was copied beforehand, since the erase below ends
    // the entry's life.
    NativeLibraryPtr held = LibraryOfCode(found->second.code());
    if (message == kWmNcDestroy) windows.erase(found);
    return procedure(window, message, wParam, lParam);
}

Q6Window CreateOutsideWindow(const char* className, const char* title, uint32_t style, Q6Rect place,
                             Q6Window parent, Q6WindowProcedure* procedure) {
    if (className == nullptr || procedure == nullptr) return kNoWindow;
    if (FindClass(kHostClass) == nullptr)
        RegisterClass({.name = std::string(kHostClass), .procedure = HostProc, .background = kColorWindow});
    OutsideWindow made = {className, procedure};
    Rect rect = RectFromOutside(place);
    return CreateWindow(kHostClass, title ? title : "", style,
                        {rect.left, rect.top, rect.width(), rect.height()}, parent, 0,
                        reinterpret_cast<LParam>(&made));
}

// --- Drawing ---

Canvas& CanvasOf(Q6Canvas* lent) { return *reinterpret_cast<Canvas*>(lent); }

void FillRect(Q6Canvas* canvas, Q6Rect rect, uint32_t color) {
    CanvasOf(canvas).FillRect(RectFromOutside(rect), color & kWhite);
}

// Pixels are read row by row from the top, without padding. A place 3 wide and 2 high takes 6
// values, and the one at x 1, y 1 is number 4 counted from 0. An empty place reads none.
void DrawPixels(Q6Canvas* canvas, Q6Rect place, const uint32_t* pixels) {
    Rect rect = RectFromOutside(place);
    if (rect.empty()) return;
    Surface picture(rect.width(), rect.height(), 32);
    for (int y = 0; y < rect.height(); ++y) {
        for (int x = 0; x < rect.width(); ++x) picture.SetPixelAt(x, y, picture.ValueOf(*pixels++ & kWhite));
    }
    CanvasOf(canvas).Blt(rect, picture, {0, 0});
}

}  // namespace

// The table is static, so libraries may keep the address they get when they are attached.
const Q6Services& OutsideServices() {
    static const Q6Services services = {
        .size = sizeof(Q6Services),
        .newBlock = NewBlock,
        .blockSize = BlockSize,
        .freeBlock = [](void* block) { blocks.erase(block); },
        .createWindow = CreateOutsideWindow,
        .destroyWindow =
            [](Q6Window window) {
                // Only windows in the table are destroyed; other ids, such as those of the
                // player's own windows, are ignored.
                if (windows.contains(window)) DestroyWindow(window);
            },
        .defaultWindowProcedure = DefWindowProc,
        .sendMessage = SendMessage,
        .fillRect = FillRect,
        .drawPixels = DrawPixels,
        .hostPath = HostPathOf,
    };
    return services;
}

void* NewOutsideBlock(Bytes bytes) {
    bytes.reserve(1);  // an empty one needs an address too
    void* address = bytes.data();
    // The address is the key, so moving the bytes into the table must leave their buffer where it
    // is.
    blocks.emplace(address, std::move(bytes));
    return address;
}

const Bytes* FindOutsideBlock(const void* block) {
    auto found = blocks.find(block);
    return found == blocks.end() ? nullptr : &found->second;
}

// The bytes move out without a copy and the address is forgotten, so freeing it later does
// nothing.
std::optional<Bytes> TakeOutsideBlock(const void* block) {
    auto taken = blocks.extract(block);
    return taken ? std::optional(std::move(taken.mapped())) : std::nullopt;
}

std::string ClassNameOfWindow(WindowId window) {
    if (!IsWindow(window)) return {};
    auto found = windows.find(window);
    return found != windows.end() ? found->second.className : GetClassName(window);
}

void DestroyOutsideWindows(const Module& module) {
    auto isItsOwn = [&](const auto& entry) { return module.Holds(entry.second.code()); };
    // The loop runs over a copy, because destroying a window makes HostProc erase its entry from
    // the table.
    for (const auto& entry : std::map(windows)) {
        if (isItsOwn(entry)) DestroyWindow(entry.first);
    }
    std::erase_if(windows, isItsOwn);  // those that it made meanwhile get the usual answers
}

}  // namespace player
