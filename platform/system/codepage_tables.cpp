/*
 * Builds the tables of a code page when FindCodePage is first asked for it and keeps them for the
 * rest of the run. A row of kRows gives the number, the lead bytes and the letters the alphabet
 * counts as its own. MakeCodePage then fills the tables in an order that matters: AddCharacters
 * gets both directions from the Converter, AddCases looks up the other case through them, and
 * AddOrder derives the sort keys from the case tables.
 */
#include "platform/system/codepage_tables.h"

#include <iconv.h>
#include <locale.h>
#include <wctype.h>

#include <algorithm>
#include <iterator>
#include <memory>
#include <string>
#include <string_view>

#include "platform/system/codepage.h"

namespace platform {
namespace {

// A range of {0, 0} is unused. `ownLetters` has to begin with a plain ASCII letter, and no plain
// letter may have more than seven behind it, or their keys would run into the next letter's.
struct Row {
    int number;
    uint8_t charSet;
    struct {
        uint8_t first;
        uint8_t last;
    } leads[2] = {};
    std::u16string_view ownLetters = {};  // no accented forms, but each behind a plain letter in the alphabet
};
constexpr Row kRows[] = {
    {kUsualCodePage, 0},                                        // Western Europe
    {1250, 238, {}, u"aąäăâcčćdđeęiîlłnńoöőôrřsśšştţuüűzźžż"},  // Central Europe
    {1251, 204},                                                // Cyrillic
    {1253, 161},                                                // Greek
    {1254, 162, {}, u"cçgğhıoösşuü"},                           // Turkish
    {1257, 186, {}, u"cčsšzž"},                                 // Baltic
    {932, kJapaneseCharSet, {{0x81, 0x9F}, {0xE0, 0xFC}}},      // Japanese
    {949, kKoreanCharSet, {{0x81, 0xFE}}},                      // Korean
    {950, kTaiwaneseCharSet, {{0x81, 0xFE}}},                   // Chinese, as written in Taiwan
};

// Each plain letter, and those that sort beside it in the order of their accents, unless they are letters of their own.
constexpr std::u16string_view kFamilies[] = {
    u"aªàáâãäåæāăą", u"cçćč",  u"dðďđ",        u"eèéêëēėęě", u"fƒ",    u"gğģ",  u"iìíîïīįı",   u"kķ",
    u"lĺļľł",        u"nñńņň", u"oºòóôõöøœōő", u"rŕŗř",      u"sšßśş", u"tþţť", u"uµùúûüūůűų", u"yýÿ",
    u"zžźż",         u"αά",    u"εέ",          u"ηή",        u"ιίϊΐ",  u"οό",   u"σς",         u"υύϋΰ",
    u"ωώ",           u"гґѓ",   u"дђ",          u"еёє",       u"зѕ",    u"иіїј", u"кќ",         u"лљ",
    u"нњ",           u"тћ",    u"уў",          u"чџ"};

// The machine's converter, a character at a time.
class Converter {
 public:
    explicit Converter(int codePage)
        : handle_(iconv_open("WCHAR_T", ("CP" + std::to_string(codePage)).c_str())) {}
    ~Converter() {
        if (isOpen()) iconv_close(handle_);
    }
    // The destructor closes the handle, so a copy would close it a second time.
    Converter(const Converter&) = delete;
    Converter& operator=(const Converter&) = delete;

    bool isOpen() const { return handle_ != reinterpret_cast<iconv_t>(-1); }

    // 0 when the bytes are not exactly one character.
    char16_t Convert(std::string bytes) {
        if (!isOpen()) return 0;
        char* from = bytes.data();
        size_t left = bytes.size();
        wchar_t result[2];
        char* to = reinterpret_cast<char*>(result);
        size_t room = sizeof result;
        // Returns the converter to its initial state, so that nothing is left over from the
        // character before.
        iconv(handle_, nullptr, nullptr, nullptr, nullptr);
        bool isDone = iconv(handle_, &from, &left, &to, &room) != static_cast<size_t>(-1);
        // Invalid or incomplete bytes make iconv fail. The buffer has room for two characters, so
        // one left free shows that exactly one came out.
        return isDone && room == sizeof(wchar_t) ? static_cast<char16_t>(result[0]) : char16_t{0};
    }

