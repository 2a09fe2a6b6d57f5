/*
 * Gathers what a link does into a HotTextLink, from the settings of a navigate icon or from the
 * spans of a text, and finds the framework or page around an icon. Both sources go through
 * TakeOptions, whose reader hides whether the bits come from an icon or from a packed span. Icon
 * numbers found there count in the file of the icon that holds them, and 0 stands for no icon.
 */
#include "player/text/search/hyperlinks.h"

#include <utility>

#include "player/core/str.h"
#include "player/store/icons/icon_items.h"

namespace player {

namespace {

// `read` gives a setting's bits.
template <class Read>
void TakeOptions(HotTextLink& link, Read read) {
    link.kind = static_cast<Destination>(read(kNavigateDestination));
    link.calls = read(kNavigateCalls) != 0;
    link.findsInFramework = read(kNavigateFindsInFramework) != 0;
    link.findMatch = read(kNavigateFindMatch);
    link.findsAtOnce = read(kNavigateFindsAtOnce) != 0;
    link.findsInContext = read(kNavigateFindsInContext) != 0;
}

// A span holds the two bytes in which a navigate icon keeps these settings.
void TakePackedOptions(HotTextLink& link, uint32_t bytes) {
    TakeOptions(link, [bytes](auto setting) {
        // The setting's id picks the byte; its selector holds the mask in the low byte and the
        // shift in the high one. With an id one above the destination's and a selector of 0x0204,
        // the bytes 0x0500 give 0x05, masked 0x04, shifted 1.
        uint32_t byte = bytes >> 8 * (setting.id - kNavigateDestination.id);
        return static_cast<uint16_t>((byte & setting.selector & 0xFF) >> (setting.selector >> 8));
    });
}

NodeId InFileOf(NodeId icon, uint32_t number) {
    return number == 0 || number > INT16_MAX ? 0 : MakeId(SlotOf(icon), number);
}

NodeId GetLinkTarget(NodeId navigateIcon) {
    return InFileOf(navigateIcon, Setting(navigateIcon, kNavigateTarget));
}

}  // namespace

std::optional<HotTextLink> GetHotTextLinkInfo(NodeId navigateIcon) {
    HotTextLink link;
    link.source = link.calcIcon = navigateIcon;
    TakeOptions(
        link, [navigateIcon](auto setting) { return static_cast<uint16_t>(Setting(navigateIcon, setting)); });
    if (link.kind == Destination::kFind) link.calcProperty = kFindTextExpression;
    if (link.kind == Destination::kCalculated) link.calcProperty = kDestinationExpression;
    if (link.kind != Destination::kTarget) return link;
    link.target = GetLinkTarget(navigateIcon);
    return link.target != 0 ? std::optional(link) : std::nullopt;
}

std::optional<HotTextLink> BeginHotTextLink(NodeId owner, const TextEditState& text, TextRange range) {
    HotTextLink link;
    link.source = link.calcIcon = owner;
    bool found = false;
    NodeId styleLink = 0;
    for (const TextSpan& span : text.spans) {
        // Ends are exclusive: a span from 5 to 8 does not touch a range that starts at 8.
        if (span.start >= range.end || span.end <= range.start) continue;
        if (span.kind == SpanKind::kStyle) {
            const TextStyle& style = GetStyle(static_cast<int>(span.value), text.styleSlot);
            if (style.Defines(kStyleLink)) styleLink = InFileOf(owner, style.link);
        } else if (span.kind == SpanKind::kLinkTarget && span.value != 0) {
            link.target = InFileOf(owner, span.value);
            // A valid target or a span of options makes a link; an expression alone does not, and
            // then the style's link is tried.
            found |= NodeIsValid(link.target);
        } else if (span.kind == SpanKind::kLinkOptions) {
            TakePackedOptions(link, span.value);
            found = true;
        } else if (span.kind == SpanKind::kLinkExpression) {
            link.calcProperty = static_cast<uint16_t>(span.value);
        }
    }
    if (found) return link;
    std::optional<HotTextLink> ofStyle = styleLink != 0 ? GetHotTextLinkInfo(styleLink) : std::nullopt;
    // Only the source becomes the owner. calcIcon stays the navigate icon, because calcProperty
    // names an expression of that icon.
    if (ofStyle) ofStyle->source = owner;
    return ofStyle;
}

// The player has no words for the kinds of links: all that is left of a description is the title of a target.
std::string FormatLinkText(NodeId navigateIcon) {
    constexpr auto kTargetOfHotText = static_cast<Destination>(12);
    static bool isFormatting = false;  // the target may be such an icon too, and lead back
    Destination kind = Setting(navigateIcon, kNavigateDestination);
    NodeId target =
        kind == Destination::kTarget || kind == kTargetOfHotText ? GetLinkTarget(navigateIcon) : 0;
    // The exchange must stand last: placed earlier, it would leave the flag set on an early
    // return, and later calls would all come back empty.
    if (target == 0 || target == navigateIcon || std::exchange(isFormatting, true)) return {};
    std::string title = NodeGetName(target);
    isFormatting = false;
    return StrQuote(title);
}

NodeId FindEnclosingFramework(NodeId icon) {
    return NodeForEachChild(icon, NodeWalk::kAncestors,
                            [](NodeId each) { return NodeGetType(each) != kFrameworkIcon; });
}

NodeId FindEnclosingFrameworkPage(NodeId icon) {
    if (NodeIsInBranch(icon)) return icon;
    // The walk goes on while the callback returns true, so it ends at an ancestor that is in a
    // branch.
    return NodeForEachChild(icon, NodeWalk::kAncestors, [](NodeId each) { return !NodeIsInBranch(each); });
}

}  // namespace player
