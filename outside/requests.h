/* What outside code may ask of a running piece. A request is a message that it sends to the presentation's window
 * (Q6Services.sendMessage; Q6Context has the window). Only code in the player's own process can send one.
 *
 * A status is 0, or an error number of the scripting language as EvalStatus has it: 11 no memory, 12 cannot be assigned,
 * 18 no record or no piece, 20 no code or no such kind of value, 22 no such variable, 23 no such icon ...
 * Names and expressions mean what they would in a script of the icon that runs. */
#ifndef Q6_OUTSIDE_REQUESTS_H
#define Q6_OUTSIDE_REQUESTS_H

#include "library.h"

enum {
    /* lParam Q6NewObject*. Answers the object's id; 0 no library, -1 no entry, -2 no valid path, -3 too much data. */
    kQ6CreateObject = 0x6000,
    kQ6EraseObject = 0x6001, /* lParam its id */
    /* lParam Q6ObjectEvent*, wParam the short argument. Answers what the object does. */
    kQ6TellObject = 0x6002,
    /* lParam Q6ObjectPlace*. To where it is: it is drawn again, its look has changed. */
    kQ6MoveObject = 0x6003,

    kQ6GetPalette = 0x6004, /* answers a const Q6Palette*, good until the next such request */
    /* wParam const Q6Palette*, which is copied. lParam flags: 1 it takes all entries, 4 or 8 it leaves the system's
     * colours, 2 it may still change, so pictures must not rely on it. Answers 1 when it was set. */
    kQ6SetPalette = 0x6005,
    kQ6ResetPalette = 0x6006,

    kQ6Compile = 0x6007, /* these three: lParam Q6Expression*; they answer a status */
    kQ6Evaluate = 0x6008,
    kQ6CompileAndEvaluate = 0x6009,

    /* lParam an icon's number, wParam the drawing pass (2, 4 or 8) that is home to what outside code and scripts have
     * drawn for it. Answers -1 when there is nothing of the kind. */
    kQ6SetHomePass = 0x600A,

    kQ6GetVariable = 0x600B, /* these two: lParam Q6Variable*; they answer a status */
    kQ6SetVariable = 0x600C,

    kQ6StopSound = 0x600D
};

/* --- Values --- */

enum { kQ6Text = 0, kQ6Integer = 1, kQ6Real = 2, kQ6OwnKind = 3 };

/* Who asks for a value first sets the kind that he wants; kQ6OwnKind is replaced by the value's. A text that the player
 * gives is a block, which the receiver frees; one that it is given is copied. */
typedef struct Q6Value {
    uint16_t kind;
    union {
        char* text;
        int32_t integer;
        double real;
    } as;
} Q6Value;

typedef struct Q6Expression {
    const char* text;
    void* code;         /* a block that kQ6Compile makes, kQ6Evaluate runs and the caller frees */
    uint32_t* codeSize; /* gets its size; may be null */
    uint16_t errorPosition, errorLength;
    Q6Value result;
} Q6Expression;

enum { kQ6CreateVariable = 1 }; /* kQ6SetVariable makes a variable that is missing, unless it names an icon */

typedef struct Q6Variable {
    const char* name;
    const char* owner; /* the title of the icon that would follow an "@", or null */
    uint32_t icon;     /* without an owner: that icon's id, or 0 */
    uint16_t flags;
    Q6Value value;
} Q6Variable;

typedef struct Q6Palette {
    uint16_t count;
    uint32_t colors[256]; /* 0x00BBGGRR */
} Q6Palette;

/* --- Objects that a library draws. They belong to the icon that runs, and are erased and saved with it. --- */

enum { kQ6NamedObject = 30, kQ6LargestObjectData = 1024 };
enum { kQ6InBackground = 0, kQ6InForeground = 1, kQ6DirectToScreen = 2 };

typedef struct Q6NewObject {
    uint16_t kind; /* kQ6NamedObject when `name` is given */
    const char* library;
    const char* entry; /* a Q6ObjectProcedure; at most 63 characters */
    Q6Rect bounds;
    uint16_t mode;
    const void* data; /* copied; the object keeps in it what it likes */
    uint16_t dataSize;
    const char* name; /* for SetProperty, GetProperty and CloseWindow; cut to 255 characters */
} Q6NewObject;

typedef struct Q6ObjectEvent {
    int32_t id;
    uint16_t code;         /* one of the caller's own, above those of the player */
    const intptr_t* value; /* the long argument; null for 0 */
} Q6ObjectEvent;

typedef struct Q6ObjectPlace {
    int32_t id;
    uint16_t reserved;
    Q6Rect bounds;
} Q6ObjectPlace;

typedef struct Q6ObjectCall {
    uint16_t size;
    int32_t id;
    uint16_t icon; /* its number */
    Q6Window window;
    uint16_t shortArgument;
    intptr_t longArgument;
    Q6Rect bounds;
    void* data;
    uint32_t dataSize;
    const char* name;
    uint16_t reserved;
} Q6ObjectCall;

typedef struct Q6Property {
    const char* window;
    const char* name;
    const char* value; /* null when it is asked for */
} Q6Property;

/* The codes, with their long argument and the answer. Points are packed as in messages. */
enum {
    kQ6ObjectCreated = 0,
    kQ6ObjectDestroyed = 1,
    kQ6ObjectDraw = 2,         /* Q6Canvas* */
    kQ6ObjectSave = 3,         /* answers a block with its state, or null */
    kQ6ObjectRestored = 4,     /* in a later session; that block is its data now */
    kQ6ObjectPressed = 5,      /* point; answers not 0 to take the press */
    kQ6ObjectPressedTwice = 6, /* likewise */
    kQ6ObjectReleased = 7,     /* point */
    kQ6ObjectWindowShown = 8,
    kQ6ObjectWindowClosing = 9,
    kQ6ObjectSetProperty = 10, /* const Q6Property* */
    kQ6ObjectGetProperty = 11, /* const Q6Property*; answers a block with a text, or null */
    kQ6ObjectClose = 12,       /* its id; answers 0 to be erased */
    kQ6ObjectDragged = 13,     /* point */
    kQ6ObjectHitTest = 14      /* point; answers 0 when it is hit */
};

typedef intptr_t Q6ObjectProcedure(Q6ObjectCall* call, uint16_t code);

#endif
