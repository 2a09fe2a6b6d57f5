/*
 * Judges by the text alone whether it is an address. ClassifyUrl first lets IsUrl check the form,
 * then compares the lower-cased scheme with the schemes asked for.
 */
#include "player/store/files/url_text.h"

#include "platform/system/codepage.h"

namespace player {

namespace {

// What stands before the first ":", or nothing.
std::string UrlGetScheme(std::string_view text) {
    size_t end = text.find_first_of(":/;?#");
    if (end == std::string_view::npos || text[end] != ':') return "";
    std::string scheme;
    for (char c : text.substr(0, end)) {
        // Characters outside printable ASCII are dropped, not refused, so a tab inside the scheme
        // doesn't change the result.
        if (c >= 0x20 && c <= 0x7E) scheme += c;
    }
    return scheme;
}

bool UrlIsFileScheme(std::string_view text) { return platform::AnsiLower(text.substr(0, 5)) == "file:"; }

}  // namespace

bool IsUrl(std::string_view text) {
    if (platform::AnsiLower(UrlGetScheme(text)) == "javascript") return true;
    size_t colon = text.find_first_of(":/");
    if (colon == std::string_view::npos || text[colon] != ':') return false;
    // Without "//" only "file:" passes. That keeps "C:\a.txt" a file name, although its drive
    // letter looks like a scheme.
    std::string_view rest = text.substr(colon + 1);
    if (rest.starts_with("//")) {
        rest.remove_prefix(2);
    } else if (!UrlIsFileScheme(text)) {
        return false;
    }
    size_t hostEnd = platform::AnsiFind(rest, "/;?#\\");
    return hostEnd == std::string_view::npos || rest[hostEnd] == '/' || rest[hostEnd] == '\\';
}

bool ClassifyUrl(std::string_view text, unsigned schemes) {
    if (!IsUrl(text)) return false;
    std::string scheme = platform::AnsiLower(UrlGetScheme(text));
    return (schemes & kSchemeRtsp && scheme == "rtsp") || (schemes & kSchemeHttp && scheme == "http") ||
           (schemes & kSchemeFile && scheme == "file") || (schemes & kSchemeHttps && scheme == "https") ||
           (schemes & kSchemeJavascript && scheme == "javascript");
}

std::string_view UrlLastComponent(std::string_view text) {
    return text.substr(platform::AnsiFindLast(text, "/\\") + 1);  // npos + 1 is 0
}

}  // namespace player
