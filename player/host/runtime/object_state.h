// The state of plug-in objects as bytes, to be stored with the piece or the learner's records. Objects that
// keep none have no bytes, which is no failure.
#pragma once

#include <span>

#include "player/core/bytes.h"
#include "zel/object.h"

namespace player {

class ZelSession;

ZelError SaveModletObject(ZelSession& session, IUnknown& object, Bytes& state);
ZelError LoadModletObject(ZelSession& session, IUnknown& object, std::span<const uint8_t> state);

}  // namespace player
