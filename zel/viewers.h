// Viewers and the services they share. A viewer loads one picture or sound and draws or plays it; a viewer
// plug-in wraps it into an asset. The viewer services find readers, hold decoded images, draw them with inks
// and play sound: one object for the player and all viewers, kept by its registry entry.
#pragma once

#include <array>
#include <cstdint>

#include "zel/assets.h"
#include "zel/data.h"
#include "zel/graphics.h"
#include "zel/object.h"
#include "zel/sound.h"
#include "zel/stream.h"

struct IZelViewer : IUnknown {
    static constexpr ZelID kId = "4661D794-D8F1-11CF-B2EB-0800076F51A0";
    virtual ZelError ReadFromFile(const char* path) = 0;  // takes the place of what was loaded
    virtual ZelError ReadFromDataObject(IZelDataObject* object) = 0;
    virtual ZelError Purge() = 0;
    virtual ZelError StreamOutProps(IZelStream* stream) = 0;
    virtual ZelError StreamInProps(IZelStream* stream) = 0;
    virtual ZelError FreeProps() = 0;
    virtual ZelError GetInMemPropsSize(int32_t* size) = 0;
    virtual ZelError GetStreamOutPropsSize(int32_t* size) = 0;
    virtual ZelError InvokePropsEditor() = 0;
    virtual ZelError FinishPropsEditor(int32_t keep, int32_t* changed) = 0;
    virtual ZelError InvokeAboutBox() = 0;
    // At most `size` characters, the rest zero; a name that fills the buffer has no zero behind it.
    virtual void GetFormatName(char* buffer, int32_t size) = 0;
    virtual int32_t GetSize() = 0;

 protected:
    ~IZelViewer() = default;
};

struct IZelImageViewer : IUnknown {
    static constexpr ZelID kId = "1FDBD6AE-3EE2-11D0-A4A1-00050218A953";
    virtual void GetRect(ZelRect* out) = 0;
    virtual ZelError Draw(IZelMMGC* context, const ZelRect& source, const ZelRect& destination, ZelInk ink,
                          const ZelMMColorSpec* foreground, const ZelMMColorSpec* background) = 0;
    virtual ZelError HitTest(const ZelRect& rect, ZelInk ink, int32_t* hit) = 0;
    virtual int32_t GetDepth() = 0;

 protected:
    ~IZelImageViewer() = default;
};

enum class ViewerPlayState : int16_t { kStopped = 0, kPlaying = 1, kToBeResumed = 2 };

struct IZelPlayerViewer : IUnknown {
    static constexpr ZelID kId = "78D18C2A-316A-11D0-8038-080007C655C6";
    virtual void SetPlayState(ViewerPlayState state) = 0;
    virtual ViewerPlayState GetPlayState() = 0;
    virtual ZelError Play() = 0;
    virtual ZelError Stop() = 0;
    virtual ZelError Idle() = 0;
    virtual ZelError GetSoundInfo(ZelSoundFormat* format, int16_t size) = 0;
    virtual ZelError SetPlayRate(int32_t rate) = 0;  // 65536 is the sound's own speed
    virtual int32_t GetPlayRate() = 0;
    virtual ZelError SetPlayCount(int32_t count) = 0;  // 0: for ever

 protected:
    ~IZelPlayerViewer() = default;
};

// --- Viewer services ---

// An image in memory, with or without a second picture of 8 bits that holds its alpha.
struct IZelNativeImage : IUnknown {
    static constexpr ZelID kId = "5B0E7E2A-2BC3-11D0-B3BE-00050218A953";
    virtual ZelError Init(const ZelBitmapInfo* info, int32_t wantAlpha) = 0;
    virtual ZelError Lock() = 0;  // nests; the bits are there only between Lock and Unlock
    virtual ZelBitmapInfo* GetBitmapInfo() = 0;
    virtual void* GetBits() = 0;
    virtual ZelError Unlock() = 0;
    virtual uint8_t HasAlphaBits() = 0;
    virtual ZelBitmapInfo* GetAlphaBitmapInfo() = 0;
    virtual void* GetAlphaBits() = 0;

 protected:
    ~IZelNativeImage() = default;
};

constexpr ZelID kZelNativeImage = "DAFFB6F4-2BC2-11D0-8942-00050218A953";

// Chooses the font for a text that is drawn four times its size and reduced: selects it into `memory` and
// answers nonzero, or answers 0 for the target's own font.
using ZelFontCallback = intptr_t (*)(ZelDC* memory, ZelDC* target, int32_t scale, void* argument);

