/*
 * Turns the text in which a source declares its events into descriptors, reads and changes the
 * selection lists inside Event responses, and answers authoring queries about both.
 * MakeEventSource builds the sources; name and icon form the key under which DeclarationsOf keeps
 * the parsed text until ForgetEventDeclarations. Selection works on a copy of one response item,
 * which Select writes back after a change. EventSourceQuery numbers sources through a KnownSources
 * built afresh for each question, so a number holds only while the icons and registered classes
 * stay as they are.
 */
#include "player/engine/plugins/event_sources.h"

#include <algorithm>
#include <map>
#include <vector>

#include "player/core/resources.h"
#include "player/engine/plugins/modlet_events.h"
#include "player/engine/walk/kernel.h"
#include "player/host/assets/external_assets.h"
#include "player/host/registry/session.h"
#include "player/host/scripting/message_table.h"
#include "player/script/values/symbols.h"

namespace player {
namespace {

using Declarations = std::vector<ScriptFuncDescriptor>;
std::map<std::pair<std::string, NodeId>, Declarations> declarations;

// The text ends within the buffer, whatever the plug-in writes.
std::string Ask(const EventSource& source, ZelError (IZelEventSource::*operation)(char*, int32_t),
                int32_t size) {
    // One byte more than the plug-in is told of, so a text that fills the whole size still has a
    // zero after it.
    std::string text(static_cast<size_t>(size) + 1, '\0');
    if (!source.sender || ((*source.sender).*operation)(text.data(), size) != ZelError::kOk) return "";
    return text.c_str();
}

// The reference outlives later additions, since a std::map leaves its elements in place, but
// ForgetEventDeclarations ends it. The result of an empty answer is kept too, and the source is
// not asked again.
const Declarations& DeclarationsOf(const EventSource& source) {
    constexpr int32_t kLongest = 64000;
    std::pair key(source.name, source.icon);
    if (auto known = declarations.find(key); known != declarations.end()) return known->second;
    std::string text = Ask(
        source, source.icon != 0 ? &IZelEventSource::GetIconEvents : &IZelEventSource::GetEvents, kLongest);
    return declarations[key] = ParseEventDeclarations(text);
}

// --- Selections ---

constexpr uint16_t kSourceItem = 1;

std::string_view TextIn(std::span<const uint8_t> item) {
    std::string_view text(reinterpret_cast<const char*>(item.data()), item.size());
    return text.substr(0, text.find('\0'));
}

TaggedItemList ListIn(std::span<const uint8_t> item) {
    return TaggedItemList(Bytes(item.begin(), item.end()));
}

// One of the two items of a response, as far as it concerns one source.
struct Selection {
    Selection(NodeId response, std::string_view sourceName, NodeId sourceIcon)
        : item(sourceIcon != 0 ? kEventsByIconItem : kEventsByNameItem),
          entries(ListIn(WorldGetNodeItemPtr(response, item))),
          name(sourceName),
          icon(sourceIcon) {}

    // An icon entry holds just the u16 number, so the full id is rebuilt with the piece's slot
    // before the comparison.
    bool IsOfSource(const TaggedItemList& entry) const {
        std::span<const uint8_t> source = entry.Find(kSourceItem);
        if (icon == 0) return SameScriptName(TextIn(source), name);
        return MakeId(kPieceSlot, ByteReader(source).U16()) == icon;
    }
    // The id of the first entry of the source for which the test holds; 0: none.
    uint16_t FindEntry(const std::function<bool(const TaggedItemList&)>& test) const {
        // ItemListForEach goes on while the callback answers true and gives the id it stopped at,
        // so the test is turned round: false means found.
        return ItemListForEach(entries, [&](uint16_t, std::span<const uint8_t> stored) {
            TaggedItemList entry = ListIn(stored);
            return !IsOfSource(entry) || !test(entry);
        });
    }
    static uint16_t FindEvent(const TaggedItemList& entry, std::string_view event) {
        return ItemListForEach(entry, [&](uint16_t id, std::span<const uint8_t> stored) {
            // Item 1 is the source itself; passing over it keeps a source whose name equals the
            // event from counting as a match.
            return id == kSourceItem || !SameScriptName(TextIn(stored), event);
        });
    }
    // An empty event asks whether the source has an entry at all.
    bool Accepts(std::string_view event) const {
        return FindEntry([&](const TaggedItemList& entry) {
                   return event.empty() || FindEvent(entry, event) != 0;
               }) != 0;
    }

