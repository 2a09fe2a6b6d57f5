// The same probe class as version 2, which wins over version 1.
#define PROBE_VERSION 2
#include "tests/host/modlets/probe_modlet.h"
