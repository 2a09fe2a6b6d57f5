// Imported images in pictures. On the presentation each is a member of its icon's object and keeps its plug-in;
// wherever else the picture is drawn, the image is read for that one time. A file that is missing leaves its place
// empty; any other failure keeps the whole icon from showing.
#pragma once

#include "player/media/import/media_object.h"

namespace player {

// What the piece says about the icon's media, whether images or sounds.
int32_t PrerollOf(NodeId icon);
// From now on a change of the expression that names the file reloads the image, or starts the sound again.
void WatchMediaFile(const MediaImport& importer);

void StartMediaMembers();

}  // namespace player
