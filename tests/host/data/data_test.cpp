#include <string>

#include "tests/host/host_fixture.h"
#include "zel/data.h"
#include "zel/file.h"
#include "zel/pixels.h"

using namespace player;

namespace {

class DataTest : public HostTest {
 protected:
    // EXPECT and not ASSERT, because ASSERT returns from the function on failure and can't be used
    // in a constructor.
    DataTest() { EXPECT_EQ(Start(), ZelError::kOk); }

    // The stream has to be closed when it comes in, and is closed again at the end. 100 bytes are
    // asked for and kEndOfData is expected, so this suits only texts shorter than that; done tells
    // how much of the buffer is text.
    static std::string ReadAll(IZelStream& stream) {
        std::string text(100, '\0');
        int32_t done = 0;
        EXPECT_EQ(stream.Open(ZelStreamMode::kRead, ZelStreamAccess::kRandom), ZelError::kOk);
        EXPECT_EQ(stream.Read(text.data(), 100, &done), ZelError::kEndOfData);
        EXPECT_EQ(stream.Close(), ZelError::kOk);
        text.resize(static_cast<size_t>(done));
        return text;
    }
    // Only names a path. Nothing needs to exist there yet, as with D:\F, whose folder is created
    // later through the object.
    ZelRef<IZelFileObject> File(const char* path) {
        auto file = Create<IZelFileObject>(kZelFileObject);
        EXPECT_EQ(file->SetSysSpec(path, 1), ZelError::kOk);
        return file;
    }
    static std::string PathOf(IZelFile& file) {
        char path[kZelPathSize] = "";
        EXPECT_EQ(file.GetSysSpec(path, sizeof(path)), ZelError::kOk);
        return path;
    }
    // A reader's two entries, and a viewer's one that has all.
    void RegisterReaders(const ZelID& reader, const ZelID& viewer) {
        // Must stay a void function for ASSERT to be used. A failure here leaves only this helper,
        // and the test that called it goes on.
        ModletRegistry& registry = session_->registry();
        IZelDict *file = nullptr, *modlet = nullptr, *agentEntry = nullptr, *entry = nullptr;
        ASSERT_EQ(registry.AddFile("D:\\MODLETS\\X.k16", {}, 0, &file), ZelError::kOk);
        ASSERT_EQ(registry.AddModlet(file, session_->libraries()[0].get(), &modlet), ZelError::kOk);
        ASSERT_EQ(registry.AddEntry(modlet, reader, IZelAgent::kId, &agentEntry), ZelError::kOk);
        for (const auto& [key, text] : {std::pair(kZelKeyName, "Tiff"),
                                        {kZelKeyFormat, "kZelCfFormat_TIFF"},
                                        {kZelKeyFileExts, "*.tif;*.tiff"}})
            ASSERT_EQ(agentEntry->Put(ZelDictType::kText, text, 0, key), ZelError::kOk);
        // The reader is spread over two entries with the same id: name, format and extensions are
        // under IZelAgent, the receptors it understands under IZelReader. The finder has to bring
        // them together. The viewer's single entry carries format and receptor but no name.
        ASSERT_EQ(registry.AddEntry(modlet, reader, IZelReader::kId, &entry), ZelError::kOk);
        ASSERT_EQ(entry->Put(ZelDictType::kRaw, &IZelReceptorPixels::kId, 16, kZelKeyUnderstoodReceptors),
                  ZelError::kOk);
        ASSERT_EQ(registry.AddEntry(modlet, viewer, IZelReader::kId, &entry), ZelError::kOk);
        ASSERT_EQ(entry->Put(ZelDictType::kText, "kZelCfFormat_TIFF", 0, kZelKeyFormat), ZelError::kOk);
        ASSERT_EQ(entry->Put(ZelDictType::kRaw, &IZelReceptorViewer::kId, 16, kZelKeyUnderstoodReceptors),
                  ZelError::kOk);
    }
};

TEST_F(DataTest, ADataObjectGivesItsFileOrTheVeryStream) {
    ASSERT_TRUE(WriteText("D:\\A.TXT", "from a file"));
    const auto maker = Create<IZelDataObjectMaker>(kZelDataServices);
    const auto formats = ZelQuery<IZelFormatTable>(*maker);
    ZelFormatRecord first, second;
    ASSERT_EQ(formats->FormatIdFromName("kZelCfFormat_A", &first.format), ZelError::kOk);
    ASSERT_EQ(formats->FormatIdFromName("kZelCfFormat_B", &second.format), ZelError::kOk);
    ZelRef<IZelDataObject> object;
    ASSERT_EQ(maker->NewDataObject(object.Out()), ZelError::kOk);
    ASSERT_EQ(maker->PutFile(object.get(), first, "D:\\A.TXT", 0), ZelError::kOk);
    first.media = kZelMediumFile;
    ZelRef<IZelStream> stream, again;
    ASSERT_EQ(maker->StreamFromDataObject(object.get(), first, stream.Out()), ZelError::kOk);
    EXPECT_EQ(ReadAll(*stream), "from a file");
    // Read a second time to show that opening the stream again starts at the beginning of the
    // file.
    EXPECT_EQ(ReadAll(*stream), "from a file");
    // Nothing has been put under the second format yet. After PutStream the same question gives
    // back the very object that was put, which the comparison of pointers proves.
    EXPECT_EQ(maker->StreamFromDataObject(object.get(), second, again.Out()), ZelError::kUnsupportedFormat);
    ASSERT_EQ(maker->PutStream(object.get(), second, stream.get()), ZelError::kOk);
    ASSERT_EQ(maker->StreamFromDataObject(object.get(), second, again.Out()), ZelError::kOk);
    EXPECT_EQ(again.get(), stream.get());

    // Formats come in the order in which they were put, and the enumerator ends after these two.
    ZelRef<IZelEnumFormats> enumerator;
    ASSERT_EQ(object->EnumFormats(1, enumerator.Out()), ZelError::kOk);
    ZelFormatRecord record;
    EXPECT_EQ(enumerator->Next(1, &record, nullptr), ZelError::kOk);
    EXPECT_EQ(record.format, first.format);
    EXPECT_EQ(enumerator->Next(1, &record, nullptr), ZelError::kOk);
    EXPECT_NE(enumerator->Next(1, &record, nullptr), ZelError::kOk);
}

TEST_F(DataTest, ReadersAreFoundByReceptorAndFormat) {
    constexpr ZelID kReader = "7B1C6B12-52A4-4E0B-8C7D-6C0B5E1F3A01";
    constexpr ZelID kViewer = "7B1C6B13-52A4-4E0B-8C7D-6C0B5E1F3A01";
    RegisterReaders(kReader, kViewer);
    const auto maker = Create<IZelDataObjectMaker>(kZelDataServices);
    const auto finder = ZelQuery<IZelReaderFinder>(*maker);
    ZelFormatRecord format;
    int32_t found = 1;
    const auto formats = ZelQuery<IZelFormatTable>(*maker);
    // No registered pattern fits .JPG. The .TIFF below is found through "*.tif;*.tiff" although
    // its case differs, so extensions are compared without regard to case.
    EXPECT_EQ(formats->FormatIdOfFile("C:\\X.JPG", 0, 1, &found, &format.format), ZelError::kBadArgument);
    ASSERT_EQ(formats->FormatIdOfFile("C:\\X.TIFF", 0, 1, &found, &format.format), ZelError::kOk);
    ZelRef<IZelDataObject> tiff, empty;
    ASSERT_EQ(maker->NewDataObject(tiff.Out()), ZelError::kOk);
    ASSERT_EQ(maker->NewDataObject(empty.Out()), ZelError::kOk);
    ASSERT_EQ(maker->PutFile(tiff.get(), format, "C:\\X.TIFF", 0), ZelError::kOk);

    // With no object, the receptor alone decides; an object that is there but empty offers no
    // format, so nothing fits it. An empty name is the viewer, which was registered without one,
    // and has to be told apart from "-". In the last case the format fits, but neither entry lists
    // IZelStream as a receptor.
    const struct {
        IZelDataObject* object;
        ZelID receptor;
        std::string name;  // of the first reader; "-": none
    } kCases[] = {{tiff.get(), IZelReceptorPixels::kId, "Tiff"},
                  {nullptr, IZelReceptorPixels::kId, "Tiff"},
                  {tiff.get(), IZelReceptorViewer::kId, ""},
                  {empty.get(), IZelReceptorPixels::kId, "-"},
                  {tiff.get(), IZelStream::kId, "-"}};
    for (const auto& each : kCases) {
        ZelRef<IZelEnumTepAgentInfo> readers;
        // The search succeeds even when nothing fits. That is only learned from the first Next,
        // which then gives kNoReader.
        ASSERT_EQ(finder->FindReaders(each.object, 1, each.receptor, readers.Out()), ZelError::kOk);
        ZelRef<IZelTepAgentInfo> info;
        const ZelError error = readers->Next(1, info.Out(), nullptr);
        if (each.name == "-") {
            EXPECT_EQ(error, ZelError::kNoReader);
            continue;
        }
        ASSERT_EQ(error, ZelError::kOk);
        char name[256];
        EXPECT_EQ(info->GetName(sizeof(name), name), ZelError::kOk);
        EXPECT_EQ(name, each.name);
        // The same error marks the end of the list, so exactly one reader was found.
        EXPECT_EQ(readers->Next(1, info.Out(), nullptr), ZelError::kNoReader);
    }
}

TEST_F(DataTest, StreamsOverAHandleShareItsBytes) {
    const auto memory = ZelQuery<IZelHostMemory>(session_->callback());
    // Four bytes, while 14 are written below: the handle has to grow under both streams.
    const int32_t handle = memory->NewHandle(4);
    const auto maker = Create<IZelHandleStreamMaker>(kZelDataServices);
    ZelRef<IZelStream> in, out;
    ASSERT_EQ(maker->StreamOverHandle(handle, 0, 0, 1, 0, in.Out()), ZelError::kOk);
    ASSERT_EQ(maker->StreamOverHandle(handle, 1, 1, 0, 0, out.Out()), ZelError::kOk);
    ASSERT_EQ(in->Open(ZelStreamMode::kWrite, ZelStreamAccess::kRandom), ZelError::kOk);
    ASSERT_EQ(in->Write("more than four", 14, nullptr), ZelError::kOk);
    // This stream was made before the write, and still gives the full 14 bytes and then the end.
    // It therefore can't have kept the handle's size or contents from the time it was made.
    EXPECT_EQ(ReadAll(*out), "more than four");
}

TEST_F(DataTest, AnEmptyPathIsNotTheCurrentFolder) {
    std::filesystem::create_directory(drives_.Host("d/WORK"));
    // With D:\WORK current, an empty path taken as relative would mean this folder: IsExisting
    // would find it and Delete would remove it.
    ASSERT_TRUE(platform::SetCurrentFolder("D:\\WORK") && platform::SetCurrentDrive('D'));
    const auto file = Create<IZelFileObject>(kZelFileObject);
    EXPECT_EQ(file->IsExisting(), ZelError::kNotFound);
    EXPECT_EQ(file->Delete(), ZelError::kNotFound);
    EXPECT_TRUE(std::filesystem::exists(drives_.Host("d/WORK")));
}

TEST_F(DataTest, WhatIsWrittenIsInTheFileAtOnce) {
    ASSERT_TRUE(WriteText("D:\\A.TXT", "old"));
    const auto stream = ZelQuery<IZelStream>(*File("D:\\A.TXT"));
    char read[4] = {};
    ASSERT_EQ(stream->Open(ZelStreamMode::kReadWrite, ZelStreamAccess::kRandom), ZelError::kOk);
    // Reading ahead leaves the position at 0, so the write below replaces "old" from its first
    // byte. If the position moved, the file would become "oldnewer", 8 bytes long.
    ASSERT_EQ(stream->ReadAhead(read, 3, nullptr), ZelError::kOk);
    ASSERT_EQ(stream->Write("newer", 5, nullptr), ZelError::kOk);
    // Asked of the host's disk while the stream is still open: the 5 bytes may not wait in a
    // buffer until Close.
    EXPECT_EQ(std::filesystem::file_size(drives_.Host("d/A.TXT")), 5u);
    ASSERT_EQ(stream->SetPosition(0), ZelError::kOk);
    ASSERT_EQ(stream->Read(read, 3, nullptr), ZelError::kOk);
    EXPECT_STREQ(read, "new");
}

TEST_F(DataTest, DictionariesAndTheRegistryMayOutliveTheSession) {
    ZelRef<IZelDict> dictionary;
    ASSERT_EQ(Create<IZelDictMaker>(kZelDataServices)->NewDict(dictionary.Out()), ZelError::kOk);
    const ZelRef<IZelCache> registry(session_->callback().GetCache());
    // Both references were taken before this and keep their objects alive. The dictionary goes on
    // working; the registry can still be called, but refuses a new file with kWrongState.
    session_.reset();
    IZelDict* file = nullptr;
    EXPECT_EQ(dictionary->Put(ZelDictType::kText, "text", 0, "key"), ZelError::kOk);
    EXPECT_EQ(registry->AddFile("D:\\A.k16", {}, 0, &file), ZelError::kWrongState);
}

TEST_F(DataTest, AFileObjectNamesFilesAndFolders) {
    // The columns are the path given, the path kept, its last part, and the path after that part
    // is replaced by B.TXT. A closing backslash is dropped from a folder but kept for a root,
    // which has an empty name, so there B.TXT is added instead of replacing anything.
    const struct {
        const char* path;
        const char* stored;
        const char* name;
        const char* renamed;
    } kPaths[] = {{"C:\\DATA\\", "C:\\DATA", "DATA", "C:\\B.TXT"},
                  {"C:\\DATA\\A.TXT", "C:\\DATA\\A.TXT", "A.TXT", "C:\\DATA\\B.TXT"},
                  {"C:\\", "C:\\", "", "C:\\B.TXT"},
                  {"A.TXT", "A.TXT", "A.TXT", "B.TXT"}};
    for (const auto& [path, stored, name, renamed] : kPaths) {
        const auto file = File(path);
        char buffer[260];
        EXPECT_EQ(PathOf(*file), stored);
        EXPECT_EQ(file->GetFilename(buffer, sizeof(buffer)), ZelError::kOk);
        EXPECT_STREQ(buffer, name);
        EXPECT_EQ(file->SetFilename("B.TXT"), ZelError::kOk);
        EXPECT_EQ(PathOf(*file), renamed);
    }
    const auto file = File("C:\\A");
    // A name given to SetSpec may not contain a separator. Neither this failure nor the next
    // changes the path that the object already has.
    EXPECT_EQ(file->SetSpec(nullptr, "A\\B"), ZelError::kBadArgument);
    // As many characters as the size itself, which leaves no room for the closing zero.
    EXPECT_EQ(file->SetSysSpec(std::string(kZelPathSize, 'x').c_str(), 0), ZelError::kBadPath);
    EXPECT_EQ(PathOf(*file), "C:\\A");
    // 303 characters, more than the 260 that Windows traditionally allows for a path, are still
    // kept whole.
    const std::string longPath = "C:\\" + std::string(300, 'x');
    EXPECT_EQ(PathOf(*File(longPath.c_str())), longPath);
    EXPECT_EQ(file->SetSpec(File("C:\\").get(), "NAME"), ZelError::kOk);
    EXPECT_EQ(PathOf(*file), "C:\\NAME");
    // Paths that differ only in case count as the same file.
    EXPECT_EQ(file->IsSameFile(File("c:\\name").get()), ZelError::kOk);
}

TEST_F(DataTest, AFileObjectChangesTheDisk) {
    const auto a = File("D:\\A.TXT"), b = File("D:\\B.TXT");
    ASSERT_TRUE(WriteText("D:\\A.TXT", "a"));
    ASSERT_TRUE(WriteText("D:\\B.TXT", "b"));
    EXPECT_EQ(a->CreateFile(), ZelError::kFileExists);
    // B.TXT is taken, so the rename fails, and the object must go on naming the old file.
    EXPECT_EQ(a->Rename("B.TXT"), ZelError::kFolderFailure);
    EXPECT_EQ(PathOf(*a), "D:\\A.TXT");
    // The contents change places and the names stay: A.TXT now holds "b", which the stream below
    // builds on.
    ASSERT_EQ(a->SwapFile(b.get()), ZelError::kOk);
    EXPECT_EQ(TextOf("D:\\A.TXT") + TextOf("D:\\B.TXT"), "ba");
    EXPECT_EQ(a->SwapFile(File("C:\\B.TXT").get()), ZelError::kBadPath);

    ZelRef<IZelStream> stream;
    ASSERT_EQ(a->GetStream(32, stream.Out()), ZelError::kOk);
    ASSERT_EQ(stream->Open(ZelStreamMode::kReadWrite, ZelStreamAccess::kRandom), ZelError::kOk);
    // A.TXT is one byte long, so writing two bytes at position 1 extends it to "bcd" and moves the
    // end to 3.
    ASSERT_EQ(stream->SetPosition(1), ZelError::kOk);
    ASSERT_EQ(stream->Write("cd", 2, nullptr), ZelError::kOk);
    int32_t end = 0;
    EXPECT_EQ(stream->GetEnd(&end), ZelError::kOk);
    EXPECT_EQ(end, 3);
    ASSERT_EQ(stream->SetPosition(0), ZelError::kOk);
    char text[10] = {};
    // Nine bytes are asked for and three are there. The zeros that text started with close the
    // string.
    EXPECT_EQ(stream->Read(text, 9, &end), ZelError::kEndOfData);
    EXPECT_STREQ(text, "bcd");
    ASSERT_EQ(stream->Close(), ZelError::kOk);
    EXPECT_EQ(TextOf("D:\\A.TXT"), "bcd");

    // A link inside a deleted folder goes, what it leads to stays.
    const auto folder = File("D:\\F");
    ASSERT_EQ(folder->CreateDirectory(), ZelError::kOk);
    std::filesystem::create_directory(drives_.Host("d/KEEP"));
    ASSERT_TRUE(WriteText("D:\\KEEP\\K.TXT", "k"));
    // Set up on the host, inside the folder that is about to be deleted. A Delete that followed
    // the link would take K.TXT with it.
    std::filesystem::create_directory_symlink(drives_.Host("d/KEEP"), drives_.Host("d/F/LINK"));
    int names = 0;
    // Captures nothing, so that it can be passed as a plain function; the counter comes in through
    // refcon.
    const auto count = [](const char*, const char*, int32_t, int32_t, int32_t, int32_t, void* refcon) {
        ++*static_cast<int*>(refcon);
        return ZelError::kOk;
    };
    EXPECT_EQ(folder->EachFile(0, count, &names), ZelError::kOk);
    // The one entry is the link itself.
    EXPECT_EQ(names, 1);
    EXPECT_EQ(folder->Delete(), ZelError::kOk);
    EXPECT_EQ(folder->IsExisting(), ZelError::kNotFound);
    EXPECT_EQ(folder->EachFile(0, count, &names), static_cast<ZelError>(2));
    EXPECT_EQ(TextOf("D:\\KEEP\\K.TXT"), "k");
}

}  // namespace
