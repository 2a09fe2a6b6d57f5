// The two classes through which assets and their sprite actors reach the player (zel/assets.h).
#include <algorithm>

#include "player/host/assets/external_assets.h"
#include "player/host/network/internet_stream.h"
#include "player/host/registry/player_classes.h"
#include "player/host/runtime/error_map.h"
#include "player/host/services/player_services.h"
#include "player/host/services/zel_values.h"
#include "player/script/language/property_value.h"
#include "player/store/icons/icon_file_spec.h"
#include "player/store/pieces/library_links.h"
#include "zel/services.h"

namespace player {
namespace {

// --- Of an asset ---

struct AssetCallbackData {
    // Weak, since a plug-in may keep the callback after the asset has ended. The interfaces of one
    // callback object share this record, so the owner set through AssetInit serves the others too.
    std::weak_ptr<ModletAssetRef> owner;

    // Runs the action on the owner and holds it until the action returns, even if the plug-in
    // drops the asset meanwhile. An owner that is gone, or was never set, gives kWrongState.
    template <typename Action>
    ZelError WithOwner(Action action) const {
        const ModletAssetPtr held = owner.lock();
        if (!held) return ZelError::kWrongState;
        // Lets actions without a result be passed as they are. They count as kOk, whereas an
        // action that returns an error has it handed on.
        if constexpr (std::is_void_v<decltype(action(*held))>) {
            action(*held);
            return ZelError::kOk;
        } else {
            return action(*held);
        }
    }
};

class AssetInit final : public ZelInterface<AssetInit, IZelAssetCallbackInit, AssetCallbackData> {
 public:
    using ZelInterface::ZelInterface;
    // The address is looked up among the live assets before it is used. Null is not among them and
    // therefore clears the owner, which Attach relies on when it has to give up.
    ZelError SetAssetOwner(void* owner) override {
        data().owner = ModletAssetRef::FromAddress(owner);
        return ZelError::kOk;
    }
};

// The older interface has no place for the last two operations.
template <typename Interface>
class AssetCallback final : public ZelInterface<AssetCallback<Interface>, Interface, AssetCallbackData> {
 public:
    using ZelInterface<AssetCallback, Interface, AssetCallbackData>::ZelInterface;
    ZelError GetCaps(int32_t* caps) override {
        if (caps == nullptr) return ZelError::kBadArgument;
        return this->data().WithOwner([&](ModletAssetRef& owner) { *caps = owner.caps; });
    }
    ZelError AssetChanged(int16_t bits, int16_t) override {
        return this->data().WithOwner([&](ModletAssetRef& owner) { owner.AssetChanged(bits); });
    }
    ZelError SendToListeners(int32_t code, void* data) override {
        return this->data().WithOwner([&](ModletAssetRef& owner) { owner.SendToListeners(code, data); });
    }
    ZelError InvalidateBounds() override { return Call(&ModletAssetRef::InvalidateBounds); }
    // ReloadMedia and UnloadMedia carry no override, because this template is also built on the
    // older interface, where there is nothing to override.
    ZelError ReloadMedia() { return Call(&ModletAssetRef::ReloadMedia); }
    ZelError UnloadMedia() { return Call(&ModletAssetRef::UnloadMedia); }

 private:
    // Takes a pointer to a member with or without a result; WithOwner sorts out which it is.
    ZelError Call(auto operation) { return this->data().WithOwner(std::mem_fn(operation)); }
};

class AssetIcon final : public ZelInterface<AssetIcon, IZelAssetIcon, AssetCallbackData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError GetIconRef(int32_t* out) override {
        if (out == nullptr) return ZelError::kBadArgument;
        return data().WithOwner([&](ModletAssetRef& owner) {
            *out = static_cast<int32_t>(owner.icon());
            // An icon of 0 is still written to the caller's variable, but reported as a failure.
            // WithProperty depends on this to stop before it uses such an icon.
            return *out == 0 ? ZelError::kScriptFailure : ZelError::kOk;
        });
    }
    ZelError Reserved4() override { return ZelError::kNotSupported; }
    ZelError Reserved5() override { return ZelError::kNotSupported; }
    ZelError Reserved6() override { return ZelError::kNotSupported; }
    ZelError Reserved7() override { return ZelError::kNotSupported; }

