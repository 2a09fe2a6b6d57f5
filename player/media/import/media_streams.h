// Streams over media that the player holds, for readers. None of them is opened yet.
#pragma once

#include "player/store/records/media_record.h"
#include "player/store/records/record_items.h"
#include "zel/stream.h"

namespace player {

ZelRef<IZelStream> NewBytesStream(SharedBytes bytes);
ZelError NewRecordStream(RecordId record, ZelRef<IZelStream>& out);
ZelError NewRecordListStream(IconRecordList records, ZelRef<IZelStream>& out);
ZelError NewFileStream(const std::string& path, ZelRef<IZelStream>& out);

// From the start, as much as there is up to `most` bytes; the stream is closed again.
ZelError ReadStreamStart(IZelStream& stream, size_t most, Bytes& out);

}  // namespace player
