// The settings that an author gives an icon, by name: `Setting(icon, kPieceResumes)` is a bool,
// `Setting(icon, kDecisionRepeat)` a Repeat. Each is one row of icon_settings.inc, from which the piece maker
// and the piece viewer take their words too. What an icon keeps outside its node is named in icon_items.h.
//
// Reading does not ask whose setting it is: on an icon of another type it gives whatever lies at that place.
#pragma once

#include <cstdint>
#include <type_traits>

#include "player/store/icons/node_record.h"

namespace player {

// What an icon is to the interaction that it hangs on: its NodeGetKind.
enum ResponseKind : uint8_t {
    kTextEntryResponse = 2,
    kHotSpotResponse,
    kTargetAreaResponse,
    kPullDownMenuResponse,
    kKeypressResponse,
    kButtonResponse,
    kConditionalResponse,
    kTimeLimitResponse,
    kTriesLimitResponse,
    kHotObjectResponse,
    kEventResponse,
};
constexpr bool ResponseHasArea(unsigned kind) {
    return kind == kHotSpotResponse || kind == kTargetAreaResponse || kind == kButtonResponse ||
           kind == kHotObjectResponse;
}
// The kind of an icon that needs only the byte that all branches have: a path or a sync point.
constexpr uint8_t kPlainBranchKind = 1;

// The lists of icons that hang on an icon. Only a framework has the last two; its children are its pages.
constexpr int kChildrenList = 2, kEntryPaneList = 3, kExitPaneList = 4;

// Numbers of the icons that all others hang on.
constexpr uint16_t kPieceRootNumber = 1, kLibraryRootNumber = 2;

// Of the settings called "transition". Those between are built in.
constexpr uint16_t kTransitionKindNone = 0, kTransitionKindModlet = 255;

template <class Value>
struct IconSetting {
    uint16_t id;
    uint16_t selector;
};

template <class Value>
Value Setting(NodeId icon, IconSetting<Value> setting) {
    return static_cast<Value>(NodeGetProperty(icon, setting.id, setting.selector));
}

template <class Value>
void SetSetting(NodeId icon, IconSetting<Value> setting, std::type_identity_t<Value> value) {
    NodeSetProperty(icon, setting.id, setting.selector, static_cast<uint16_t>(value));
}

// The id of a response's rectangle for NodeReadData and NodeWriteData; NodeGetKindRect reads it.
constexpr uint16_t kResponseAreaData = 0x301;

#define VALUES(Type, ...) enum class Type : uint16_t { __VA_ARGS__ };
#define SETTING(name, Value, id, selector, owners, word) constexpr IconSetting<Value> name = {id, selector};
#include "player/store/icons/icon_settings.inc"
#undef SETTING
#undef VALUES

}  // namespace player
