// What plug-ins do to lists. They work on the objects that scripts see, so a change shows on both sides. Positions
// count from 1; values handed in are copied, those handed out are the caller's. kBadArgument for a cell that is no
// list of the needed kind and for a position outside, kNoMemory when the list cannot grow so far.
#pragma once

#include "zel/values.h"

namespace player {

ZelError ModletListNew(ZelMMValue::Type kind, ZelMMValue& out);
int32_t ModletListCount(const ZelMMValue& list);
ZelError ModletListDeleteAt(const ZelMMValue& list, int32_t position);
int32_t ModletListFindValue(const ZelMMValue& list, const ZelMMValue& value);  // 0: none
// In a linear list it looks for the value.
int32_t ModletListFindProp(const ZelMMValue& list, const ZelMMValue& property);

// --- Linear lists. Past the end, the gap is filled with zeros. ---
ZelError ModletListAppend(const ZelMMValue& list, const ZelMMValue& value);
ZelError ModletListGetAt(const ZelMMValue& list, int32_t position, ZelMMValue& out);
ZelError ModletListSetAt(const ZelMMValue& list, int32_t position, const ZelMMValue& value);
ZelError ModletListAddAt(const ZelMMValue& list, int32_t position, const ZelMMValue& value);

// --- Property lists ---
ZelError ModletListAddProp(const ZelMMValue& list, const ZelMMValue& property, const ZelMMValue& value);
ZelError ModletListGetProp(const ZelMMValue& list, const ZelMMValue& property, ZelMMValue& out);
ZelError ModletListSetProp(const ZelMMValue& list, const ZelMMValue& property, const ZelMMValue& value);
// The name at a position, and its value when that is asked for.
ZelError ModletListGetPropAt(const ZelMMValue& list, int32_t position, ZelMMValue& property,
                             ZelMMValue* value = nullptr);
ZelError ModletListSetPairAt(const ZelMMValue& list, int32_t position, const ZelMMValue& property,
                             const ZelMMValue& value);
ZelError ModletListAddPropAt(const ZelMMValue& list, int32_t position, const ZelMMValue& property,
                             const ZelMMValue& value);

}  // namespace player
