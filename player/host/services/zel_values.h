// Values between plug-ins and scripts. A cell (ZelMMValue) owns a block of the C library for a text or a fraction.
// Lists, rects and points are not copied: the cells that name a script's object are counted. The host has a table of
// all blocks and objects that cells name, so a cell that was released before, or made up, names nothing and gets an
// error.
#pragma once

#include <string>
#include <string_view>

#include "player/script/values/value.h"
#include "zel/values.h"

namespace player {

// Both copy. The cell that is made is overwritten without release, and its receiver's to clear.
ZelError ZelValueToVar(const ZelMMValue& cell, ScriptValue& value);  // the empty text after a failure
ZelError ZelValueFromVar(const ScriptValue& value, ZelMMValue& cell);

ScriptValue ZelValueTake(ZelMMValue& cell);  // its value; the cell is cleared
void ZelValueClear(ZelMMValue& cell);
ZelError ZelValueDuplicate(ZelMMValue& cell);  // makes a byte copy a cell of its own

ZelValueType ZelValueGetType(const ZelMMValue& cell);
ZelError ZelValueFromText(std::string_view text, ZelMMValue& cell);
void ZelValueTakeText(void* block, ZelMMValue& cell);  // a block that ends with a zero; null: the empty text
bool ZelValueIsText(const ZelMMValue& cell);
std::string_view ZelValueText(const ZelMMValue& cell);  // empty when it is none
ScriptValue ZelValueObject(const ZelMMValue& cell);     // cleared when the cell names none of its type

void StartZelValues();  // lets the formatter write cells ("%v")
void StopZelValues();   // lets go of what plug-ins never released

}  // namespace player
