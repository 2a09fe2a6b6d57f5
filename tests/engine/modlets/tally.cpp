// A sprite plug-in, whole, to start from. A tally is a bar that grows by one mark with each click or press of the right
// arrow, and tells the piece so.
//
//     the asset (TallyAsset)    what the author made: a property, the number of marks, and media, the colour
//     the actor (TallyActor)    one showing of it: the count so far, drawing, pointer and keys
//
//     sprite "Score"                          SetIconProperty(IconID@"Score", #marks, 5)
//         asset "Tally"                       SetSpriteProperty(IconID@"Score", #count, 2)
//     event "Counted"                         CallSprite(IconID@"Score", #add, 1)
//         events "Score" "counted"            SendEventReply(EventLastMatched, 0)    -- the count that it shall have
#include <algorithm>
#include <string>
#include <utility>

#include "modlets/framework/asset.h"
#include "modlets/framework/host_services.h"
#include "modlets/framework/modlet.h"
#include "platform/drawing/canvas.h"
#include "zel/scripting.h"
#include "zel/text.h"

namespace {

// Two classes work together here. The asset holds the number of marks and the colour, hands both
// to a new actor, and sends them again to its listeners when the property is set or the colour is
// read in. The actor works from its own copies and changes its count through SetCount. A click or
// right arrow raises the count and sends the piece an event; a reply to that event comes back
// through the asset and reaches the listeners as a new count. SetCallback has to come before calls
// that use the player.
constexpr ZelID kAsset = "7A11E000-51D3-4B6E-8C20-3F6B9D0A7E01",
                kActor = "7A11E000-51D3-4B6E-8C20-3F6B9D0A7E02";
constexpr int32_t kMarkSize = 20;
constexpr ZelError kOk = ZelError::kOk;

struct Values : HostServices<IZelHostValue> {
    using HostServices::HostServices;
    IZelHostValue& values() const { return Service<IZelHostValue>(); }
    int32_t Symbol(const char* name) const {
        // The error of the lookup is dropped, so this starting value is what a lookup that writes
        // nothing returns.
        int32_t symbol = 0;
        (void)values().SymbolFromString(name, &symbol);
        return symbol;
    }
};

// --- The actor ---

struct ActorData : Values {
    using Values::Values;
    ZelRef<IZelMMSpriteCallback> player;
    platform::Color color = 0;
    // Image divides by this and SetCount clamps against it, so it is usable even before the first
    // kLook arrives.
    int32_t marks = 1;
    int32_t count = 0;
    int32_t drawnCount = 0;
    std::string heard;      // the events that have come, for whoever wants to learn their order
    int32_t alsoWants = 0;  // further sorts of them, as bits of the capabilities

    // Callers may pass a sum that is out of range: with 4 marks, 5 becomes 4 and -2 becomes 0. The
    // player must have been set, as it is asked for an update even if the count stays the same.
    void SetCount(int32_t newCount) {
        count = std::clamp(newCount, 0, marks);
        (void)player->UpdateSprite();
    }
};

// What an asset hands to its actor through Notify.
enum Notice { kLook = 1, kCount };
// The payload of kLook, whereas kCount carries a plain int32_t. AssetData takes its defaults from
// here too, so they are changed in one place.
struct Look {
    platform::Color color = platform::Rgb(0, 0, 255);
    int32_t marks = 4;
};

class TallyActor final : public ZelInterface<TallyActor, IZelMMXSpriteActor, ActorData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError SetCallback(IZelMMSpriteCallback* callback) override {
        data().player = ZelRef<IZelMMSpriteCallback>::Share(callback);
        return kOk;
    }
    ZelError GetCaps(ZelMMXSpriteCaps* caps) override {
        using enum ZelMMXSpriteCaps::Events;
        *caps = {.events = kWantsMouse | kWantsKeys | kWantsShown | data().alsoWants, .changes = 1};
        return kOk;
    }
    // The code decides what the untyped pointer is cast to, so sender and receiver must agree on
    // it. The kLook branch does not touch the player, which lets NewXActor send it before
    // SetCallback.
    ZelError Notify(int32_t code, void* notice) override {
        if (code == kCount) data().SetCount(*static_cast<int32_t*>(notice));
        if (code != kLook) return kOk;
        data().color = static_cast<Look*>(notice)->color;
        data().marks = static_cast<Look*>(notice)->marks;
        return kOk;
    }

