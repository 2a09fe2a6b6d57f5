// What scripts may ask of keys and of the keyboard's focus.
#include "platform/windows/windows.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/responses/keys.h"
#include "player/script/language/function_table.h"
#include "player/script/language/variable_table.h"
#include "player/store/icons/node_record.h"

namespace player {

namespace {

ScriptValue ForgetKeys(const CallArguments&) {
    using namespace platform;
    // Keys wait in two places: as messages that the player has not fetched, and in its own queues.
    // Both are emptied, or keys pressed earlier would still arrive.
    Message key;
    while (PeekMessage(key, kNoWindow, kWmKeyDown, kWmKeyLast, Peek::kRemove)) continue;
    FlushKeys();
    return 0;
}

ScriptValue PressKey(const CallArguments& arguments) {
    constexpr size_t kLongestName = 15;
    // The name is cut to 15 characters before it is parsed. A name that gives no key does nothing,
    // and the result is 0 either way.
    if (KeyCode key = ParseKeyName(arguments.Text(0).substr(0, kLongestName))) PostKey(key);
    return 0;
}

ScriptValue SetKeyboardFocus(const CallArguments& arguments) {
    auto icon = static_cast<NodeId>(arguments.Integer(0));
    if (arguments.count() != 1 || !NodeIsValid(icon)) return 0;
    // True means that the walk over the ancestors goes on. It therefore ends at the nearest
    // sprite, interaction or movie icon, and gives 0 when there is none.
    auto takesNoKeys = [](NodeId each) {
        uint8_t type = NodeGetType(each);
        return type != kSpriteIcon && type != kInteractionIcon && type != kMovieIcon;
    };
    if (takesNoKeys(icon)) icon = NodeForEachChild(icon, NodeWalk::kAncestors, takesNoKeys);
    if (icon == 0) return 0;
    // An interaction gets its keys through its entry field, the other two types through their
    // display.
    SetActiveIconObject(
        NodeGetType(icon) == kInteractionIcon ? ObjectKind::kEntryField : ObjectKind::kDisplay, icon);
    return 0;
}

constexpr FunctionHandler kFunctions[] = {
    {FunctionId("FlushKeys"), ForgetKeys},
    {FunctionId("PressKey"), PressKey},
    {FunctionId("SetKeyboardFocus"), SetKeyboardFocus},
};

// Key gives the last key by name, KeyNum by its character code.
constexpr VariableHandler kVariables[] = {
    VARIABLE_ROW("Key", FormatKeyName(kKeyNameHigh, LastKey())),
    VARIABLE_ROW("KeyNum", int32_t{KeyCharacter(LastKey())}),
    VARIABLE_ROW("KeyboardFocus", static_cast<int32_t>(GetActiveIconObject().icon)),
};

}  // namespace

void StartKeyFunctions() {
    SetFunctionHandlers(kFunctions);
    SetVariableHandlers(kVariables);
}

}  // namespace player
