/*
 * Makes fonts from font files through FreeType and keeps them for later requests. `GetFont` looks
 * for an equal request among the kept fonts, else builds an `OutlineFont`, which settles face,
 * size and metrics in its constructor and makes a glyph when it is first asked for. Fonts share
 * open files through `OpenFace`. A FreeType face has one active size at a time, so each font works
 * through a `SizedFace`, whose `Use` must come before loading glyphs. Where no file opens, a font
 * still has metrics, and glyphs with an advance but no picture.
 */
#include "platform/drawing/font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MODULE_H
#include FT_OUTLINE_H
#include FT_SIZES_H
#include FT_TRUETYPE_TABLES_H

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <unordered_map>

#include "platform/drawing/font_faces.h"
#include "platform/system/codepage.h"

namespace platform {
namespace {

// Larger letters than this are drawn at this size: no screen shows more, and one would fill the memory.
constexpr int kLargestEm = 1024;
constexpr int kUsualCellHeight = 16;
constexpr int kBoldFrom = 600;

using Library = std::shared_ptr<FT_LibraryRec_>;

Library OpenLibrary() {
    FT_Library library = nullptr;
    if (FT_Init_FreeType(&library) != 0) return nullptr;
    // The classic way of fitting outlines to pixels, whatever this machine prefers: crisp small letters.
    FT_UInt version = 35;
    // Has to happen before a face is opened. The result is ignored: if the version is refused,
    // FreeType keeps its default.
    FT_Property_Set(library, "truetype", "interpreter-version", &version);
    return {library, FT_Done_FreeType};
}

// An open font file. It keeps the library, which must outlive it.
struct FaceFile {
    // Stands before `face`, since members are destroyed in reverse order and the face must be
    // closed while the library lives.
    Library library;
    std::string path;
    int index = 0;
    std::unique_ptr<FT_FaceRec_, decltype(&FT_Done_Face)> face{nullptr, FT_Done_Face};
};

// The same path and index share one open file as long as somebody holds it; the list has weak
// pointers and keeps nothing open. Null when the file cannot be opened, and the next call tries
// again.
std::shared_ptr<FaceFile> OpenFace(const std::string& path, int index) {
    static const Library library = OpenLibrary();
    static std::vector<std::weak_ptr<FaceFile>> open;
    std::erase_if(open, [](const auto& file) { return file.expired(); });
    for (const auto& known : open) {
        if (auto file = known.lock(); file->path == path && file->index == index) return file;
    }
    FT_Face face = nullptr;
    if (library == nullptr || FT_New_Face(library.get(), path.c_str(), index, &face) != 0) return nullptr;
    auto file = std::make_shared<FaceFile>();
    file->library = library;
    file->path = path;
    file->index = index;
    file->face.reset(face);
    // FreeType selects a Unicode table by itself where there is one. A face of signs may have only
    // the symbol table, which `CodeOf` recognises by its encoding.
    if (face->charmap == nullptr) FT_Select_Charmap(face, FT_ENCODING_MS_SYMBOL);
    open.push_back(file);
    return file;
}

// An open font file set to one size.
class SizedFace {
 public:
    SizedFace(std::shared_ptr<FaceFile> file, int emWidth, int emHeight) : file_(std::move(file)) {
        FT_Size size = nullptr;
        if (file_ == nullptr || FT_New_Size(file_->face.get(), &size) != 0) return;
        size_.reset(size);
        // `FT_Set_Pixel_Sizes` changes the active size, so without this line it would resize
        // another font that uses the same file.
        FT_Activate_Size(size);
        FT_Set_Pixel_Sizes(file_->face.get(), static_cast<FT_UInt>(emWidth), static_cast<FT_UInt>(emHeight));
    }

    // Null when there is none. Other sizes of the same file may have been at work since the last call.
    FT_Face Use() const {
        if (size_ == nullptr) return nullptr;
        FT_Activate_Size(size_.get());
        return file_->face.get();
    }

