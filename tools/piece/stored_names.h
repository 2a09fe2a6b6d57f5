// The words by which a piece's text and the piece viewer call stored numbers. They come from the same rows as the
// player's constants: icon_settings.inc, icon_items.inc and record_types.inc.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "player/store/icons/icon_settings.h"

namespace piece {

// Whose a name is: a bit for the root, one for each icon type, and from bit 16 on what an icon is to its parent.
using Owners = uint32_t;
constexpr Owners OfType(unsigned type) { return 1U << type; }
constexpr Owners OfResponseKind(unsigned kind) { return 1U << (16 + kind); }

constexpr Owners kOfNobody = 0, kOfPiece = 1, kOfAny = 0xFFFF;
constexpr Owners kOfDisplay = OfType(player::kDisplayIcon), kOfMotion = OfType(player::kMotionIcon),
                 kOfErase = OfType(player::kEraseIcon), kOfInteraction = OfType(player::kInteractionIcon),
                 kOfDecision = OfType(player::kDecisionIcon), kOfWait = OfType(player::kWaitIcon),
                 kOfCalculation = OfType(player::kCalculationIcon), kOfMovie = OfType(player::kMovieIcon),
                 kOfSound = OfType(player::kSoundIcon), kOfVideo = OfType(player::kVideoIcon),
                 kOfFramework = OfType(player::kFrameworkIcon), kOfNavigate = OfType(player::kNavigateIcon),
                 kOfSprite = OfType(player::kSpriteIcon), kOfMentorix = OfType(player::kMentorixIcon);
constexpr Owners kOfShowing = kOfDisplay | kOfInteraction | kOfMovie | kOfSprite;
constexpr Owners kOfLinkable = kOfDisplay | kOfInteraction | kOfCalculation | kOfMovie | kOfSound;
constexpr Owners kOfPath = 1U << 16, kOfSyncPoint = 1U << 17, kOfResponse = 1U << 31;
constexpr Owners kOfTextEntry = OfResponseKind(player::kTextEntryResponse),
                 kOfHotSpot = OfResponseKind(player::kHotSpotResponse),
                 kOfTargetArea = OfResponseKind(player::kTargetAreaResponse),
                 kOfButton = OfResponseKind(player::kButtonResponse),
                 kOfConditional = OfResponseKind(player::kConditionalResponse),
                 kOfTimeLimit = OfResponseKind(player::kTimeLimitResponse),
                 kOfTriesLimit = OfResponseKind(player::kTriesLimitResponse),
                 kOfHotObject = OfResponseKind(player::kHotObjectResponse),
                 kOfEvent = OfResponseKind(player::kEventResponse);

// All that an icon is. A root has no parent type.
Owners OwnersOf(const player::NodeRecord& node, uint8_t parentType);

struct SettingName {
    std::string_view word;
    Owners owners;
    uint16_t id;
    uint16_t selector;
    std::string_view type;  // "bool", "uint16_t" or an enum's name
};
struct ItemName {
    std::string_view word;
    Owners owners;
    uint16_t id;
    bool isExpression;
};
std::span<const SettingName> SettingNames();
const SettingName* FindSetting(std::string_view word, Owners icon);
const ItemName* FindItem(std::string_view word, Owners icon);
const ItemName* FindItem(uint16_t id, Owners icon);

std::optional<uint16_t> ValueOfWord(const SettingName& setting, std::string_view word);
std::string WordOfValue(const SettingName& setting, uint16_t value);  // its number when it has none

// A word that names nothing gives 0, a number without a word an empty one.
uint8_t IconTypeOfWord(std::string_view word);
uint8_t ResponseKindOfWord(std::string_view word);
int16_t RecordTypeOfWord(std::string_view word);
std::string_view WordOfIconType(uint8_t type);
std::string_view WordOfResponseKind(uint8_t kind);
std::string_view WordOfRecordType(int16_t type);

}  // namespace piece
