// Telling internet addresses from file names.
#pragma once

#include <string>
#include <string_view>

namespace player {

// Sets of schemes.
constexpr unsigned kSchemeHttp = 1, kSchemeFile = 2, kSchemeHttps = 4, kSchemeJavascript = 8,
                   kSchemeRtsp = 16;
constexpr unsigned kMediaSchemes = kSchemeRtsp | kSchemeHttp | kSchemeFile;

bool IsUrl(std::string_view text);
bool ClassifyUrl(std::string_view text, unsigned schemes);  // an address with one of these schemes
// Nothing in the player uses this.
std::string_view UrlLastComponent(std::string_view text);

}  // namespace player