 private:
    // Stands before `size_`, so that the size is given back before the face can be closed.
    std::shared_ptr<FaceFile> file_;
    std::unique_ptr<FT_SizeRec_, decltype(&FT_Done_Size)> size_{nullptr, FT_Done_Size};
};

// The size to draw at, and the measures of the cell that belong to it.
struct CellSize {
    int em = 0;
    int ascent = 0;
    int descent = 0;
};

// An old bitmap face has a few sizes and whole multiples of them; the largest that does not pass what is
// asked is taken, or the smallest.
CellSize ChooseBitmapSize(std::span<const BitmapSize> sizes, int height) {
    // A negative height asks for an em, a positive one for a whole cell, 0 for the usual cell.
    // `sizes` must not be empty, and no measure may be 0, because it is divided by.
    int asked = height == 0 ? kUsualCellHeight : std::abs(height);
    const BitmapSize* best = &sizes.front();
    int bestFactor = 1;
    int bestMeasure = 0;
    for (const BitmapSize& size : sizes) {
        int measure = height < 0 ? size.em : size.height;
        int factor = std::min(asked, kLargestEm) / measure;
        // With 40 asked and heights of 13, 16 and 20, the products are 39, 32 and 40, so 20 is
        // doubled. Of equal products the smaller factor wins: for 32, a size of 32 beats 16 taken
        // twice.
        if (factor * measure > bestMeasure || (factor * measure == bestMeasure && factor < bestFactor)) {
            best = &size;
            bestFactor = factor;
            bestMeasure = factor * measure;
        }
    }
    // When all sizes are too large, the factor is 0 and the first in the list was kept. It is the
    // smallest only if the list is in ascending order.
    bestFactor = std::max(bestFactor, 1);
    return {best->em * bestFactor, best->ascent * bestFactor, (best->height - best->ascent) * bestFactor};
}

// Shares of the em square, as the font file gives them.
struct Proportions {
    double ascent = 0.9;
    double descent = 0.2;
    double averageWidth = 0.5;
};

Proportions ReadProportions(FT_Face face) {
    Proportions shares;
    if (face == nullptr || face->units_per_EM == 0) return shares;
    double unit = face->units_per_EM;
    // `descender` is negative below the baseline, hence the sign. Half of the widest advance
    // serves as the average width unless the OS/2 table has one.
    shares = {face->ascender / unit, -face->descender / unit, face->max_advance_width / unit / 2};
    const auto* os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
    if (os2 != nullptr && os2->usWinAscent + os2->usWinDescent > 0) {
        shares.ascent = os2->usWinAscent / unit;
        // The field is unsigned but taken as signed: 0xFF38 counts as -200, not as 65336.
        shares.descent = static_cast<int16_t>(os2->usWinDescent) / unit;
    }
    if (os2 != nullptr && os2->xAvgCharWidth > 0) shares.averageWidth = os2->xAvgCharWidth / unit;
    return shares;
}

CellSize ChooseOutlineSize(const Proportions& shares, int height) {
    auto cellOf = [&shares](int em) {
        return CellSize{em, static_cast<int>(std::ceil(shares.ascent * em)),
                        static_cast<int>(std::ceil(shares.descent * em))};
    };
    if (height < 0) return cellOf(std::min(-height, kLargestEm));
    int asked = std::min(height == 0 ? kUsualCellHeight : height, 2 * kLargestEm);
    // The first guess can be too large, because ascent and descent are each rounded up. With
    // shares of 0.9 and 0.2 and 18 asked, em 16 gives 15 + 4 = 19, and the loop goes down to 15
    // with 14 + 3 = 17. The bound of 0.1 prevents a division by zero.
    int em =
        std::clamp(static_cast<int>(asked / std::max(shares.ascent + shares.descent, 0.1)), 1, kLargestEm);
    CellSize cell = cellOf(em);
    while (em > 1 && cell.ascent + cell.descent > asked) cell = cellOf(--em);
    return cell;
}

// The lowest bit marks proportional faces, not fixed ones. A fixed outline face gives 0x36, a
// proportional one without serifs 0x27.
uint8_t PitchAndFamily(FT_Face face, bool fixedPitch, bool outline) {
    constexpr uint8_t kProportional = 1, kOutline = 2 | 4, kRoman = 0x10, kSwiss = 0x20, kModern = 0x30;
    uint8_t value = outline ? kOutline : 0;
    if (fixedPitch) return value | kModern;
    value |= kProportional;
    const auto* os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
    constexpr int kLatinText = 2, kFirstSansSerif = 11;
    if (os2 == nullptr || os2->panose[0] != kLatinText) return value;
    return value | (os2->panose[1] >= kFirstSansSerif ? kSwiss : kRoman);
}

// Adds the picture to itself, one column further right: bold, for faces that have no bold file.
void Embolden(Glyph& glyph) {
    // Comes before the test for an empty picture, so that a space grows as well.
    ++glyph.advance;
    if (glyph.width == 0) return;
    auto from = static_cast<size_t>(glyph.width);
    auto to = from + 1;
    std::vector<uint8_t> bold(to * static_cast<size_t>(glyph.height));
    for (size_t row = 0; row < static_cast<size_t>(glyph.height); ++row) {
        for (size_t x = 0; x < from; ++x) {
            uint8_t ink = glyph.coverage[row * from + x];
            // Column `x` already holds the ink of its left neighbour, so the stronger of the two
            // stays: 0, 255, 0 becomes 0, 255, 255, 0.
            bold[row * to + x] = std::max(bold[row * to + x], ink);
            bold[row * to + x + 1] = ink;
        }
    }
    glyph.coverage = std::move(bold);
    ++glyph.width;
}

// Other pixel formats leave the glyph without a picture. The rows of `coverage` follow one another
// without padding, which `Embolden` counts on.
void TakeBitmap(Glyph& glyph, const FT_GlyphSlot slot) {
    const FT_Bitmap& bitmap = slot->bitmap;
    if (bitmap.pixel_mode != FT_PIXEL_MODE_MONO && bitmap.pixel_mode != FT_PIXEL_MODE_GRAY) return;
    glyph.left = slot->bitmap_left;
    glyph.top = slot->bitmap_top;
    glyph.width = static_cast<int>(bitmap.width);
    glyph.height = static_cast<int>(bitmap.rows);
    glyph.coverage.reserve(size_t{bitmap.width} * bitmap.rows);
    for (int y = 0; y < glyph.height; ++y) {
        const uint8_t* row = bitmap.buffer + static_cast<ptrdiff_t>(y) * bitmap.pitch;
        for (unsigned x = 0; x < bitmap.width; ++x) {
            bool grey = bitmap.pixel_mode == FT_PIXEL_MODE_GRAY;
            // In rows of single bits the highest bit is leftmost: column 10 is bit 0x20 of byte 1.
            glyph.coverage.push_back(grey ? row[x] : (row[x / 8] & (0x80 >> x % 8)) != 0 ? 255 : 0);
        }
    }
}

// A font at one size. Pictures are made when first asked for and stay as long as the font.
class OutlineFont final : public Font {
 public:
    explicit OutlineFont(const FontRequest& request) : request_(request), choice_(ChooseFace(request)) {
        std::shared_ptr<FaceFile> file = OpenFace(choice_.file, choice_.index);
        FT_Face face = file == nullptr ? nullptr : file->face.get();
        Proportions shares = ReadProportions(face);
        CellSize cell = choice_.sizes.empty() ? ChooseOutlineSize(shares, request.height)
                                              : ChooseBitmapSize(choice_.sizes, request.height);
        emWidth_ = emHeight_ = cell.em;
        if (request.width != 0) {
            // The width asked for is that of an average letter: 8 at a share of 0.5 needs an em 16
            // wide. The height of the em stays as chosen.
            double stretched = std::abs(request.width) / std::max(shares.averageWidth, 0.01);
            emWidth_ = static_cast<int>(std::clamp(stretched, 1.0, double{kLargestEm}));
        }
        // A face of fixed sizes with a natural weight of 700 is emboldened only for requests above
        // 700. For an outline face 600 is enough, provided that the chosen weight is below 600 or
        // the natural one is not.
        bool wantsBold = choice_.sizes.empty() ? request.weight >= kBoldFrom
                                               : request.weight > std::max(choice_.naturalWeight, kBoldFrom);
        emboldens_ = wantsBold && (choice_.weight < kBoldFrom || choice_.naturalWeight >= kBoldFrom);
        slants_ = request.italic && !choice_.italic;
        FillMetrics(face, cell, shares);
        faces_.emplace_back(std::move(file), emWidth_, cell.em);
        if (!choice_.moreSigns.empty()) {
            faces_.emplace_back(OpenFace(choice_.moreSigns, 0), emWidth_, cell.em);
        }
    }

