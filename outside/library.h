/* What every library of outside code has in common: functions for scripts (functions.h), code that drives the
 * presentation (requests.h, partner.h) and drivers.
 *
 * A library is a shared object of this machine that bears the old file name (TOOLS.UCD, TOOLS.DLL ...), in any letter
 * case. It needs only these headers and links nothing of the player. Its entries have C linkage and the machine's usual
 * calling convention. The player looks for an entry under the name that the piece gives, then under that name in
 * capitals; the entry with the ordinal 12, which pieces call "@12", is named ordinal_12.
 *
 *     g++ -std=c++20 -O2 -shared -fPIC -fvisibility=hidden -Wl,-z,defs -I outside tools.cpp -o TOOLS.UCD
 *
 * (-z,defs finds a forgotten function at once.) The functions of a piece may lie on its search path, beside it, in the
 * player's own folder or in C:\WINDOWS[\SYSTEM]; where drivers and OLE lie, their headers say. The log names what does
 * not load, with the reason, when the settings say [Debug] ShowErrors=yes.
 *
 * Everything happens on the player's one thread. Texts are in the machine's code page and end with a zero; paths have
 * drive letters and backslashes. The functions of a piece stay loaded until it closes; a library that must tidy up does
 * so in a destructor function. Windows that it has left are destroyed before that.
 *
 * A library QTIM.DLL in the player's own folder is a case of its own: the player calls none of its entries. It only
 * keeps it loaded for plug-in files (zel/README.md) that stand on it, unless the settings say [Options] QuickTime=no. */
#ifndef Q6_OUTSIDE_LIBRARY_H
#define Q6_OUTSIDE_LIBRARY_H

#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
#define Q6_EXPORT extern "C" __attribute__((visibility("default")))
#else
#define Q6_EXPORT __attribute__((visibility("default")))
#endif

/* A window on the player's screen; 0 is none. */
typedef uint16_t Q6Window;

/* Right and bottom lie just outside. */
typedef struct Q6Rect {
    int16_t left, top, right, bottom;
} Q6Rect;

/* Messages have the classic numbers. A point in lParam has x in the low and y in the high 16 bits. What a procedure
 * does not know it hands to defaultWindowProcedure. */
typedef intptr_t Q6WindowProcedure(Q6Window window, uint32_t message, uintptr_t wParam, intptr_t lParam);

/* Something to draw on, lent for the length of one call. */
typedef struct Q6Canvas Q6Canvas;

/* What the player lends to a library. Later players may add to the end. */
typedef struct Q6Services {
    uint32_t size;

    /* Memory that changes hands between library and player is a block, so that its size is known. A new one is
     * filled with zeros; null when there is no room. The other two ignore what is no block. */
    void* (*newBlock)(size_t size);
    size_t (*blockSize)(const void* block);
    void (*freeBlock)(void* block);

    /* `style` has the classic bits (0x80000000 pop-up, 0x40000000 child, 0x10000000 visible ...). The window is
     * there to get messages: it has no canvas, so it shows only its frame and an empty client area. To draw, make an
     * object in the presentation (requests.h). */
    Q6Window (*createWindow)(const char* className, const char* title, uint32_t style, Q6Rect place,
                             Q6Window parent, Q6WindowProcedure* procedure);
    void (*destroyWindow)(Q6Window window);
    Q6WindowProcedure* defaultWindowProcedure;
    Q6WindowProcedure* sendMessage;

    /* Colours are 0x00BBGGRR. `pixels` has one for each place of the rectangle, row by row from the top. */
    void (*fillRect)(Q6Canvas* canvas, Q6Rect rect, uint32_t color);
    void (*drawPixels)(Q6Canvas* canvas, Q6Rect rect, const uint32_t* pixels);

    /* The machine's own path (UTF-8, with its zero) of a file or folder that the player knows as `path`, for fopen and
     * its like; the file need not exist. A path without a folder leads beside the piece. The text is a block, which the
     * library frees; null for what can name no file. */
    char* (*hostPath)(const char* path);
} Q6Services;

/* A library that has this entry gets the services once it is loaded. They stay valid for as long as it is. */
Q6_EXPORT void q6_attach(const Q6Services* services);

#endif