    ZelError GetIconValue(int32_t number, ZelMMValue* out) override {
        if (out == nullptr) return ZelError::kBadArgument;
        return WithProperty(number, [&](NodeId icon, uint16_t property) {
            ScriptError error = ScriptError::kNone;
            const std::optional<ScriptValue> value = IconPropValue(icon, property, &error);
            // An error from the script side goes before a missing value: it is translated, while a
            // property that merely has no value gives kScriptFailure.
            if (error != ScriptError::kNone) return ZelErrorFromScriptError(static_cast<int>(error));
            return value ? ZelValueFromVar(*value, *out) : ZelError::kScriptFailure;
        });
    }
    ZelError SetIconValue(int32_t number, const ZelMMValue* cell) override {
        return WithProperty(number, [&](NodeId icon, uint16_t property) {
            ScriptValue value;
            // A null cell, or one that cannot be converted, is passed on as "no value" and is not
            // an error for the plug-in. The pointer refers to a local variable, so it is valid
            // just during the hook's call.
            const bool isGiven = cell != nullptr && ZelValueToVar(*cell, value) == ZelError::kOk;
            ServiceHooks().watchIconValue(icon, property, isGiven ? &value : nullptr);
            return ZelError::kOk;
        });
    }
    ZelError RescanIconValue(int32_t number) override {
        return WithProperty(number, [](NodeId icon, uint16_t property) {
            ServiceHooks().forgetIconValue(icon, property);
            return ZelError::kOk;
        });
    }

