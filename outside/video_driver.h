/* Video drivers work a videodisc player on a serial port, or an overlay card that shows its picture. A driver is a
 * library (library.h) NAME.vdr in the player's own folder with the one entry vdo_entry; it may offer devices of both
 * kinds. The learner chooses one player and one overlay, and the section [Video] of the settings keeps the choice.
 *
 * A driver must answer at least NAME, OPEN, CLOSE, BUSY and INFO. CLOSE and OVERLAY_CLOSE may come for a device that is
 * not open. Frames count from 1. Every record arrives filled with zeros, but for what the player says.
 *
 * The ports "COM1" to "COM4" are the devices that the environment's Q6_PORTS names, divided by ":"; without it they are
 * /dev/ttyS0 to /dev/ttyS3. A driver that needs no serial port works with Q6_PORTS=/dev/ptmx. */
#ifndef Q6_OUTSIDE_VIDEO_DRIVER_H
#define Q6_OUTSIDE_VIDEO_DRIVER_H

#include "library.h"

typedef struct VdoInstance {
    void* data;     /* the driver's own, null at first */
    int16_t device; /* the chosen one, from 1; 0 while the driver is only being asked */
} VdoInstance;

/* `argument` is a number or an address. The answer is 0 for success. */
Q6_EXPORT int16_t vdo_entry(VdoInstance* instance, int16_t command, intptr_t argument);

enum VdoCommand {
    /* For both kinds */
    VDO_NAME = 0,  /* VdoName* */
    VDO_INFO = 17, /* VdoInfo* */

    /* For players */
    VDO_OPEN = 1, /* const char*: the port */
    VDO_CLOSE = 2,
    VDO_ABILITIES = 3, /* VdoAbilities*, of the device last named */
    VDO_PLAY = 4,      /* const VdoPlay* */
    VDO_SEEK = 5,      /* the frame */
    VDO_STEP_FORWARD = 6,
    VDO_STEP_BACK = 7,
    VDO_STOP = 8,
    VDO_SPEED = 9,           /* 1 to 5; 3 is normal */
    VDO_DISPLAY = 10,        /* 1 or 0: the picture */
    VDO_SECOND_DISPLAY = 11, /* 1 or 0: a setting of the icon */
    VDO_AUDIO = 12,          /* the channels to be heard */
    VDO_RESPONDING = 13,     /* the answer is 0 when the device is there */
    VDO_FRAME = 14,          /* int32_t*: gets the current frame */
    VDO_BUSY = 15,           /* the answer is 0 when it has finished playing */
    VDO_POSITION = 16,       /* int32_t*: gets the position; an icon without a last frame plays up to it */
    VDO_TEXT = 18,           /* const VdoText* */
    VDO_RESET = 19,
    VDO_SEND = 20, /* VdoSend* */

    /* For overlays */
    VDO_OVERLAY_OPEN = 25,
    VDO_OVERLAY_CLOSE = 26,
    VDO_OVERLAY_ABILITIES = 27, /* VdoOverlayAbilities* */
    VDO_COLOR_KEY = 28,         /* const VdoColorKey* */
    VDO_WINDOW = 29             /* const VdoWindow* */
};

enum {
    VDO_KIND = 2,
    VDO_PLAYER = 1,
    VDO_OVERLAY = 2,
    VDO_NORMAL_SPEED = 3,
    VDO_CHANNEL_1 = 1,
    VDO_CHANNEL_2 = 2
};

typedef struct VdoInfo {
    int16_t kind; /* VDO_KIND */
    int16_t reserved;
    int16_t playerCount;
    int16_t overlayCount;
} VdoInfo;

typedef struct VdoName {
    int16_t device; /* the one that is asked for, from 1 */
    int16_t kind;   /* VDO_PLAYER or VDO_OVERLAY */
    char name[22];
} VdoName;

typedef struct VdoAbilities {
    int16_t isUnlisted; /* not 0: the learner is not offered it */
} VdoAbilities;

typedef struct VdoOverlayAbilities {
    int16_t reserved;
    int16_t hasNoKey; /* 0: the picture shows where the screen has the key colour */
} VdoOverlayAbilities;

typedef struct VdoPlay {
    int32_t frame; /* where to stop: 1 to 65535 */
    int16_t atNormalSpeed;
    int16_t reverse;
} VdoPlay;

typedef struct VdoText {
    const char* text;
    int16_t value;
    int16_t iconFlag; /* a setting of the icon that plays */
} VdoText;

typedef struct VdoSend {
    const char* command;
    int32_t value;
    char* reply; /* room for 256 bytes; the driver may point to a text of its own instead */
} VdoSend;

typedef struct VdoColorKey {
    int16_t index;  /* the nearest one of the piece's palette */
    uint32_t color; /* 0x00BBGGRR */
} VdoColorKey;

typedef struct VdoWindow {
    Q6Rect rect; /* on the player's screen; all 0 hides the picture */
    Q6Window window;
} VdoWindow;

#endif
