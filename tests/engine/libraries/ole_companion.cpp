// The tests' D6OZOD.DLL.
#include "tests/engine/libraries/ole_kit.h"

using namespace ole;

// Offers a handful of functions by ordinal: three small conversions and answers, a fresh storage
// without lock bytes, one line of drawing, and a row of empty entries. The services lent through
// q6_attach must be there before ordinal_100 draws.
static const Q6Services* services;
Q6_EXPORT void q6_attach(const Q6Services* lent) { services = lent; }

// Multiplies before it divides, as 96 / 2540 alone would be 0 in whole numbers: 2540 by 1270
// becomes 96 by 48.
Q6_EXPORT void ordinal_8(Q6Canvas*, const Size* extent, Size* pixels) {
    *pixels = {extent->width * 96 / 2540, extent->height * 96 / 2540};
}

// Drops the result code: a refused interface shows as null.
Q6_EXPORT void* ordinal_16(IUnknown* object, const Id* id) {
    void* found = nullptr;
    object->QueryInterface(id, &found);
    return found;
}

Q6_EXPORT IStorage* ordinal_23(uint32_t, uint32_t) { return new TextStorage(nullptr); }

Q6_EXPORT Result ordinal_29(IOleObject*, uint32_t* aspect, uint32_t newAspect, void*, bool, bool,
                            IAdviseSink*, bool*) {
    *aspect = newAspect;
    return kOk;
}

// A black line along the top.
Q6_EXPORT void ordinal_100(const Q6Rect* rect, Q6Canvas* canvas, uint32_t, uint32_t, uint32_t) {
    services->fillRect(canvas, {rect->left, rect->top, rect->right, static_cast<int16_t>(rect->top + 1)}, 0);
}

// clang-format off
IDLE_ORDINAL(5) IDLE_ORDINAL(7) IDLE_ORDINAL(25) IDLE_ORDINAL(27) IDLE_ORDINAL(30) IDLE_ORDINAL(31) IDLE_ORDINAL(33)
IDLE_ORDINAL(34) IDLE_ORDINAL(43) IDLE_ORDINAL(53) IDLE_ORDINAL(56) IDLE_ORDINAL(58) IDLE_ORDINAL(59) IDLE_ORDINAL(85)
IDLE_ORDINAL(90) IDLE_ORDINAL(91) IDLE_ORDINAL(92) IDLE_ORDINAL(94) IDLE_ORDINAL(113)
