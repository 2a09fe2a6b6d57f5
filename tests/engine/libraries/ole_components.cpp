// The tests' COMPOBJ.DLL.
#include "tests/engine/libraries/ole_kit.h"

using namespace ole;

// Compares ids byte by byte; ordinal_20 refuses and leaves its output id untouched.
Q6_EXPORT bool ordinal_18(const Id* one, const Id* other) { return std::memcmp(one, other, sizeof(Id)) == 0; }
Q6_EXPORT Result ordinal_20(const char*, Id*) { return kNotImplemented; }
