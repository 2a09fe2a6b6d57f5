// The 52 transitions. Pieces name one by its symbol; its number, the "transID", is its place here, from 1. Each is a
// family and the way that it goes. Only a table, so that the piece maker can read it too.
#pragma once

#include <cstdint>

namespace transitions {

// EffectOf in actor.cpp turns each of these into a drawing function, and several share one: kBits,
// kBitsAtOnce and kPixels differ there only in how short a step may be. A new family needs a case
// there, or its transitions end at once without drawing.
enum Family {
    kReveal,  // with one way, a wipe
    kCover,
    kPush,
    kCenterOut,
    kEdgesIn,
    kZoomOpen,
    kZoomClose,
    kRowStrips,     // grow to the left or right; one follows another upwards or downwards
    kColumnStrips,  // the other way round
    kBlinds,        // the way is that in which slats, and lines, lie
    kRandomLines,
    kCheckerboard,
    kBoxyRectangles,
    kBoxySquares,
    kBits,
    kBitsAtOnce,
    kPixels,
    kPatterns,
};

using Ways = unsigned;
// Bits, so that a corner is two of them: kDown | kLeft is 9. The slides in edges.cpp are worked
// out as going right and down, then mirrored for kLeft and kUp; kRight and kDown only tell them
// that the picture moves along that axis at all.
constexpr Ways kLeft = 1, kRight = 2, kUp = 4, kDown = 8;
// As masks for Goes, these ask whether either bit of an axis is set. As the ways of a row, they
// mean both directions, or the way that lines lie. CenterOut draws its square only if the ways
// equal kAllWays.
constexpr Ways kSideways = kLeft | kRight, kUpAndDown = kUp | kDown, kAllWays = kSideways | kUpAndDown;

// Bits of "transitionCaps": what an author may choose. All take an area.
constexpr uint32_t kTakesArea = 1, kTakesChunk = 2, kTakesDuration = 4;
// In milliseconds. At this length the usual shortest step of 40 allows at most 50 steps.
constexpr int32_t kUsualDuration = 2000;

// Cue reads kCatalog[transId - 1], so number 5 is the row of Cover Down. A row put in between or
// taken out renumbers all that follow it.
struct Transition {
    const char* title;
    const char* symbol;
    const char* category;
    // In pixels for the families that slide or cut cells; in the drawing, it alone sets Wipe Down,
    // at 2, apart from Reveal Down, at 16. For kPatterns it sets levels of the dither instead: 4
    // gives (4 + 1) / 2 = 2 levels a unit, so 32 units for 64 levels.
    int32_t usualChunk;
    Family family;
    // 0 suits the families that never ask for a way. Zoom is one of them: it plans with kAllWays
    // of its own.
    Ways ways = 0;
    // Fields go by position, so a row that sets this must write its ways too, even as 0. Cue does
    // not look here: it uses whatever chunk and duration it is given, within its limits.
    uint32_t takes = kTakesChunk | kTakesDuration;
};

// clang-format off
inline constexpr Transition kCatalog[] = {
    {"Center Out, Horizontal", "plMqlTransCenterOutHorizontal", "Wipe", 4, kCenterOut, kSideways},
    {"Center Out, Square", "plMqlTransCenterOutSquare", "Wipe", 4, kCenterOut, kAllWays},
    {"Center Out, Vertical", "plMqlTransCenterOutVertical", "Wipe", 4, kCenterOut, kUpAndDown},
    {"Checkerboard", "plMqlTransCheckerboard", "Other", 4, kCheckerboard},
    {"Cover Down", "plMqlTransCoverDown", "Cover", 16, kCover, kDown},
    {"Cover Down-Left", "plMqlTransCoverDownLeft", "Cover", 16, kCover, kDown | kLeft},
    {"Cover Down-Right", "plMqlTransCoverDownRight", "Cover", 16, kCover, kDown | kRight},
    {"Cover Left", "plMqlTransCoverLeft", "Cover", 16, kCover, kLeft},
    {"Cover Right", "plMqlTransCoverRight", "Cover", 16, kCover, kRight},
    {"Cover Up", "plMqlTransCoverUp", "Cover", 16, kCover, kUp},
    {"Cover Up-Left", "plMqlTransCoverUpLeft", "Cover", 16, kCover, kUp | kLeft},
    {"Cover Up-Right", "plMqlTransCoverUpRight", "Cover", 16, kCover, kUp | kRight},
    {"Dissolve, Bits", "plMqlTransDissolveBits", "Dissolve", 8, kBits},
    {"Dissolve, Bits Fast", "plMqlTransDissolveBitsFast", "Dissolve", 8, kBitsAtOnce, 0, kTakesChunk},
    {"Dissolve, Boxy Rectangles", "plMqlTransDissolveBoxyRects", "Dissolve", 16, kBoxyRectangles},
    {"Dissolve, Boxy Squares", "plMqlTransDissolveBoxySquares", "Dissolve", 16, kBoxySquares},
    {"Dissolve, Patterns", "plMqlTransDissolvePatterns", "Dissolve", 4, kPatterns},
    {"Dissolve, Pixels", "plMqlTransDissolvePixels", "Dissolve", 8, kPixels, 0, kTakesDuration},
    {"Dissolve, Pixels Fast", "plMqlTransDissolvePixelsFast", "Dissolve", 8, kPixels, 0, 0},
    {"Edges In, Horizontal", "plMqlTransEdgesInHorizontal", "Wipe", 4, kEdgesIn, kSideways},
    {"Edges In, Square", "plMqlTransEdgesInSquare", "Wipe", 4, kEdgesIn, kAllWays},
    {"Edges In, Vertical", "plMqlTransEdgesInVertical", "Wipe", 4, kEdgesIn, kUpAndDown},
    {"Push Down", "plMqlTransPushDown", "Push", 16, kPush, kDown},
    {"Push Left", "plMqlTransPushLeft", "Push", 16, kPush, kLeft},
    {"Push Right", "plMqlTransPushRight", "Push", 16, kPush, kRight},
    {"Push Up", "plMqlTransPushUp", "Push", 16, kPush, kUp},
    {"Random Columns", "plMqlTransRandomColumns", "Other", 1, kRandomLines, kUpAndDown},
    {"Random Rows", "plMqlTransRandomRows", "Other", 1, kRandomLines, kSideways},
    {"Reveal Down", "plMqlTransRevealDown", "Reveal", 16, kReveal, kDown},
    {"Reveal Down-Left", "plMqlTransRevealDownLeft", "Reveal", 16, kReveal, kDown | kLeft},
    {"Reveal Down-Right", "plMqlTransRevealDownRight", "Reveal", 16, kReveal, kDown | kRight},
    {"Reveal Left", "plMqlTransRevealLeft", "Reveal", 16, kReveal, kLeft},
    {"Reveal Right", "plMqlTransRevealRight", "Reveal", 16, kReveal, kRight},
    {"Reveal Up", "plMqlTransRevealUp", "Reveal", 16, kReveal, kUp},
    {"Reveal Up-Left", "plMqlTransRevealUpLeft", "Reveal", 16, kReveal, kUp | kLeft},
    {"Reveal Up-Right", "plMqlTransRevealUpRight", "Reveal", 16, kReveal, kUp | kRight},
    {"Strips on Bottom, Build Left", "plMqlTransStripsBottomLeft", "Strips", 4, kColumnStrips, kUp | kLeft},
    {"Strips on Bottom, Build Right", "plMqlTransStripsBottomRight", "Strips", 4, kColumnStrips, kUp | kRight},
    {"Strips on Left, Build Down", "plMqlTransStripsLeftDown", "Strips", 4, kRowStrips, kDown | kRight},
    {"Strips on Left, Build Up", "plMqlTransStripsLeftUp", "Strips", 4, kRowStrips, kUp | kRight},
    {"Strips on Right, Build Down", "plMqlTransStripsRightDown", "Strips", 4, kRowStrips, kDown | kLeft},
    {"Strips on Right, Build Up", "plMqlTransStripsRightUp", "Strips", 4, kRowStrips, kUp | kLeft},
    {"Strips on Top, Build Left", "plMqlTransStripsTopLeft", "Strips", 4, kColumnStrips, kDown | kLeft},
    {"Strips on Top, Build Right", "plMqlTransStripsTopRight", "Strips", 4, kColumnStrips, kDown | kRight},
    {"Venetian Blinds", "plMqlTransBlindsHorizontal", "Other", 2, kBlinds, kSideways},
    {"Vertical Blinds", "plMqlTransBlindsVertical", "Other", 2, kBlinds, kUpAndDown},
    {"Wipe Down", "plMqlTransWipeDown", "Wipe", 2, kReveal, kDown},
    {"Wipe Left", "plMqlTransWipeLeft", "Wipe", 2, kReveal, kLeft},
    {"Wipe Right", "plMqlTransWipeRight", "Wipe", 2, kReveal, kRight},
    {"Wipe Up", "plMqlTransWipeUp", "Wipe", 2, kReveal, kUp},
    {"Zoom Close", "plMqlTransZoomClose", "Other", 8, kZoomClose},
    {"Zoom Open", "plMqlTransZoomOpen", "Other", 8, kZoomOpen},
};
// clang-format on

}  // namespace transitions
