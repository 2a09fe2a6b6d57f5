// The generic viewer has no format of its own. At every start, when all files have registered, it enters its asset
// once for each format that some reader can read and no other viewer shows.
#pragma once

#include "zel/implement.h"

ZelClass FormatRegistrationClass();
