// Sounds on their way from a reader to a receptor. The two agree on the container and the coding of the data
// (InquireFormat), the reader describes the sound (SetFormat), and then either hands over a stream that the
// receptor reads while it plays, or fills the receptor's buffers, one at each Read.
//
// A coding is named by the class id of the decompressor that undoes it. The null id means plain samples.
#pragma once

#include <array>
#include <cstdint>

#include "zel/dictionary.h"
#include "zel/reader.h"
#include "zel/stream.h"

// Containers: in which layout a stream gives its bytes. Null: samples only, the first at position 0.
constexpr ZelID kZelContainerWave = "6A5293A2-0810-11D0-B28A-000502E85810";
constexpr ZelID kZelContainerAiff = "6A528EF2-0810-11D0-B28A-000502E85810";
constexpr ZelID kZelContainerTdl = "14694020-40D8-11D0-A183-444553540000";

// Codings.
constexpr ZelID kZelCodingMace3 = "879AB783-506F-11D0-8420-00AA00B4DAA4";
constexpr ZelID kZelCodingMace6 = "879AB784-506F-11D0-8420-00AA00B4DAA4";
constexpr ZelID kZelCodingMsAdpcm = "879AB785-506F-11D0-8420-00AA00B4DAA4";
constexpr ZelID kZelCodingVox = "AEAC6660-F6E6-11D1-8684-006097098764";
constexpr ZelID kZelCodingTdl = "5A08CD40-535B-11D0-A8BB-00A0C9008A48";

// Positions and sizes are in bytes of the stream that the reader delivers.
struct ZelSoundFormat {
    int32_t dataOffset = 0;  // of the first sample; a receptor starts the stream there
    int32_t dataSize = 0;
    int32_t startPosition = 0;
    int32_t leadingFrames = 0;  // of decoded TDL data: to be dropped
    int32_t tdlField6 = 0, tdlField6Copy = 0, tdlField7 = 0, tdlField7Copy = 0;
    int32_t endPosition = 0;
    int32_t totalFrames = 0;
    int32_t frameCount = 0;  // a frame is one sample for each channel
    int32_t sampleRate = 0;  // frames a second
    int32_t bytesPerSecond = 0;
    ZelID compressionId;
    int32_t bitsPerSample = 0;
    int32_t bytesPerSample = 0;  // 0 below 8 bits
    int32_t channels = 0;
    int32_t blockAlign = 0;  // bytes of a frame as stored
    ZelID containerId;
    std::array<uint8_t, 256> formatTailBytes = {};  // what a WAVE file's format has beyond the usual
};
static_assert(sizeof(ZelSoundFormat) == 356);

struct IZelSoundStream : IZelStream {
    static constexpr ZelID kId = "0D28C354-1AD0-11D0-A429-000502E85810";
    virtual ZelError SetStream(IZelStream* stream) = 0;  // the data under it; kNotReady until then
    virtual ZelError SetReader(IZelReader* reader) = 0;  // held without a reference
    virtual ZelError GetPositionToDict(IZelDict** position) = 0;
    virtual ZelError SetPositionFromDict(IZelDict* position) = 0;
    virtual ZelError BestChunkSize(int32_t* size) = 0;

 protected:
    ~IZelSoundStream() = default;
};

// What both sound receptors begin with. Rates in frames a second, sizes in bits; the receptor moves what it
// chooses to the first place of a list and leaves alone what it does not mind.
struct IZelReceptorSound : IZelReceptor {
    virtual ZelError InquireFormat(int32_t rateCount, int32_t* rates, int32_t reserved, int32_t sizeCount,
                                   int32_t* sizes, int32_t containerCount, ZelID* containers,
                                   int32_t codingCount, ZelID* codings) = 0;
    virtual ZelError SetFormat(const ZelSoundFormat& format) = 0;

 protected:
    ~IZelReceptorSound() = default;
};

// Read answers kMoreFollows until the sound has ended.
struct IZelReceptorSoundBuffer : IZelReceptorSound {
    static constexpr ZelID kId = "0D28C804-1AD0-11D0-A429-000502E85810";
    virtual ZelError GetBuffer(int32_t wantedSize, void** buffer, int32_t* size) = 0;
    virtual ZelError BufferFilled(void* buffer, int32_t count) = 0;

 protected:
    ~IZelReceptorSoundBuffer() = default;
};

struct IZelReceptorSoundStream : IZelReceptorSound {
    static constexpr ZelID kId = "0D28AD06-1AD0-11D0-A429-000502E85810";
    virtual ZelError SetStream(IZelSoundStream* stream) = 0;  // kept with a reference

 protected:
    ~IZelReceptorSoundStream() = default;
};

// Expands sound chunk by chunk from one stream into another. The parameters are a dictionary: how many bytes
// a chunk has, the number of channels, and what else the coding needs.
struct IZelSoundDecompress : IUnknown {
    static constexpr ZelID kId = "94729F20-80FF-11D0-80EB-00A0C9086956";
    virtual ZelError BeginInflate(IZelStream* in, IZelStream* out, IZelDict* parameters) = 0;
    virtual ZelError DoInflate(IZelStream* in, IZelStream* out) = 0;  // kPassDone when the input is used up
    virtual ZelError EndInflate(IZelStream* in, IZelStream* out) = 0;
    virtual ZelError AbortInflate() = 0;

 protected:
    ~IZelSoundDecompress() = default;
};

inline constexpr char kZelKeyChunkSize[] = "SoundStreamFilter_iSize";            // kLong
inline constexpr char kZelKeyChannelCount[] = "SoundStreamFilter_iNumChannels";  // kLong
inline constexpr char kZelKeyVoxCodec[] = "VoxCodecClassID";                     // kLong
inline constexpr char kZelKeyAnchorTime[] = "Anchor_TimeStart";                  // kDouble, seconds
inline constexpr char kZelKeyAnchorFrame[] = "Anchor_FrameStart";                // kLong

// The decoder of TDL sound, which somebody else provides. Begin takes the id named here.
constexpr ZelID kZelTdlDecoding = "FBEB2F80-581B-11D0-A8BB-00A0C9008A48";

struct IZelTdlDecoder : IUnknown {
    static constexpr ZelID kId = "ACB3CCAC-0005-2954-0000-080007377A34";
    virtual ZelError Begin(IZelStream* in, const ZelID& decoding, IZelStream* out) = 0;
    virtual ZelError Step(IZelStream* in, IZelStream* out) = 0;  // kPassDone when the data has ended
    virtual ZelError End(IZelStream* in, IZelStream* out) = 0;

 protected:
    ~IZelTdlDecoder() = default;
};