    const FontRequest& request() const override { return request_; }
    const FontMetrics& metrics() const override { return metrics_; }
    const std::string& faceName() const override { return choice_.name; }
    int Advance(AnsiCharacter character) const override {
        if (character > 0xFF) return GlyphOf(character).advance;
        const auto& glyph = glyphs_[character];
        return glyph ? glyph->advance : GlyphOf(character).advance;
    }
    // The room before the picture, the picture and the room behind it add up to the advance. The
    // last is negative when the picture reaches beyond the advance.
    CharWidths Widths(AnsiCharacter character) const override {
        const Glyph& glyph = GlyphOf(character);
        return {glyph.left, glyph.width, glyph.advance - glyph.left - glyph.width};
    }
    // The reference holds as long as the font: each glyph has an allocation of its own, so a
    // growing map does not move it.
    const Glyph& GlyphOf(AnsiCharacter character) const override {
        auto& glyph = character > 0xFF ? wideGlyphs_[character] : glyphs_[character];
        if (!glyph) glyph = MakeGlyph(character);
        return *glyph;
    }

 private:
    void FillMetrics(FT_Face face, const CellSize& cell, const Proportions& shares) {
        constexpr uint8_t kSymbolCharSet = 2;
        metrics_.ascent = cell.ascent;
        metrics_.descent = cell.descent;
        metrics_.height = cell.ascent + cell.descent;
        metrics_.internalLeading = std::max(metrics_.height - cell.em, 0);
        metrics_.averageWidth = std::max(static_cast<int>(std::lround(shares.averageWidth * emWidth_)), 1);
        metrics_.maximumWidth = 2 * metrics_.averageWidth;
        metrics_.weight = std::max(request_.weight, choice_.naturalWeight);
        metrics_.charSet = choice_.signs ? kSymbolCharSet : request_.charSet;
        metrics_.outline = choice_.sizes.empty();
        // These two stand when the face is missing or has no em units, and are replaced below
        // otherwise.
        metrics_.designAscent = cell.ascent;
        metrics_.designDescent = cell.descent;
        // Rounds a sixteenth of the em: 16 gives 1, 24 gives 2.
        metrics_.lineThickness = std::max((cell.em + 8) / 16, 1);
        metrics_.underlineTop = std::max(std::min(cell.em / 9, cell.descent - metrics_.lineThickness), 1);
        metrics_.strikeOutTop = cell.em / 4 + metrics_.lineThickness;
        if (face == nullptr || face->units_per_EM == 0) return;
        // Widths are scaled by `emWidth_`, heights by the em of the cell. At 16 pixels, 1500 of
        // 2048 units are 11.7, so 12.
        auto pixels = [face](int units, int em) {
            return static_cast<int>(std::lround(static_cast<double>(units) * em / face->units_per_EM));
        };
        metrics_.fixedPitch = FT_IS_FIXED_WIDTH(face) != 0;
        metrics_.pitchAndFamily = PitchAndFamily(face, metrics_.fixedPitch, metrics_.outline);
        metrics_.maximumWidth = std::max(pixels(face->bbox.xMax, emWidth_), metrics_.averageWidth);
        metrics_.designAscent = pixels(face->ascender, cell.em);
        metrics_.designDescent = pixels(-face->descender, cell.em);
        // With a line distance of 2400 units, an ascender of 1900 and a descender of -400, the gap
        // is 100 units.
        metrics_.designLineGap =
            std::max(pixels(face->height - face->ascender + face->descender, cell.em), 0);
        if (metrics_.outline) {
            metrics_.externalLeading = std::max(
                metrics_.designAscent + metrics_.designDescent + metrics_.designLineGap - metrics_.height, 0);
        }
    }

