// The probe plug-in as version 1, defined before the header needs it.
#define PROBE_VERSION 1
#include "tests/host/modlets/probe_modlet.h"
