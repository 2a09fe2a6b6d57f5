#include "player/core/intl.h"

#include "platform/system/profile.h"
#include "player/core/str.h"

namespace player {

namespace {

IntlSeparators separators;

// The value's first character; the whole value and the usual character are accepted.
void ReadSeparator(const char* key, char usual, char& character, std::string& set) {
    std::string value = platform::ReadWinIni("intl", key, std::string_view(&usual, 1));
    character = !value.empty() && IsSingleByteCharAt(value, 0) ? value[0] : usual;
    set = value + usual;
}

}  // namespace

const IntlSeparators& GetIntlSeparators() { return separators; }

void InitIntlSeparators() {
    separators = {};
    ReadSeparator("sDecimal", '.', separators.decimal, separators.decimalSet);
    ReadSeparator("sThousand", ',', separators.thousands, separators.thousandsSet);
    ReadSeparator("sList", ',', separators.list, separators.listSet);
    // Who sets only the decimal one means the others to fit.
    if (separators.thousands == separators.decimal)
        separators.thousands = separators.decimal == ',' ? '.' : ',';
    if (separators.list == separators.decimal) separators.list = ';';
    if (!GetStrSettings().JapaneseRules()) return;
    separators.decimalSet += "\x81\x42\x81\x44";
    separators.thousandsSet += "\x81\x41";
    separators.listSet += "\x81\x41";
    // Each plus has its minus behind it. For one who types kana, the key of the minus gives a long vowel.
    separators.signSet += "\x81\x7B\x81\x5B\x81\x7B\x81\x7C";
    for (char trail = 0x4F; trail <= 0x58; ++trail) separators.digitSet.append({'\x82', trail});
}

}  // namespace player