    // A failure on the way still yields a glyph, with the advance known by then; at first that is
    // the average width, so `FillMetrics` must have run.
    std::unique_ptr<Glyph> MakeGlyph(AnsiCharacter character) const {
        auto glyph = std::make_unique<Glyph>();
        glyph->advance = metrics_.averageWidth;
        // Control characters have no picture; they take the room of a blank.
        bool blank = character < 0x20 || character == 0x7F;
        FT_Face face = nullptr;
        FT_UInt index = 0;
        // Keeps `face` even if it lacks the character. If nothing better turns up, index 0 is
        // loaded, the face's sign for missing characters.
        auto lookIn = [&](const SizedFace& candidate) {
            FT_Face next = candidate.Use();
            if (next == nullptr) return;
            face = next;
            index = FT_Get_Char_Index(face, CodeOf(face, blank ? ' ' : character));
        };
        // Characters of two bytes skip this loop and are looked up in the wide face alone.
        for (auto candidate = faces_.begin(); candidate != faces_.end() && index == 0 && character <= 0xFF;) {
            lookIn(*candidate++);
        }
        // What the code page has beyond this face's letters comes from one face for all, in one plain form.
        bool isPlain = index == 0 && HasWideCharacters();
        if (isPlain) lookIn(WideFace());
        if (face == nullptr) return glyph;
        // The advance is always that of the plain form, so that smoothing never moves a line break.
        if (FT_Load_Glyph(face, index, FT_LOAD_TARGET_MONO) != 0) return glyph;
        // The advance comes in 64ths of a pixel and is rounded: 480 is 7.5 pixels, and (480 + 32)
        // >> 6 gives 8.
        glyph->advance = static_cast<int>((face->glyph->advance.x + 32) >> 6);
        if (blank) return glyph;
        // This load replaces the one before, whose advance has already been taken.
        if (request_.smooth && FT_Load_Glyph(face, index, FT_LOAD_TARGET_NORMAL) != 0) return glyph;
        // `slants_` and `emboldens_` were settled for the chosen face, so for the wide one the
        // request decides. Slanting must precede rendering, which turns the outline into a bitmap.
        if ((isPlain ? request_.italic : slants_) && face->glyph->format == FT_GLYPH_FORMAT_OUTLINE) {
            constexpr FT_Fixed kOne = 0x10000, kSlant = 0x3600;
            // Moves a point right by 0x3600 / 0x10000, about 0.21, of its height: 10 pixels up
            // means about 2 to the right.
            FT_Matrix slant = {kOne, kSlant, 0, kOne};
            FT_Outline_Transform(&face->glyph->outline, &slant);
        }
        FT_Render_Mode mode = request_.smooth ? FT_RENDER_MODE_NORMAL : FT_RENDER_MODE_MONO;
        if (FT_Render_Glyph(face->glyph, mode) == 0) TakeBitmap(*glyph, face->glyph);
        if (isPlain ? request_.weight >= kBoldFrom : emboldens_) Embolden(*glyph);
        return glyph;
    }

