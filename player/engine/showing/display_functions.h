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
// What only other rooms can read; they fill these in at start-up. Until then the answers are empty.
struct ContentReaders {
    std::string (*plainText)(const PictureItem& text) = [](const PictureItem&) { return std::string(); };
    // Of a sound or movie icon, or with an item, of imported media in the icon's picture.
    MediaDescription (*media)(NodeId icon, const PictureItem* item) = [](NodeId, const PictureItem*) {
        return MediaDescription();
    };
};
extern ContentReaders contentReaders;

void StartDisplayFunctions();

}  // namespace player
