// One call of a scripting class's method: its arguments and its result, without the bookkeeping of values.
// Arguments count from 0, which in methods with "object me" is the object. A missing argument, and one of
// another type, reads as 0 or an empty text.
#pragma once

#include <string>
#include <string_view>

#include "zel/scripting.h"

class ScriptCall {
 public:
    ScriptCall(IZelHostValue& values, ZelMMCallInfo& call) : values_(values), call_(call) {}

    ZelMMValue* Argument(int32_t index) { return index < call_.count ? &call_.arguments[index] : &missing_; }
    int32_t Integer(int32_t index) {
        int32_t number = 0;
        (void)values_.ValueGetInteger(Argument(index), &number);
        return number;
    }
    std::string_view Text(int32_t index) { return TextOf(*Argument(index)); }
    // Valid as long as the value.
    std::string_view TextOf(const ZelMMValue& value) {
        char* text = nullptr;
        return values_.ValueLockText(&value, &text) == ZelError::kOk && text != nullptr ? text : "";
    }

    // Once at most. A value is handed over to the caller.
    void Return(int32_t number) { (void)values_.IntegerToValue(number, &call_.result); }
    ZelError Return(const char* text) { return values_.StringToValue(text, &call_.result); }
    void Return(const std::string& text) { (void)Return(text.c_str()); }
    void Return(const ZelMMValue& value) { call_.result = value; }

 private:
    IZelHostValue& values_;
    ZelMMCallInfo& call_;
    ZelMMValue missing_;
};