    ZelError GetProp(int32_t symbol, ZelMMValue* out) override {
        if (symbol == data().Symbol("count")) return data().values().IntegerToValue(data().count, out);
        if (symbol != data().Symbol("heard")) return ZelError::kUnknownProperty;
        // Reading empties the log, so a second read gives an empty string until more events come.
        // The old text lives in a temporary until the end of this statement, long enough for the
        // call to use its characters.
        return data().values().StringToValue(std::exchange(data().heard, "").c_str(), out);
    }
    ZelError SetProp(int32_t symbol, const ZelMMValue* value) override {
        if (symbol == data().Symbol("alsoWants")) {
            (void)data().values().ValueGetInteger(value, &data().alsoWants);
            return data().player->RefreshSprite();
        }
        if (symbol != data().Symbol("count")) return ZelError::kUnknownProperty;
        int32_t count = 0;
        const ZelError error = data().values().ValueGetInteger(value, &count);
        if (error == kOk) data().SetCount(count);
        return error;
    }
    ZelError CallFunction(int32_t symbol, int32_t count, const ZelMMValue* arguments,
                          ZelMMValue* result) override {
        int32_t amount = 0;
        // The amount is the second argument, hence the demand for at least two; the first is not
        // read.
        if (symbol != data().Symbol("add") || count < 2) return ZelError::kNoFunction;
        (void)data().values().ValueGetInteger(&arguments[1], &amount);
        // The amount is limited before the addition so that a huge one cannot overflow the sum.
        // With count 3 and 4 marks, 2147483647 becomes 4, the sum is 7, and SetCount stores 4.
        data().SetCount(data().count + std::clamp(amount, -data().marks, data().marks));
        return data().values().IntegerToValue(data().count, result);
    }

    ZelError CollectChanges(const ZelMMXSpriteInfo& info, IZelMMChangeCollector* collector) override {
        return data().count == data().drawnCount ? kOk : collector->AddChangedRect(&info.bounds);
    }
    ZelError Image(const ZelMMXSpriteInfo& info, const ZelMMPlayerStateInfo&, IZelMMGC* context) override {
        ZelGCDescriptor target;
        // Leaving here keeps drawnCount as it was, so CollectChanges goes on reporting a change
        // that has not been drawn.
        if (const ZelError error = context->GetDescriptor(&target); error != kOk) return error;
        const auto [top, left, bottom, right] = info.bounds;
        // Multiplying before dividing lets a full count reach the right edge exactly. For a width
        // of 50 and 4 marks, one mark is 12 wide and four are 50; dividing first would give 48.
        const int32_t edge = left + (right - left) * data().count / data().marks;
        const ZelMMColorSpec& back = info.background;
        target.dc->FillRect({left, top, edge, bottom}, data().color);
        // The rest is painted over as well, because a count that has fallen must lose the part of
        // the bar it had before.
        target.dc->FillRect({edge, top, right, bottom}, platform::Rgb(back.red, back.green, back.blue));
        data().drawnCount = data().count;
        return kOk;
    }
    ZelError ContainsPoint(const ZelMMXSpriteInfo&, const ZelPoint&, int32_t* hit) override {
        *hit = 1;  // the player asks only within the bounds
        return kOk;
    }

    ZelError Event(const ZelMMEventInfo& info, const ZelMMPlayerStateInfo&, int32_t* handled) override {
        using enum ZelSpriteEvent;
        constexpr int32_t kRightArrow = 29;
        // Moves are left out of the log. Another event adds a space and its number, followed by a
        // colon and the key if there is one, so a right arrow ends in ":29".
        if (info.event != kPointerMoved) {
            data().heard += " " + std::to_string(static_cast<int>(info.event));
            if (info.key != 0) data().heard += ":" + std::to_string(info.key);
        }
        *handled = info.event == kMouseDown || info.event == kActivate || info.event == kKey;
        // Each key event is reported as handled above, yet just the right arrow counts. For the
        // mouse the press is claimed and the release counts, so one click adds one mark.
        const bool isKey = info.event == kKey && info.key == kRightArrow;
        return isKey || info.event == kMouseUp ? Count(isKey ? "key" : "click") : kOk;
    }

