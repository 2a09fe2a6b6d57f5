// What scripts ask about the objects of icons, and about what icons hold (icon_contents.cpp).
#pragma once

#include <string>

#include "player/display/pictures/picture_stream.h"
#include "player/script/values/value.h"

namespace player {

// A property list for each thing that the icon shows or plays.
ScriptValue GetIconContents(NodeId icon);

struct MediaDescription {
    std::string file;
    bool isExternal = false;
    std::string format;
};
// Of a sound or movie icon, or with an item, of imported media in the icon's picture. Handed in at start-up.
using MediaDescriber = MediaDescription (*)(NodeId icon, const PictureItem* item);
void SetMediaDescriber(MediaDescriber describer);

void StartDisplayFunctions();

}  // namespace player
