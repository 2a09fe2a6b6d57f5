// A Targa file on its way from a stream to a receptor. Whatever is wrong with a file gives kBadArgument.
#pragma once

#include "zel/pixels.h"
#include "zel/stream.h"

// For both the stream stands at its start.

// The answer of CanRead. The format has no signature, so this asks more of a header than reading does.
ZelError ProbeTarga(IZelStream& stream);
ZelError DeliverTarga(IZelStream& stream, IZelReceptorPixels& receptor);
