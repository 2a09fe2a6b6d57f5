/*
 * Expands a format into text of limited length. Run copies plain characters and, at a percent
 * sign, lets Parse read what follows into a Directive, which Write then carries out with a value
 * from Argument. Numbers end in WriteDigits, which pads them. When Write refuses a directive, only
 * the percent sign is put out and the loop goes on with the next character, so the rest of the
 * directive appears as plain text. The writer for plug-in values is shared by all calls.
 */
#include "player/core/format.h"

#include <algorithm>

namespace player {

namespace {

// Widths and argument numbers stop growing here, so a long row of digits cannot overflow the sum
// in TakeNumber.
constexpr size_t kWidestField = 0x7FFF;

FormatValueWriter valueWriter = nullptr;

struct Directive {
    bool alternate = false;  // "#"
    bool zeros = false;
    size_t width = 0;
    bool isLong = false;
    char conversion = 0;  // as a small letter
    size_t argument = 0;  // from 1; 0: the next one
    size_t length = 0;    // characters after the percent sign
};

class Formatter {
 public:
    // The size must be at least 1, because size - 1 would wrap around at 0. FormatStringV answers
    // that case itself.
    Formatter(size_t size, std::string_view format, std::span<const FormatArgument> arguments)
        : room_(size - 1), format_(format), arguments_(arguments) {}

    std::string Run() {
        if (format_.starts_with("%$")) {
            isPositional_ = true;
            format_.remove_prefix(2);
        }
        for (size_t i = 0; i < format_.size() && text_.size() < room_; ++i) {
            if (format_[i] != '%') {
                text_.push_back(format_[i]);
                continue;
            }
            Directive directive = Parse(format_.substr(i + 1));
            if (Write(directive)) {
                // Skips only the characters after the percent sign, as the loop's own step passes
                // the sign: for "%5d" 2 are added here and 1 there.
                i += directive.length;
            } else {
                text_.push_back('%');
            }
        }
        // The room is checked only between steps, so a long text or a wide field can run past it
        // and is cut here.
        if (text_.size() > room_) text_.resize(room_);
        return std::move(text_);
    }

 private:
    static size_t TakeNumber(std::string_view text, size_t& at) {
        size_t number = 0;
        for (; at < text.size() && text[at] >= '0' && text[at] <= '9'; ++at) {
            number = std::min(number * 10 + static_cast<size_t>(text[at] - '0'), kWidestField);
        }
        return number;
    }

    // Reads the parts in their fixed order and changes nothing in the formatter. In a positional
    // format the first number may turn out to be an argument: "2$ld" first gives width 2, then the
    // "$" moves it to argument 2, a new width is read (0 here), and the length is 4.
    Directive Parse(std::string_view text) const {
        Directive read;
        size_t at = 0;
        auto take = [&](char wanted) {
            bool isThere = at < text.size() && text[at] == wanted;
            at += isThere;
            return isThere;
        };
        read.alternate = take('#');
        read.zeros = take('0');
        read.width = TakeNumber(text, at);
        if (isPositional_ && take('$')) {
            read.argument = read.width;
            read.zeros |= take('0');
            read.width = TakeNumber(text, at);
        }
        take('F');  // a far text; all of them are
        // At most one "l" is taken. In "%lld" the second one becomes the conversion, which Write
        // refuses.
        read.isLong = take('l') || take('L') || isPositional_;
        // The text ended before a conversion. It stays 0, so Write refuses the directive.
        if (at == text.size()) return read;
        // This must come before the change to small letters, or "P" would turn into the far
        // pointer "p".
        read.conversion = text[at] == 'P' ? 's' : text[at];
        if (read.conversion >= 'A' && read.conversion <= 'Z') read.conversion += 'a' - 'A';
        read.length = at + 1;
        return read;
    }

    // Only a directive without its own number moves next_ on. Past the end of the list the
    // stand-by argument answers with number 0, text "<null>" and no value.
    const FormatArgument& Argument(const Directive& directive) {
        static const FormatArgument none(nullptr);
        size_t index = directive.argument != 0 ? directive.argument - 1 : next_++;
        return index < arguments_.size() ? arguments_[index] : none;
    }

    // False for a conversion that does not exist.
    bool Write(const Directive& directive) {
        switch (directive.conversion) {
            case '%': text_.push_back('%'); return true;
            case 'c': text_.push_back(static_cast<char>(Argument(directive).number())); return true;
            case 's': text_.append(Argument(directive).text()); return true;
            case 'd': {
                uint32_t number = Argument(directive).number();
                // Without "l" bit 15 becomes the sign: 40000 prints as -25536. The 64-bit type
                // lets the lowest 32-bit number be negated without overflow.
                int64_t value =
                    directive.isLong ? static_cast<int32_t>(number) : static_cast<int16_t>(number);
                if (value < 0) text_.push_back('-');
                WriteDigits(static_cast<uint64_t>(value < 0 ? -value : value), 10, directive);
                return true;
            }
            case 'u':
            case 'x': {
                uint32_t number = Argument(directive).number();
                if (!directive.isLong) number &= 0xFFFF;
                bool isHexadecimal = directive.conversion == 'x';
                // The prefix goes before the padding and is not counted in the width: 255 with
                // "%#6x" gives 0x, four spaces and FF.
                if (isHexadecimal && directive.alternate) text_.append("0x");
                WriteDigits(number, isHexadecimal ? 16 : 10, directive);
                return true;
            }
            case 'k':
                // The sum is formed in 64 bits so that numbers near the 32-bit limit do not wrap.
                // 1024 gives 1 and 1025 gives 2. The empty directive means that a width has no
                // effect here.
                WriteDigits((uint64_t{Argument(directive).number()} + 1023) / 1024, 10, {});
                if (directive.alternate) text_.push_back('K');
                return true;
            case 'p': {
                uint32_t pointer = Argument(directive).number();
                // Both halves are filled with zeros to four digits: 0x1234000A becomes 1234:000A.
                Directive half{.zeros = true, .width = 4};
                WriteDigits(pointer >> 16, 16, half);
                text_.push_back(':');
                WriteDigits(pointer & 0xFFFF, 16, half);
                return true;
            }
            case 'v': {
                const void* value = Argument(directive).value();
                bool canWrite = value != nullptr && valueWriter != nullptr;
                // At least one character of room is left, since Run calls Write only while the
                // text is shorter than the room.
                text_.append(canWrite ? valueWriter(value, room_ - text_.size()) : "<null>");
                return true;
            }
            default: return false;
        }
    }

    void WriteDigits(uint64_t number, unsigned base, const Directive& directive) {
        std::string digits;
        // Digits come out lowest first and are appended in reverse. The loop runs at least once,
        // so 0 prints as "0".
        do {
            digits.push_back("0123456789ABCDEF"[number % base]);
            number /= base;
        } while (number != 0);
        if (digits.size() < directive.width) {
            text_.append(directive.width - digits.size(), directive.zeros ? '0' : ' ');
        }
        text_.append(digits.rbegin(), digits.rend());
    }

    size_t room_;
    std::string_view format_;
    std::span<const FormatArgument> arguments_;
    bool isPositional_ = false;
    size_t next_ = 0;
    std::string text_;
};

}  // namespace

std::string FormatStringV(size_t size, std::string_view format, std::span<const FormatArgument> arguments) {
    return size == 0 ? std::string() : Formatter(size, format, arguments).Run();
}

// Replaces the writer for all later calls; with nullptr, "v" prints "<null>" again.
void SetFormatValueWriter(FormatValueWriter writer) { valueWriter = writer; }

}  // namespace player