    // Must stay declared before entries, whose initialiser reads it; members are initialised in
    // the order of declaration.
    const uint16_t item;
    TaggedItemList entries;
    // A view: the caller's string has to outlive the Selection.
    const std::string_view name;
    const NodeId icon;
};

// The lowest unused id, so gaps are filled again: with 1, 2 and 4 in use the answer is 3.
uint16_t FreeId(const TaggedItemList& list) {
    uint16_t id = 1;
    while (ItemGetLength(list, id) != 0) ++id;
    return id;
}

void Select(NodeId response, const EventSource& source, std::string_view event, bool accepts) {
    Selection selection(response, source.name, source.icon);
    // Leaves when the response is already as asked. A removal that gets past this therefore has an
    // entry that holds the event, so id 0 below comes up only when adding.
    if (event.empty() || selection.Accepts(event) == accepts) return;
    uint16_t id = selection.FindEntry(
        [&](const TaggedItemList& entry) { return accepts || Selection::FindEvent(entry, event) != 0; });
    TaggedItemList entry = ListIn(selection.entries.Find(id));
    if (id == 0) {
        id = FreeId(selection.entries);
        ByteWriter named;
        source.icon != 0 ? named.U16(NumberOf(source.icon)) : named.ZeroEnded(source.name);
        // The source goes in before the event: it takes item 1, and FreeId then gives the first
        // event item 2.
        ItemSet(entry, kSourceItem, named.bytes());
    }
    if (accepts) {
        ItemSetString(entry, FreeId(entry), event);
    } else {
        ItemDelete(entry, Selection::FindEvent(entry, event));
    }
    ItemSet(selection.entries, id, entry.bytes());
    (void)WorldSetNodeItemData(response, selection.item, selection.entries.bytes());
}

// --- All sources: the piece's sprite icons, then the registered classes ---

struct KnownSources {
    KnownSources() {
        NodeForEachChild(kRootIcon, NodeWalk::kBelow, [this](NodeId icon) {
            if (NodeGetType(icon) == kSpriteIcon && !AssetTypeOf(icon).empty()) icons.push_back(icon);
            return true;
        });
        for (const ModletRegistry::Place& place : ZelGetRegistry()->AllEntries()) {
            if (place.entry->GetId(kZelKeyInterfaceId) == IZelEventSource::kId)
                classes.push_back(place.entry);
        }
    }
    size_t size() const { return icons.size() + classes.size(); }

    // Icons come first, then classes: with 3 icons and 2 classes, 2 is the last icon, 3 is
    // classes[0], and 5 gives an empty source.
    EventSource At(size_t number) const {
        if (number >= size()) return {};
        if (number < icons.size()) {
            ModletAssetPtr asset;
            (void)FindOrCreateAsset(icons[number], asset);
            return MakeEventSource(asset ? &asset->asset() : nullptr, icons[number]);
        }
        ZelRef<IZelEventSource> saved;
        (void)ZelGetRegistry()->GetSavedInstance(classes[number - icons.size()].get(), &IZelEventSource::kId,
                                                 saved.OutAny());
        return MakeEventSource(saved.get(), 0);
    }

