/*
 * Builds the version and machine texts from string resources and a fixed OsRecord; the real system
 * is not asked.
 */
#include "player/core/version.h"

#include "player/core/format.h"
#include "player/core/resources.h"
#include "player/core/str.h"

namespace player {

namespace {

constexpr int kVersionParts[] = {3, 4, 1, 5, 6};
constexpr int kVersionForm = 2;
constexpr int kSuffix = 8;
constexpr int kDoubleByteSuffix = 9;
constexpr int kWordSize = 7809;
constexpr int kWindows3Text = 7816;

constexpr int kDosMajor = 6;
constexpr int kDosMinor = 22;
constexpr const char* kSystemFlags = "0X000C29";  // enhanced mode, paging, a 486 with its arithmetic unit

}  // namespace

// Gives an empty string when the version parts or the word size have no text; an empty suffix is
// let through.
std::string GetVersionText() {
    std::string version;
    for (int part : kVersionParts) version += LoadResString(part);
    const std::string& wordSize = LoadResString(kWordSize);
    if (version.empty() || wordSize.empty()) return {};
    const std::string& suffix = LoadResString(GetStrSettings().doubleByte ? kDoubleByteSuffix : kSuffix);
    return FormatString(LoadResString(kVersionForm), version, wordSize, suffix);
}

const OsRecord& GetOsRecord() {
    // Made on the first call and kept, so later changes to the string resources do not reach
    // `text`.
    static const OsRecord record = [] {
        OsRecord made;
        // Drops a trailing zero: 10 is shown as 1, while 11 would stay 11. SystemDescription takes
        // the undivided 10 and writes 3.10.
        int shownMinor = made.minor % 10 == 0 ? made.minor / 10 : made.minor;
        made.text = FormatString(LoadResString(kWindows3Text), made.major, shownMinor);
        return made;
    }();
    return record;
}

std::string SystemDescription() {
    const OsRecord& system = GetOsRecord();
    return FormatString("Windows %d.%d enhanced mode, DOS %d.%d (WinFlags %s)", system.major, system.minor,
                        kDosMajor, kDosMinor, kSystemFlags);
}

}  // namespace player