 private:
    ZelError Count(const char* how) {
        // The count is changed first so that the event carries the clamped result. With 4 of 4
        // marks reached, a further click still sends the event, again with 4.
        data().SetCount(data().count + 1);
        ZelMMValue arguments[2];
        (void)data().values().IntegerToValue(data().count, &arguments[0]);
        (void)data().values().StringToValue(how, &arguments[1]);
        const ZelError error = ZelQuery<IZelSpriteEvents>(*data().player)
                                   ->SendEventWithReply(data().Symbol("counted"), 2, arguments, 0);
        (void)data().values().ValueRelease(&arguments[1]);  // the player has made its own copy
        return error;
    }
};

// Keeps one number of the class's data in the learner's records.
template <typename Data, int32_t Data::*kKept>
class KeptNumber final : public ZelInterface<KeptNumber<Data, kKept>, IZelModletPersist, Data> {
 public:
    using ZelInterface<KeptNumber, IZelModletPersist, Data>::ZelInterface;
    ZelError GetSaveSize(int32_t* size) override { return *size = sizeof(int32_t), kOk; }
    ZelError Save(IZelStream* stream) override {
        // The number is stored as its raw four bytes, and Load reads back the same four. The
        // this-> is needed because data() comes from a base that depends on the template's
        // parameters.
        return stream->Write(&(this->data().*kKept), sizeof(int32_t), nullptr);
    }
    ZelError Load(IZelStream* stream) override {
        return stream->Read(&(this->data().*kKept), sizeof(int32_t), nullptr);
    }
};

// --- The asset ---

struct AssetData : Values {
    using Values::Values;
    ZelRef<IZelMMAssetCallback> player;
    platform::Color color = Look().color;
    int32_t marks = Look().marks;

    // Actors get their marks through this, so they receive a divisor of at least 1. The stored
    // number itself is left alone: after setting 500, GetProp gives 500 while the actors get 100.
    Look look() const { return {color, std::clamp(marks, 1, 100)}; }  // stored numbers may be damaged
};

class TallyAsset final : public ModletAsset<TallyAsset, AssetData> {
 public:
    using ModletAsset::ModletAsset;
    ZelError SetCallback(IZelMMAssetCallback* callback) override {
        data().player = ZelRef<IZelMMAssetCallback>::Share(callback);
        return kOk;
    }
    // Read in the order in which Image unpacks its bounds, top, left, bottom, right, four marks
    // give a shape 20 high and 80 wide.
    ZelError GetDefaultRect(ZelRect* out) override {
        *out = {0, 0, kMarkSize, kMarkSize * data().look().marks};
        return kOk;
    }
    ZelError NewXActor(void** out) override {
        ZelRef<IZelMMXSpriteActor> actor;
        Look look = data().look();
        ZelError error = ModletCreate(host(), kActor, actor);
        // The actor copies both fields during the call, so a local Look will do. If this fails,
        // the caller gets null along with the error.
        if (error == kOk) error = actor->Notify(kLook, &look);
        *out = error == kOk ? actor.Detach() : nullptr;
        return error;
    }

