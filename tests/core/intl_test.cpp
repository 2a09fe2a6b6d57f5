/*
 * Checks how numbers, dates and times are read and written under the [intl] settings of WIN.INI,
 * and what stands in for settings that are missing. The separators are shared by the whole program
 * and change only when InitIntlSeparators runs, so a test changes the file first, then calls it,
 * then looks at the results. The locale test also changes the environment, and so runs in a
 * process of its own.
 */
#include "player/core/intl.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "platform/system/desktop_formats.h"
#include "player/core/str.h"
#include "player/core/time_stamp.h"
#include "tests/japanese_texts.h"
#include "tests/platform/test_drives.h"

namespace player {
namespace {

class Intl : public testing::Test {
 protected:
    static void Write(std::string_view settings) {
        ASSERT_TRUE(WriteText(platform::WindowsFolder() + "\\WIN.INI", "[intl]\r\n" + std::string(settings)));
        InitIntlSeparators();
    }
    // An empty section brings back the defaults for the next test. The drives are still there at
    // this point, as members go only after TearDown.
    void TearDown() override { Write(""); }
    TestDrives drives_;
};

TEST_F(Intl, Separators) {
    InitIntlSeparators();  // without a file
    EXPECT_EQ(StrNormalizeNumber("1,234.5"), "1234.5");
    Write("sDecimal=,\r\nsThousand=.\r\nsList=;\r\n");
    EXPECT_EQ(GetIntlSeparators().decimal, ',');
    EXPECT_EQ(GetIntlSeparators().thousandsSet, ".,");
    EXPECT_EQ(GetIntlSeparators().list, ';');
    EXPECT_EQ(StrNormalizeNumber("3,5"), "3.5");
    Write("sDecimal=" + std::string(300, 'x'));  // as long as it likes
    // A point is added behind the signs from the file, so it is accepted as a decimal sign too.
    EXPECT_EQ(GetIntlSeparators().decimalSet, std::string(300, 'x') + '.');
}

TEST_F(Intl, TheDecimalSignSeparatesNothingElse) {
    // The comma would otherwise separate thousands and list items as well. Now that it is the
    // decimal sign, they fall back to a point and a semicolon.
    Write("sDecimal=,\r\n");
    EXPECT_EQ(GetIntlSeparators().thousands, '.');
    EXPECT_EQ(GetIntlSeparators().list, ';');
}

TEST_F(Intl, WhatIsNotSetIsTheDesktops) {
    const TimeStamp stamp = DateToTimeStamp(5, 2, 2000) + 13 * 3600 + 7;
    auto texts = [stamp] {
        // The desktop's formats are taken first, because InitIntlSeparators fills the gaps in the
        // file from them.
        platform::TakeDesktopFormats();
        InitIntlSeparators();
        const IntlSeparators& separators = GetIntlSeparators();
        return std::string{separators.decimal, separators.thousands, separators.list, ' '} +
               FormatShortDate(stamp) + ' ' + FormatLongDate(stamp) + ' ' + FormatTime(stamp, true);
    };
    auto expectAll = [&] {
        setenv("LOCPATH", drives_.Host("").c_str(), 1);
        for (const char* name : {"de_DE", "en_US"}) {
            // The locales are built into the test's own folder, so none of them has to be
            // installed.
            const std::string make = std::string("localedef --no-archive -f ISO-8859-1 -i ") + name + ' ';
            ASSERT_EQ(std::system((make + drives_.Host(name)).c_str()), 0);
        }
        setenv("LC_ALL", "de_DE", 1);
        // The desktop decides order and signs, while the names of days and months stay English.
        EXPECT_EQ(texts(), ",.; 05.02.2000 Saturday, 5 February 2000 13:00:07");
        // The file wins over the desktop, but only for what it sets: the long date and the time
        // keep their German form.
        Write("sDecimal=.\r\nsShortDate=M/d/yy\r\n");
        EXPECT_EQ(texts(), ".,, 2/5/00 Saturday, 5 February 2000 13:00:07");
        Write("");
        for (const char* name : {"en_US", "C", "none"}) {
            setenv("LC_ALL", name, 1);
            EXPECT_EQ(texts(), ".,, 2/5/00 Saturday, February 5, 2000 1:00:07 PM") << name;
        }
    };
    // In a process of its own, which ends without a look for leaks: the C library never frees what LOCPATH names.
    EXPECT_EXIT((expectAll(), _exit(HasFailure())), testing::ExitedWithCode(0), "");
}

TEST_F(Intl, WideSignsOfNumbers) {
    JapaneseTexts japanese;
    InitIntlSeparators();
    // The literals are UTF-8, while StrNormalizeNumber is given ANSI text.
    auto normal = [](std::string_view number) { return StrNormalizeNumber(platform::AnsiFromUtf8(number)); };
    EXPECT_EQ(normal("＋１"), "+1");
    EXPECT_EQ(normal("ー１．５"), "-1.5");  // the minus key of one who types kana
    EXPECT_EQ(normal("－１"), "-1");
}

TEST_F(Intl, DatesAndTimes) {
    const TimeStamp stamp = DateToTimeStamp(29, 2, 2000) + 5 * 60 + 7;
    EXPECT_EQ(FormatShortDate(stamp), "2/29/00");
    EXPECT_EQ(FormatTime(stamp, false), "12:05 AM");
    EXPECT_EQ(FormatTime(stamp + 13 * 3600, true), "1:05:07 PM");
    // Quoted words are copied as they stand. iTime=1 asks for 24 hours and iTLzero=1 for two
    // digits, so five past midnight starts with 00.
    Write("sShortDate=dd' of 'MMM yyyy\r\niTime=1\r\niTLzero=1\r\nsTime=.\r\n");
    EXPECT_EQ(FormatShortDate(stamp), "29 of Feb 2000");
    EXPECT_EQ(FormatTime(stamp, true), "00.05.07");
}

}  // namespace
}  // namespace player