    // Opened for the first character that needs it. A failure is kept too, as a face whose `Use`
    // gives null.
    const SizedFace& WideFace() const {
        if (!wideFace_) wideFace_.emplace(OpenFace(WideCharactersFile(), 0), emWidth_, emHeight_);
        return *wideFace_;
    }

    FT_ULong CodeOf(FT_Face face, AnsiCharacter character) const {
        constexpr FT_ULong kOwnSigns = 0xF000;  // where faces of signs keep their characters
        if (character > 0xFF) return UnicodeFromAnsi(character);
        if (choice_.signs) return choice_.signs(static_cast<uint8_t>(character));
        if (face->charmap != nullptr && face->charmap->encoding == FT_ENCODING_MS_SYMBOL) {
            // The letter 0x41 is looked up as 0xF041. The test goes by the face passed in, since
            // the files of one font can differ in their tables.
            return kOwnSigns + character;
        }
        return UnicodeFromAnsi(character);
    }

    FontRequest request_;
    FaceChoice choice_;
    FontMetrics metrics_;
    int emWidth_ = 0;
    int emHeight_ = 0;
    bool emboldens_ = false;
    bool slants_ = false;
    std::vector<SizedFace> faces_;  // a character is taken from the first that has it
    mutable std::optional<SizedFace> wideFace_;
    mutable std::array<std::unique_ptr<Glyph>, 256> glyphs_;
    mutable std::unordered_map<AnsiCharacter, std::unique_ptr<Glyph>> wideGlyphs_;  // of two bytes
};

}  // namespace

std::shared_ptr<const Font> GetFont(const FontRequest& request) {
    constexpr size_t kKeptFonts = 64;
    static std::vector<std::shared_ptr<const Font>> fonts;  // the last used one at the end
    auto found = std::find_if(fonts.rbegin(), fonts.rend(),
                              [&request](const auto& font) { return font->request() == request; });
    if (found != fonts.rend()) {
        // `base()` points one behind the font found. If B is found in A, B, C, D, the order
        // becomes A, C, D, B.
        std::rotate(found.base() - 1, found.base(), fonts.end());
        return fonts.back();
    }
    if (fonts.size() >= kKeptFonts) {
        // A count of 1 means that only this list holds the font. Of those the one unused for
        // longest goes; when all are held elsewhere, the list grows beyond its limit.
        auto unused =
            std::find_if(fonts.begin(), fonts.end(), [](const auto& font) { return font.use_count() == 1; });
        if (unused != fonts.end()) fonts.erase(unused);
    }
    fonts.push_back(std::make_shared<OutlineFont>(request));
    return fonts.back();
}

// `which` is the index into `kFaces`, so that table must keep the order of `StockFont`. The array
// holds its fonts for good, which keeps their count above 1 and stops the other `GetFont` from
// dropping them.
std::shared_ptr<const Font> GetFont(StockFont which) {
    struct StockFace {
        const char* face;
        int height;
    };
    constexpr StockFace kFaces[] = {{"System", 16}, {"Fixedsys", 15}, {"MS Sans Serif", 13}, {"Courier", 13}};
    static std::array<std::shared_ptr<const Font>, std::size(kFaces)> fonts;
    auto number = static_cast<size_t>(which);
    if (fonts[number] == nullptr) {
        FontRequest request;
        request.face = kFaces[number].face;
        request.height = kFaces[number].height;
        fonts[number] = GetFont(request);
    }
    return fonts[number];
}

}  // namespace platform
