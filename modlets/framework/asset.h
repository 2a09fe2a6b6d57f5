// Most of an asset (zel/assets.h): one without properties, media, editors or thumbnails. A class derives from
// ModletAsset<Self, Data>, writes NewXActor and overrides what it does have.
#pragma once

#include "modlets/framework/modlet.h"
#include "zel/assets.h"
#include "zel/implement.h"

// Self is the final class, which ZelInterface needs as well as the data type. Every method of the
// interface that is overridden here has a harmless answer, so a derived class replaces only those
// for which it has something to do.
template <typename Self, typename Data>
class ModletAsset : public ZelInterface<Self, IZelMMXAsset, Data> {
 public:
    using ZelInterface<Self, IZelMMXAsset, Data>::ZelInterface;

    // No property number is known here, and the value is left untouched. A class with properties
    // overrides both this and SetProp.
    ZelError GetProp(int32_t, ZelMMValue*) override { return ZelError::kUnknownProperty; }
    ZelError SetProp(int32_t, const ZelMMValue*) override { return ZelError::kUnknownProperty; }
    // Reports success without writing the result, which stays as the caller passed it.
    ZelError CallFunction(int32_t, int32_t, const ZelMMValue*, ZelMMValue*) override { return ZelError::kOk; }
    ZelError SetCallback(IZelMMAssetCallback*) override { return ZelError::kOk; }
    ZelError Notify(int32_t, void*) override { return ZelError::kOk; }
    // Gives a rectangle of zeros, so a class with a natural size must override this.
    ZelError GetDefaultRect(ZelRect* out) override { return Nothing(out); }
    ZelError PrepareNewContent(int32_t) override { return ZelError::kOk; }

    // Succeeds without touching the stream. A class that does store media has to override the
    // sizes below too, which otherwise remain 0.
    ZelError StreamOutMedia(IZelStream*) override { return ZelError::kOk; }
    ZelError StreamInMedia(IZelStream*) override { return ZelError::kOk; }
    ZelError FreeMedia() override { return ZelError::kOk; }
    ZelError GetInMemMediaSize(int32_t* size) override { return Nothing(size); }
    ZelError GetStreamOutMediaSize(int32_t* size) override { return Nothing(size); }
    ZelError StreamOutProps(IZelStream*) override { return ZelError::kOk; }
    ZelError StreamInProps(IZelStream*) override { return ZelError::kOk; }
    ZelError FreeProps() override { return ZelError::kOk; }
    ZelError GetInMemPropsSize(int32_t* size) override { return Nothing(size); }
    ZelError GetStreamOutPropsSize(int32_t* size) override { return Nothing(size); }

    // Editors and thumbnails answer kNotSupported instead of kOk, so that the caller can tell that
    // nothing was shown or drawn.
    ZelError InvokeMediaEditor(int32_t*) override { return ZelError::kNotSupported; }
    ZelError InvokePropsEditor() override { return ZelError::kNotSupported; }
    ZelError FinishPropsEditor(int32_t, int32_t*) override { return ZelError::kNotSupported; }
    ZelError InvokeAboutBox() override { return ZelError::kNotSupported; }
    ZelError ImageStaticThumb(IZelMMGC*, const ZelRect&) override { return ZelError::kNotSupported; }
    ZelError BeginImageAnimThumb(IZelMMGC*, const ZelRect&) override { return ZelError::kNotSupported; }
    ZelError ServiceImageAnimThumb(IZelMMGC*, const ZelRect&) override { return ZelError::kNotSupported; }
    ZelError EndImageAnimThumb(IZelMMGC*, const ZelRect&) override { return ZelError::kNotSupported; }

 protected:
    // Protected, so that code outside can't destroy an asset through this type; only a derived
    // class can end it.
    ~ModletAsset() = default;

 private:
    // Clears the answer to its empty value, such as 0 for a size, and reports success. The pointer
    // is written without a test and must not be null.
    template <typename Value>
    static ZelError Nothing(Value* out) {
        *out = {};
        return ZelError::kOk;
    }
};

// The entry by which sprite icons that name the symbol find the class.
inline void DescribeSprite(RegistryWriter& registry, const ZelID& assetClass, const char* symbol) {
    // Starts a new entry, which remains the current one: keys that the caller writes afterwards
    // land in it too. The chain needs no checks, since the writer skips everything after its first
    // error and keeps that error for the caller.
    registry.Entry(assetClass, IZelMMXAsset::kId)
        .Put(kZelKeyActorType, ZelDictType::kLong, &kZelSpriteActorType, sizeof(kZelSpriteActorType))
        .Text(kZelKeySymbolString, symbol);
}
