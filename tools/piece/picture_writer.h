// Adds records to a picture stream and keeps its header true. Settings are written only where they change.
#pragma once

#include "player/display/pictures/picture_stream.h"

namespace piece {

class PictureWriter {
 public:
    explicit PictureWriter(player::Bytes& stream);  // an empty one gets its header

    void SetStyle(const player::DrawStyle& style);
    void SetClosesPolygons(bool closes);
    void SetColorTable(std::span<const player::Color> colors);
    // The fields are what follows the opcode and the length. The frame grows around the area.
    void Add(player::PigOpcode opcode, std::span<const uint8_t> fields = {}, const player::Rect& area = {});
    void SetFrame(const player::Rect& frame);

 private:
    player::Bytes& stream_;
    player::PigState state_;
};

void WritePoint(player::ByteWriter& fields, player::Point point);
void WriteRect(player::ByteWriter& fields, const player::Rect& rect);

}  // namespace piece