    ZelError GetProp(int32_t symbol, ZelMMValue* out) override {
        if (symbol != data().Symbol("marks")) return ZelError::kUnknownProperty;
        return data().values().IntegerToValue(data().marks, out);
    }
    ZelError SetProp(int32_t symbol, const ZelMMValue* value) override {
        if (symbol != data().Symbol("marks")) return ZelError::kUnknownProperty;
        // The bounds are invalidated next because GetDefaultRect depends on this number.
        const ZelError error = data().values().ValueGetInteger(value, &data().marks);
        (void)data().player->InvalidateBounds();
        TellActors();
        return error;
    }
    // CallIcon(icon, #follow): from now on the count follows the icon's first own expression.
    ZelError CallFunction(int32_t symbol, int32_t, const ZelMMValue*, ZelMMValue* result) override {
        if (symbol != data().Symbol("follow")) return ZelError::kNoFunction;
        const auto icon = ZelQuery<IZelAssetIcon>(*data().player);
        // The value that is read is written straight back to the same place, and it is also the
        // result of the call. If reading fails, nothing is written.
        const ZelError error = icon->GetIconValue(1, result);
        return error == kOk ? icon->SetIconValue(1, result) : error;
    }
    ZelError Notify(int32_t, void* value) override {
        return SetCounts(data(), static_cast<ZelMMValue*>(value));
    }
    // Static and given the data, so that TallyEvents, another class over the same data, can use it
    // for replies. A value that is not convertible to an integer sends nothing; otherwise each
    // actor clamps the count to its own marks.
    static ZelError SetCounts(AssetData& asset, const ZelMMValue* value) {
        int32_t count = 0;
        const ZelError error = asset.values().ValueGetInteger(value, &count);
        return error == kOk ? asset.player->SendToListeners(kCount, &count) : error;
    }

    ZelError GetStreamOutPropsSize(int32_t* size) override { return *size = sizeof(int32_t), kOk; }
    ZelError StreamOutProps(IZelStream* stream) override {
        return stream->Write(&data().marks, sizeof(int32_t), nullptr);
    }
    ZelError StreamInProps(IZelStream* stream) override {
        return stream->Read(&data().marks, sizeof(int32_t), nullptr);
    }

    // Three bytes: red, green and blue.
    ZelError GetInMemMediaSize(int32_t* size) override {
        return *size = data().color == kNoMedia ? 0 : 3, kOk;
    }
    ZelError GetStreamOutMediaSize(int32_t* size) override { return GetInMemMediaSize(size); }
    ZelError StreamOutMedia(IZelStream* stream) override { return stream->Write(&data().color, 3, nullptr); }
    ZelError StreamInMedia(IZelStream* stream) override {
        // The stream fills three of the four bytes. After FreeMedia the fourth would still be 0xFF
        // without this reset.
        data().color = 0;
        const ZelError error = stream->Read(&data().color, 3, nullptr);
        TellActors();
        return error;
    }
    // The actors are not told, and they keep drawing with the colour they copied earlier.
    ZelError FreeMedia() override { return data().color = kNoMedia, kOk; }

 private:
    static constexpr platform::Color kNoMedia = 0xFFFFFFFF;
    void TellActors() {
        Look look = data().look();
        (void)data().player->SendToListeners(kLook, &look);
    }
};

class TallyEvents final : public ZelInterface<TallyEvents, IZelEventSource, AssetData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError GetEvents(char*, int32_t) override { return ZelError::kNotOffered; }
    ZelError GetIconEvents(char* buffer, int32_t size) override {
        // The two arguments are described in the order in which TallyActor::Count fills them, so
        // both places must change together.
        return ZelCopyText("counted integer count, string how -- one more mark\n", buffer, size,
                           ZelError::kTooLarge);
    }
    ZelError GetSourceName(char* buffer, int32_t size) override {
        return ZelCopyText("Tally", buffer, size, ZelError::kTooLarge);
    }
    ZelError ReceiveReply(int32_t, const ZelMMValue* reply, int32_t) override {
        return TallyAsset::SetCounts(data(), reply);
    }
};

void Describe(RegistryWriter& registry) { DescribeSprite(registry, kAsset, "Tally"); }

}  // namespace

// The interfaces listed in one class work on one data object, which is how TallyEvents reaches the
// player that TallyAsset::SetCallback stored. The second class must keep the ID kActor, since
// NewXActor creates its actor by it.
MODLET_FILE(ZelMakeClass<AssetData, ModletRegister<Describe>, TallyAsset, TallyEvents,
                         KeptNumber<AssetData, &AssetData::marks>>(kAsset, 1),
            ZelMakeClass<ActorData, TallyActor, KeptNumber<ActorData, &ActorData::count>>(kActor, 1))
