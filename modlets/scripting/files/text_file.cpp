#include "modlets/scripting/files/text_file.h"

#include <algorithm>
#include <new>
#include <utility>

#include "platform/system/codepage.h"

const char* FileStatusText(int32_t code) {
    constexpr std::pair<int32_t, const char*> kTexts[] = {
        {0, "OK"},
        {1, "Memory allocation failure"},
        {-33, "File directory full"},
        {-34, "Volume full"},
        {-35, "Volume not found"},
        {-36, "I/O Error"},
        {-37, "Bad file name"},
        {-38, "File not open"},
        {-42, "Too many files open"},
        {-43, "File not found"},
        {-56, "No such drive"},
        {-65, "No disk in drive"},
        {-120, "Directory not found"},
        {-121, "Instance has an open file"},
        {-122, "File already exists"},
        {-123, "File is opened read-only"},
        {-124, "File is opened write-only"},
    };
    for (const auto& [number, text] : kTexts)
        if (number == code) return text;
    return "Unknown error";
}

void TextFile::Start(ZelRef<IZelFile> file) {
    file_ = std::move(file);
    if (!file_) return;
    status = FileStatus::kOk;
    stream_ = {};
    name_.clear();
}

bool TextFile::Succeeds(ZelError error) {
    status = error == ZelError::kOk ? FileStatus::kOk : FileStatus::kInputOutput;
    return error == ZelError::kOk;
}

bool TextFile::IsAllowed(ZelStreamMode forbidding, FileStatus refusal) {
    status = !stream_ ? FileStatus::kNotOpen : mode_ == forbidding ? refusal : FileStatus::kOk;
    return status == FileStatus::kOk;
}

// A path that the file object refuses must not leave it with the one before.
bool TextFile::TakePath(const std::string& path) {
    if (stream_) {
        status = FileStatus::kHasOpenFile;
        return false;
    }
    return Succeeds(file_ ? file_->SetPathnameSpec(path.c_str(), 1) : ZelError::kNotReady);
}

void TextFile::Open(const std::string& name, const std::string& path, int32_t mode) {
    constexpr ZelStreamMode kModes[] = {ZelStreamMode::kReadWrite, ZelStreamMode::kRead,
                                        ZelStreamMode::kWrite};
    if (!TakePath(path)) return;
    if (path.empty() || file_->IsExisting() != ZelError::kOk) {
        status = path.empty() ? FileStatus::kBadName : FileStatus::kNotFound;
        return;
    }
    name_ = name;
    ZelRef<IZelStream> stream;
    const bool isMode = static_cast<uint32_t>(mode) < std::size(kModes);
    if (!Succeeds(isMode ? file_->GetStream(0, stream.Out()) : ZelError::kBadMode) ||
        !Succeeds(stream->Open(kModes[mode], ZelStreamAccess::kRandom)))
        return;
    stream_ = std::move(stream);
    mode_ = kModes[mode];
    position = 0;
}

void TextFile::Create(const std::string& name) {
    if (!TakePath(name)) return;
    const ZelError error = file_->CreateFile();
    if (Succeeds(error)) name_ = name;
    if (error == ZelError::kFileExists) status = FileStatus::kExists;
}

void TextFile::Close() {
    status = stream_ ? FileStatus::kOk : FileStatus::kNotOpen;
    if (!stream_) return;
    (void)std::exchange(stream_, {})->Close();
    position = 0;
    name_.clear();
}

void TextFile::Delete() {
    Close();
    if (status == FileStatus::kOk) Succeeds(file_->Delete());
}

std::optional<int32_t> TextFile::Length() {
    int32_t length = 0;
    status = FileStatus::kNotOpen;
    return stream_ && Succeeds(stream_->GetEnd(&length)) ? std::optional(length) : std::nullopt;
}

void TextFile::Write(std::string_view bytes) {
    if (!IsAllowed(ZelStreamMode::kRead, FileStatus::kReadOnly) || !Succeeds(stream_->SetPosition(position)))
        return;
    int32_t written = 0;
    Succeeds(stream_->Write(bytes.data(), static_cast<int32_t>(bytes.size()), &written));
    position += written;
}

std::string TextFile::ReadUpTo(int32_t count) {
    std::string text(static_cast<size_t>(count), '\0');
    int32_t read = 0;
    if (stream_->SetPosition(position) == ZelError::kOk) (void)stream_->Read(text.data(), count, &read);
    position += read;
    text.resize(static_cast<size_t>(read));
    return text;
}

std::optional<std::string> TextFile::ReadCharacter() {
    if (!MayRead()) return std::nullopt;
    std::string character = ReadUpTo(platform::HasWideCharacters() ? 2 : 1);
    if (character.empty()) status = FileStatus::kAtEnd;
    const size_t length = platform::AnsiCharLength(character, 0);
    position -= static_cast<int32_t>(character.size() - length);
    character.resize(length);
    return character;
}

std::optional<std::string> TextFile::ReadRest() {
    if (!MayRead()) return std::nullopt;
    const int32_t end = Length().value_or(0);
    try {
        return ReadUpTo(position >= 0 && position < end ? end - position : 0);
    } catch (const std::bad_alloc&) {
        status = FileStatus::kNoMemory;
        return "";
    }
}

std::optional<std::string> TextFile::ReadToken(std::string_view skip, std::string_view breaks) try {
    if (!MayRead() || !Succeeds(stream_->SetPosition(position))) return std::nullopt;
    std::string token;
    for (ZelError error = ZelError::kOk; error == ZelError::kOk;) {
        char buffer[128];
        int32_t read = 0;
        error = stream_->Read(buffer, sizeof(buffer), &read);
        if (error != ZelError::kEndOfData && !Succeeds(error)) return std::nullopt;
        const std::string_view piece(buffer, static_cast<size_t>(read));
        const size_t start = token.empty() ? std::min(piece.find_first_not_of(skip), piece.size()) : 0;
        const size_t found =
            breaks.size() == 1 ? piece.find(breaks[0], start) : piece.find_first_of(breaks, start);
        const size_t end = found == piece.npos ? piece.size() : skip.empty() ? found + 1 : found;
        token.append(piece, start, end - start);
        position += static_cast<int32_t>(end);
        if (found != piece.npos) break;
    }
    return token;
} catch (const std::bad_alloc&) {
    status = FileStatus::kNoMemory;
    return std::nullopt;
}
