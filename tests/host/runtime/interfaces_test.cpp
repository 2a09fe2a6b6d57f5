// Plug-ins built elsewhere call by place in the table, so places never change.
#include <gtest/gtest.h>

#include <array>
#include <bit>

#include "zel/assets.h"
#include "zel/data.h"
#include "zel/file.h"
#include "zel/modlet.h"
#include "zel/network.h"
#include "zel/pixels.h"
#include "zel/registry.h"
#include "zel/scripting.h"
#include "zel/services.h"
#include "zel/sound.h"
#include "zel/viewers.h"

namespace {

// A pointer to a virtual function holds its place in the table, in bytes and plus one.
template <typename Method>
size_t PlaceOf(Method method) {
    // The pointer is taken as two machine words: the first is the byte offset in the table plus
    // one, the second the adjustment of the object pointer, which is not needed here.
    // IZelHostAllocator::Free at place 4 lies at offset 32 with pointers of 8 bytes; its first
    // word is 33, and (33 - 1) / 8 gives 4. The cast compiles only where a method pointer is two
    // words long, and the result has a meaning only for virtual functions: for an ordinary one the
    // first word is its address.
    return (std::bit_cast<std::array<size_t, 2>>(method)[0] - 1) / sizeof(void*);
}

// Places count from 0 and IUnknown takes the first three, so an interface's own operations start
// at 3: IZelNetPump::Pump at 4 is the second of its own.
TEST(ZelInterfaces, KeepTheirPlaces) {
    // A row with the bare name of an interface holds its last operation, because an operation put
    // in or taken out before it moves it. A row with a further word checks a place inside a longer
    // table, which narrows down where a shift began: if the symbol row of IZelHostUtilities holds
    // and the context row does not, the change lies after place 8 and no later than 29.
    const struct {
        const char* name;
        size_t place;
        // Written as plain numbers and not worked out from the headers, so that a change there
        // shows. When a row fails, the number stands for what plug-ins already built rely on; it
        // is the header that has to give way.
        size_t expected;
    } kLastOperations[] = {
        {"IZelHostAllocator", PlaceOf(&IZelHostAllocator::Free), 4},
        {"IZelHostMemory", PlaceOf(&IZelHostMemory::HostFreeSpace), 10},
        {"IZelHostCallback", PlaceOf(&IZelHostCallback::Reserved6), 6},
        {"IZelClassFactory", PlaceOf(&IZelClassFactory::CreateWithHost), 5},
        {"IZelDict", PlaceOf(&IZelDict::InternKey), 11},
        {"IZelCache", PlaceOf(&IZelCache::ApplyLoadOptions), 20},
        {"IZelStream", PlaceOf(&IZelStream::GetModes), 12},
        {"IZelStreamAlt close", PlaceOf(&IZelStreamAlt::CloseData), 16},
        {"IZelStreamAlt", PlaceOf(&IZelStreamAlt::Reserved20), 20},
        {"IZelHandleControl", PlaceOf(&IZelHandleControl::DeleteRecordOnRelease), 8},
        {"IZelUrlStream", PlaceOf(&IZelUrlStream::TakeData), 13},
        {"IZelNetSession", PlaceOf(&IZelNetSession::Stop), 6},
        {"IZelNetSink", PlaceOf(&IZelNetSink::SetStatus), 6},
        {"IZelNetPump", PlaceOf(&IZelNetPump::Pump), 4},
        {"IZelFile delete", PlaceOf(&IZelFile::Delete), 11},
        {"IZelFile", PlaceOf(&IZelFile::Clone), 26},
        {"IZelDataObject", PlaceOf(&IZelDataObject::EnumFormats), 8},
        {"IZelFormatTable", PlaceOf(&IZelFormatTable::FormatIdOfFile), 7},
        {"IZelDataObjectMaker stream", PlaceOf(&IZelDataObjectMaker::StreamFromDataObject), 9},
        {"IZelDataObjectMaker", PlaceOf(&IZelDataObjectMaker::PathFromMedium), 14},
        {"IZelHandleStreamMaker", PlaceOf(&IZelHandleStreamMaker::StreamOverHandle), 4},
        {"IZelReaderFinder", PlaceOf(&IZelReaderFinder::FindReaders), 4},
        {"IZelTepAgentInfo", PlaceOf(&IZelTepAgentInfo::GetEntry), 8},
        {"IZelReader", PlaceOf(&IZelReader::Read), 14},
        {"IZelWriter", PlaceOf(&IZelWriter::WriteToZelStream), 12},
        {"IZelReceptorPixels", PlaceOf(&IZelReceptorPixels::EndPixels), 8},
        {"IZelReceptorViewer", PlaceOf(&IZelReceptorViewer::SetXAsset), 5},
        {"IZelReceptorSoundBuffer", PlaceOf(&IZelReceptorSoundBuffer::BufferFilled), 8},
        {"IZelReceptorSoundStream", PlaceOf(&IZelReceptorSoundStream::SetStream), 7},
        {"IZelSoundStream", PlaceOf(&IZelSoundStream::BestChunkSize), 17},
        {"IZelSoundDecompress", PlaceOf(&IZelSoundDecompress::AbortInflate), 6},
        {"IZelHostValue", PlaceOf(&IZelHostValue::RectToValue), 23},
        {"IZelHostList", PlaceOf(&IZelHostList::ListGetPropAt), 12},
        {"IZelHostLinearList", PlaceOf(&IZelHostLinearList::ListDeleteAt), 10},
        {"IZelHostPropList", PlaceOf(&IZelHostPropList::ListDeleteProp), 13},
        {"IZelMMGC", PlaceOf(&IZelMMGC::CopyFrom), 7},
        {"IZelHostMask", PlaceOf(&IZelHostMask::Mask2FromDib), 6},
        {"IZelMMXAsset actor", PlaceOf(&IZelMMXAsset::NewXActor), 20},
        {"IZelMMXAsset", PlaceOf(&IZelMMXAsset::EndImageAnimThumb), 28},
        {"IZelMMXSpriteActor", PlaceOf(&IZelMMXSpriteActor::Event), 12},
        {"IZelMMAssetCallback", PlaceOf(&IZelMMAssetCallback::UnloadMedia), 8},
        {"IZelAssetIcon", PlaceOf(&IZelAssetIcon::RescanIconValue), 10},
        {"IZelAssetFile", PlaceOf(&IZelAssetFile::GetExternalFlag), 12},
        {"IZelMMSpriteCallback", PlaceOf(&IZelMMSpriteCallback::SetSpriteMedia), 7},
        {"IZelMMTransitionActor", PlaceOf(&IZelMMTransitionActor::Finish), 6},
        {"IZelViewer", PlaceOf(&IZelViewer::GetSize), 15},
        {"IZelPlayerViewer", PlaceOf(&IZelPlayerViewer::SetPlayCount), 11},
        {"IZelNativeImage", PlaceOf(&IZelNativeImage::GetAlphaBits), 10},
        {"IZelImageServices", PlaceOf(&IZelImageServices::DrawAntiAliasedText), 18},
        {"IZelSoundServices", PlaceOf(&IZelSoundServices::SoundWaveChangeRate), 11},
        {"IZelViewerServices", PlaceOf(&IZelViewerServices::GetSoundInterface), 20},
        {"IZelEventSource", PlaceOf(&IZelEventSource::ReceiveReply), 6},
        {"IZelScriptHostServices", PlaceOf(&IZelScriptHostServices::ConvertPath), 9},
        {"IZelPiece file", PlaceOf(&IZelPiece::FindFile), 12},
        {"IZelPiece", PlaceOf(&IZelPiece::SendEventWithReply), 15},
        {"IZelHostDialogs", PlaceOf(&IZelHostDialogs::EndModal), 7},
        {"IZelHostDrawing", PlaceOf(&IZelHostDrawing::GetPaletteColor), 10},
        {"IZelHostWindow", PlaceOf(&IZelHostWindow::Window11), 13},
        {"IZelHostUtilities symbol", PlaceOf(&IZelHostUtilities::SymbolFromString), 8},
        {"IZelHostUtilities context", PlaceOf(&IZelHostUtilities::NewGraphicsContext), 29},
        {"IZelHostUtilities dialog", PlaceOf(&IZelHostUtilities::HostDialogBox), 41},
        {"IZelHostUtilities", PlaceOf(&IZelHostUtilities::EndModal), 47},
        {"IZelHostNotify", PlaceOf(&IZelHostNotify::SendNotification), 5},
    };
    // Goes on after a mismatch, so that one run names each listed operation that has moved.
    for (const auto& operation : kLastOperations)
        EXPECT_EQ(operation.place, operation.expected) << operation.name;
}

TEST(ZelInterfaces, IdsAreLittleEndianFields) {
    // The cast compiles only if ZelID is exactly 16 bytes, with nothing in it besides the id.
    const auto bytes = std::bit_cast<std::array<uint8_t, 16>>(IZelRegister::kId);
    // The first three fields are stored low byte first, the last eight bytes in the order of the
    // text. An id that begins 0C1A5E10-6D0B-4F3C-9B57 is held as 10 5E 1A 0C, 0B 6D, 3C 4F, 9B 57.
    const std::array<uint8_t, 16> expected = {0x03, 0x78, 0x3E, 0xAC, 0x02, 0x00, 0xE5, 0x8F,
                                              0x00, 0x00, 0x08, 0x00, 0x07, 0x16, 0x0D, 0xC3};
    EXPECT_EQ(bytes, expected);
}

}  // namespace
