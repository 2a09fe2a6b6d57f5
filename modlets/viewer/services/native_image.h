// Decoded images and the receptors through which readers deliver. A receptor lives for one Read; what it is
// given goes into a record of its caller's, named by SetRefCon.
#pragma once

#include "zel/implement.h"
#include "zel/viewers.h"

ZelClass NativeImageClass();  // native_image.cpp
ZelClass ReceptorsClass();    // receptors.cpp

constexpr ZelID kViewerReceptors = "68D7E420-9621-11CF-B738-00AA00427621";

struct PixelDelivery {
    ZelRef<IZelNativeImage> image;  // the caller's, still empty
    int32_t depth = 0;              // bits of a pixel as the reader has them
};

struct SoundDelivery {
    ZelRef<IZelStream> stream;
    ZelSoundFormat format;
    ZelID codingId;  // null unless the receptor chose another than the first
};

struct ViewerDelivery {
    char* name = nullptr;
    int32_t nameSize = 0;
    ZelRef<IZelMMXAsset> asset;  // the reference that the reader hands over
};
