/*
 * Reads and changes settings files held as lists of lines. The readers pass through ReadStored,
 * which loads the file anew at each call, looks up the key with Find and cuts the value from its
 * line. WriteProfile uses the same Find, edits the list and writes the whole file back. Find works
 * on a copy in the player's code page, while values and edits use the stored lines, so both lists
 * must keep the same line numbers.
 */
#include "platform/system/profile.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "platform/system/codepage.h"
#include "platform/system/desktop_formats.h"
#include "platform/system/paths.h"

namespace platform {
namespace {

std::string_view Trimmed(std::string_view text) {
    size_t first = text.find_first_not_of(" \t\r\n");
    if (first == std::string_view::npos) return {};
    return text.substr(first, text.find_last_not_of(" \t\r\n") + 1 - first);
}

bool SameName(std::string_view a, std::string_view b) {
    return AnsiUpper(Trimmed(a)) == AnsiUpper(Trimmed(b));
}

// Each line with its line end.
std::vector<std::string> LinesOf(const std::vector<uint8_t>& bytes) {
    // The parts joined give the file's bytes back exactly: "a\nb" becomes "a\n" and "b", and an
    // empty file gives no lines at all.
    std::vector<std::string> lines;
    for (auto start = bytes.begin(); start != bytes.end();) {
        auto end = std::find(start, bytes.end(), '\n');
        if (end != bytes.end()) ++end;
        lines.emplace_back(start, end);
        start = end;
    }
    return lines;
}

// True for no lines and for plain ASCII too, so a new file is written as UTF-8.
bool AreUtf8(const std::vector<std::string>& lines) { return std::ranges::all_of(lines, IsUtf8); }

// Editors of today write UTF-8, some with a mark in front; older files are in the player's own code page.
std::vector<std::string> AnsiLines(std::vector<std::string> lines) {
    constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
    if (!lines.empty() && lines[0].starts_with(kByteOrderMark)) lines[0].erase(0, kByteOrderMark.size());
    // One line that is not UTF-8 leaves all lines unconverted; the encoding is settled for the
    // file as a whole.
    if (AreUtf8(lines)) {
        for (std::string& line : lines) line = AnsiFromUtf8(line);
    }
    return lines;
}

std::optional<std::string_view> SectionName(std::string_view line) {
    line = Trimmed(line);
    size_t end = line.rfind(']');
    if (!line.starts_with('[') || end == std::string_view::npos) return std::nullopt;
    return line.substr(1, end - 1);
}

struct Place {
    size_t line;  // where the key stands or, without it, where it belongs
    bool hasSection;
    bool hasKey;
};

Place Find(const std::vector<std::string>& lines, std::string_view section, std::string_view key) {
    auto isSection = [&](const std::string& line) {
        std::optional<std::string_view> name = SectionName(line);
        return name && SameName(*name, section);
    };
    size_t line = static_cast<size_t>(std::find_if(lines.begin(), lines.end(), isSection) - lines.begin());
    if (line == lines.size()) return {line, false, false};
    size_t end = ++line;
    for (; line < lines.size() && !SectionName(lines[line]); ++line) {
        std::string_view text = Trimmed(lines[line]);
        if (!text.empty()) end = line + 1;  // a new key goes before the blank lines at the section's end
        size_t sign = text.find('=');
        if (text.starts_with(';') || sign == std::string_view::npos) continue;
        if (SameName(text.substr(0, sign), key)) return {line, true, true};
    }
    return {end, true, false};
}

// As the file has it.
struct StoredValue {
    std::string text;
    bool isUtf8;
};

std::optional<StoredValue> ReadStored(std::string_view file, std::string_view section, std::string_view key) {
    Result<std::vector<uint8_t>, FileError> bytes = ReadWholeFile(file);
    if (!bytes) return std::nullopt;
    const std::vector<std::string> lines = LinesOf(*bytes);
    Place place = Find(AnsiLines(lines), section, key);
    if (!place.hasKey) return std::nullopt;
    // Taken from the stored line, not from the converted copy, so that letters the code page lacks
    // survive for ReadProfilePaths. The first '=' divides: "a=b=c" holds "b=c".
    std::string_view line = lines[place.line];
    std::string_view value = Trimmed(line.substr(line.find('=') + 1));
    bool quoted = value.size() >= 2 && value.front() == value.back() && (value[0] == '"' || value[0] == '\'');
    return StoredValue{std::string(quoted ? value.substr(1, value.size() - 2) : value), AreUtf8(lines)};
}

std::optional<std::string> Read(std::string_view file, std::string_view section, std::string_view key) {
    std::optional<StoredValue> value = ReadStored(file, section, key);
    if (!value) return std::nullopt;
    return value->isUtf8 ? AnsiFromUtf8(value->text) : std::move(value->text);
}

}  // namespace

std::string ReadProfile(std::string_view file, std::string_view section, std::string_view key,
                        std::string_view defaultValue) {
    // The default also stands in for an unreadable file, but not for a key whose value is empty.
    return Read(file, section, key).value_or(std::string(defaultValue));
}

std::string ReadProfilePaths(std::string_view file, std::string_view section, std::string_view key) {
    const std::optional<StoredValue> value = ReadStored(file, section, key);
    if (!value) return {};
    const std::string utf8 = value->isUtf8 ? value->text : Utf8FromAnsi(value->text);
    std::string paths;
    for (std::string_view rest = utf8;;) {
        // Each part is converted by itself and the separators are put back, empty parts included;
        // the part with no ';' behind it ends the loop.
        const size_t end = std::min(rest.find(';'), rest.size());
        paths += PathFromUtf8(rest.substr(0, end));
        if (end == rest.size()) return paths;
        paths += ';';
        rest.remove_prefix(end + 1);
    }
}

int ReadProfileInt(std::string_view file, std::string_view section, std::string_view key, int defaultValue) {
    std::optional<std::string> value = Read(file, section, key);
    if (!value) return defaultValue;
    std::string_view digits = *value;
    bool negative = digits.starts_with('-');
    if (negative || digits.starts_with('+')) digits.remove_prefix(1);
    int64_t number = 0;
    for (char c : digits) {
        if (c < '0' || c > '9') break;
        // Capped at every digit, so the 64 bits can't overflow however long the number is;
        // "-99999999999" gives -2147483647. Text without leading digits gives 0, not the default.
        number = std::min<int64_t>(number * 10 + (c - '0'), std::numeric_limits<int>::max());
    }
    return static_cast<int>(negative ? -number : number);
}

FileError WriteProfile(std::string_view file, std::string_view section, std::string_view key,
                       std::string_view value) {
    Result<std::vector<uint8_t>, FileError> bytes = ReadWholeFile(file);
    // Only a file that isn't there is begun anew.
    if (!bytes && bytes.error() != FileError::kNotFound) return bytes.error();
    std::vector<std::string> lines;
    if (bytes) lines = LinesOf(*bytes);
    // Follows the file's first line; an empty or new file gets "\r\n".
    std::string_view lineEnd = !lines.empty() && !lines[0].ends_with("\r\n") ? "\n" : "\r\n";

    const auto stored = [isUtf8 = AreUtf8(lines)](const std::string& text) {
        return isUtf8 ? Utf8FromAnsi(text) : text;
    };
    Place place = Find(AnsiLines(lines), section, key);
    std::string line = std::string(key) + '=' + std::string(value);
    // Runs before the line end is added: a break inside the value would otherwise begin a line of
    // its own.
    std::replace_if(
        line.begin(), line.end(), [](char c) { return c == '\r' || c == '\n' || c == '\0'; }, ' ');
    line += lineEnd;
    if (place.hasKey) {
        lines[place.line] = stored(line);
    } else {
        // A last line without an end would otherwise run together with the new one, as in
        // "x=1y=2".
        if (place.line > 0 && !lines[place.line - 1].ends_with('\n')) lines[place.line - 1] += lineEnd;
        if (!place.hasSection) {
            std::string head = place.line > 0 ? std::string(lineEnd) : "";
            line = head + '[' + std::string(section) + ']' + std::string(lineEnd) + line;
        }
        lines.insert(lines.begin() + static_cast<std::ptrdiff_t>(place.line), stored(line));
    }
    std::vector<uint8_t> text;
    for (const std::string& each : lines) text.insert(text.end(), each.begin(), each.end());
    return ReplaceFile(file, text);
}

// An entry in the file wins over the desktop's format, even when its value is empty.
std::string ReadWinIni(std::string_view section, std::string_view key, std::string_view defaultValue) {
    std::optional<std::string> value = Read(WindowsFolder() + "\\WIN.INI", section, key);
    if (value) return *std::move(value);
    return section == "intl" ? DesktopFormat(key, defaultValue) : std::string(defaultValue);
}

}  // namespace platform
