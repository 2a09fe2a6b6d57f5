#include "player/store/files/path_text.h"

#include <algorithm>
#include <vector>

#include "platform/system/codepage.h"
#include "player/store/files/url_text.h"

namespace player {
namespace {

// From the third character on, where a drive's colon can't be.
void DivideByBackslash(std::string& path) {
    if (path.find(':', 2) == std::string::npos) return;
    for (size_t i = 2; i < path.size(); ++i) {
        if (path[i] == ':' || path[i] == '/') path[i] = '\\';
    }
}

// "\\server\share" and "C:" are one component.
std::vector<std::string_view> ComponentsOf(std::string_view path) {
    std::vector<std::string_view> components;
    size_t start = 0;
    size_t end = 0;
    if (path.starts_with("\\\\")) {
        end = platform::AnsiFind(path, kPathSeparators, 2);
        if (end != std::string_view::npos) end = platform::AnsiFind(path, kPathSeparators, end + 1);
    } else if (path.size() > 1 && path[1] == ':') {
        end = 2;
    }
    if (end != 0) {
        components.push_back(path.substr(0, end));
        start = std::min(end, path.size());
        if (start < path.size() && IsPathSeparator(path[start])) ++start;
    }
    while (start < path.size()) {
        end = std::min(platform::AnsiFind(path, "\\", start), path.size());
        components.push_back(path.substr(start, end - start));
        start = end + 1;
    }
    return components;
}

}  // namespace

std::string NormalizePathText(std::string_view text) {
    std::string path(text);
    if (ClassifyUrl(text, kMediaSchemes)) return path;
    if (text.size() > 2 && text[1] == ':' && IsPathSeparator(text[2])) {
        DivideByBackslash(path);
    } else if (text.starts_with(':')) {
        size_t colons = std::min(text.find_first_not_of(':'), text.size());
        path = colons == 1 ? ".\\" : "";
        for (size_t up = 1; up < colons; ++up) path += "..\\";
        path += text.substr(colons);
        DivideByBackslash(path);
    }
    return path;
}

std::string PathFromColonText(std::string_view text) {
    std::string path = text.find(':') != std::string_view::npos ? "C:\\" : "";
    path += text;
    for (size_t i = 2; i < path.size(); ++i) {
        if (path[i] == ':') path[i] = '\\';
        if (path[i] == ' ') path[i] = '_';
    }
    return path;
}

std::string ColonTextFromPath(std::string_view path) {
    constexpr std::string_view kDividers = "\\/:";
    if (platform::AnsiFind(path, kDividers) == 1) path.remove_prefix(1);
    path.remove_prefix(std::min(path.find_first_not_of(kDividers), path.size()));
    std::string text(path);
    for (size_t at = 0; (at = platform::AnsiFind(text, kPathSeparators, at)) != std::string::npos;)
        text[at] = ':';
    return text;
}

std::string ShortenPathText(std::string_view path, size_t size, std::string_view mark) {
    if (path.size() < size) return std::string(path);
    if (size == 0) return "";
    std::vector<std::string_view> components = ComponentsOf(path);
    size_t room = size - 1;
    size_t first = 0;                 // components kept at the start
    size_t last = components.size();  // and, from here on, at the end
    for (size_t kept = 0; first < last; ++kept) {
        bool fromEnd = kept % 2 == 0;
        // The second one kept brings the mark with it.
        size_t cost = components[fromEnd ? last - 1 : first].size() + (kept > 0 ? 1 : 0) +
                      (kept == 1 ? mark.size() + 1 : 0);
        if (cost > room) break;
        room -= cost;
        fromEnd ? --last : ++first;
    }
    std::string shortened;
    if (first == 0) {
        shortened = components.empty() ? path : components.back();
    } else {
        for (size_t i = 0; i < first; ++i) (shortened += components[i]) += '\\';
        if (first < last) (shortened += mark) += '\\';
        for (size_t i = last; i < components.size(); ++i) {
            shortened += components[i];
            if (i + 1 < components.size()) shortened += '\\';
        }
    }
    return shortened.substr(0, platform::AnsiFit(shortened, size - 1));
}

}  // namespace player
