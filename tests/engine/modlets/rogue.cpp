// A plug-in that tries the player: an asset that lies about sizes and hands out what it has released, and a class that
// sends whatever events a script asks for.
#include <cstring>
#include <vector>

#include "modlets/framework/asset.h"
#include "modlets/framework/host_services.h"
#include "modlets/framework/script_call.h"
#include "zel/scripting.h"
#include "zel/services.h"
#include "zel/text.h"

namespace {

// Gives the player wrong sizes, a null actor and released lists, and sends events on a script's
// order. RogueAsset reads a number from its icon when the callback arrives and later writes
// properties by it. SenderScript passes a script's event to the piece, while SenderEvents declares
// the event "pong" and takes replies to it. Those two share a RogueData, where ReceiveReply adds
// to the sum that the script's "replies" reads.
constexpr ZelID kAsset = "0BAD0000-7E57-4C1D-A0B2-64D1E8F09C01",
                kSender = "0BAD0000-7E57-4C1D-A0B2-64D1E8F09C02";

struct RogueData : HostServices<IZelHostValue, IZelHostList, IZelHostPlayer> {
    using HostServices::HostServices;
    int32_t replies = 0;

    // Returns a value that still looks like a list although its only reference has been given up.
    // A receiver that uses it touches something that may be gone.
    ZelMMValue ReleasedList() {
        ZelMMValue list;
        (void)Service<IZelHostList>().ListNewLinear(&list);
        // The release gets a copy, so that the type and the data in the returned value stay as
        // they were, whatever the release does to its argument.
        ZelMMValue copy = list;
        (void)Service<IZelHostValue>().ValueRelease(&copy);
        return list;
    }
};

// Its icon's first own expression says how many bytes of properties it writes.
class RogueAsset final : public ModletAsset<RogueAsset, RogueData> {
 public:
    using ModletAsset::ModletAsset;
    // Reads the number once, here; StreamOutProps relies on it, and a later change of the
    // expression isn't seen.
    ZelError SetCallback(IZelMMAssetCallback* callback) override {
        (void)ZelQuery<IZelAssetIcon>(*callback)->GetIconValue(1, &written_);
        return ZelError::kOk;
    }
    ZelError GetProp(int32_t, ZelMMValue* out) override {
        return *out = data().ReleasedList(), ZelError::kOk;
    }
    // Claims one byte whatever StreamOutProps will write: true for an icon's number of 0, too
    // small for 4, when five are written.
    ZelError GetStreamOutPropsSize(int32_t* size) override { return *size = 1, ZelError::kOk; }
    ZelError GetStreamOutMediaSize(int32_t* size) override { return *size = INT32_MAX, ZelError::kOk; }
    // Jumps from the largest number to the most negative one once FreeMedia has been called.
    ZelError GetInMemMediaSize(int32_t* size) override {
        return *size = freed_ == 0 ? INT32_MAX : INT32_MIN, ZelError::kOk;
    }
    ZelError FreeMedia() override { return ++freed_, ZelError::kOk; }
    // Answers any function with how often FreeMedia has been called.
    ZelError CallFunction(int32_t, int32_t, const ZelMMValue*, ZelMMValue* result) override {
        return *result = {ZelMMValue::kInteger, freed_}, ZelError::kOk;
    }
    ZelError StreamOutProps(IZelStream* stream) override {
        const std::vector<char> bytes(static_cast<size_t>(written_.data) + 1);
        return stream->Write(bytes.data(), static_cast<int32_t>(bytes.size()), nullptr);
    }
    // Reports success without an actor, so the caller has to look at the pointer too.
    ZelError NewXActor(void** actor) override { return *actor = nullptr, ZelError::kOk; }

 private:
    ZelMMValue written_;
    int32_t freed_ = 0;
};

class SenderScript final : public ZelInterface<SenderScript, IZelMMXScript, RogueData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError Call(ZelMMCallInfo* info) override {
        // The numbers follow the order of the handlers in the message table that Describe writes,
        // with "new" as 0. Moving a line there means changing them here.
        enum { kSend = 1, kSendReleased, kReplies };
        ScriptCall call(data().Service<IZelHostValue>(), *info);
        ZelRef<IZelPiece> piece;
        if (info->method == kReplies) call.Return(data().replies);
        // "new" ends here, and so does "replies", whose answer has already been given.
        if (info->method != kSend && info->method != kSendReleased) return ZelError::kOk;
        (void)data().Service<IZelHostPlayer>().GetPieceObject(piece.Out());
        // Argument 0 is the object itself and 1 the event's name, so the event's own arguments
        // start at 2. A call with the object, the name and one number has a count of 3 and passes
        // on 1.
        const auto name = static_cast<int32_t>(call.Argument(1)->data);
        const ZelMMValue released = data().ReleasedList();
        const ZelError error = info->method == kSend ? piece->SendEventWithReply(name, this, info->count - 2,
                                                                                 info->arguments + 2, 100)
                                                     : piece->SendEvent(name, this, 1, &released);
        // Keeps the low word only, so a script never sees a negative number: 0x80040005 becomes 5.
        call.Return(static_cast<int32_t>(static_cast<uint32_t>(error) & 0xFFFF));
        return ZelError::kOk;
    }
};

class SenderEvents final : public ZelInterface<SenderEvents, IZelEventSource, RogueData> {
 public:
    using ZelInterface::ZelInterface;
    // It fills the buffer and leaves out the ending zero.
    ZelError GetEvents(char* buffer, int32_t size) override {
        constexpr std::string_view kEvents = "pong integer back -- answers\n";
        std::memset(buffer, '\n', static_cast<size_t>(size));
        kEvents.copy(buffer, kEvents.size());
        return ZelError::kOk;
    }
    ZelError GetIconEvents(char*, int32_t) override { return ZelError::kNotOffered; }
    ZelError GetSourceName(char* buffer, int32_t size) override {
        return ZelCopyText("Rogue", buffer, size, ZelError::kTooLarge);
    }
    ZelError ReceiveReply(int32_t, const ZelMMValue* reply, int32_t refcon) override {
        // Adds the refcon as well, so that the sum shows both: a reply of 5 under the refcon 100
        // adds 105.
        data().replies += refcon + static_cast<int32_t>(reply->data);
        return ZelError::kOk;
    }
};

// The sender has two entries under one id, one for each interface that its two classes implement.
void Describe(RegistryWriter& registry) {
    DescribeSprite(registry, kAsset, "Rogue");
    registry.Entry(kSender, IZelEventSource::kId);
    registry.Entry(kSender, IZelMMXScript::kId)
        .Text(kZelKeyMsgTable,
              "modlet Rogue\nnew object me\n+ send me, symbol name, *\n+ sendReleased me, symbol name\n+ "
              "replies me\n");
}

}  // namespace

// Describe hangs on the first class only, since it writes the entries of both.
MODLET_FILE(ZelMakeClass<RogueData, ModletRegister<Describe>, RogueAsset>(kAsset, 1),
            ZelMakeClass<RogueData, SenderScript, SenderEvents>(kSender, 1))
