// A piece made from text, open in the piece's slot with an empty bitmap cache.
#pragma once

#include "player/display/pictures/picture_stream.h"
#include "player/display/pictures/pictures.h"
#include "player/store/icons/node_record.h"
#include "player/store/records/record_store.h"
#include "tests/store/test_pieces.h"

namespace player {

class OpenedPiece {
 public:
    explicit OpenedPiece(const std::string& text) {
        StartPictures();
        RecordStoreOpenParams params;
        params.slot = kPieceSlot;
        params.bytes = std::make_unique<MemoryFile>(MakeTestPiece(text));
        EXPECT_EQ(OpenRecordStore(std::move(params)), ErrorCode::kOk);
        EXPECT_EQ(WorldOpen(kPieceSlot), ErrorCode::kOk);
    }
    OpenedPiece(const OpenedPiece&) = delete;
    ~OpenedPiece() {
        WorldClose(kPieceSlot);
        ForgetPiecePictures();
    }
};

}  // namespace player
