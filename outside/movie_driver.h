/* Movie drivers play the movie files that the player cannot decode itself. A driver is a library (library.h) NAME.xmo
 * in the player's own folder, or Marquell\q6mql.xmo below it, with the one entry xmo_entry.
 *
 * At the first need the player asks every driver for its types (INFO, TYPE, DESCRIBE) and unloads it again. A movie
 * goes to the first type whose description holds its extension. The driver is then loaded while any of its movies is
 * open, and each movie goes through
 *
 *     OPEN, LOAD, MOVIE_INFO, OPTIONS                        once
 *     OPTIONS, PICTURE, PLACE, RATE, PALETTE, SEEK, PAUSE    whenever its icon runs
 *     TICK ... SEEK, PLAY, TICK ...                          while it plays; the player repeats the range itself
 *     CLOSE, FREE
 *
 * The driver keeps its own time. It draws only when asked to (DRAW), and says by XMO_NOTIFY_REDRAW that there is
 * something new to see. Frames count from 0. Every record arrives filled with zeros, but for what the player says. */
#ifndef Q6_OUTSIDE_MOVIE_DRIVER_H
#define Q6_OUTSIDE_MOVIE_DRIVER_H

#include "library.h"

/* `instance` points to room for one pointer or 64-bit number, 0 at first, that is the driver's own for one open movie;
 * it is null for the first three commands. `argument` is a number or an address. The answer is 0 for success. */
Q6_EXPORT int16_t xmo_entry(void* instance, int16_t command, intptr_t argument);

enum XmoCommand {
    XMO_INFO = 1,     /* XmoInfo* */
    XMO_TYPE = 2,     /* XmoType* */
    XMO_DESCRIBE = 3, /* XmoDescription*, of the type last named */
    XMO_OPEN = 4,     /* const XmoOpen* */
    XMO_CLOSE = 5,
    XMO_FREE = 6,
    XMO_MOVIE_INFO = 7, /* XmoMovieInfo* */
    XMO_CAPTION = 8,    /* XmoCaption* */
    /* A setting of the icon, 0 to 3; not 0: the movie takes clicks and shapes the pointer. */
    XMO_ICON_VALUE = 9,
    XMO_LOAD = 10,        /* const char* const*: the file's full path, for hostPath */
    XMO_OPTIONS = 11,     /* XmoOptions* */
    XMO_SHOW = 12,        /* 1 or 0 */
    XMO_PICTURE = 13,     /* XMO_PICTURE_ON or 0; when it goes on, the player stops its own sound */
    XMO_FRAME = 14,       /* int32_t*: gets the current frame */
    XMO_RATE = 15,        /* const double*: frames a second */
    XMO_PLAY = 16,        /* const XmoPlay* */
    XMO_SEEK = 17,        /* the frame */
    XMO_PAUSE = 19,       /* stops playing; 1 when the whole piece stands still */
    XMO_TICK = 20,        /* the answer is 0 while it plays */
    XMO_PLACE = 22,       /* const XmoPlace*; all 0 while it is hidden */
    XMO_DRAW = 23,        /* const XmoDraw* */
    XMO_TRANSPARENT = 24, /* const XmoTransparent* */
    XMO_PALETTE = 25,     /* 1: it may bring colours of its own */
    XMO_HANDLE = 26,      /* int32_t*: gets the number that scripts see as GetMovieInstance */

    /* const XmoPoint*. An answer other than 0 takes a press. */
    XMO_LEFT_DOWN = 27,
    XMO_LEFT_UP = 28,
    XMO_RIGHT_DOWN = 29,
    XMO_RIGHT_UP = 30,
    XMO_MIDDLE_DOWN = 31,
    XMO_MIDDLE_UP = 32,
    XMO_LEFT_DOUBLE = 33,
    XMO_RIGHT_DOUBLE = 34,
    XMO_MIDDLE_DOUBLE = 35,
    XMO_POINTER = 36, /* the pointer is over it; the answer is the number of a cursor, or 0 */

    /* const int32_t*: the key's classic code or the character; for ACTIVATE whether the movie has the keyboard. */
    XMO_KEY_DOWN = 37,
    XMO_ACTIVATE = 38,
    XMO_KEY_UP = 39,
    XMO_CHARACTER = 40,

    XMO_NOTICE = 41,      /* between OPEN and LOAD, for movies whose icon asks for it */
    XMO_ENGINE_STATE = 42 /* 1 when the whole piece stands still, 0 when it goes on */
};

enum { XMO_KIND = 3, XMO_PICTURE_ON = 3 };

typedef struct XmoInfo {
    int16_t kind; /* XMO_KIND */
    int16_t reserved;
    int16_t typeCount;
} XmoInfo;

typedef struct XmoType {
    int16_t index; /* the type that is asked for, from 1 */
    char name[22];
    int32_t value;
} XmoType;

typedef struct XmoDescription {
    int32_t reserved;
    char text[80]; /* a filter of the file dialog, in small letters: "Reels|*.rel;*.rl2|" */
} XmoDescription;

enum XmoNotice {
    XMO_NOTIFY_ACTIVATE = 0, /* the movie wants the keyboard */
    XMO_NOTIFY_REDRAW = 1
};

typedef struct XmoOpen {
    Q6Window mainWindow;
    uint32_t icon;
    int16_t (*notify)(int16_t notice, uint32_t icon); /* may be kept, and called during any command */
} XmoOpen;

typedef struct XmoMovieInfo {
    Q6Rect bounds;
    int32_t frameCount;
    double rate;
} XmoMovieInfo;

typedef struct XmoOptions { /* each is 0 or 1 */
    int16_t wantsTransparent;
    int16_t hasCaption; /* a strip below the picture, such as a controller */
    int16_t wantsIconValue;
    int16_t wantsMouse;
    int16_t wantsKeys;
    int16_t liesInLayers; /* else it lies above everything */
} XmoOptions;

typedef struct XmoCaption {
    int16_t mode;   /* 0 for none, else one of the icon's two kinds */
    int16_t height; /* filled in by the driver */
} XmoCaption;

typedef struct XmoPlay {
    int32_t endFrame;
    int16_t forwards;
} XmoPlay;

typedef struct XmoPlace {
    Q6Rect rect; /* in the window's client area */
    Q6Window window;
} XmoPlace;

typedef struct XmoDraw {
    Q6Canvas* canvas;
    Q6Rect rect; /* on the canvas */
} XmoDraw;

typedef struct XmoTransparent {
    int16_t index; /* -1 */
    uint32_t color;
} XmoTransparent;

typedef struct XmoPoint {
    int16_t x, y; /* measured as the rectangle of DRAW */
} XmoPoint;

#endif
