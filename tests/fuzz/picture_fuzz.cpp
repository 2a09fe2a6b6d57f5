// Any bytes as a picture, and as the bitmap record that it names: drawn in every way, hit and converted.
#include "player/display/drawing/hit_tests.h"
#include "player/display/pictures/picture_hit.h"
#include "player/display/pictures/picture_play.h"
#include "player/display/pictures/pictures.h"
#include "player/store/records/record_store.h"
#include "player/store/records/record_swap.h"
#include "player/store/records/record_types.h"

using namespace player;

// The input goes in by two ways: as the record kId in the store, for the calls that take an id,
// and as a plain picture over the same bytes.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    constexpr RecordId kId = MakeId(kPieceSlot, 7);
    const Bytes stream(data, data + size);
    StartPictures();
    RecordStoreOpenParams params;
    params.slot = kPieceSlot;
    params.writable = true;
    if (OpenRecordStore(std::move(params)) != ErrorCode::kOk) std::abort();
    // Stored before drawing, because RunPictContext below is given only the id.
    static_cast<void>(StoreRecord(kId, kPictureRecord, stream));

    platform::Surface surface(120, 100, 32);
    Canvas canvas(surface);
    const Picture picture = {stream, kPieceSlot};
    PigDrawPicture(canvas, picture, {});
    for (bool makeBitmaps : {true, false}) RunPictContext(canvas, kId, {}, makeBitmaps);
    PlayPictAtOffset(canvas, picture, {3, 4}, 0);
    // Two fixed points, and one that moves with the input: the centre of the frame that the bytes
    // themselves declare.
    for (Point at : {Point(15, 15), Point(60, 72), GetRectCenter(GetPictFrame(stream))})
        PigHitRun(picture, HitBoxAround(at), at, false);
    for (SwapDirection direction : {SwapDirection::kToFile, SwapDirection::kToNative}) {
        for (int16_t type : {kPictureRecord, kBitmapRecord}) {
            // SwapRecord changes the bytes in place, so each of the four runs starts from a new
            // copy.
            Bytes swapped = stream;
            static_cast<void>(SwapRecord(type, swapped, direction));
        }
    }
    // A fuzzer calls this function many times in one process, and the next call opens the same
    // slot again.
    CloseRecordStore(kPieceSlot);
    return 0;
}
