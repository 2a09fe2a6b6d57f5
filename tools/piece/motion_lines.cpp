/*
 * Turns the `path` and `target` lines of a motion into stored items of its icon, and prints a
 * stored path in the same notation. Each reader builds its bytes and sets one item.
 */
#include "tools/piece/motion_lines.h"

#include <algorithm>
#include <cstdio>

#include "player/display/objects/motion_path.h"
#include "player/display/objects/object_codec.h"
#include "player/store/icons/icon_items.h"
#include "tools/piece/picture_lines.h"

namespace piece {

using namespace player;

void ReadPath(const Statement& statement, Icon& icon, Making&) {
    std::vector<PathVertex> vertices;
    // Braces evaluate from left to right, so the point is taken before the `smooth` that may
    // follow it.
    for (PictureWords words(statement); !words.atEnd();)
        vertices.push_back({words.TakePoint(), words.Take("smooth")});
    SetItem(statement, icon, kPathItem, MotionPath(vertices).Stored());
}

void ReadTarget(const Statement& statement, Icon& icon, Making& making) {
    PictureWords words(statement);
    // Takes the first icon with this title; it must already be in the list when the line is read.
    auto target = std::ranges::find(making.scriptNames.icons, words.TakeText(), &NamedIcon::title);
    if (target == making.scriptNames.icons.end()) statement.Fail("no icon has this title");
    ByteWriter out;
    out.U16(NumberOf(target->icon));
    out.U16(0);  // its own display
    SavePoint(words.Take("to") ? words.TakePoint() : Point(), out);
    if (!words.atEnd()) words.FailAtNext();
    SetItem(statement, icon, kPlacedObjectItem, out.bytes());
}

bool PrintPath(uint32_t, std::span<const uint8_t> bytes, int indent) {
    MotionPath path(bytes);
    // Bytes that do not come out at the same length when stored again are not taken for a path,
    // and nothing is printed.
    if (path.Stored().size() != bytes.size()) return false;
    std::printf("%*spath", indent, "");
    for (const PathSegment& at : path.points())
        std::printf(" %d,%d%s", at.point.x, at.point.y, at.smooth ? " smooth" : "");
    std::printf("  # %d pixels\n", path.length());
    return true;
}

}  // namespace piece
