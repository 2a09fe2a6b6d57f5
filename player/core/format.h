// FormatString: the player's own formatter, used for every message, title and log text. Directives:
//
//     % [#] [0] [width] [l] conversion
//         d u     decimal, signed and unsigned       x    hexadecimal capitals ("#": with 0x)
//         c       character                          k    bytes in kilobytes, rounded up ("#": with K)
//         s       text                               p    far pointer, XXXX:XXXX
//         v       plug-in value                      %%   a percent sign
//
// Without "l" a number is cut to 16 bits. Capitals mean the same (but "P" is a text). A format that begins with
// "%$" names its arguments: "%2$ld" is the second one; there, numbers keep 32 bits. Other conversions print as
// they stand and take no argument. A minus sign is not counted in the width.
#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

namespace player {

class FormatArgument {
 public:
    template <class Number>
    requires std::integral<Number> || std::is_enum_v<Number> FormatArgument(Number number)
        : number_(static_cast<uint32_t>(number)) {}
    FormatArgument(const char* text)
        : text_(text == nullptr ? std::string_view() : text), isNull_(text == nullptr) {}
    FormatArgument(std::string_view text) : text_(text), isNull_(false) {}
    FormatArgument(const std::string& text) : text_(text), isNull_(false) {}
    FormatArgument(const void* value) : value_(value) {}  // a plug-in value
    FormatArgument(std::nullptr_t) {}

    uint32_t number() const { return number_; }
    std::string_view text() const { return isNull_ ? "<null>" : text_; }
    const void* value() const { return value_; }

 private:
    uint32_t number_ = 0;
    std::string_view text_;
    bool isNull_ = true;
    const void* value_ = nullptr;
};

// At most size - 1 characters, as a buffer of that size with its ending zero holds; the rest is dropped.
std::string FormatStringV(size_t size, std::string_view format, std::span<const FormatArgument> arguments);

template <class... Arguments>
std::string FormatString(size_t size, std::string_view format, const Arguments&... arguments) {
    const FormatArgument list[] = {FormatArgument(0), FormatArgument(arguments)...};
    return FormatStringV(size, format, std::span(list).subspan(1));
}

template <class... Arguments>
std::string FormatString(std::string_view format, const Arguments&... arguments) {
    return FormatString(std::string::npos, format, arguments...);
}

// The room that knows plug-in values hands in what writes them (at most `room` characters).
using FormatValueWriter = std::string (*)(const void* value, size_t room);
void SetFormatValueWriter(FormatValueWriter writer);

}  // namespace player