    std::vector<NodeId> icons;
    std::vector<ZelRef<RegistryEntry>> classes;
};

// Past the end comes a descriptor with an empty name, which Select and the kIsSelected query both
// treat as no event.
ScriptFuncDescriptor EventAt(const EventSource& source, size_t number) {
    const Declarations& events = DeclarationsOf(source);
    return number < events.size() ? events[number] : ScriptFuncDescriptor();
}

}  // namespace

EventSource MakeEventSource(IUnknown* sender, NodeId icon) {
    constexpr int kModletText = 8144, kIconText = 8145;
    constexpr int32_t kLongestName = 256;
    EventSource source = {sender != nullptr ? ZelQuery<IZelEventSource>(*sender) : ZelRef<IZelEventSource>(),
                          icon, ""};
    // Set after the sender, because Ask needs it. For sources without an icon this name is what
    // selections store and compare, so another prefix text would leave stored ones unmatched.
    source.name =
        icon != 0 ? LoadResString(kIconText) + GetIconTitle(icon)
                  : LoadResString(kModletText) + Ask(source, &IZelEventSource::GetSourceName, kLongestName);
    return source;
}

Symbol DeclaredArgumentName(const EventSource& source, Symbol event, size_t position) {
    const Declarations& events = DeclarationsOf(source);
    // An undeclared event or a position past the declared arguments gives an empty symbol, and
    // BuildEvent then makes up a numbered name.
    const ScriptFuncDescriptor* declared = FindHandler(events, SymbolToString(event));
    if (declared == nullptr || position >= declared->arguments.size()) return {};
    return SymbolId(declared->arguments[position].name);
}

void ForgetEventDeclarations() { declarations.clear(); }

bool SelectionAccepts(NodeId response, std::string_view sourceName, NodeId sourceIcon,
                      std::string_view event) {
    // An event from a sprite icon is taken when either item accepts it; icon 0 makes Selection
    // read the list by name.
    return Selection(response, sourceName, 0).Accepts(event) ||
           (sourceIcon != 0 && Selection(response, sourceName, sourceIcon).Accepts(event));
}

// Sources and their events count from 0.
ScriptValue EventSourceQuery(std::span<const ScriptValue> arguments) {
    // Scripts pass these numbers, so the order is fixed. From kIsSelected on, the first argument
    // must be a response, and the validity test below relies on that position.
    enum Query : uint32_t {
        kSourceCount,
        kSourceName,        // source
        kEventCount,        // source
        kEventName,         // source, event
        kEventDescription,  // source, event
        kIsSelected,        // response, source, event
        kSelect,            // response, source, event, whether
        kListen,            // response, whether
        kSuspends,          // response
        kSuspendsNot,       // response
    };
    // Arguments left out read as 0, so a call with none asks for kSourceCount.
    auto at = [arguments](size_t i) {
        return i < arguments.size() ? static_cast<uint32_t>(ValueToInteger(arguments[i])) : 0;
    };
    auto source = [&](size_t i) { return KnownSources().At(at(i)); };
    uint32_t query = at(0);
    if (query >= kIsSelected && !NodeIsValid(at(1))) return 0;
    switch (query) {
        case kSourceCount: return KnownSources().size();
        case kSourceName: return source(1).name;
        case kEventCount: return DeclarationsOf(source(1)).size();
        case kEventName: return EventAt(source(1), at(2)).name;
        case kEventDescription: return EventAt(source(1), at(2)).description;
        case kIsSelected:
        case kSelect: {
            EventSource from = source(2);
            std::string event = EventAt(from, at(3)).name;
            if (query == kIsSelected)
                return !event.empty() && SelectionAccepts(at(1), from.name, from.icon, event);
            Select(at(1), from, event, at(4) != 0);
            break;
        }
        case kListen: SetEventListener(at(1), at(2) != 0); break;
        case kSuspends:
        case kSuspendsNot:
            if (NodeGetKind(at(1)) == kEventResponse)
                SetSetting(at(1), kEventSuspendsOthers, query == kSuspends);
            break;
        default: break;
    }
    return 0;
}

}  // namespace player
