/* The partner: the main window of an authoring program that runs a piece as its wizard. It must lie in the player's own
 * process, so a library makes it (Q6Services.createWindow), with the class name Q6_PARTNER_CLASS. The player's command
 * line names it: "-TARGETWINDOW 12 -TARGETICON 7". With an icon the player reads Q6WIZARD.INI and keeps the partner right
 * below its own window. "-CMD" changes nothing.
 *
 * The command line is read, and the start is told, before a piece and its libraries are open. So a library's window is
 * never asked whether the wizard may start, and becomes the partner only when it happens to get the number that was
 * named: each new window has the next one, and the library may make and destroy some until it comes.
 *
 * Either side runs a system function of the other by sending it a call. The receiver sends the answer before it returns,
 * and returns what that message gave; a receiver that returns kQ6Busy is asked again for some seconds. The player serves
 * only its partner, and only with the functions that CallTarget may name. */
#ifndef Q6_OUTSIDE_PARTNER_H
#define Q6_OUTSIDE_PARTNER_H

#include "library.h"

#define Q6_PARTNER_CLASS "TQKMainClass"

enum {
    kQ6CopyData = 0x004A,  /* wParam the sender's window, lParam Q6CopyData* */
    kQ6RelayBegins = 1225, /* to the client of a Q6MouseRelay, just before its message is replayed */
    /* wParam the player's window; lParam 1 at its start, 0 at its end. At the start the partner answers 1, or why the
     * wizard must quit: 2 no file, 4 the file runs, 8 a dialog changes it, 16 the toolbox is in use. */
    kQ6PlayerState = 1228
};

enum { kQ6RelayMouse = 1224, kQ6Call = 1226, kQ6Answer = 1227 };
enum { kQ6Busy = 57 }; /* other statuses are those of EvalStatus */

typedef struct Q6CopyData {
    uintptr_t kind;
    uint32_t size;
    void* record; /* a Q6MouseRelay, or for a call and an answer a Q6CallHead with what follows it */
} Q6CopyData;

/* Any window may have the presentation replay a mouse message (0x200 to 0x209). */
typedef struct Q6MouseRelay {
    uint16_t message;
    uint16_t wParam;
    int16_t x, y; /* on the screen; afterwards in the presentation's window */
    Q6Window client;
} Q6MouseRelay;

#pragma pack(push, 1)

/* The head is followed by the slots, and they by their texts, each with its zero: 65535 bytes at most. A call's slots are
 * its arguments. An answer has three: the result, EvalMessage and IOStatus. */
typedef struct Q6CallHead {
    uint16_t functionOrStatus;
    uint32_t size;
    uint16_t slots;
    uint32_t token[3]; /* an answer repeats that of its call */
} Q6CallHead;

enum {
    kQ6SlotText = 0,
    kQ6SlotInteger = 1,
    kQ6SlotReal = 2,
    kQ6SlotLogical = 17, /* an integer */
    kQ6SlotList = 19,    /* a text such as [1, "a", point(2, 3)] */
    kQ6SlotSymbol = 20   /* a text: its name */
};
enum { kQ6TextInRecord = 5 };

typedef struct Q6Slot {
    uint8_t reserved;
    uint8_t type;
    union {
        int32_t integer;
        double real;
        struct {
            uint8_t storage; /* kQ6TextInRecord; 0 for the empty value */
            uint8_t reserved;
            uint32_t size;   /* with its zero */
            uint32_t offset; /* from the start of the head */
        } text;
        uint8_t bytes[14];
    } as;
} Q6Slot;

#pragma pack(pop)

#endif
