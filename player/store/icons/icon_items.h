// What an icon keeps beside the settings in its node, by name. Each is one row of icon_items.inc, from which the
// piece maker and the piece viewer take their words too.
//
//   data items           bytes in the icon's data: WorldGetNodeItemPtr(icon, kPositionItem)
//   expressions          items that hold compiled code: IconPropReal(icon, kWaitTimeExpression, 0)
//   computed properties  settings whose place depends on the icon's type: Setting(icon, kIconEraseTime)
#pragma once

#include <cstdint>

#include "player/store/icons/icon_settings.h"

namespace player {

// Items from 1000 to 2999 are compiled code. What such code depends on stands 2000 items further.
constexpr uint16_t kFirstCodeItem = 1000, kFirstDependencyItem = 3000, kLastDependencyItem = 4999;
constexpr uint16_t DependencyItemOf(uint16_t expression) {
    return static_cast<uint16_t>(expression + (kFirstDependencyItem - kFirstCodeItem));
}

constexpr uint16_t kFirstModletExpression = 1600, kLastModletExpression = 1699;  // a sprite's own values
constexpr uint16_t kLastFileExpression = 1999;  // from kFileExpression on: the files of an icon's media

#define VALUES(Type, ...) enum class Type : uint16_t { __VA_ARGS__ };
#define COMPUTED(name, Value, selector, owners, word) constexpr IconSetting<Value> name = {0, selector};
#define ITEM(name, id, owners, word) constexpr uint16_t name = id;
#define EXPRESSION ITEM
#include "player/store/icons/icon_items.inc"
#undef EXPRESSION
#undef ITEM
#undef COMPUTED
#undef VALUES

}  // namespace player
