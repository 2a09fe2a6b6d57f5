// Who sends events, and which of them an Event response takes. A source is a sprite icon's asset or a registered class;
// it declares its events and the names of their arguments in a text.
//
// A response keeps its selection in two items of its data, one for sources by name and one for sprite icons. Each is a
// list of entries, and each entry a list of the source (item 1: its name, or the u16 number of its icon) and the names
// of the events.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "player/script/values/value.h"
#include "player/store/records/record_id.h"
#include "zel/scripting.h"

namespace player {

struct EventSource {
    ZelRef<IZelEventSource> sender;  // may be empty
    NodeId icon = 0;                 // of a sprite
    std::string name;                // "Icon " and its title, or "Modlet " and what it calls itself
};
EventSource MakeEventSource(IUnknown* sender, NodeId icon);

// The name that the source declares for that argument of the event; no symbol when it declares none. The
// answers are kept until ForgetEventDeclarations.
Symbol DeclaredArgumentName(const EventSource& source, Symbol event, size_t position);
void ForgetEventDeclarations();

bool SelectionAccepts(NodeId response, std::string_view sourceName, NodeId sourceIcon,
                      std::string_view event);

// For authoring tools, through BackDoor: the first argument says what is asked or changed (event_sources.cpp).
ScriptValue EventSourceQuery(std::span<const ScriptValue> arguments);

}  // namespace player
