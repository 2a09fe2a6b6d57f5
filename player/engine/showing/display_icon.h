// Showing an icon's picture: for Display icons, the display of an interaction, sprites and scripts. The object is made
// from the icon's picture record, placed as the icon's settings say, and left for the pending transition to show. An
// icon that shows already keeps its object.
#pragma once

#include "player/core/error_code.h"
#include "player/display/pictures/picture_stream.h"
#include "player/engine/presentation/icon_objects.h"

namespace player {

enum DisplayOptions : unsigned {
    kKeepsSequence = 1,  // the icon's present sequence number, when it has one
    kErasesFirst = 2,    // an icon with a transition is shown anew
    kTakesLayer = 4,     // a kept object comes above the others of its layer
};
// The sequence number that the object got; 0 when nothing shows.
unsigned DisplayExec(NodeId icon, unsigned options);
void PlaceNewObject(DisplayObject& object, unsigned sequence);  // as its icon says; movies come here too

// --- For scripts ---
void RedisplayIcon(NodeId icon, bool untilErased);
void SetIconDisplayLayer(NodeId icon, int32_t layer);

// --- The layer and pass that an icon is shown in ---
int32_t DisplayLayerOf(NodeId icon);  // its own, or the one that its script has just asked for

// --- What other rooms add at start-up ---
// Texts, embedded documents and media in a picture become members of the object, which draws each at its place among
// the picture's shapes. Those of a kind that nobody makes are left out.
enum class MemberKind { kText, kOle, kMedia };
struct MemberSource : PictureItem {
    NodeId icon = 0;
    DrawPass pass = kBottomPass;
    bool updatesVariables = false;
    int index = 0;  // among the picture's members of this kind
};
// An error keeps the whole icon from showing.
using MemberMaker = ErrorCode (*)(const MemberSource& source, DisplayObjectPtr& member);
void SetMemberMaker(MemberKind kind, MemberMaker make);

struct SpriteDisplay {
    // Makes the sprite's object and adds it.
    DisplayObjectPtr (*open)(NodeId icon) = [](NodeId) { return DisplayObjectPtr(); };
    void (*shownAgain)(DisplayObject& object) = [](DisplayObject&) {};
};
void SetSpriteDisplay(SpriteDisplay sprites);

void StartDisplayIcons();  // start-up: the executor, the trigger handler and the makers of objects

}  // namespace player
