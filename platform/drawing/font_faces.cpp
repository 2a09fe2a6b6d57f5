#include "platform/drawing/font_faces.h"

#include <fontconfig/fontconfig.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <memory>
#include <set>

#include "platform/system/codepage.h"

namespace platform {
namespace {

// The endings of a family's files: plain, italic, bold, both.
using FileEndings = std::array<const char*, 4>;
// The order counts: ChooseAlias picks by 2 * bold + italic, so bold upright is entry 2,
// "-Bold.ttf", and bold italic is entry 3.
constexpr FileEndings kRegular = {"-Regular.ttf", "-Italic.ttf", "-Bold.ttf", "-BoldItalic.ttf"};

// Asking for the list of installed fonts takes a fifth of the start, so files are first looked for where they
// usually lie. What is not there is found by the family's name.
struct BaseFamily {
    // Searched for in the installed list when no file in the usual folders can be read.
    const char* name;
    // Null skips the search of the folders, so such a family goes straight to the installed list.
    const char* filePrefix = nullptr;
    FileEndings endings = {};
    bool fixedPitch = false;
};
constexpr BaseFamily kSans = {"Liberation Sans", "LiberationSans", kRegular};
constexpr BaseFamily kNarrow = {"Liberation Sans Narrow", "LiberationSansNarrow", kRegular};
constexpr BaseFamily kSerif = {"Liberation Serif", "LiberationSerif", kRegular};
constexpr BaseFamily kMono = {"Liberation Mono", "LiberationMono", kRegular, true};
constexpr BaseFamily kOldStyle = {
    "P052", "P052", {"-Roman.otf", "-Italic.otf", "-Bold.otf", "-BoldItalic.otf"}};
// The bold italic of this family has an ending of its own, so each set of endings is written out
// instead of shared.
constexpr BaseFamily kSchoolbook = {"C059", "C059", {"-Roman.otf", "-Italic.otf", "-Bold.otf", "-BdIta.otf"}};
constexpr BaseFamily kBookman = {"URW Bookman"};
constexpr BaseFamily kChancery = {"Z003"};
constexpr BaseFamily kGeometric = {"URW Gothic"};
constexpr BaseFamily kWideSans = {"DejaVu Sans"};

// Tried from first to last, and the first readable file wins. The path is put together by plain
// joining, so each folder needs its closing slash.
constexpr const char* kBaseFolders[] = {"/usr/share/fonts/truetype/liberation/",
                                        "/usr/share/fonts/truetype/liberation2/",
                                        "/usr/share/fonts/opentype/urw-base35/",
                                        "/usr/share/fonts/liberation-fonts/", "/usr/share/fonts/liberation/"};

// Em, cell height and ascent in pixels. {11, 13, 11} is an em of 11 in a cell of 13 rows, 11 of
// them above the baseline and 2 below.
constexpr BitmapSize kSansSizes[] = {{11, 13, 11}, {13, 16, 13}, {16, 20, 16},
                                     {19, 24, 19}, {24, 29, 23}, {32, 37, 29}};
constexpr BitmapSize kSerifSizes[] = {{11, 13, 10}, {13, 16, 13}, {16, 19, 15},
                                      {19, 21, 16}, {24, 27, 21}, {32, 35, 27}};
constexpr BitmapSize kCourierSizes[] = {{13, 13, 10}, {16, 16, 12}, {20, 20, 15}};
constexpr BitmapSize kSystemSizes[] = {{13, 16, 13}};
constexpr BitmapSize kFixedSystemSizes[] = {{13, 15, 12}};

// The families and size tables that an entry points to are constants of this file, so the span
// that ChooseAlias hands on in a FaceChoice stays valid as long as the program runs.
struct Alias {
    const char* name;
    const BaseFamily* family;
    std::span<const BitmapSize> sizes = {};
    // The least weight the face is drawn with: "System" has 700 here and comes out bold even when
    // 400 is asked for.
    int weight = 400;
    SignOfByte signs = nullptr;
};
// Searched from the top, so the order has no meaning beyond easy reading. "Arial", "Courier New"
// and "Times New Roman" must stay, because AliasOfKind uses what it finds for them without a test
// for null.
const Alias kAliases[] = {
    {"Arial", &kSans},
    {"Arial Narrow", &kNarrow},
    {"Book Antiqua", &kOldStyle},
    {"Bookman Old Style", &kBookman},
    {"Century Gothic", &kGeometric},
    {"Century Schoolbook", &kSchoolbook},
    {"Courier", &kMono, kCourierSizes},
    {"Courier New", &kMono},
    {"Fixedsys", &kMono, kFixedSystemSizes},
    {"Georgia", &kSerif},
    {"Helv", &kSans, kSansSizes},
    {"Helvetica", &kSans},
    {"Liberation Mono", &kMono},
    {"Liberation Sans", &kSans},
    {"Liberation Sans Narrow", &kNarrow},
    {"Liberation Serif", &kSerif},
    {"Lucida Console", &kMono},
    {"Monaco", &kMono},
    {"Monotype Corsiva", &kChancery},
    {"Monotype Sorts", &kWideSans, {}, 400, DingbatsSign},
    {"MS Sans Serif", &kSans, kSansSizes},
    {"MS Serif", &kSerif, kSerifSizes},
    {"New York", &kSerif},
    {"Palatino", &kOldStyle},
    {"Symbol", &kSerif, {}, 400, SymbolSign},
    {"System", &kSans, kSystemSizes, 700},
    {"Terminal", &kMono, kFixedSystemSizes},
    {"Times", &kSerif},
    {"Times New Roman", &kSerif},
    {"Tms Rmn", &kSerif, kSerifSizes},
    {"Verdana", &kWideSans},
    {"Wingdings", &kWideSans, {}, 400, WingdingsSign},
    {"Zapf Dingbats", &kWideSans, {}, 400, DingbatsSign},
    {"ZapfDingbats", &kWideSans, {}, 400, DingbatsSign},
};

bool SameName(std::string_view a, std::string_view b) { return CompareAnsiNoCase(a, b) == 0; }

// What faces for one alphabet are called: "Arial CYR". Where the code page has that alphabet they are the plain ones.
struct AlphabetName {
    int codePage;
    std::string_view ending;
};
constexpr AlphabetName kAlphabetNames[] = {
    {1250, " CE"}, {1251, " CYR"}, {1253, " Greek"}, {1254, " TUR"}, {1257, " Baltic"}};

// Gives a pointer into the table, or null for an unknown name. An ending is dropped only when it
// belongs to the current code page: with 1251 "Arial CYR" is looked up as "Arial", with 1250 it
// stays whole.
const Alias* FindAlias(std::string_view name) {
    for (auto [codePage, ending] : kAlphabetNames) {
        // Where the ending would begin: 9 - 4 = 5 for "Arial CYR". The smaller of the two sizes
        // keeps the subtraction from wrapping when the name is shorter than the ending.
        const size_t plain = name.size() - std::min(ending.size(), name.size());
        if (codePage == CodePage() && SameName(name.substr(plain), ending)) name = name.substr(0, plain);
    }
    const auto* found = std::find_if(std::begin(kAliases), std::end(kAliases),
                                     [name](const Alias& alias) { return SameName(alias.name, name); });
    return found == std::end(kAliases) ? nullptr : found;
}

// What to draw a face with that is neither installed nor known.
const Alias& AliasOfKind(uint8_t pitchAndFamily) {
    constexpr int kFixedPitch = 1, kRoman = 0x10, kModern = 0x30;
    // The family lies in the high four bits and the pitch in the low two. 0x12 gives the roman
    // family and so "Times New Roman", 0x31 gives "Courier New", and 0 gives "Arial".
    int family = pitchAndFamily & 0xF0;
    bool fixed = (pitchAndFamily & 3) == kFixedPitch || family == kModern;
    return *FindAlias(fixed ? "Courier New" : family == kRoman ? "Times New Roman" : "Arial");
}

// One family name of one font file. A file with several names, as in several languages, has an
// entry for each, so that any of them finds it.
struct InstalledFile {
    std::string family;
    std::string file;
    int index = 0;
    int weight = 400;
    int width = 100;
    bool italic = false;
    bool fixedPitch = false;
};

// Fontconfig leaves the value alone when the property is missing or of another type, so the
// default given here survives.
int Number(const FcPattern* pattern, const char* property, int otherwise) {
    int value = otherwise;
    FcPatternGetInteger(pattern, property, 0, &value);
    return value;
}

std::vector<InstalledFile> ReadInstalledFiles() {
    std::vector<InstalledFile> files;
    std::unique_ptr<FcConfig, decltype(&FcConfigDestroy)> config(FcInitLoadConfigAndFonts(), FcConfigDestroy);
    if (config == nullptr) return files;
    // Leaves out bitmap fonts and variable fonts; what remains are outlines with a fixed weight
    // and width.
    std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)> scalable(
        FcPatternBuild(nullptr, FC_SCALABLE, FcTypeBool, FcTrue, FC_VARIABLE, FcTypeBool, FcFalse, nullptr),
        FcPatternDestroy);
    // The patterns in the list carry these properties and no others. One that is read below but
    // not named here would silently get its default.
    std::unique_ptr<FcObjectSet, decltype(&FcObjectSetDestroy)> wanted(
        FcObjectSetBuild(FC_FAMILY, FC_FILE, FC_INDEX, FC_WEIGHT, FC_WIDTH, FC_SLANT, FC_SPACING, nullptr),
        FcObjectSetDestroy);
    std::unique_ptr<FcFontSet, decltype(&FcFontSetDestroy)> fonts(
        FcFontList(config.get(), scalable.get(), wanted.get()), FcFontSetDestroy);
    if (fonts == nullptr) return files;
    auto text = [](const FcChar8* bytes) { return std::string(reinterpret_cast<const char*>(bytes)); };
    for (int i = 0; i < fonts->nfont; ++i) {
        const FcPattern* font = fonts->fonts[i];
        FcChar8* value = nullptr;
        if (FcPatternGetString(font, FC_FILE, 0, &value) != FcResultMatch) continue;
        InstalledFile file;
        file.file = text(value);
        file.index = Number(font, FC_INDEX, 0);
        // Fontconfig has a weight scale of its own, where regular is 80 and bold 200. Turned into
        // 400 and 700 it can be compared with the weight of a request.
        file.weight = FcWeightToOpenType(Number(font, FC_WEIGHT, FC_WEIGHT_REGULAR));
        file.width = Number(font, FC_WIDTH, FC_WIDTH_NORMAL);
        file.italic = Number(font, FC_SLANT, FC_SLANT_ROMAN) != FC_SLANT_ROMAN;
        file.fixedPitch = Number(font, FC_SPACING, FC_PROPORTIONAL) >= FC_MONO;
        for (int n = 0; FcPatternGetString(font, FC_FAMILY, n, &value) == FcResultMatch; ++n) {
            file.family = AnsiFromUtf8(text(value));
            files.push_back(file);
        }
    }
    // File and index settle the order within a family, so the choice between equally near files
    // does not depend on the order in which fontconfig found them.
    std::sort(files.begin(), files.end(), [](const InstalledFile& a, const InstalledFile& b) {
        if (int order = CompareAnsiNoCase(a.family, b.family); order != 0) return order < 0;
        return std::tie(a.file, a.index) < std::tie(b.file, b.index);
    });
    return files;
}

// Read once and not changed afterwards, so pointers into the list stay valid. Fonts installed
// while the program runs are not seen.
const std::vector<InstalledFile>& InstalledFiles() {
    static const std::vector<InstalledFile> files = ReadInstalledFiles();
    return files;
}

// The file of the family that comes nearest in slant, width and weight; null without such a family.
const InstalledFile* FindInstalled(std::string_view family, int weight, bool italic) {
    const InstalledFile* best = nullptr;
    int bestDistance = 0;
    for (const InstalledFile& file : InstalledFiles()) {
        if (!SameName(file.family, family)) continue;
        // A wrong slant costs more than usual differences of weight and width together. For bold
        // italic the upright bold is 10000 away and the regular italic 300, so the italic is
        // taken. A width of 75 adds 250.
        int distance = std::abs(file.weight - weight) + 10 * std::abs(file.width - FC_WIDTH_NORMAL) +
                       (file.italic == italic ? 0 : 10000);
        // On a tie the earlier file in the sorted list stays.
        if (best == nullptr || distance < bestDistance) {
            best = &file;
            bestDistance = distance;
        }
    }
    return best;
}

// Weight and slant become those of the file, which may differ from what was asked for. Name, sizes
// and signs stay as the caller set them.
void TakeFile(FaceChoice& choice, const InstalledFile& file) {
    choice.file = file.file;
    choice.index = file.index;
    choice.weight = file.weight;
    choice.italic = file.italic;
}

FaceChoice ChooseAlias(const Alias& alias, int weight, bool italic) {
    constexpr int kBoldFrom = 600;
    FaceChoice choice;
    choice.name = alias.name;
    choice.sizes = alias.sizes;
    choice.naturalWeight = alias.weight;
    choice.signs = alias.signs;
    // A face of signs gets a second file to look in. Without DejaVu Sans the name stays empty.
    if (alias.signs) {
        if (const InstalledFile* signs = FindInstalled("DejaVu Sans", weight, italic)) {
            choice.moreSigns = signs->file;
        }
    }
    choice.italic = italic;
    // The heavier of the two weights decides: 599 still takes the plain file, 600 the bold one.
    bool bold = std::max(weight, alias.weight) >= kBoldFrom;
    choice.weight = bold ? 700 : 400;
    if (alias.family->filePrefix != nullptr) {
        const char* ending = alias.family->endings[2 * bold + italic];
        for (const char* folder : kBaseFolders) {
            choice.file = std::string(folder) + alias.family->filePrefix + ending;
            if (access(choice.file.c_str(), R_OK) == 0) return choice;
        }
    }
    // The loop above leaves the last path it tried, which could not be read. It must go, as an
    // empty name is the mark for no font at all.
    choice.file.clear();
    for (const char* family : {alias.family->name, "DejaVu Sans"}) {
        if (const InstalledFile* file = FindInstalled(family, choice.weight, italic)) {
            TakeFile(choice, *file);
            return choice;
        }
    }
    // Any font is better than none. Only an empty list leaves the file name empty.
    if (!InstalledFiles().empty()) TakeFile(choice, InstalledFiles().front());
    return choice;
}

struct WideFamily {
    uint8_t charSet;
    const char* name;
    const char* file;  // where it usually lies
};
constexpr const char* kMicroHei = "/usr/share/fonts/truetype/wqy/wqy-microhei.ttc";
constexpr WideFamily kWideFamilies[] = {
    {kJapaneseCharSet, "IPAGothic", "/usr/share/fonts/opentype/ipafont-gothic/ipag.ttf"},
    {kKoreanCharSet, "WenQuanYi Micro Hei", kMicroHei},
    {kTaiwaneseCharSet, "WenQuanYi Micro Hei", kMicroHei},
};

}  // namespace

