/*
 * Translates between stored numbers and the words of a piece's text, in both directions. Settings,
 * items and enum values come from .inc rows that macros turn into one table, built at first use;
 * icon types, response kinds, record types and transitions have tables of their own. OwnersOf says
 * what an icon is as a set of bits, and the Find functions use that set to choose among rows that
 * may share a word or an id.
 */
#include "tools/piece/stored_names.h"

#include <algorithm>
#include <cctype>
#include <sstream>
#include <vector>

#include "player/display/transitions/effects.h"

namespace piece {
namespace {

using namespace player;

struct EnumText {
    std::string_view type;
    std::string_view values;  // as they are declared: "kOnce, kAllPaths = 2, kFixed"
};

struct Names {
    std::vector<EnumText> enums;
    std::vector<SettingName> settings;
    std::vector<ItemName> items;

    // The macros must be defined before the two .inc files are included, as each row there expands
    // to a push_back in this constructor. `#Value` and `#__VA_ARGS__` keep the C++ spelling as
    // text, and ValuesOf later matches a setting's type with an enum by that spelling.
    Names() {
#define VALUES(Type, ...) enums.push_back({#Type, #__VA_ARGS__});
#define SETTING(name, Value, id, selector, owners, word) \
    settings.push_back({word, owners, id, selector, #Value});
// A computed setting has no id in its row and is entered with id 0.
#define COMPUTED(name, Value, selector, owners, word) SETTING(name, Value, 0, selector, owners, word)
#define ITEM(name, id, owners, word) items.push_back({word, owners, id, false});
#define EXPRESSION(name, id, owners, word) items.push_back({word, owners, id, true});
#include "player/store/icons/icon_items.inc"
#include "player/store/icons/icon_settings.inc"
    }
};

const Names& AllNames() {
    // The vectors do not change after construction, so the pointers and spans that callers get
    // into them stay valid.
    static const Names names;
    return names;
}

struct NumberWord {
    int16_t number;
    std::string word;
};

const std::vector<NumberWord> kRecordTypes = {
#define RECORD_TYPE(name, type, word) {type, word},
#include "player/store/records/record_types.inc"
};

const std::vector<NumberWord> kIconTypes = {
    {kDisplayIcon, "display"},   {kMotionIcon, "motion"},
    {kEraseIcon, "erase"},       {kInteractionIcon, "interaction"},
    {kDecisionIcon, "decision"}, {kMapIcon, "map"},
    {kWaitIcon, "wait"},         {kCalculationIcon, "calculation"},
    {kMovieIcon, "movie"},       {kSoundIcon, "sound"},
    {kVideoIcon, "video"},       {kFrameworkIcon, "framework"},
    {kNavigateIcon, "navigate"}, {kSpriteIcon, "sprite"},
    {kMentorixIcon, "mentorix"},
};

const std::vector<NumberWord> kResponseKinds = {
    {kTextEntryResponse, "text_entry"},
    {kHotSpotResponse, "hot_spot"},
    {kTargetAreaResponse, "target_area"},
    {kPullDownMenuResponse, "menu"},
    {kKeypressResponse, "keypress"},
    {kButtonResponse, "button"},
    {kConditionalResponse, "conditional"},
    {kTimeLimitResponse, "time_limit"},
    {kTriesLimitResponse, "tries_limit"},
    {kHotObjectResponse, "hot_object"},
    {kEventResponse, "event"},
};

const std::vector<NumberWord> kTransitions = {
    {kTransitionKindNone, "none"},
    {kZoomFromPoint, "zoom_from_point"},
    {kZoomFromLine, "zoom_from_line"},
    {kSpiral, "spiral"},
    {kWipeUp, "wipe_up"},
    {kWipeDown, "wipe_down"},
    {kWipeRight, "wipe_right"},
    {kWipeLeft, "wipe_left"},
    {kBoxIn, "box_in"},
    {kBoxOut, "box_out"},
    {kHorizontalBlinds, "horizontal_blinds"},
    {kVerticalBlinds, "vertical_blinds"},
    {kCloseFromSides, "close_from_sides"},
    {kOpenFromCentre, "open_from_centre"},
    {kDissolve, "dissolve"},
    {kDissolveToo, "dissolve_too"},
    {kPatternDissolve, "pattern_dissolve"},
    {kTransitionKindModlet, "modlet"},
};

int16_t NumberIn(const std::vector<NumberWord>& words, std::string_view word) {
    auto found = std::ranges::find(words, word, &NumberWord::word);
    return found == words.end() ? int16_t{0} : found->number;
}

std::string_view WordIn(const std::vector<NumberWord>& words, int16_t number) {
    auto found = std::ranges::find(words, number, &NumberWord::number);
    // The view points into `words`. Callers may hand it on when `words` is one of the constant
    // tables, but must copy it when `words` is a temporary, as WordOfValue does.
    return found == words.end() ? std::string_view() : found->word;
}

// kUntilKey is written until_key.
std::string WordOfConstant(std::string_view constant) {
    std::string word;
    // The leading k is skipped, and the test for an empty word keeps the first capital from
    // getting an underscore.
    for (char letter : constant.substr(1)) {
        if (std::isupper(letter) && !word.empty()) word += '_';
        word += static_cast<char>(std::tolower(letter));
    }
    return word;
}

std::vector<NumberWord> ValuesOf(const SettingName& setting) {
    if (setting.type == "bool") return {{0, "no"}, {1, "yes"}};
    // Settings whose word ends in "transition" take their words from kTransitions, whatever their
    // declared type is.
    if (setting.word.ends_with("transition")) return kTransitions;
    auto declared = std::ranges::find(AllNames().enums, setting.type, &EnumText::type);
    // A plain number such as a uint16_t has no words: WordOfValue then writes digits and
    // ValueOfWord finds nothing.
    if (declared == AllNames().enums.end()) return {};
    std::vector<NumberWord> values;
    std::istringstream list{std::string(declared->values)};
    // Counts as the compiler does: "kOnce, kAllPaths = 2, kFixed" gives once 0, all_paths 2 and
    // fixed 3. The parts are split at white space, so the sign needs a space on both sides, and
    // the number must be decimal.
    int16_t next = 0;
    for (std::string each; std::getline(list, each, ','); ++next) {
        std::istringstream parts(each);
        std::string constant, sign;
        if (parts >> constant >> sign) parts >> next;
        values.push_back({next, WordOfConstant(constant)});
    }
    return values;
}

template <class Name, class Key, class Field>
const Name* Find(const std::vector<Name>& names, Field Name::*field, Key key, Owners icon) {
    // The first row wins that has the key and shares at least one owner bit with the icon. Rows
    // with the same word must therefore have owners that no single icon combines, or the later row
    // is not found.
    auto found = std::ranges::find_if(
        names, [&](const Name& name) { return name.*field == key && (name.owners & icon); });
    return found == names.end() ? nullptr : &*found;
}

}  // namespace

Owners OwnersOf(const NodeRecord& node, uint8_t parentType) {
    // The bits add up: a display icon below a decision has kOfDisplay and kOfPath, so it finds the
    // names of both.
    Owners type = OfType(node.type);
    switch (parentType) {
        case kNoIcon: return kOfPiece;
        case kInteractionIcon:
            // The kind is used as a shift only when it has a word, which keeps an unknown number
            // from setting a bit that means something else.
            return type | kOfResponse |
                   (WordOfResponseKind(node.kind).empty() ? 0 : OfResponseKind(node.kind));
        case kDecisionIcon: return type | kOfPath;
        case kMovieIcon:
        case kSoundIcon: return type | kOfSyncPoint;
        default: return type;
    }
}

std::span<const SettingName> SettingNames() { return AllNames().settings; }

const SettingName* FindSetting(std::string_view word, Owners icon) {
    return Find(AllNames().settings, &SettingName::word, word, icon);
}
const ItemName* FindItem(std::string_view word, Owners icon) {
    return Find(AllNames().items, &ItemName::word, word, icon);
}
const ItemName* FindItem(uint16_t id, Owners icon) { return Find(AllNames().items, &ItemName::id, id, icon); }

std::optional<uint16_t> ValueOfWord(const SettingName& setting, std::string_view word) {
    for (const NumberWord& value : ValuesOf(setting)) {
        // A negative number comes out as its 16-bit pattern, -1 as 65535; WordOfValue casts back
        // to int16_t before it searches.
        if (value.word == word) return value.number;
    }
    return std::nullopt;
}

std::string WordOfValue(const SettingName& setting, uint16_t value) {
    std::string word(WordIn(ValuesOf(setting), static_cast<int16_t>(value)));
    return word.empty() ? std::to_string(value) : word;
}

uint8_t IconTypeOfWord(std::string_view word) { return static_cast<uint8_t>(NumberIn(kIconTypes, word)); }
uint8_t ResponseKindOfWord(std::string_view word) {
    return static_cast<uint8_t>(NumberIn(kResponseKinds, word));
}
int16_t RecordTypeOfWord(std::string_view word) { return NumberIn(kRecordTypes, word); }
std::string_view WordOfIconType(uint8_t type) { return WordIn(kIconTypes, type); }
std::string_view WordOfResponseKind(uint8_t kind) { return WordIn(kResponseKinds, kind); }
std::string_view WordOfRecordType(int16_t type) { return WordIn(kRecordTypes, type); }

}  // namespace piece
