// What the VOX plug-in files expect of the voice codec, which is somebody else's: a shared object VCT16151.DLL
// beside the plug-in files or beside the player, with the entries declared here. Entries answer 0 for success.
#pragma once

#include <cstdint>

// Bytes in one coding.
struct VctData {
    uint16_t kind = 0;
    uint16_t form = 0;
    uint8_t* bytes = nullptr;
    int32_t size = 0;    // input: what is there from `offset` on; output: the room
    int32_t offset = 0;  // the library moves it behind what it has taken or given
    int32_t sampleRate = 0;
    uint16_t bitsPerSample = 0;
    uint16_t channels = 0;
};
constexpr uint16_t kVctSamples = 512, kVctCoded = 513;  // kinds
constexpr uint16_t kVctFileStart = 1, kVctFrames = 2;   // forms
constexpr int32_t kVctFileStartSize = 512;

// A question about a file, or a decoder's parameters.
struct VctBlock {
    uint16_t size = sizeof(VctBlock);
    uint32_t system = 0;
    VctData input = {}, output = {};
    uint32_t codecClass = 0;
    void* decoder = nullptr;  // the library's own
};

struct VctInputInfo {
    uint32_t codecClass = 0;
};

// The product of the factors, in 16 bits, is to the divisor as decoded bytes are to coded ones.
struct VctClassInfo {
    uint32_t codecClass = 0;
    uint16_t isUsable = 0;
    uint32_t divisor = 0;
    uint32_t frameBits = 0;  // coded
    uint16_t factors[3] = {};
};

extern "C" {
int16_t VCTSYSTEMINIT(uint32_t* system, int16_t* classCount);
int16_t VCTSYSTEMCLEANUP(uint32_t* system);
int16_t VCTUTILITYGETINPUTINFO(VctBlock* request, VctInputInfo* info);
int16_t VCTCODECGETCLASSINFO(uint32_t system, int16_t index, VctClassInfo* info);
int16_t DCMPVOXINIT(VctBlock* block);
int16_t DCMPVOXCONVERT(VctBlock* block);
int16_t DCMPVOXFREE(VctBlock* block);
}
