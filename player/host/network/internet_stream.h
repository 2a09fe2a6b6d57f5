// The stream class over an address (kZelInternetStream). Its data is downloaded while it is read: a reader that asks
// for more than has come waits, under the wait cursor, until it is there, the learner presses Esc, or the other side
// has been silent for ten seconds. Nothing else of the player runs meanwhile.
#pragma once

#include <string>

#include "zel/stream.h"

namespace player {

// Not opened: nothing is fetched yet.
ZelError NewUrlStream(const std::string& address, ZelRef<IZelStream>& out);

// Open, with all its data there. A text that is no address gives kOk and no stream.
ZelError OpenUrlStream(const std::string& text, ZelRef<IZelStream>& out);

}  // namespace player
