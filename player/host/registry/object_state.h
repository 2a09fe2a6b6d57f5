// The state of plug-in objects as bytes, to be stored with the piece or the learner's records. Objects that
// keep none have no bytes, which is no failure.
#pragma once

#include <functional>
#include <span>

#include "player/core/bytes.h"
#include "zel/stream.h"

namespace player {

class ZelSession;

ZelError SaveModletObject(ZelSession& session, IUnknown& object, Bytes& state);
ZelError LoadModletObject(ZelSession& session, IUnknown& object, std::span<const uint8_t> state);

// For objects that read their state by another operation. The stream is open for reading.
ZelError OpenStreamOfCopy(ZelSession& session, std::span<const uint8_t> state, ZelRef<IZelStream>& stream);
// And for those that write it by another.
ZelError CollectWritten(ZelSession& session, const std::function<ZelError(IZelStream*)>& write,
                        Bytes& written);

}  // namespace player