// Goes by the character set of the system, not by that of a request. The usual path is tried
// first, to spare reading the installed list.
std::string WideCharactersFile() {
    const auto* family = std::ranges::find(kWideFamilies, SystemCharSet(), &WideFamily::charSet);
    if (family == std::end(kWideFamilies)) return {};
    if (access(family->file, R_OK) == 0) return family->file;
    const InstalledFile* file = FindInstalled(family->name, 400, false);
    return file != nullptr ? file->file : std::string();
}

FaceChoice ChooseFace(const FontRequest& request) {
    std::string_view name = request.face;
    if (name.starts_with('@')) name.remove_prefix(1);  // the upright form of a face for vertical writing
    if (name.empty()) return ChooseAlias(AliasOfKind(request.pitchAndFamily), request.weight, request.italic);
    if (const Alias* alias = FindAlias(name)) {
        FaceChoice choice = ChooseAlias(*alias, request.weight, request.italic);
        // ChooseAlias has put in the table's spelling; the caller gets back the name as it was
        // written in the request, with any '@'.
        choice.name = request.face;
        return choice;
    }
    if (const InstalledFile* file = FindInstalled(name, request.weight, request.italic)) {
        FaceChoice choice;
        choice.name = request.face;
        TakeFile(choice, *file);
        return choice;
    }
    // A face that only machines of this code page have.
    FaceChoice wide;
    wide.name = request.face;
    wide.file = WideCharactersFile();
    if (!wide.file.empty()) return wide;
    return ChooseAlias(AliasOfKind(request.pitchAndFamily), request.weight, request.italic);
}

bool IsFaceInstalled(std::string_view face) {
    // The table is asked first, so for an old name the installed list need not be read.
    return FindAlias(face) != nullptr || FindInstalled(face, 400, false) != nullptr;
}

}  // namespace platform
