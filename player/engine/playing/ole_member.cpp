/*
 * Brings OLE objects in pictures to the presentation and to scripts. MakeMember builds a lasting
 * OleMember for an icon's object, while DrawItem makes one on the stack for a single drawing. The
 * script functions go from an icon to the first such member through GetIconOleObject, which always
 * gives an object, so the rows of the table call it without a test.
 */
#include "player/engine/playing/ole_member.h"

#include "player/display/objects/group_object.h"
#include "player/display/pictures/picture_play.h"
#include "player/engine/responses/menus.h"
#include "player/engine/showing/display_icon.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/kernel.h"
#include "player/media/ole/ole_frame.h"
#include "player/media/ole/ole_object.h"
#include "player/script/language/function_table.h"
#include "player/store/icons/node_record.h"

namespace player {

namespace {

constexpr ole::Accelerator kAccelerators[] = {{'Q', true, kQuitCommand}};

class OleMember final : public OleDisplayObject {
 public:
    // Kept so that the member can find its icon's display object when its size changes.
    NodeId icon = 0;

    void Save(ByteWriter& out) const override {
        // The icon goes ahead of the base class's data, and Restore has to read in that same
        // order.
        out.U32(icon);
        OleDisplayObject::Save(out);
    }
    bool Restore(ByteReader& in) override {
        icon = in.U32();
        return OleDisplayObject::Restore(in);
    }

 private:
    void Resized() override {
        // The group's bounds depend on its members, so they are worked out again. If the icon's
        // display object is no group, there is nothing to do.
        if (const auto group =
                std::dynamic_pointer_cast<GroupObject>(FindIconObject(ObjectKind::kDisplay, icon)))
            group->RecomputeGroupBounds();
    }
};

ErrorCode MakeMember(const MemberSource& source, DisplayObjectPtr& made) {
    const auto member = std::make_shared<OleMember>();
    member->icon = source.icon;
    member->pass = source.pass;
    member->bounds = source.rect;
    member->OleObjectLoadRecord(source.body);  // a damaged one only keeps its place empty
    made = member;
    // What these three functions answer may change with the new object, so expressions that use
    // them are told of it.
    for (uint16_t function :
         {FunctionId("OLEGetTrigger"), FunctionId("OLEGetTriggerVerb"), FunctionId("OLEGetObjectVerbs")})
        RaiseEvent(EngineEvent::kFunctionValue, function);
    return ErrorCode::kOk;
}

PigResult DrawItem(Canvas& canvas, const PictureItem& item, const PictureOwner&) {
    OleDisplayObject object;
    // Unlike MakeMember, which keeps an empty place for a damaged record, this reports that it
    // cannot be drawn.
    if (!object.OleObjectLoadRecord(item.body)) return PigResult::kCannotDraw;
    object.OleObjectDraw(canvas, item.rect);
    return PigResult::kOk;
}

// --- Scripts ---

// Without one in the icon, an object that has nothing to say.
std::shared_ptr<OleDisplayObject> GetIconOleObject(NodeId icon) {
    // Numbers that are no icon, and icons of other kinds, end at the blank object below instead of
    // failing.
    const bool shows =
        NodeIsValid(icon) && (NodeGetType(icon) == kDisplayIcon || NodeGetType(icon) == kInteractionIcon);
    const DisplayObjectPtr object = shows ? FindIconObject(ObjectKind::kDisplay, icon) : nullptr;
    if (object && object->members()) {
        for (const DisplayObjectPtr& member : object->members()->objects()) {
            // The first one found is taken, so further OLE objects in the same picture cannot be
            // reached by scripts.
            if (auto found = std::dynamic_pointer_cast<OleDisplayObject>(member)) return found;
        }
    }
    // What a script sets on this object is gone with it as soon as the call is over.
    return std::make_shared<OleDisplayObject>();
}

std::shared_ptr<OleDisplayObject> ObjectOf(const CallArguments& arguments) {
    return GetIconOleObject(static_cast<NodeId>(arguments.Integer(0)));
}

ScriptValue GetObjectVerbs(const CallArguments& arguments) {
    std::string text;
    // A first argument that is not an integer gives empty text; without any argument the current
    // icon is asked.
    if (arguments.Has(0) && !arguments[0].IsInteger()) return text;
    const auto object = arguments.Has(0) ? ObjectOf(arguments) : GetIconOleObject(KernelCurrentIcon());
    // Each name is followed by a return, the last one too: Edit and Open give "Edit\rOpen\r".
    for (const std::string& name : object->OleObjectVerbNames()) text += name + '\r';
    return text;
}

// Rows that only have an effect use the comma to answer 0. Where a switch is expected, a missing
// second argument counts as 1, so only an explicit 0 turns it off.
constexpr FunctionHandler kFunctions[] = {
    {FunctionId("OLEGetObjectVerbs"), GetObjectVerbs},
    FUNCTION_ROW("OLEDoVerb", (ObjectOf(arguments)->OleObjectDoVerbByName(arguments.Text(1)), 0)),
    FUNCTION_ROW("OLEIconize", (ObjectOf(arguments)->OleObjectIconize(arguments.Integer(1, 1) != 0), 0)),
    FUNCTION_ROW("OLESetAutoUpdate",
                 (ObjectOf(arguments)->OleObjectSetAutoUpdate(arguments.Integer(1, 1) != 0), 0)),
    FUNCTION_ROW("OLEUpdateNow", (ObjectOf(arguments)->OleObjectUpdateNow(), 0)),
    FUNCTION_ROW("OLESetTrigger",
                 (ObjectOf(arguments)->OleObjectSetTrigger(static_cast<uint16_t>(arguments.Integer(1))), 0)),
    FUNCTION_ROW("OLEGetTrigger", int32_t{ObjectOf(arguments)->OleObjectGetTrigger()}),
    FUNCTION_ROW("OLESetTriggerVerb", (ObjectOf(arguments)->OleObjectSetTriggerVerb(arguments.Text(1)), 0)),
    FUNCTION_ROW("OLEGetTriggerVerb", ObjectOf(arguments)->OleObjectGetTriggerVerb()),
};

}  // namespace

void StartOleMembers() {
    SetMemberMaker(MemberKind::kOle, MakeMember);
    // It must be an OleMember and not its base class, which would take the saved icon for the
    // start of its own data.
    SetObjectMaker(ObjectClass::kOle, []() -> DisplayObjectPtr { return std::make_shared<OleMember>(); });
    SetPictureItemHandlers(kPigOle, {.draw = DrawItem});
    SetOleAccelerators(kAccelerators);
    SetFunctionHandlers(kFunctions);
}

}  // namespace player
