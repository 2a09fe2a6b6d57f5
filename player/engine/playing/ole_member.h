// Objects of other programs in pictures. On the presentation each is a member of its icon's object, which the OLE
// functions of scripts reach by the icon; wherever else the picture is drawn, it is opened for that one time.
#pragma once

namespace player {

void StartOleMembers();

}  // namespace player