 private:
    // Turns the plug-in's number, which starts at 1, into a property: 1 is kFirstModletExpression,
    // and the highest number allowed is kLastModletExpression. The action gets the icon alone, and
    // the asset is not held while it runs.
    ZelError WithProperty(int32_t number, auto action) {
        // Checked before the owner, so a bad number gives kBadArgument even when the asset is
        // gone.
        if (number < 1 || number > kLastModletExpression - kFirstModletExpression + 1)
            return ZelError::kBadArgument;
        int32_t icon = 0;
        const ZelError error = GetIconRef(&icon);
        if (error != ZelError::kOk) return error;
        return action(static_cast<NodeId>(icon), static_cast<uint16_t>(kFirstModletExpression + number - 1));
    }
};

class AssetFile final : public ZelInterface<AssetFile, IZelAssetFile, AssetCallbackData> {
 public:
    using ZelInterface::ZelInterface;
    // Hands a path from one plug-in object to another and needs no owner. The buffer has a fixed
    // length here, whereas SetIconFile asks the source how long its path is.
    ZelError CopyPath(IZelPathSource* source, int32_t, IZelPathTarget* target) override {
        // The usual Windows limit of 260 characters, less the closing zero.
        constexpr int32_t kLongestPath = 259;
        if (source == nullptr || target == nullptr) return ZelError::kBadArgument;
        std::string path;
        const ZelError error = ReadPath(*source, kLongestPath, path);
        return error != ZelError::kOk ? error : target->SetPath(path.c_str(), IZelPathTarget::kAnyPath, 0, 0);
    }
    ZelError SetIconFile(IZelPathSource* source) override {
        constexpr int32_t kLongestAddress = 0xFFFF;
        int32_t length = 0;
        std::string path;
        ZelError error = source == nullptr ? ZelError::kBadArgument : source->GetPathLength(&length);
        if (error != ZelError::kOk) return error;
        // Must come before ReadPath, which casts the length to an unsigned size and allocates that
        // much.
        if (length < 0 || length > kLongestAddress) return ZelError::kBadArgument;
        error = ReadPath(*source, length, path);
        if (error != ZelError::kOk) return error;
        return data().WithOwner([&](ModletAssetRef& owner) {
            if (owner.icon() == 0) return ZelError::kScriptFailure;
            // The qualifier is needed: without it the name would mean this class's own
            // SetIconFile, which takes a path source.
            player::SetIconFile(owner.icon(), path);
            // The media are read anew when the icon counts as having a file; otherwise the path is
            // set and the loaded media stay as they are. A failure to reload is returned, but the
            // new path remains.
            return HasIconFile() != 0 ? owner.ReloadMedia() : ZelError::kOk;
        });
    }
    ZelError OpenIconFile(IZelPathTarget* target) override {
        return data().WithOwner([&](ModletAssetRef& owner) {
            const std::optional<FileSpec> file = IconFileSpec(owner.icon()).Resolve();
            if (!file || target == nullptr) return ZelError::kBadArgument;
            // The target is told whether it gets an internet address or a path in the file system,
            // since both arrive as plain text.
            const bool isAddress = file->kind() == FileSpec::Kind::kInternet;
            return target->SetPath(file->Path().c_str(),
                                   isAddress ? IZelPathTarget::kAddress : IZelPathTarget::kAnyPath, 0, 0);
        });
    }
    ZelError ForwardCall(IZelPathTarget* object, int32_t argument) override {
        return object == nullptr ? ZelError::kBadArgument : object->Forwarded(argument);
    }
    ZelError Reserved7(int32_t) override { return ZelError::kOk; }
    // Answers 0 when the asset is gone, so callers can use it as a test for the owner as well.
    int32_t HasIconFile() override {
        const ModletAssetPtr owner = data().owner.lock();
        return owner && NodeHasItem73(owner->icon());
    }
    ZelError OpenIconStream(IZelStream** out) override {
        const ModletAssetPtr owner = data().owner.lock();
        if (out == nullptr) return ZelError::kBadArgument;
        *out = nullptr;
        // The order matters: HasIconFile answers 0 for an owner that is gone, so the owner is not
        // touched further on. An icon whose file is no internet address is refused here;
        // OpenIconFile serves those.
        if (HasIconFile() == 0 || (owner->caps & ModletAssetRef::kIgnoresLinkedFile) != 0 ||
            !IconFileSpec(owner->icon()).ResolvesToAddress())
            return ZelError::kBadArgument;
        ZelRef<IZelStream> stream;
        const std::optional<FileSpec> file = IconFileSpec(owner->icon()).Resolve();
        const ZelError error = file ? OpenUrlStream(file->Path(), stream) : ZelError::kBadArgument;
        // Detach gives the reference to the caller, who must release it. In the failures after the
        // null check the caller finds null.
        if (error == ZelError::kOk) *out = stream.Detach();
        return error;
    }
    ZelError Reserved10() override { return ZelError::kOk; }
    ZelError SetExternalFlag(int32_t on) override {
        return data().WithOwner([&](ModletAssetRef& owner) {
            // Replaces one bit and leaves the other caps as the plug-in registered them.
            owner.caps =
                (owner.caps & ~ModletAssetRef::kExternalFlag) | (on != 0 ? ModletAssetRef::kExternalFlag : 0);
        });
    }
    int32_t GetExternalFlag() override {
        const ModletAssetPtr owner = data().owner.lock();
        return owner && (owner->caps & ModletAssetRef::kExternalFlag) != 0;
    }

