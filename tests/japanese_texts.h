#pragma once

#include "platform/system/codepage.h"
#include "player/core/str.h"

// While it lives, texts are those of a Japanese machine: code page 932, whose characters take one or two bytes.
class JapaneseTexts {
 public:
    JapaneseTexts() { Choose(932); }
    ~JapaneseTexts() { Choose(1252); }
    JapaneseTexts(const JapaneseTexts&) = delete;
    JapaneseTexts& operator=(const JapaneseTexts&) = delete;

 private:
    static void Choose(int codePage) {
        platform::SetCodePage(codePage);
        player::StrInit();
    }
};
