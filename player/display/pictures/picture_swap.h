// Pictures between byte orders. Colours, rows of bitmaps and the bodies of media are bytes and stay as they are.
#pragma once

#include "player/display/pictures/picture_stream.h"
#include "player/store/records/byte_swap.h"

namespace player {

void StartPictureConversion();  // hands the record store its converter

// The swapper fails at the first record that is cut short; those before it have been converted.
void SwapPigStream(ByteSwapper& stream);

// For the body of kPigText or kPigOle, by the room that knows it. Without a converter it stays as it is.
void SetPictureItemConverter(PigOpcode opcode, void (*convert)(ByteSwapper& body));

}  // namespace player
