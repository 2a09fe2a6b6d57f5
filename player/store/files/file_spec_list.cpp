#include "player/store/files/file_spec_list.h"

#include <algorithm>
#include <array>

#include "player/store/files/path_text.h"

namespace player {
namespace {

constexpr uint32_t kVersion = 1;
enum Place : uint32_t { kPathPlace, kPairPlace, kForeignPlace, kAddressPlace, kRawPlace };
constexpr uint32_t kPlaces = kRawPlace + 1;
constexpr size_t kForeignNameSize = 64;

// Up to the first zero; texts without one are taken whole.
std::string TextOf(std::span<const uint8_t> bytes) {
    return {bytes.begin(), std::find(bytes.begin(), bytes.end(), uint8_t{0})};
}

Bytes ZeroEnded(const std::string& text) {
    ByteWriter writer;
    writer.ZeroEnded(text);
    return writer.Take();
}

ForeignFile LoadForeign(std::span<const uint8_t> bytes) {
    ByteReader reader(bytes, ByteOrder::kBig);
    ForeignFile file;
    file.value = reader.U32();
    if (reader.U16() != 0) {
        file.path = TextOf(reader.Span(reader.left()));
    } else {
        file.volume = reader.U16();
        file.folder = reader.U32();
        file.name = TextOf(reader.Span(std::min(reader.left(), kForeignNameSize)));
    }
    return file;
}

Bytes StoreForeign(const ForeignFile& file) {
    ByteWriter writer(ByteOrder::kBig);
    writer.U32(file.value);
    writer.U16(file.path.empty() ? 0 : 1);
    if (!file.path.empty()) {
        writer.ZeroEnded(file.path);
    } else {
        writer.U16(file.volume);
        writer.U32(file.folder);
        std::string name = file.name.substr(0, kForeignNameSize - 1);
        writer.Text(name);
        writer.Zeros(kForeignNameSize - name.size());
    }
    return writer.Take();
}

Bytes StorePair(const FilePathPair& pair) {
    ByteWriter writer;
    writer.U32(static_cast<uint32_t>(pair.first.size() + 1));
    writer.ZeroEnded(pair.first);
    writer.U32(pair.second.empty() ? 0 : static_cast<uint32_t>(pair.second.size() + 1));
    if (!pair.second.empty()) writer.ZeroEnded(pair.second);
    return writer.Take();
}

}  // namespace

platform::Result<FileSpecList, ErrorCode> FileSpecList::Load(std::span<const uint8_t> stored) {
    ByteReader reader(stored);
    uint32_t version = reader.U32();
    uint32_t places = reader.U32();
    uint32_t length = ByteReader(reader).U32();  // of place 0, or the third one of the older layout
    bool isOlder = stored.size() >= 12 && uint64_t{version} + places + length == stored.size() - 12;
    if (version != kVersion || isOlder) return LoadOlder(stored);

    FileSpecList list;
    list.places_ = std::min(places, kPlaces);
    for (uint32_t place = 0; place < list.places_; ++place) {
        std::span<const uint8_t> bytes = reader.Span(reader.U32());
        if (!reader.ok()) return ErrorCode::kInvalidArgument;
        if (bytes.empty()) continue;
        if (ErrorCode error = list.LoadPlace(place, bytes); error != ErrorCode::kOk) return error;
    }
    return list;
}

ErrorCode FileSpecList::LoadPlace(uint32_t place, std::span<const uint8_t> bytes) {
    switch (place) {
        case kPathPlace: path = TextOf(bytes); break;
        case kPairPlace: {
            ByteReader reader(bytes);
            pair.emplace();
            pair->first = TextOf(reader.Span(reader.U32()));
            if (!reader.ok()) return ErrorCode::kRecordDamaged;
            if (reader.left() > 0) pair->second = TextOf(reader.Span(reader.U32()));
            if (!reader.ok()) return ErrorCode::kRecordDamaged;
            break;
        }
        case kForeignPlace: foreign = LoadForeign(bytes); break;
        case kAddressPlace: address = TextOf(bytes); break;
        default: raw.emplace(bytes.begin(), bytes.end()); break;
    }
    return ErrorCode::kOk;
}

platform::Result<FileSpecList, ErrorCode> FileSpecList::LoadOlder(std::span<const uint8_t> stored) {
    ByteReader reader(stored);
    std::array<uint32_t, 3> lengths = {reader.U32(), reader.U32(), reader.U32()};
    bool lengthsFirst = reader.ok() && uint64_t{lengths[0]} + lengths[1] + lengths[2] == reader.left();
    if (!lengthsFirst) reader = ByteReader(stored);

    std::array<std::string, 3> texts;
    for (size_t i = 0; i < texts.size() && (lengthsFirst || reader.left() > 0); ++i) {
        texts[i] = TextOf(reader.Span(lengthsFirst ? lengths[i] : reader.U32()));
        if (!reader.ok()) return ErrorCode::kInvalidArgument;
    }
    FileSpecList list;
    list.isOlderLayout_ = true;
    if (!texts[kPathPlace].empty()) list.path = texts[kPathPlace];
    if (!texts[kPairPlace].empty()) list.pair = FilePathPair{texts[kPairPlace], ""};
    if (!texts[kForeignPlace].empty()) list.foreign.emplace().path = texts[kForeignPlace];
    return list;
}

Bytes FileSpecList::Store() const {
    const std::array<Bytes, kPlaces> parts = {path ? ZeroEnded(*path) : Bytes(),
                                              pair ? StorePair(*pair) : Bytes(),
                                              foreign ? StoreForeign(*foreign) : Bytes(),
                                              address ? ZeroEnded(*address) : Bytes(), raw.value_or(Bytes())};
    uint32_t places = kPlaces;
    while (places > places_ && parts[places - 1].empty()) --places;
    ByteWriter writer;
    writer.U32(kVersion);
    writer.U32(places);
    for (uint32_t place = 0; place < places; ++place) {
        writer.U32(static_cast<uint32_t>(parts[place].size()));
        writer.Raw(parts[place]);
    }
    return writer.Take();
}

void FileSpecList::SetFromSpec(const FileSpec& spec) {
    (spec.kind() == FileSpec::Kind::kInternet ? address : path) = spec.Path();
}

std::optional<FileSpec> FileSpecList::Resolve() const {
    if (address) return address->empty() ? std::nullopt : std::optional(FileSpec::OfAddress(*address));
    std::string text;
    if (path) {
        text = *path;
    } else if (pair) {
        text = pair->second.empty() ? pair->first : pair->second;
    } else if (foreign) {
        text = foreign->path.empty() ? foreign->name : PathFromColonText(foreign->path);
    }
    if (text.empty()) return std::nullopt;
    return FileSpec(text);
}

}  // namespace player
