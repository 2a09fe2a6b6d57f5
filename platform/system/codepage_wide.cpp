/*
 * Makes the tables that lead from characters of one or two bytes to Unicode and back.
 * FindWideCodePage looks up the row for a number and on first use has MakeCodePage fill a
 * WideCodePage, through a Converter that is closed once the filling is done. Later calls return
 * the same object, whose pointer stays good until the program ends.
 */
#include "platform/system/codepage_wide.h"

#include <iconv.h>

#include <algorithm>
#include <iterator>
#include <memory>
#include <string>

#include "platform/system/codepage.h"

namespace platform {
namespace {

struct Row {
    int number;
    uint8_t charSet;
    const char* converter;
    struct {
        uint8_t first;
        uint8_t last;
    } leads[2];
};
constexpr Row kRows[] = {
    {932, kJapaneseCharSet, "CP932", {{0x81, 0x9F}, {0xE0, 0xFC}}},  // Japanese
    {949, kKoreanCharSet, "CP949", {{0x81, 0xFE}}},                  // Korean
    {950, kTaiwaneseCharSet, "CP950", {{0x81, 0xFE}}},               // Chinese, as written in Taiwan
};

// The machine's converter, a character at a time.
class Converter {
 public:
    // With the byte order named, iconv writes no byte order mark, which Convert would count as a
    // further character.
    explicit Converter(const char* codePage) : handle_(iconv_open("UTF-16LE", codePage)) {}
    ~Converter() {
        if (isOpen()) iconv_close(handle_);
    }
    Converter(const Converter&) = delete;
    Converter& operator=(const Converter&) = delete;

    bool isOpen() const { return handle_ != reinterpret_cast<iconv_t>(-1); }

    // 0 when the bytes are not exactly one character.
    char16_t Convert(std::string bytes) {
        char* from = bytes.data();
        size_t left = bytes.size();
        char result[4];
        char* to = result;
        size_t room = sizeof result;
        iconv(handle_, nullptr, nullptr, nullptr, nullptr);
        // One UTF-16 unit leaves 2 of the 4 bytes free. A character above 0xFFFF takes two units,
        // leaves none and gives 0.
        if (iconv(handle_, &from, &left, &to, &room) == static_cast<size_t>(-1) || room != 2) return 0;
        // Joined by hand, low byte first, so the machine's own byte order plays no part.
        return static_cast<char16_t>(static_cast<uint8_t>(result[0]) | static_cast<uint8_t>(result[1]) << 8);
    }

 private:
    iconv_t handle_;
};

std::unique_ptr<WideCodePage> MakeCodePage(const Row& row) {
    Converter converter(row.converter);
    if (!converter.isOpen()) return nullptr;
    auto page = std::make_unique<WideCodePage>();
    page->charSet = row.charSet;
    page->unicode.resize(0x10000);
    page->characters.resize(0x10000);
    auto add = [&](unsigned character, std::string bytes) {
        char16_t code = converter.Convert(std::move(bytes));
        page->unicode[character] = code;
        // When several characters have the same number, the first one met is the way back.
        if (page->characters[code] == 0) page->characters[code] = static_cast<uint16_t>(character);
    };
    for (auto [first, last] : row.leads) {
        // Stops at once for the unused second range {0, 0}, so byte 0 never becomes a lead.
        for (unsigned lead = first; lead <= last && lead != 0; ++lead) page->leads[lead] = true;
    }
    for (unsigned byte = 0; byte < 0x80; ++byte) {
        // Set without the converter, so 0x5C is the backslash in each of these code pages.
        page->unicode[byte] = page->characters[byte] = static_cast<uint16_t>(byte);
    }
    for (unsigned byte = 0x80; byte < 0x100; ++byte) {
        if (!page->leads[byte]) add(byte, {static_cast<char>(byte)});
        for (unsigned trail = kFirstTrailByte; trail < 0x100 && page->leads[byte]; ++trail) {
            add(byte << 8 | trail, {static_cast<char>(byte), static_cast<char>(trail)});
        }
    }
    // Bytes without a character were entered under code 0; cleared, the place means none again.
    page->characters[0] = 0;
    return page;
}

}  // namespace

const WideCodePage* FindWideCodePage(int number) {
    static std::array<std::unique_ptr<WideCodePage>, std::size(kRows)> pages;
    const Row* row = std::ranges::find(kRows, number, &Row::number);
    if (row == std::end(kRows)) return nullptr;
    std::unique_ptr<WideCodePage>& page = pages[static_cast<size_t>(row - kRows)];
    // Stays null when no converter opens, and is then tried again on the next call.
    if (page == nullptr) page = MakeCodePage(*row);
    return page.get();
}

}  // namespace platform
