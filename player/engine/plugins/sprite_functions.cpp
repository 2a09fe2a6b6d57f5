/*
 * Lets scripts read, set and call what a sprite icon offers, at two levels. The icon functions go
 * through AssetOf to the icon's asset, and the sprite functions go through SpriteOfIcon to the
 * actor of the sprite that shows it. Both pass the symbol's id on as the name of the property or
 * method. File names get special care, since the icon can hold one that the asset does not know,
 * and a new file means new media and a redraw.
 */
#include "player/engine/plugins/sprite_functions.h"

#include "player/engine/playing/sprite_object.h"
#include "player/engine/presentation/icon_objects.h"
#include "player/host/assets/external_assets.h"
#include "player/script/language/function_table.h"
#include "player/script/values/symbols.h"
#include "player/store/icons/icon_file_spec.h"

namespace player {
namespace {

// All six take the icon and then a symbol.
NodeId IconOf(const CallArguments& arguments) { return static_cast<NodeId>(arguments.Integer(0)); }
int32_t NameOf(const CallArguments& arguments) { return static_cast<int32_t>(arguments.SymbolAt(1).id); }
bool Names(const CallArguments& arguments, std::string_view name) {
    return SymbolToString(arguments.SymbolAt(1)) == name;
}

// Null for an icon of another type, so callers need no type check of their own. For a sprite icon
// the asset is made here if there is none yet.
ModletAssetPtr AssetOf(NodeId icon) {
    ModletAssetPtr asset;
    if (NodeGetType(icon) == kSpriteIcon) (void)FindOrCreateAsset(icon, asset);
    return asset;
}

// --- The asset ---

void TakeNewFile(ModletAssetRef& asset) {
    (void)asset.ReloadMedia();
    // The picture on the screen still shows the old media, so the whole of the icon's display
    // object is marked for drawing. An icon that is not displayed needs nothing more.
    if (DisplayObjectPtr object = FindIconObject(ObjectKind::kDisplay, asset.icon()))
        InvalidateDisplayObject(*object, object->bounds);
}

// The icon keeps a file name that its asset knows nothing of.
ScriptValue SetIconProperty(const CallArguments& arguments) {
    NodeId icon = IconOf(arguments);
    if (!NodeIsValid(icon) || NameOf(arguments) == 0) return 0;
    // A valid icon of another type answers 1 although nothing is set; 0 is kept for an invalid
    // icon, a missing symbol or an asset that cannot be had.
    if (NodeGetType(icon) != kSpriteIcon) return 1;
    ModletAssetPtr asset = AssetOf(icon);
    if (!asset) return 0;
    ZelError error = ModletSetProperty(asset->asset(), NameOf(arguments), arguments[2]);
    bool isFile = Names(arguments, "filename");
    // Only when the asset itself has no such property does the name go to the icon. Other errors
    // are not told to the script, which still gets 1.
    if (isFile && error == ZelError::kUnknownProperty) SetIconFile(icon, ValueToString(arguments[2]));
    if (isFile || Names(arguments, "pathname")) TakeNewFile(*asset);
    return 1;
}

ScriptValue GetIconProperty(const CallArguments& arguments) {
    NodeId icon = IconOf(arguments);
    ModletAssetPtr asset = AssetOf(icon);
    ScriptValue value;
    // The asset is asked first, and the icon's own file name is the answer only when the asset
    // does not know "filename". This mirrors SetIconProperty, so a name stored there can be read
    // back here.
    if (asset && ModletGetProperty(asset->asset(), NameOf(arguments), value) == ZelError::kUnknownProperty &&
        Names(arguments, "filename")) {
        if (std::optional<std::string> file = IconFileSpec(icon).CurrentText()) value = *file;
    }
    return value;
}

ScriptValue CallIcon(const CallArguments& arguments) {
    ScriptValue result;
    // The icon and the symbol are the first two arguments; the method gets what follows them.
    if (ModletAssetPtr asset = AssetOf(IconOf(arguments)))
        (void)ModletCallFunction(asset->asset(), NameOf(arguments), arguments.Rest(2), result);
    return result;
}

// --- The sprite ---

ScriptValue SetSpriteProperty(const CallArguments& arguments) {
    ModletSpritePtr sprite = SpriteOfIcon(IconOf(arguments));
    // Unlike SetIconProperty, this is true only when the property was really set.
    return sprite && ModletSetProperty(sprite->actor(), NameOf(arguments), arguments[2]) == ZelError::kOk;
}

ScriptValue GetSpriteProperty(const CallArguments& arguments) {
    ScriptValue value;
    if (ModletSpritePtr sprite = SpriteOfIcon(IconOf(arguments)))
        (void)ModletGetProperty(sprite->actor(), NameOf(arguments), value);
    return value;
}

ScriptValue CallSprite(const CallArguments& arguments) {
    ScriptValue result;
    if (ModletSpritePtr sprite = SpriteOfIcon(IconOf(arguments)))
        (void)ModletCallFunction(sprite->actor(), NameOf(arguments), arguments.Rest(2), result);
    return result;
}

constexpr FunctionHandler kFunctions[] = {
    {FunctionId("SetIconProperty"), SetIconProperty},
    {FunctionId("GetIconProperty"), GetIconProperty},
    {FunctionId("CallIcon"), CallIcon},
    {FunctionId("SetSpriteProperty"), SetSpriteProperty},
    {FunctionId("GetSpriteProperty"), GetSpriteProperty},
    {FunctionId("CallSprite"), CallSprite},
};

}  // namespace

void StartSpriteFunctions() { SetFunctionHandlers(kFunctions); }

}  // namespace player
