/*
 * Exercises the registry of plug-in files over real folders: which files it lists, when one is
 * registered again, which of several versions wins and what becomes of the cache file. Most tests
 * install probes, start a session through HostTest and then ask the registry or a created probe.
 * State passes from one session to the next through the file at kCache and through the probe's own
 * counts, which outlast a session. A test that reads or rewrites the cache ends its session first.
 * The last test packs a file date and needs no session.
 */
#include <algorithm>
#include <cstring>
#include <ctime>

#include "modlets/common/file_class.h"
#include "player/core/settings.h"
#include "player/host/registry/folder_scan.h"
#include "tests/host/host_fixture.h"
#include "tests/host/modlets/probe.h"

using namespace player;

namespace {

class RegistryTest : public HostTest {
 protected:
    const ModletLibrary* Library(std::string_view name) const {
        for (const auto& library : session_->libraries())
            if (library->path().ends_with(name)) return library.get();
        return nullptr;
    }
    size_t PlugInCount() const {
        return static_cast<size_t>(std::ranges::count_if(
            session_->libraries(), [](const auto& library) { return !library->path().empty(); }));
    }
    size_t EntryCount() const { return session_->registry().AllEntries().size(); }
};

TEST_F(RegistryTest, AnUnchangedFileIsKnownWithoutBeingLoaded) {
    Install("probe1", "Probe.k16");
    ASSERT_EQ(Start(), ZelError::kOk);
    {
        const auto probe = Create<IProbe>(kProbeClass);
        ASSERT_TRUE(probe);
        EXPECT_EQ(probe->RegisterCalls(), 1);
        EXPECT_EQ(probe->InterrogateCalls(), 1);
        EXPECT_EQ(probe->LiveInstances(), 1);
    }
    // Without an interrogation nothing asks for its code.
    session_ = std::make_unique<ZelSession>(kCache);
    session_ = std::make_unique<ZelSession>(kCache);
    ASSERT_EQ(session_->AddBuiltIn(PlayerEntryPoints()), ZelError::kOk);
    ASSERT_EQ(session_->AddFolder(kFolder, 5), ZelError::kOk);
    ASSERT_EQ(session_->Start(), ZelError::kOk);
    ASSERT_NE(Library("Probe.k16"), nullptr);
    EXPECT_FALSE(Library("Probe.k16")->isLoaded());
    EXPECT_EQ(EntryCount(), 1u);
    const auto probe = Create<IProbe>(kProbeClass);
    ASSERT_TRUE(probe);
    // A second registration would make it 2, since the count outlasts the session.
    EXPECT_EQ(probe->RegisterCalls(), 1);
}

TEST_F(RegistryTest, ANewerFileRegistersAgainAnOlderOneDoesNot) {
    Install("probe1", "Probe.k16");
    ASSERT_EQ(platform::SetFileTime("D:\\MODLETS\\Probe.k16", 1'700'000'000), platform::FileError::kNone);
    ASSERT_EQ(Start(), ZelError::kOk);
    // The probe is let go within the call, so none is left when Restart ends the session.
    const auto calls = [this] { return Create<IProbe>(kProbeClass)->RegisterCalls(); };
    ASSERT_EQ(platform::SetFileTime("D:\\MODLETS\\Probe.k16", 1'600'000'000), platform::FileError::kNone);
    Restart();
    EXPECT_EQ(calls(), 1);
    // Two seconds more than the first time, the step in which packed file dates count.
    ASSERT_EQ(platform::SetFileTime("D:\\MODLETS\\Probe.k16", 1'700'000'002), platform::FileError::kNone);
    Restart();
    EXPECT_EQ(calls(), 2);
    ASSERT_EQ(platform::DeleteFile("D:\\MODLETS\\Probe.k16"), platform::FileError::kNone);
    Restart();
    EXPECT_EQ(PlugInCount(), 0u);
    EXPECT_EQ(EntryCount(), 0u);
}

TEST_F(RegistryTest, AFileThatIsNoLibraryLeavesALineInTheLog) {
    InitSettingsFile(false);
    ASSERT_TRUE(WriteSetting("Debug", "ShowErrors", "yes"));
    ASSERT_TRUE(WriteText("D:\\MODLETS\\Old.k16", "MZ, of the old machine"));
    ASSERT_EQ(Start(), ZelError::kOk);
    const std::string log = TextOf(platform::WindowsFolder() + "\\Q6W.LOG");
    const size_t line = log.find("+++ Modlet: D:\\MODLETS\\Old.k16");
    ASSERT_NE(line, std::string::npos) << log;
    EXPECT_EQ(log.find("+++", line + 1), std::string::npos) << log;
}

TEST_F(RegistryTest, OnlyPlugInFilesUpToFiveFoldersDeepCount) {
    Install("probe1", "1/2/3/4/5/Probe.k16");
    Install("probe1", "1/2/3/4/5/6/Probe.k16");
    Install("probe1", ".hidden.k16");
    Install("probe1", "Probe.dat");
    Install("probe2", "CutOff.k16");
    std::filesystem::resize_file(drives_.Host("d/MODLETS/CutOff.k16"), 5000);
    ASSERT_TRUE(WriteText("D:\\MODLETS\\BAD.K16", "no plug-in at all"));
    EXPECT_EQ(Start(), ZelError::kOk);
    // The probe at depth five, CutOff.k16 and BAD.K16: a file that cannot be loaded is still
    // listed. The one on the sixth level, the hidden file and the .dat are not.
    EXPECT_EQ(PlugInCount(), 3u);
    EXPECT_NE(Library("5\\Probe.k16"), nullptr);
    EXPECT_NE(Library("BAD.K16"), nullptr);
    EXPECT_TRUE(Create<IProbe>(kProbeClass));
    EXPECT_FALSE(session_->hasDuplicates());
}

TEST_F(RegistryTest, TheHighestVersionOfAClassIsUsed) {
    for (const char* const newer : {"A.k16", "Z.k16"}) {  // whatever the order
        Install("probe2", newer);
        Install("probe1", "M.k16");
        ASSERT_EQ(Start(), ZelError::kOk);
        EXPECT_EQ(Create<IProbe>(kProbeClass)->Version(), 2);
        // Different versions are no duplicates; two files of the same version are, as the end of
        // the test shows.
        EXPECT_FALSE(session_->hasDuplicates());
        session_.reset();
        ASSERT_EQ(platform::DeleteFile(std::string(kFolder) + newer), platform::FileError::kNone);
    }
    // M.k16 is still there, so version 1 now lies in two files.
    Install("probe1", "Copy.k16");
    ASSERT_EQ(Start(), ZelError::kOk);
    EXPECT_EQ(Create<IProbe>(kProbeClass)->Version(), 1);
    EXPECT_TRUE(session_->hasDuplicates());
}

TEST_F(RegistryTest, EntriesMakeObjectsAndKeepThem) {
    Install("probe1", "Probe.k16");
    ASSERT_EQ(Start(), ZelError::kOk);
    ModletRegistry& registry = session_->registry();
    const auto entry = registry.AllEntries().at(0).entry;
    ZelRef<IProbe> first, second, other;
    ASSERT_EQ(registry.GetSavedInstance(entry.get(), &IProbe::kId, first.OutAny()), ZelError::kOk);
    ASSERT_EQ(registry.GetSavedInstance(entry.get(), &IProbe::kId, second.OutAny()), ZelError::kOk);
    ASSERT_EQ(registry.CreateFromEntry(entry.get(), &IProbe::kId, other.OutAny()), ZelError::kOk);
    // Only the IUnknown pointer tells objects apart; other interfaces of one object may have
    // different addresses.
    EXPECT_EQ(ZelQuery<IUnknown>(*first).get(), ZelQuery<IUnknown>(*second).get());
    EXPECT_NE(ZelQuery<IUnknown>(*first).get(), ZelQuery<IUnknown>(*other).get());

    char path[64];
    const auto file = registry.AllEntries().at(0).file;
    // The path has 20 characters and needs 21 bytes with its closing zero, so 20 is short by one.
    EXPECT_EQ(registry.GetFilePath(file.get(), path, 20), ZelError::kWrongSize);
    ASSERT_EQ(registry.GetFilePath(file.get(), path, sizeof(path)), ZelError::kOk);
    EXPECT_STREQ(path, "D:\\MODLETS\\Probe.k16");

    const auto stop = [](IZelDict*, const char*, uint32_t, uint32_t, int32_t, IZelDict*, IZelDict*,
                         const ZelID*, const ZelID*, void*) { return kZelStopWalk; };
    EXPECT_EQ(registry.EnumFolderEntries(kFolder, 5, stop, nullptr), kZelStopWalk);
    ASSERT_TRUE(WriteText("D:\\MODLETS\\A.TXT", "new"));
    // The walk is refused once the folder no longer matches the registry, even if the new file is
    // no plug-in.
    EXPECT_EQ(registry.EnumFolderEntries(kFolder, 5, stop, nullptr), ZelError::kNotFound);
}

TEST_F(RegistryTest, ADamagedCacheFileIsAsGoodAsNone) {
    Install("probe1", "Probe.k16");
    ASSERT_EQ(Start(), ZelError::kOk);
    session_.reset();
    const std::string whole = TextOf(kCache);
    ASSERT_TRUE(whole.starts_with("ZelCacheWin16_32"));
    ASSERT_TRUE(whole.ends_with(std::string(16, '\xFF')));

    const auto text = [](std::string_view rest) { return "ZelCacheWin16_32" + std::string(rest); };
    using namespace std::string_view_literals;
    // The zero bytes inside need string_view literals, as a plain literal would end at the first.
    // The fourth file announces one text, with id 1 and a length of 65535, and then ends; the
    // fifth has a whole text, followed by two numbers of 0x7FFFFFFF.
    std::vector<std::string> damaged = {
        "",
        "ZelCacheWin16_33",
        text(""),
        text("\1\0\0\0\1\0\0\0\xFF\xFF"sv),
        text("\1\0\0\0\1\0\0\0\x08\0DirSpec\0\xFF\xFF\xFF\x7F\xFF\xFF\xFF\x7F"sv),
        text(
            "\1\0\0\0\1\0\0\0\x08\0DirSpec\0\1\0\0\0\1\0\0\0\1\0\0\0AAAA\4\0\2\1\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF"sv)};
    for (size_t length = 17; length < whole.size(); length += 13) damaged.push_back(whole.substr(0, length));
    for (const std::string& file : damaged) {
        ASSERT_TRUE(WriteText(kCache, file));
        ASSERT_EQ(Start(), ZelError::kOk);
        ASSERT_TRUE(Create<IProbe>(kProbeClass));
        session_.reset();
    }
    // Changed ids and names would pass all other checks: the checksum refuses them.
    for (size_t at = 16; at < whole.size(); at += 7) {
        std::string changed = whole;
        changed[at] ^= 1;
        ASSERT_TRUE(WriteText(kCache, changed));
        ASSERT_EQ(Start(), ZelError::kOk);
        EXPECT_TRUE(Create<IProbe>(kProbeClass)) << at;
        session_.reset();
        // The refused cache has been written anew from the files, so its size is the old one
        // again.
        EXPECT_EQ(TextOf(kCache).size(), whole.size()) << at;
    }
    // Files of other folders are never loaded, whatever the cache says.
    std::string elsewhere = whole;
    const size_t at = elsewhere.find("MODLETS");
    elsewhere.replace(at, 7, "MODLETX");
    std::filesystem::create_directory(drives_.Host("d/MODLETX"));
    // With a real file at the other place, the probe there stays out by rule and not for want of a
    // file.
    std::filesystem::copy_file(drives_.Host("d/MODLETS/Probe.k16"), drives_.Host("d/MODLETX/Probe.k16"));
    ASSERT_TRUE(WriteText(kCache, elsewhere));
    ASSERT_EQ(Start(), ZelError::kOk);
    EXPECT_EQ(PlugInCount(), 1u);
    EXPECT_NE(Library("MODLETS\\Probe.k16"), nullptr);
}

TEST_F(RegistryTest, TheCacheFileListsTextsByTheirHash) {
    Install("probe1", "Probe.k16");
    ASSERT_EQ(Start(), ZelError::kOk);
    session_.reset();
    const std::string file = TextOf(kCache);
    // Copies the bytes into the low end of a zeroed value, as the numbers in the file are
    // little-endian.
    const auto number = [&](size_t at, size_t size) {
        uint32_t value = 0;
        std::memcpy(&value, file.data() + at, size);
        return value;
    };
    uint32_t bucket = 0;
    // After the 16 bytes of heading and the 4 of the count. Each record has an id of 4 bytes, a
    // length of 2 and the text with its closing zero.
    size_t at = 20;
    for (uint32_t id = 1; id <= number(16, 4); ++id) {
        ASSERT_EQ(number(at, 4), id);
        const std::string text = file.substr(at + 6, number(at + 4, 2));
        uint32_t hash = 0;
        for (const char character : text) hash = hash * 33 + static_cast<uint8_t>(character);
        // Texts are written bucket by bucket, so the bucket number may repeat or rise but not
        // fall.
        EXPECT_GE(hash % 71, bucket) << text;
        bucket = hash % 71;
        if (text == std::string("FileName") + '\0') {
            // The closing zero is hashed too: the 32-bit hash is 736912449, which leaves 41 when
            // divided by 71.
            EXPECT_EQ(bucket, 41u);
        }
        at += 6 + text.size();
    }
}

TEST(FileDate, IsPackedAsArchivesDo) {
    std::tm time{};
    time.tm_year = 124;
    time.tm_mon = 2;
    time.tm_mday = 15;
    time.tm_hour = 14;
    time.tm_min = 30;
    time.tm_sec = 20;
    time.tm_isdst = -1;
    const ZelFileDate date = PackFileDate(std::mktime(&time));
    // 14 << 11 | 30 << 5 | 20 / 2 is 0x73CA: seconds are kept in steps of two.
    EXPECT_EQ(date.time, 0x73CAu);
    // Years count from 1980 and months from 1, so 44 << 9 | 3 << 5 | 15 is 0x586F.
    EXPECT_EQ(date.date, 0x586Fu);
}

}  // namespace
