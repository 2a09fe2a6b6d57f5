// What separates numbers and lists, from the section [intl] of WIN.INI; read once at start-up. Numbers may be
// written with any character of a set.
#pragma once

#include <string>

namespace player {

struct IntlSeparators {
    char decimal = '.';
    char thousands = ',';
    char list = ',';
    std::string decimalSet = ".";
    std::string thousandsSet = ",";
    std::string listSet = ",";
    std::string signSet = "+-";
    std::string digitSet = "0123456789";
};

const IntlSeparators& GetIntlSeparators();
void InitIntlSeparators();

}  // namespace player
