/*
 * Turns the drawing lines of a piece's text into records of the icon's picture. PictureWords walks
 * through a line, the reading function gathers geometry and style from it, and a PictureWriter on
 * the icon's record adds the result, the style before the shape that uses it. Each line makes its
 * own writer on the same record, so lines and records keep one order. Bitmaps go a longer way:
 * TakeBitmap loads or draws them, further words mask or convert them, and AddBitmap stores image
 * and mask inside the picture or in a separate record.
 */
#include "tools/piece/picture_lines.h"

#include <algorithm>

#include "platform/drawing/art.h"
#include "platform/drawing/pixels.h"
#include "player/display/drawing/dib_tools.h"
#include "player/store/records/record_types.h"
#include "tools/piece/picture_words.h"
#include "tools/piece/picture_writer.h"

namespace piece {

using namespace player;
using platform::DibView;
using platform::Surface;

namespace {

// The icon's first drawing line creates the record here; ReadWordIndex fails if none exists yet.
PictureWriter WriterOf(Making& making, const Icon& icon) {
    FileRecord& record = making.piece.records[icon.number];
    record.type = kPictureRecord;
    return PictureWriter(record.bytes);
}

Bitmap BitmapOfArt(const Statement& statement) {
    std::string legend;
    std::string rows;
    // Legend lines have " = " behind one character, as in `o = FF0000`. They may stand among the
    // rows, but ReadArt gets them first, then an empty line, then the rows.
    for (const Line& line : statement.line().block)
        (line.text.find(" = ") == 1 ? legend : rows) += line.text + '\n';
    std::optional<platform::Art> art = platform::ReadArt(legend + '\n' + rows);
    if (!art) statement.Fail("the lines below it are no picture");
    Surface& picture = art->picture;
    picture.colors()[0] = platform::kWhite;
    Bitmap bitmap{MakeDib(picture, 8), {}};
    // The image is already packed with its real colours. Now all colours but 0 turn black, so
    // white marks only colour 0, and pixels drawn in a real white are not taken for `none`.
    if (legend.find("= none") != std::string::npos) {
        std::ranges::fill(picture.colors().subspan(1), platform::kBlack);
        bitmap.mask = MakeTransparentMask2(*platform::ParseDib(MakeDib(picture, 8)), platform::kWhite);
    }
    return bitmap;
}

// Where the mask lets through, an image must be white.
void WhitenOutsideMask(Bitmap& bitmap) {
    Surface picture = Unpacked(bitmap.View());
    // Merge paint ORs the inverted mask into the picture: black mask pixels turn it white, white
    // ones leave it as it is.
    Canvas(picture).Blt(picture.bounds(), *bitmap.mask, {}, platform::kMergePaint);
    // Up to 8 bits the depth stays; anything deeper is packed with 24.
    bitmap.packed = MakeDib(picture, bitmap.View().bitsPerPixel <= 8 ? bitmap.View().bitsPerPixel : 24);
}

// Header and rows without the colours.
Bytes ImageOf(const DibView& dib) {
    ByteWriter image;
    image.U32(kDibHeaderSize);
    image.I32(dib.width);
    // A negative height says that the rows run from the top down.
    image.I32(dib.topDown ? -dib.height : dib.height);
    image.U16(1);
    image.U16(static_cast<uint16_t>(dib.bitsPerPixel));
    image.U32(static_cast<uint32_t>(dib.packing));
    image.U32(static_cast<uint32_t>(dib.bits.size()));
    // Resolution and colour counts, which fill the Windows bitmap header up to its 40 bytes.
    image.Zeros(16);
    image.Raw(dib.bits);
    return image.Take();
}

void AddBitmap(Making& making, PictureWriter& writer, const Bitmap& bitmap, const Rect& source,
               const Rect& destination, bool apart) {
    const DibView dib = bitmap.View();
    // ImageOf leaves the colours out, so they must enter the stream before the bitmap's record.
    if (dib.bitsPerPixel != 24) writer.SetColorTable(dib.colors);
    ByteWriter parts;
    parts.Raw(ImageOf(dib));
    // The mask lies directly behind the image, so the image's size is its offset.
    const auto maskAt = static_cast<int32_t>(parts.size());
    if (bitmap.mask) parts.Raw(MakeDib(*bitmap.mask, 1));

    constexpr int32_t kSpareHeadBytes = 20;
    ByteWriter fields;
    fields.U32(0);
    if (apart) fields.U32(making.AddRecord(kBitmapRecord, parts.bytes()));
    WriteRect(fields, source);
    WriteRect(fields, destination);
    if (apart) {
        fields.Zeros(12);
        // Offsets count from the start of the separate record, and -1 stands for no mask.
        fields.I32(bitmap.mask ? maskAt : -1);
        fields.Zeros(8 + kSpareHeadBytes);  // the image comes first, and there is no mask for hit tests
    } else {
        fields.Zeros(4);
        // Here each offset counts from the end of its own field, and 0 stands for no mask. With an
        // image of 100 bytes the mask's is 4 + 20 + 100 = 124, where the 4 are the image's offset
        // field and the 20 the spare bytes; the image's own is 20.
        fields.I32(bitmap.mask ? 4 + kSpareHeadBytes + maskAt : 0);
        fields.I32(kSpareHeadBytes);
        fields.Zeros(kSpareHeadBytes);
        fields.Raw(parts.bytes());
    }
    writer.Add(apart ? kPigDibRef : kPigDibInline, fields.bytes(), destination);
}

}  // namespace

Surface Unpacked(const DibView& dib) {
    Surface picture(dib.width, dib.height, 32);
    Canvas(picture).DrawDib(picture.bounds(), dib, picture.bounds());
    return picture;
}

// An unknown name, a missing file reader and unreadable bytes all end in the one failure at the
// end. That check also lets Bitmap::View dereference its parse result.
Bitmap TakeBitmap(const Statement& statement, PictureWords& words, const DataNames& names) {
    constexpr size_t kFileHeaderSize = 14;
    std::optional<Bytes> bytes;
    if (words.Take("data")) {
        if (auto found = names.data.find(words.TakeText()); found != names.data.end()) bytes = found->second;
    } else if (!words.NextIs(Token::Kind::kText)) {
        return BitmapOfArt(statement);
    } else if (names.readFile) {
        bytes = names.readFile(words.TakeText());
    }
    // A .bmp file has a 14-byte file header that begins with "BM"; without it, a packed bitmap
    // remains.
    if (bytes && bytes->size() > kFileHeaderSize && (*bytes)[0] == 'B' && (*bytes)[1] == 'M')
        bytes->erase(bytes->begin(), bytes->begin() + kFileHeaderSize);
    if (!bytes || !platform::ParseDib(*bytes)) statement.Fail("cannot read this bitmap");
    return {std::move(*bytes), {}};
}

// Moves on only after a match, so callers can try one word after another.
bool PictureWords::Take(std::string_view word) {
    if (!statement_.Is(next_, word)) return false;
    ++next_;
    return true;
}

void PictureWords::FailAtNext() const { statement_.Fail("what is \"" + statement_.At(next_).text + "\"?"); }

template <class Names>
auto PictureWords::TakeNamed(const Names& names) {
    for (const auto& [word, value] : names) {
        if (Take(word)) return value;
    }
    FailAtNext();
}

// Braces evaluate their parts from left to right, so the numbers are taken in the order of the
// text. Parentheses would not promise that.
Point PictureWords::TakePoint() { return Point{TakeNumber(), TakeNumber()}; }
Rect PictureWords::TakeRect() { return Rect{TakeNumber(), TakeNumber(), TakeNumber(), TakeNumber()}; }

Color PictureWords::TakeColor() {
    if (!NextIs(Token::Kind::kNumber)) return TakeNamed(kColorWords);
    // Read directly, because TakeNumber cuts to 16 bits and 0x2040C0 would lose its red.
    return platform::ColorOfTrueValue(static_cast<uint32_t>(statement_.At(next_++).number));
}

bool PictureWords::TakeStyle(DrawStyle& style) {
    if (Take("fill")) {
        style.fillOn = true;
        style.fillForeground = TakeColor();
        // A fill drops the outline unless `pen` or `width` came before it; one that comes later
        // turns it on again. So `fill red pen black` and `pen black fill red` mean the same.
        style.penOn = penNamed_;
    } else if (Take("ground")) {
        style.fillBackground = TakeColor();
    } else if (Take("pattern")) {
        if (NextIs(Token::Kind::kNumber)) {
            for (uint8_t& row : style.fillPattern) row = static_cast<uint8_t>(TakeNumber());
        } else {
            style.fillPattern = TakeNamed(kPatternWords);
        }
    } else if (Take("pen")) {
        style.penOn = penNamed_ = true;
        style.penColor = TakeColor();
    } else if (Take("width")) {
        style.penOn = penNamed_ = true;
        // One number serves both directions; a second one sets the height alone.
        style.penWidth = style.penHeight = static_cast<int16_t>(TakeNumber());
        if (NextIs(Token::Kind::kNumber)) style.penHeight = static_cast<int16_t>(TakeNumber());
    } else if (Take("arrow")) {
        style.lineEnds = TakeNamed(kArrowWords);
    } else if (Take("ink")) {
        style.mode = NextIs(Token::Kind::kNumber) ? static_cast<InkMode>(TakeNumber()) : TakeNamed(kInkWords);
    } else {
        return false;
    }
    return true;
}

// The line's word must be in kRecordWords, as the search result is used unchecked. "rectangle"
// finds the plain one first, and `corners` changes it to the rounded one.
void ReadShape(const Statement& statement, Icon& icon, Making& making) {
    auto opcode = static_cast<PigOpcode>(
        std::ranges::find(kRecordWords, statement.Word(), &PictureWord<uint16_t>::first)->second);
    PictureWords words(statement);
    std::vector<Point> points = {words.TakePoint(), words.TakePoint()};
    while (opcode == kPigPolygon && words.NextIs(Token::Kind::kNumber)) points.push_back(words.TakePoint());

    DrawStyle style = {.mode = InkMode::kMatted, .fillOn = false};
    const bool isSector = opcode == kPigPie || opcode == kPigArc;
    Point corners;
    Point from;
    Point to;
    bool open = false;
    while (!words.atEnd()) {
        if (opcode == kPigRect && words.Take("corners")) {
            opcode = kPigRoundRect;
            corners = words.TakePoint();
        } else if (isSector && words.Take("from")) {
            from = words.TakePoint();
        } else if (isSector && words.Take("to")) {
            to = words.TakePoint();
        } else if (opcode == kPigPolygon && words.Take("open")) {
            open = true;
        } else if (!words.TakeStyle(style)) {
            words.FailAtNext();
        }
    }

    Rect area = RectFromPoints(points[0], points[1]);
    PictureWriter writer = WriterOf(making, icon);
    ByteWriter fields;
    if (opcode == kPigLine || opcode == kPigPolygon) {
        // The points alone do not cover what is drawn, so the area grows around each by the pen,
        // at least 1, and by arrowheads.
        const int pen = std::max<int>({style.penWidth, style.penHeight, 1});
        for (Point point : points)
            area = Union(area, LineObjectBounds(point, point, pen, style.lineEnds != kNoArrows));
    }
    if (opcode == kPigPolygon) {
        writer.SetClosesPolygons(!open);
        WriteRect(fields, area);
        fields.U16(static_cast<uint16_t>(points.size()));
    }
    // These follow the two points of the rectangle; ShapeWords expects them at offsets 10 and 14.
    if (opcode == kPigRoundRect) points.push_back(corners);
    if (isSector) points.insert(points.end(), {from, to});
    // Points are written as given, not sorted like `area`, so a line keeps its direction and its
    // arrow the right end.
    for (Point point : points) WritePoint(fields, point);
    writer.SetStyle(style);
    writer.Add(opcode, fields.bytes(), area);
}

// `mask`, `matte` and `bits` act at once on the bitmap as it then is, so their order counts. `at`,
// `size` and `part` are only noted and used after the loop.
void ReadBitmap(const Statement& statement, Icon& icon, Making& making) {
    PictureWords words(statement);
    Bitmap bitmap = TakeBitmap(statement, words, making.names);
    if (bitmap.View().wideGreen) bitmap.packed = MakeDib(Unpacked(bitmap.View()), 24);
    DrawStyle style = {.mode = InkMode::kMatted};
    // The bitmap's own two colours are the start values; `ground` and `fill` behind it replace
    // them.
    if (const DibView dib = bitmap.View(); dib.bitsPerPixel == 1) {
        style.fillBackground = dib.colors[0];
        style.fillForeground = dib.colors[1];
    }
    Rect source(0, 0, bitmap.View().width, bitmap.View().height);
    Point at;
    std::optional<Point> size;
    bool apart = false;
    while (!words.atEnd()) {
        if (words.Take("at")) {
            at = words.TakePoint();
        } else if (words.Take("size")) {
            size = words.TakePoint();
        } else if (words.Take("part")) {
            source = words.TakeRect();
        } else if (words.Take("mask")) {
            bitmap.mask = MakeTransparentMask2(bitmap.View(), words.TakeColor());
            WhitenOutsideMask(bitmap);
        } else if (words.Take("matte")) {
            bitmap.mask = MakeTransparentMask(bitmap.View(), words.TakeColor());
            // There may be no mask, and WhitenOutsideMask dereferences it.
            if (bitmap.mask) WhitenOutsideMask(bitmap);
        } else if (words.Take("bits")) {
            bitmap.packed = MakeDib(Unpacked(bitmap.View()), words.TakeNumber());
        } else if (words.Take("apart")) {
            apart = true;
        } else if (!words.TakeStyle(style)) {
            words.FailAtNext();
        }
    }
    // Without `size` the part keeps its own size: `part 10,10 40,30 at 20,20` is 30 by 20 and ends
    // at 50,40.
    const Point corner = at + size.value_or(Point(source.width(), source.height()));
    PictureWriter writer = WriterOf(making, icon);
    writer.SetStyle(style);
    AddBitmap(making, writer, bitmap, source, {at.x, at.y, corner.x, corner.y}, apart);
}

void ReadPictureFrame(const Statement& statement, Icon& icon, Making& making) {
    WriterOf(making, icon).SetFrame(PictureWords(statement).TakeRect());
}

void AddPictureItem(Making& making, const Icon& icon, const PictureItem& item) {
    ByteWriter fields;
    WriteRect(fields, item.rect);
    if (item.opcode == kPigMedia) {
        fields.U16(item.hasSource);
        WriteRect(fields, item.source);
        // The zeros fill up the fixed fields of a media record, so that the body starts at a
        // constant place.
        fields.Zeros(PigHeadOf(kPigMedia).size - 6 - fields.size());
    }
    fields.Raw(item.body);
    PictureWriter writer = WriterOf(making, icon);
    writer.SetStyle(item.style);
    writer.Add(static_cast<PigOpcode>(item.opcode), fields.bytes(), item.rect);
}

}  // namespace piece
