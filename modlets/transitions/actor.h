// The actor runs one transition: it has the family plan its units, groups them into steps that are long enough to be
// seen, and makes each step when it is due.
#pragma once

#include "zel/implement.h"

namespace transitions {

constexpr ZelID kActorClass = "88CED220-4F4F-11CF-8150-00AA005F3C08";
constexpr int32_t kNotifyTransId = 1;  // with the address of the transition's number, an int32_t

ZelClass ActorClass();

}  // namespace transitions