 private:
    // The length does not count the closing zero, so the buffer is one longer. The text is then
    // cut at the first zero: "a.txt" read with length 259 uses a buffer of 260 and ends with size
    // 5. If the source wrote no zero, find gives npos and the length itself is the limit.
    static ZelError ReadPath(IZelPathSource& source, int32_t length, std::string& path) {
        path.assign(static_cast<size_t>(length) + 1, '\0');
        const ZelError error = source.GetPath(path.data(), length + 1);
        path.resize(std::min(path.find('\0'), static_cast<size_t>(length)));
        return error;
    }
};

// --- Of a sprite actor ---

struct SpriteCallbackData {
    // 0 until SetSpriteMedia has been called. A number, not a pointer, because the plug-in may
    // keep the callback after the sprite has ended; it is looked up again for each request.
    int32_t sprite = 0;  // its number
};

class SpriteCallback final : public ZelInterface<SpriteCallback, IZelMMSpriteCallback, SpriteCallbackData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError UpdateSprite() override { return Ask(&ModletSprite::View::update); }
    ZelError RefreshSprite() override { return Ask(&ModletSprite::View::refresh); }
    // Goes to the plug-in's asset object behind the sprite, not to the sprite's actor.
    ZelError SpriteNotify(int32_t code, void* parameter) override {
        const ModletSpritePtr sprite = ModletSprite::FromNumber(data().sprite);
        return sprite ? sprite->asset().asset().Notify(code, parameter) : ZelError::kWrongState;
    }
    ZelError SetSpriteAsset(IZelMMXAsset*) override { return ZelError::kOk; }  // the sprite knows it
    // The number is not checked here; a wrong one shows up as a failure of the later calls.
    ZelError SetSpriteMedia(int32_t sprite) override {
        data().sprite = sprite;
        return ZelError::kOk;
    }

 private:
    // Calls one of the functions that the sprite's view has supplied. Without a number the answer
    // is kWrongState; a sprite that has ended, or whose view has no such function, gives
    // kNoSprite. The latter also happens while ModletSprite::Create is still at work, since it
    // sets the view last.
    ZelError Ask(std::function<ZelError()> ModletSprite::View::*request) {
        if (data().sprite == 0) return ZelError::kWrongState;
        const ModletSpritePtr sprite = ModletSprite::FromNumber(data().sprite);
        // A copy, so that the function outlives a change of the view made while it runs.
        const std::function<ZelError()> answer = sprite ? sprite->view.*request : nullptr;
        return answer ? answer() : ZelError::kNoSprite;
    }
};

class SpriteEvents final : public ZelInterface<SpriteEvents, IZelSpriteEvents, SpriteCallbackData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError NewPieceObject(void** out) override {
        return host().CreateInstance(kZelPieceObject, IZelPiece::kId, out);
    }
    ZelError SendEvent(int32_t name, int32_t count, const ZelMMValue* arguments) override {
        return Post({name, nullptr, count, arguments});
    }
    ZelError SendEventWithReply(int32_t name, int32_t count, const ZelMMValue* arguments,
                                int32_t replyRefcon) override {
        return Post({name, nullptr, count, arguments, replyRefcon});
    }

 private:
    // Fills in what both kinds of event have in common: the plug-in's asset as sender, and its
    // icon. The sprite is held until the hook returns, which keeps the sender alive for that time.
    ZelError Post(ModletEvent event) {
        const ModletSpritePtr sprite = ModletSprite::FromNumber(data().sprite);
        if (!sprite) return ZelError::kWrongState;
        event.sender = &sprite->asset().asset();
        event.icon = sprite->asset().icon();
        return ServiceHooks().postEvent(event);
    }
};

}  // namespace

// One class offers both the older and the newer callback interface, so a plug-in can ask for the
// one it knows.
ZelClass AssetCallbackClass() {
    return ZelMakeClass<AssetCallbackData, AssetCallback<IZelMMAssetCallbackOld>,
                        AssetCallback<IZelMMAssetCallback>, AssetInit, AssetIcon, AssetFile>(
        kZelAssetCallback, 1);
}

ZelClass SpriteCallbackClass() {
    return ZelMakeClass<SpriteCallbackData, SpriteCallback, SpriteEvents>(kZelSpriteCallback, 1);
}

}  // namespace player
