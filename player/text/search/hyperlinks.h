// Where a navigate icon or a piece of hot text leads. The icon says it in its settings; a text in spans over the hot
// characters, or by a style that names a navigate icon. The engine carries the link out.
#pragma once

#include <optional>
#include <string>

#include "player/store/icons/icon_settings.h"
#include "player/text/editing/text_edit.h"

namespace player {

struct HotTextLink {
    Destination kind = Destination::kTarget;
    NodeId target = 0;
    NodeId source = 0;  // the navigate icon, or the icon that shows the text: "next" means its framework
    // The expression that gives a calculated target, or the text to find.
    NodeId calcIcon = 0;
    uint16_t calcProperty = 0;
    bool calls = false;  // and returns
    bool findsInFramework = false;
    uint16_t findMatch = 0;
    bool findsAtOnce = false;
    bool findsInContext = false;  // a row for every place, else for every page
};

// Nothing when they lead nowhere.
std::optional<HotTextLink> GetHotTextLinkInfo(NodeId navigateIcon);
std::optional<HotTextLink> BeginHotTextLink(NodeId owner, const TextEditState& text, TextRange range);

std::string FormatLinkText(NodeId navigateIcon);  // stands for its title

// --- 0 when there is none ---
NodeId FindEnclosingFramework(NodeId icon);
NodeId FindEnclosingFrameworkPage(NodeId icon);  // may be the icon itself

}  // namespace player
