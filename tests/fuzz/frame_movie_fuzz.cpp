// Any bytes as a frame movie's header and as the record of its bits: decoded forwards and backwards with each ink.
#include "player/display/movies/frame_movie.h"
#include "player/store/records/record_types.h"

using namespace player;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    constexpr uint16_t kNumber = 7;
    RecordStoreOpenParams params;
    params.slot = kPieceSlot;
    params.writable = true;
    if (OpenRecordStore(std::move(params)) != ErrorCode::kOk) std::abort();
    // A refused store is no failure here: the run goes on, and the decoder meets a list that names
    // a record it may not find.
    static_cast<void>(StoreRecord(MakeId(kPieceSlot, kNumber), kFrameMovieRecord, Bytes(data, data + size)));
    ByteWriter list;
    for (uint32_t value : {3u, uint32_t{MakeId(kPieceSlot, kNumber)}, uint32_t{kNumber}, uint32_t{kNumber}})
        list.U32(value);

    platform::Surface surface(30, 30, 32);
    platform::Canvas canvas(surface);
    for (MovieInk ink : {MovieInk::kKeyed, MovieInk::kMasked, MovieInk::kInverse, MovieInk::kOpaque}) {
        // The input's length also picks the flags: 6 bytes set both, 4 only wraps, 9 only the
        // second ink flag, 7 neither.
        const MovieData movieData = {.frameCount = 3, .size = {9, 5}, .wraps = size % 2 == 0};
        std::optional<FrameMovie> movie =
            FrameMovie::FrameMovieDecode(IconRecordList(list.bytes()), movieData, {ink, size % 3 == 0});
        // Leaves the loop rather than the function, so the slot is still closed before the next
        // input opens it in the same process.
        if (!movie) break;
        // Jumps over frame 1, then steps back twice.
        for (int32_t frame : {0, 2, 1, 0}) {
            movie->FrameMovieBounds(frame);
            movie->DecodeFrame(frame);
            // Partly off the surface: 25 + 9 passes the width of 30, and -2 starts above the top.
            movie->FrameMovieDraw(canvas, {25, -2});
            movie->ReadAhead();
        }
    }
    CloseRecordStore(kPieceSlot);
    return 0;
}
