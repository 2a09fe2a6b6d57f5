/*
 * Reads where an image or sound comes from and builds the media record that describes it.
 * TakeSource does the common part: it links a file by a compiled expression, or takes bytes and
 * puts them into the media record, a record of their own or a series of chunks. ReadImage wraps
 * the result in a picture item, ReadAudio sets it on the icon, and TakeStoredSound hands it back
 * for a button. All of them share one PictureWords, so words are consumed strictly in the order of
 * the calls.
 */
#include "tools/piece/media_lines.h"

#include <cstdio>

#include "player/core/str.h"
#include "player/store/icons/icon_items.h"
#include "player/store/records/media_record.h"
#include "player/store/records/record_types.h"

namespace piece {

using namespace player;

namespace {

Bytes TakeBytes(const Statement& statement, PictureWords& words, const DataNames& names) {
    std::optional<Bytes> bytes;
    if (words.Take("data")) {
        if (auto found = names.data.find(words.TakeText()); found != names.data.end()) bytes = found->second;
    } else if (words.Take("file") && names.readFile) {
        bytes = names.readFile(words.TakeText());
    }
    // An unknown name, an unreadable file, a maker without a file reader and a word other than
    // `data` or `file` all end here. The next line relies on Fail not returning.
    if (!bytes) statement.Fail("cannot read these media");
    return std::move(*bytes);
}

MediaSource LinkFile(const Statement& statement, Icon& icon, Making& making, const std::string& expression) {
    // Each linked file of an icon needs an expression of its own, so the first free property is
    // used: a second image gets kFileExpression + 1.
    uint16_t property = kFileExpression;
    while (ItemGetLength(icon.items, property) != 0) ++property;
    SetCode(statement, icon, property, making.Compile(statement, icon, expression, true));
    SetItem(statement, icon, kLinkedFileItem, {1, 0});
    return {MediaKind::kFile, property};
}

// A sound is read while it plays, so it lies in several records.
std::vector<uint16_t> StoreInChunks(Making& making, const Bytes& bytes) {
    // 70000 bytes become chunks of 32768, 32768 and 4464; empty input gives no record at all.
    constexpr size_t kChunkSize = 32768;
    std::vector<uint16_t> records;
    for (size_t at = 0; at < bytes.size(); at += kChunkSize) {
        const auto chunk = std::span(bytes).subspan(at, std::min(kChunkSize, bytes.size() - at));
        records.push_back(making.AddRecord(kSoundChunkRecord, {chunk.begin(), chunk.end()}));
    }
    return records;
}

MediaSource TakeSource(const Statement& statement, PictureWords& words, Icon& icon, Making& making) {
    // A fixed path is quoted into a string literal and compiled, so it takes the same way as an
    // expression after `named`.
    if (words.Take("linked"))
        return LinkFile(statement, icon, making, StrQuote(words.TakeText(), std::string::npos));
    if (words.Take("named")) return LinkFile(statement, icon, making, words.TakeText());
    const bool isEmbedded = words.Take("embedded");
    if (!isEmbedded && !words.Take("stored")) words.FailAtNext();

    // The format word is only given its prefix, so GIF becomes kZelCfFormat_GIF; it is not checked
    // here.
    MediaSource source = {.format = "kZelCfFormat_" + words.TakeWord()};
    Bytes bytes = TakeBytes(statement, words, making.names);
    if (isEmbedded) {
        source.kind = MediaKind::kEmbedded;
        // The source carries the bytes itself, so they are saved inside the media record.
        source.data = std::make_shared<Bytes>(std::move(bytes));
    } else if (icon.node.type == kSoundIcon) {
        // The source names no record here; the chunks are found through the record list set on the
        // icon, in playing order.
        source.kind = MediaKind::kChunks;
        SetRecordList(statement, icon, StoreInChunks(making, bytes));
    } else {
        source.kind = MediaKind::kRecord;
        source.record = making.AddRecord(kImportedMediaRecord, std::move(bytes));
    }
    return source;
}

}  // namespace

void ReadImage(const Statement& statement, Icon& icon, Making& making) {
    PictureWords words(statement);
    PictureItem item;
    item.opcode = kPigMedia;
    item.style.mode = InkMode::kMatted;
    item.rect = words.TakeRect();
    MediaRecord record = {.source = TakeSource(statement, words, icon, making), .alignment = kNotAligned};
    // Rectangle and source have fixed places; these options may follow in any order.
    while (!words.atEnd()) {
        if (words.Take("cropped")) {
            record.placement = MediaPlacement::kCropped;
        } else if (words.Take("own_size")) {
            record.placement = MediaPlacement::kOwnSize;
        } else if (words.Take("aligned")) {
            record.alignment = static_cast<uint8_t>(words.TakeNumber());
        } else if (words.Take("part")) {
            item.hasSource = true;
            item.source = words.TakeRect();
        } else if (!words.TakeStyle(item.style)) {
            words.FailAtNext();
        }
    }
    const Bytes body = SaveMediaRecord(record);
    item.body = body;
    AddPictureItem(making, icon, item);
}

void ReadAudio(const Statement& statement, Icon& icon, Making& making) {
    PictureWords words(statement);
    SetItem(statement, icon, kMediaItem,
            SaveMediaRecord({.source = TakeSource(statement, words, icon, making)}));
    if (!words.atEnd()) words.FailAtNext();
}

StoredSound TakeStoredSound(const Statement& statement, PictureWords& words, Making& making) {
    // A scratch icon of the sound type makes TakeSource store chunks and catches the record list.
    // Linked and embedded sounds leave no such list, which is how they are told apart and refused
    // below.
    Icon sound;
    sound.node.type = kSoundIcon;
    Bytes media = SaveMediaRecord({.source = TakeSource(statement, words, sound, making)});
    const std::optional<Bytes> records = ItemDuplicate(sound.items, kRecordListItem);
    if (!records) statement.Fail("this sound must be stored");
    // `bare` is looked for last, behind the source. Empty media tell AddDownSound to leave out the
    // media item.
    return {*records, words.Take("bare") ? Bytes() : std::move(media)};
}

bool PrintMediaRecord(uint32_t, std::span<const uint8_t> bytes, int indent) {
    MediaRecord record;
    if (LoadMediaRecord(bytes, record) != ErrorCode::kOk) return false;
    const MediaSource& source = record.source;
    // A source in chunks has neither an expression, a record number nor data, so nothing is
    // printed for its place.
    const std::string place =
        source.kind == MediaKind::kFile     ? "named by expression " + std::to_string(source.property)
        : source.kind == MediaKind::kRecord ? " in record " + std::to_string(source.record)
        : source.data                       ? ", " + std::to_string(source.data->size()) + " bytes"
                                            : "";
    std::printf("%*s%s%s, placement %d, alignment %d\n", indent, "", source.format.c_str(), place.c_str(),
                static_cast<int>(record.placement), record.alignment);
    return true;
}

}  // namespace piece
