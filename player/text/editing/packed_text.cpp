/*
 * Turns a text with its styles into one record and back. Packing writes the head with sizes of 0,
 * then appends the chunks and patches the size of each into the head. Unpacking finds all chunks
 * first and then fills a TextEditState, beginning with the characters, because runs, lines and
 * spans are checked against their length. The byte swapper works on the same layout in place and
 * must know each chunk's size before it can turn the words inside.
 */
#include "player/text/editing/packed_text.h"

#include <algorithm>

#include "player/core/char_map.h"
#include "player/text/editing/text_layout.h"
#include "player/text/editing/text_scroll.h"

namespace player {

namespace {

constexpr uint32_t kPackedTextMark = 10, kOlderMark = 9;
constexpr size_t kHeadSize = 76, kRunSize = 8, kLineSize = 8, kSpanSize = 10;
constexpr size_t kViewRectAt = 4, kRunsSizeAt = 26, kTextSizeAt = 38, kBackgroundAt = 42, kLinesSizeAt = 60,
                 kSpansSizeAt = 64, kReservedSizeAt = 68, kPlatformAt = 72, kFlagsAt = 73;
constexpr size_t kKindInSpan = 8;

enum PackedFlags : uint8_t { kNeedsNoMapping = 1, kKeepsMetrics = 2 };

struct Chunks {
    std::span<const uint8_t> runs, lines, spans, text;
};

// Each call of chunk takes the bytes right after the previous chunk, so the calls must keep the
// record's order: runs, lines, spans, reserved, text. The sizes are loaded only once the whole
// head is known to be there. The results point into the record.
std::optional<Chunks> FindChunks(std::span<const uint8_t> record) {
    ByteReader in(record);
    in.Seek(kHeadSize);
    if (!in.ok()) return std::nullopt;
    auto chunk = [&](size_t sizeAt) { return in.Span(LoadU32(&record[sizeAt])); };
    Chunks chunks = {chunk(kRunsSizeAt), chunk(kLinesSizeAt), chunk(kSpansSizeAt), {}};
    chunk(kReservedSizeAt);
    chunks.text = chunk(kTextSizeAt);
    return in.ok() ? std::optional(chunks) : std::nullopt;
}

// The text must be in the state already. Starts are forced into ascending order within it, which
// the binary search of TextRunAt needs: with 10 characters, starts of 2, 6, 4 and 30 become 0, 6,
// 6 and 10. A list without entries leaves the state's runs alone.
bool ReadRuns(ByteReader in, TextEditState& state) {
    if (in.U16() != kRunSize || in.left() % kRunSize != 0) return false;
    if (in.left() > 0) state.runs.clear();
    while (in.left() > 0) {
        TextRun run = {in.I16(), in.I16(), in.I16(), in.U16()};
        run.start = state.runs.empty() ? 0 : std::clamp(run.start, state.runs.back().start, state.length());
        state.runs.push_back(run);
    }
    return true;
}

// Lines that don't cover the text in order are left out: it is laid out anew then.
void ReadLines(ByteReader in, TextEditState& state) {
    std::vector<TextLine> lines;
    while (in.left() >= kLineSize) lines.push_back({in.I16(), in.I16(), in.I16(), in.I16()});
    // The last entry only marks the end: a single line of 10 characters has two entries, starting
    // at 0 and 10.
    if (lines.size() < 2 || lines.front().start != 0 || lines.back().start != state.length()) return;
    if (!std::ranges::is_sorted(lines, {}, &TextLine::start)) return;
    state.lines = std::move(lines);
    state.storedLines = state.lineCount();
    state.layoutFrom.reset();
}

void ReadSpans(ByteReader in, TextEditState& state) {
    while (in.left() >= kSpanSize) {
        TextSpan span = {in.I16(), in.I16(), in.U32(), static_cast<SpanKind>(in.U8())};
        in.Skip(1);
        span.start = std::clamp(span.start, 0, state.length());
        span.end = std::clamp(span.end, span.start, state.length());
        // In an empty text a span has nothing to cover, so a style becomes a pending one and other
        // kinds are dropped.
        if (!state.text.empty()) {
            state.spans.push_back(span);
        } else if (span.kind == SpanKind::kStyle) {
            state.pendingStyles.insert(static_cast<int>(span.value));
        }
    }
}

// Goes run by run, as the font of each decides whether its characters are mapped at all.
void MapCharacters(TextEditState& state, int fromPlatform) {
    for (size_t i = 0; i < state.runs.size(); ++i) {
        const TextRun& run = state.runs[i];
        if ((GetFontName(state.StyleOf(run).fontName).flags & kFontMapsCharacters) == 0) continue;
        std::span<char> characters(state.text.begin() + run.start, state.text.begin() + TextRunEnd(state, i));
        GetCharMap().MapCharactersInPlace(characters, fromPlatform, kPlatformWin);
    }
}

void WriteWords(ByteWriter& out, std::initializer_list<int> words) {
    for (int word : words) out.U16(static_cast<uint16_t>(word));
}

// The sizes of the chunks are still 0.
void WriteHead(ByteWriter& out, const TextEditState& state) {
    out.U32(kPackedTextMark);
    for (const Rect& rect : {state.viewRect, state.layoutRect})
        WriteWords(out, {rect.left, rect.top, rect.right, rect.bottom});
    WriteWords(out, {0, state.lineSpacing, static_cast<int>(state.drawMode)});
    // 26 bytes are written by now, so this fills 26 to 41. The sizes of runs and text lie there,
    // which PackTextEdit patches later.
    out.Zeros(kBackgroundAt - out.size());
    out.U32(state.background);
    TextScrollState scroll = state.scroll.value_or(TextScrollState());
    WriteWords(out, {0, state.frameStyle, scroll.belowView, state.scroll.has_value(), scroll.position,
                     state.wantsScrollBar});
    out.Zeros(kPlatformAt - out.size());
    out.U8(kPlatformWin);
    // A trial on a copy: when no character changes, a reader on another platform can skip the
    // mapping.
    std::string mapped = state.text;
    GetCharMap().MapCharactersInPlace(mapped, kPlatformWin, kPlatformMac);
    out.U8((mapped == state.text ? kNeedsNoMapping : 0) | (state.storedMetrics ? kKeepsMetrics : 0));
    out.U16(state.antialiased);
}

void WriteRuns(ByteWriter& out, const TextEditState& state, TextRange range) {
    out.U16(kRunSize);
    // With no characters to pack, the pending styles are merged into one style for a single run at
    // 0. If no equal style is found, packing makes a new one in the state's slot.
    if (range.end == 0 && !state.pendingStyles.empty()) {
        TextStyle style = PendingTextStyle(state);
        int equal = FindEqualStyle(style, state.styleSlot);
        return WriteWords(out, {0, 0, equal != 0 ? equal : NewStyle(style, state.styleSlot), 0});
    }
    // The run at the range's end is written as well: runs at 0, 5 and 9 with the range 3 to 9 give
    // 0, 2 and 6.
    for (size_t i = TextRunAt(state, range.start); i <= TextRunAt(state, range.end); ++i) {
        const TextRun& run = state.runs[i];
        WriteWords(out, {std::max(run.start - range.start, 0), run.raise, run.style, run.flags});
    }
}

void WriteSpans(ByteWriter& out, const TextEditState& state, TextRange range) {
    auto write = [&](const TextSpan& span) {
        WriteWords(out, {std::max(span.start, range.start) - range.start,
                         std::min(span.end, range.end) - range.start});
        out.U32(span.value);
        out.U16(static_cast<uint8_t>(span.kind));
    };
    for (const TextSpan& span : state.spans) {
        if (span.end > range.start && span.start < range.end) write(span);
    }
    // Pending styles go out as spans without length, which ReadSpans turns back into pending ones
    // when the text is empty.
    if (!range.empty()) return;
    for (int style : state.pendingStyles)
        write({range.start, range.end, static_cast<uint32_t>(style), SpanKind::kStyle});
}

}  // namespace

std::optional<TextEditState> UnpackTextContent(std::span<const uint8_t> record, uint16_t styleSlot) {
    std::optional<Chunks> chunks = FindChunks(record);
    ByteReader in(record);
    if (!chunks || in.U32() != kPackedTextMark) return std::nullopt;
    TextEditState state(Rect{in.I16(), in.I16(), in.I16(), in.I16()}, styleSlot);
    state.layoutRect = Rect{in.I16(), in.I16(), in.I16(), in.I16()};
    in.Skip(2);
    state.lineSpacing = in.I16();
    state.drawMode = static_cast<TextDrawMode>(in.U16());
    in.Seek(kBackgroundAt);
    state.background = in.U32() & platform::kWhite;
    in.Skip(2);
    state.frameStyle = std::max<int>(in.I16(), 1);
    int belowView = in.I16();
    bool hasScrollState = in.U16() != 0;
    int position = in.I16();
    state.wantsScrollBar = in.U16() != 0;
    in.Seek(kPlatformAt);
    int writtenOn = in.U8();
    uint8_t flags = in.U8();
    state.antialiased = in.U16() != 0;
    state.foreign = writtenOn != kPlatformWin;
    state.storedMetrics = (flags & kKeepsMetrics) != 0;

    // The length is limited first, since the runs and spans read next are clamped to it and the
    // lines are compared with it.
    std::span<const uint8_t> text = chunks->text.first(std::min<size_t>(chunks->text.size(), kLongestText));
    state.text.assign(text.begin(), text.end());
    if (!ReadRuns(ByteReader(chunks->runs), state)) return std::nullopt;
    // Lines measured on another platform count only if the record keeps its metrics; otherwise
    // they are left for a new layout.
    if (!state.foreign || state.storedMetrics) ReadLines(ByteReader(chunks->lines), state);
    ReadSpans(ByteReader(chunks->spans), state);
    if (state.foreign && (flags & kNeedsNoMapping) == 0) MapCharacters(state, writtenOn);
    if (hasScrollState) AttachTextScroll(state, belowView, position);
    return state;
}

std::optional<TextEditState> UnpackTextToState(std::span<const uint8_t> record, uint16_t styleSlot) {
    std::optional<TextEditState> state = UnpackTextContent(record, styleSlot);
    if (state) static_cast<void>(LayoutTextEdit(*state));  // what is too long ends early
    return state;
}

// Reads with the style slot of the target, because the insertion copies style numbers unchanged. A
// damaged record leaves the state untouched.
bool UnpackTextToEdit(std::span<const uint8_t> record, TextEditState& state) {
    std::optional<TextEditState> source = UnpackTextToState(record, state.styleSlot);
    if (!source) return false;
    TextEditInsertStyled(state, *source);
    static_cast<void>(LayoutTextEdit(state));
    return true;
}

std::optional<std::string_view> TextRecordChunkStart(std::span<const uint8_t> record) {
    std::optional<Chunks> chunks = FindChunks(record);
    if (!chunks) return std::nullopt;
    return std::string_view(reinterpret_cast<const char*>(chunks->text.data()), chunks->text.size());
}

Bytes PackTextEdit(const TextEditState& state, TextRange range) {
    range.start = std::clamp(range.start, 0, state.length());
    range.end = std::clamp(range.end, range.start, state.length());
    ByteWriter out;
    WriteHead(out, state);
    size_t chunkStart = out.size();
    auto endChunk = [&](size_t sizeAt) {
        out.PatchU32(sizeAt, static_cast<uint32_t>(out.size() - chunkStart));
        chunkStart = out.size();
    };
    WriteRuns(out, state, range);
    endChunk(kRunsSizeAt);
    if (range == TextRange{0, state.length()} && !state.layoutFrom) {
        for (const TextLine& line : state.lines)
            WriteWords(out, {line.start, line.top, line.left, line.baseline});
    }
    endChunk(kLinesSizeAt);
    WriteSpans(out, state, range);
    endChunk(kSpansSizeAt);
    out.Text(TextEditRange(state, range));
    endChunk(kTextSizeAt);
    // The padding comes after the size of the text is stored and so doesn't count as text.
    out.Zeros(out.size() % 2);
    return out.Take();
}

void TextEdSwapRecord(ByteSwapper& record) {
    if (record.size() < kHeadSize) return record.Fail();
    uint32_t mark = record.Long(0);
    // From 4 on the pattern covers 16 + 6 + 4 + 16 + 14 + 14 + 2 = 72 bytes, up to the head's end
    // at 76. It skips the platform and the flags, which are single bytes, and four sizes that are
    // swapped one by one below because their values are needed.
    record.Struct(kViewRectAt, "4l 3s 4. 4l 7s 14. s");
    size_t runsSize = record.Long(kRunsSizeAt);
    size_t linesSize = record.Long(kLinesSizeAt);
    size_t spansSize = record.Long(kSpansSizeAt);
    size_t reservedSize = record.Long(kReservedSizeAt);
    if (mark == kOlderMark) {
        // The lowest byte of the mark comes first in native order and last in the other. Older
        // records also get a platform and flags here.
        record.bytes()[record.direction() == SwapDirection::kToNative ? 0 : 3] = kPackedTextMark;
        record.bytes()[kPlatformAt] = kPlatformWin;
        record.bytes()[kFlagsAt] = 0;
    }
    if ((mark != kPackedTextMark && mark != kOlderMark) || reservedSize != 0) return;
    size_t spansAt = kHeadSize + runsSize + linesSize;
    if (spansAt + spansSize > record.size()) return record.Fail();
    record.Shorts(kHeadSize, runsSize / 2);
    record.Shorts(kHeadSize + runsSize, linesSize / 2);
    for (size_t at = spansAt; at + kSpanSize <= spansAt + spansSize; at += kSpanSize) {
        // The kind is a single byte and so can be read in either order, before or after the swap.
        bool keepsValue = record.bytes()[at + kKindInSpan] == static_cast<uint8_t>(SpanKind::kLinkOptions);
        record.Struct(at, keepsValue ? "2s" : "2s l");
    }
}

}  // namespace player
