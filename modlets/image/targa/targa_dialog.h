// The dialog in which the user chooses how Targa files are written.
#pragma once

#include "modlets/image/targa/targa_encoder.h"
#include "zel/object.h"

bool AskTargaOptions(ZelWindow owner, TargaOptions& options);  // false: cancelled, and nothing has changed