struct IZelImageServices : IUnknown {
    static constexpr ZelID kId = "061DEC6A-D44E-11CF-A0ED-0800076F51A0";
    virtual ZelError DrawNativeImage(IZelNativeImage* image, IZelMMGC* destination, IZelMMGC* mask,
                                     const ZelRect& from, const ZelRect& to, ZelInk ink,
                                     const ZelMMColorSpec* foreground, const ZelMMColorSpec* background) = 0;
    virtual ZelError DrawGC(IZelMMGC* source, IZelMMGC* destination, IZelMMGC* mask, const ZelRect& from,
                            const ZelRect& to, ZelInk ink, const ZelMMColorSpec* foreground,
                            const ZelMMColorSpec* background) = 0;
    // These two give null for inks that need no mask.
    virtual ZelError GetMaskGCFromNativeImage(IZelNativeImage* image, IZelMMGC** mask, ZelInk ink) = 0;
    virtual ZelError GetMaskGCFromGC(IZelMMGC* context, IZelMMGC** mask, ZelInk ink) = 0;
    virtual ZelError HitTestNativeImage(IZelNativeImage* image, const ZelRect& rect, ZelInk ink,
                                        int32_t* hit) = 0;
    virtual ZelError HitTestGC(IZelMMGC* context, const ZelRect& rect, int32_t* hit) = 0;
    virtual int32_t IsFullyOpaque(IZelMMGC* mask, ZelInk ink) = 0;
    virtual ZelError DrawDIB(const ZelBitmapInfo* info, const void* bits, IZelMMGC* destination,
                             IZelMMGC* mask, const ZelRect& from, const ZelRect& to, ZelInk ink,
                             const ZelMMColorSpec* foreground, const ZelMMColorSpec* background) = 0;
    virtual ZelError GetMaskGCFromDIB(const ZelBitmapInfo* info, const void* bits, IZelMMGC** mask,
                                      ZelInk ink) = 0;
    virtual ZelError HitTestDIB(const ZelBitmapInfo* info, const void* bits, const ZelRect& rect,
                                int32_t* hit) = 0;
    virtual void MapRect(ZelRect* rect, const ZelRect& from, const ZelRect& to) = 0;
    virtual int32_t IntersectRect(ZelRect* out, const ZelRect& a, const ZelRect& b) = 0;  // out may be null
    virtual int32_t DIBNumColors(const ZelBitmapHeader& header) = 0;
    virtual int32_t DIBPaletteSize(const ZelBitmapHeader& header) = 0;
    virtual int32_t DIBImageSize(const ZelBitmapHeader& header) = 0;
    virtual ZelError DrawAntiAliasedText(IZelMMGC* context, int32_t x, int32_t y, const char* text,
                                         int32_t length, ZelFontCallback font, void* argument, int32_t* width,
                                         uint32_t style, uint32_t color) = 0;

 protected:
    ~IZelImageServices() = default;
};

// One sound at a time. Nothing plays by itself: the owner calls SoundService every 100 ms or so. These answer
// 1 for success and 0 for failure; the channel is not looked at.
struct IZelSoundServices : IUnknown {
    static constexpr ZelID kId = "FCFD4D24-D44D-11CF-A0ED-0800076F51A0";
    virtual int32_t SoundService() = 0;  // 1: a start that waited for data has begun
    virtual int32_t SoundWaveCueStream(int32_t channel, const ZelSoundFormat& format, IZelStream* stream,
                                       IZelStreamControl* control, int32_t rate, int32_t loops) = 0;
    virtual int32_t SoundWaveGetPosition(int32_t channel, int32_t* position) = 0;
    virtual int32_t SoundWaveSetPosition(int32_t channel, int32_t position) = 0;
    virtual int32_t SoundWavePlay(int32_t channel) = 0;
    virtual int32_t SoundWaveStillPlaying(int32_t channel) = 0;
    virtual int32_t SoundWaveStop(int32_t channel) = 0;
    virtual int32_t SoundWavePause(int32_t channel) = 0;
    virtual int32_t SoundWaveChangeRate(int32_t channel, int32_t rate) = 0;

 protected:
    ~IZelSoundServices() = default;
};

struct VSImageInfo {
    std::array<char, 256> readerName = {};
    int32_t depth = 0;  // bits of a pixel, as the reader delivered them
    int32_t size = 0;   // bytes of the data
};

struct VSSoundInfo {
    std::array<char, 256> readerName = {};
    ZelSoundFormat format;
    ZelID codingId;  // what the receptor chose
};

constexpr ZelID kZelViewerServices = "E534E6DE-D44D-11CF-A0ED-0800076F51A0";

struct IZelViewerServices : IUnknown {
    static constexpr ZelID kId = "BB5165EA-D44D-11CF-8147-0800076F51A0";
    virtual ZelError Startup() = 0;  // counted, like Shutdown
    virtual ZelError Shutdown() = 0;
    virtual ZelError TepGetReaderInfo(IZelDataObject* object, const ZelID& receptorId, int16_t flag,
                                      IZelEnumTepAgentInfo** out) = 0;
    virtual ZelError TepGetReaderFromDataObject(IZelDataObject* object, const ZelID& receptorId, int16_t flag,
                                                IZelReader** out) = 0;
    virtual int32_t TepReceptorExistsInReader(IZelReader* reader, const ZelID& receptorId) = 0;
    virtual ZelError TepDataObjectFromFile(const char* path, IZelDataObject** out) = 0;
    virtual ZelError TepStreamFromDataObject(IZelDataObject* object, const char* formatName,
                                             IZelStream** out) = 0;
    virtual ZelError TepStreamFromFile(const char* path, IZelStream** out) = 0;
    virtual int32_t TepFileIsCorrectFormat(const char* path, const char* formatName) = 0;
    virtual int32_t TepDataObjectIsCorrectFormat(IZelDataObject* object, const char* formatName,
                                                 uint16_t* format) = 0;
    virtual ZelError TepAcquireImageFromDataObject(IZelDataObject* object, IZelNativeImage** out,
                                                   VSImageInfo* info) = 0;
    virtual ZelError TepAcquireImage(const char* path, IZelNativeImage** out, VSImageInfo* info) = 0;
    virtual ZelError TepAcquireSoundFromDataObject(IZelDataObject* object, IZelStream** out,
                                                   VSSoundInfo* info) = 0;  // info may be null
    virtual ZelError TepAcquireSound(const char* path, IZelStream** out, VSSoundInfo* info) = 0;
    virtual ZelError TepAcquireViewerFromDataObject(IZelDataObject* object, char* name, int32_t size,
                                                    IZelMMXAsset** out) = 0;
    virtual ZelError TepAcquireViewer(const char* path, char* name, int32_t size, IZelMMXAsset** out) = 0;
    virtual ZelError GetImageInterface(IZelImageServices** out) = 0;
    virtual ZelError GetSoundInterface(IZelSoundServices** out) = 0;

 protected:
    ~IZelViewerServices() = default;
};
