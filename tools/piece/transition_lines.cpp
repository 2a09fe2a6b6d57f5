/*
 * Gives an icon a plug-in transition, for showing or for erasing it. The statement's first word
 * picks one of two sets of places, where the title and symbol are then stored. A title without a
 * symbol is looked up in the catalog, which supplies the symbol and, where the transition takes
 * them, a usual time and chunk size as compiled expressions.
 */
#include "tools/piece/transition_lines.h"

#include <algorithm>

#include "modlets/transitions/catalog.h"
#include "player/display/transitions/effects.h"
#include "player/store/icons/icon_items.h"

namespace piece {

using namespace player;

namespace {

struct Places {
    const char* setting;
    uint16_t title, symbol, time, chunk;
};
constexpr Places kOfShowingIt = {"transition", kTransitionTitleItem, kTransitionNameItem,
                                 kTransitionTimeExpression, kTransitionSmoothnessExpression};
constexpr Places kOfErasingIt = {"erase_transition", kEraseTransitionTitleItem, kEraseTransitionNameItem,
                                 kEraseTransitionTimeExpression, kEraseTransitionSmoothnessExpression};

}  // namespace

void ReadModletTransition(const Statement& statement, Icon& icon, Making& making) {
    const Places& places = statement.Is("modlet_transition") ? kOfShowingIt : kOfErasingIt;
    // The root icon's setting is looked up as the piece's own, not by the icon's type.
    const SettingName* kind =
        FindSetting(places.setting, icon.number == making.piece.root ? kOfPiece : OfType(icon.node.type));
    if (kind == nullptr) statement.Fail("this icon has no transition");
    making.SetProperty(icon, kind->id, kind->selector, kTransitionKindModlet);

    auto setText = [&](uint16_t item, std::string_view text) {
        ByteWriter out;
        out.ZeroEnded(text);
        SetItem(statement, icon, item, out.bytes());
    };
    setText(places.title, statement.Name(1));
    // A symbol in the statement ends the work here: the catalog is not asked, so no time or chunk
    // size is set.
    if (statement.size() > 2) return setText(places.symbol, statement.Name(2));

    const auto* known =
        std::ranges::find(transitions::kCatalog, statement.Name(1), &transitions::Transition::title);
    // Fail must not return, since the next line reads through known.
    if (known == std::end(transitions::kCatalog)) statement.Fail("no transition has this title");
    setText(places.symbol, known->symbol);
    auto setNumber = [&](uint16_t expression, int32_t number) {
        SetCode(statement, icon, expression, making.Compile(statement, icon, std::to_string(number), true));
    };
    if ((known->takes & transitions::kTakesDuration) != 0)
        setNumber(places.time, transitions::kUsualDuration / 1000);
    if ((known->takes & transitions::kTakesChunk) != 0) setNumber(places.chunk, known->usualChunk);
}

}  // namespace piece