 private:
    iconv_t handle_;
};

// Needs `leads` and `isWide` filled in, since they decide which bytes are converted alone and
// which with a trail.
void AddCharacters(CodePageTables& page, Converter& converter) {
    page.unicode.resize(0x10000);
    page.characters.resize(0x10000);
    auto add = [&page](unsigned character, char16_t code) {
        page.unicode[character] = code;
        // The first character to claim a number keeps it, and ASCII comes first, so a number below
        // 0x80 leads back to its plain byte.
        if (page.characters[code] == 0) page.characters[code] = static_cast<uint16_t>(character);
    };
    // ASCII needs no converter. If 1252 has none, its upper bytes stand for themselves as well and
    // the page is still usable.
    for (unsigned byte = 0; byte < 0x80; ++byte) add(byte, static_cast<char16_t>(byte));
    for (unsigned byte = 0x80; byte < 0x100; ++byte) {
        if (!page.leads[byte]) {
            char16_t code = converter.Convert({static_cast<char>(byte)});
            // Where the code page leaves a place free, the byte stands for itself.
            add(byte, code != 0 || page.isWide ? code : static_cast<char16_t>(byte));
        }
        // The way back from the private numbers: 0xF881 leads to byte 0x81.
        if (page.isWide) page.characters[kFreePlaces + byte] = static_cast<uint16_t>(byte);
        for (unsigned trail = kFirstTrailByte; trail < 0x100 && page.leads[byte]; ++trail) {
            add(byte << 8 | trail, converter.Convert({static_cast<char>(byte), static_cast<char>(trail)}));
        }
    }
    // Failed conversions came with code 0 and left a character in this place. It must be 0 again,
    // as AddCases and AnsiFromUtf8 take 0 for lacking.
    page.characters[0] = 0;
    // Keyboards of today type letters that are younger than the code pages: the Romanian ones with a comma below, and a
    // capital ß.
    constexpr std::u16string_view kYoung = u"ȘșȚțẞ", kOld = u"ŞşŢţß";
    // Only the way into the code page is added; `unicode` still gives the old letters. Where the
    // page lacks those, a 0 is copied and the young ones are lacking too.
    for (size_t i = 0; i < kYoung.size(); ++i) page.characters[kYoung[i]] = page.characters[kOld[i]];
}

// Unicode's own case, which is the same wherever the player runs.
void AddCases(CodePageTables& page) {
    locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    if (unicode == nullptr) unicode = newlocale(LC_CTYPE_MASK, "C", nullptr);  // knows ASCII only
    for (unsigned byte = 0; byte < 0x100; ++byte) {
        const wint_t code = page.unicode[byte];
        // A byte stays as it is when the page lacks its other case or has it only as a pair. In
        // 1252 ƒ has no capital, because U+0191 is not there.
        auto find = [&](wint_t other) {
            const uint16_t character = other < 0x10000 ? page.characters[other] : 0;
            return static_cast<uint8_t>(character != 0 && character < 0x100 ? character : byte);
        };
        page.lower[byte] = find(towlower_l(code, unicode));
        page.upper[byte] = find(towupper_l(code, unicode));
    }
    freelocale(unicode);
}

// Neighbouring letters are 8 keys apart: "a" (0x61) gets 0x508 and "b" 0x510, which leaves 0x509
// to 0x50F for letters of their own behind "a".
uint16_t LetterKey(char16_t letter, size_t place = 0) {
    return static_cast<uint16_t>(kLetterKeys + letter * kPlacesOfLetter + place);
}

// The first test that fits decides, so their order matters. `lower` and `upper` must be complete.
SortKey KeyOfSmall(const CodePageTables& page, std::u16string_view ownLetters, uint8_t byte) {
    const char16_t code = page.unicode[byte];
    // Gives 0x130 to 0x139, above the bytes that keep their own value and below the letters.
    if (byte >= '0' && byte <= '9') return {static_cast<uint16_t>(kDigitKeys + byte)};
    if (page.isWide && byte >= 0x80) return {static_cast<uint16_t>(kKeysBehindLetters + byte)};
    // Comes before the families because a letter may be in both. In 1250 ą is one of its own with
    // key 0x509, while á falls through to the family of "a" and gets 0x508 with accent 2.
    if (const size_t own = ownLetters.find(code); own != ownLetters.npos) {
        size_t plain = own;
        while (ownLetters[plain] >= 0x80) --plain;
        return {LetterKey(ownLetters[plain], own - plain)};
    }
    for (std::u16string_view family : kFamilies) {
        const size_t accent = family.find(code);
        if (accent != family.npos) return {LetterKey(family[0]), static_cast<uint8_t>(accent)};
    }
    // Letters outside the families, such as "b", are recognized by having a capital; what remains
    // keeps its byte as the key.
    if (page.upper[byte] != byte) return {LetterKey(code)};
    return {byte};
}

// A capital takes letter and accent from its small form, so the two differ in `capital` alone: 0
// for the small one, 1 for the capital that `upper` leads to, 2 for another.
void AddOrder(CodePageTables& page, std::u16string_view ownLetters) {
    for (unsigned byte = 0; byte < 0x100; ++byte) {
        const uint8_t small = page.lower[byte];
        page.sort[byte] = KeyOfSmall(page, ownLetters, small);
        // A small letter may have two capitals, as in Turkish.
        if (small != byte) page.sort[byte].capital = page.upper[small] == byte ? 1 : 2;
    }
}

std::unique_ptr<CodePageTables> MakeCodePage(const Row& row) {
    Converter converter(row.number);
    // 1252 goes on without a converter, since the current page starts out with it and must not be
    // null.
    if (!converter.isOpen() && row.number != kUsualCodePage) return nullptr;
    auto page = std::make_unique<CodePageTables>();
    page->number = row.number;
    page->charSet = row.charSet;
    for (auto [first, last] : row.leads) {
        // The test for 0 skips an unused range, which would otherwise mark byte 0 as a lead and
        // make the page wide.
        for (unsigned lead = first; lead <= last && lead != 0; ++lead)
            page->leads[lead] = page->isWide = true;
    }
    AddCharacters(*page, converter);
    AddCases(*page);
    AddOrder(*page, row.ownLetters);
    return page;
}

}  // namespace

const CodePageTables* FindCodePage(int number) {
    static std::array<std::unique_ptr<CodePageTables>, std::size(kRows)> pages;
    const Row* row = std::ranges::find(kRows, number, &Row::number);
    if (row == std::end(kRows)) return nullptr;
    std::unique_ptr<CodePageTables>& page = pages[static_cast<size_t>(row - kRows)];
    // After a failure the place stays null, so the next call tries again.
    if (page == nullptr) page = MakeCodePage(*row);
    return page.get();
}

}  // namespace platform
