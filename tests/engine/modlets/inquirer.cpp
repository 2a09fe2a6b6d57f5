// An asset that asks the player whatever a script tells it to, and notes what it hears in turn. Its media are a text.
//
//     CallIcon(icon, #link, "B.TXT")      the low word of the result, in hexadecimal, and what was heard since the
//                                         last call
#include <charconv>
#include <functional>
#include <map>
#include <string>
#include <utility>

#include "modlets/framework/asset.h"
#include "modlets/framework/host_services.h"
#include "zel/services.h"
#include "zel/text.h"

namespace {

using enum ZelError;

// Turns a script's call into one question to the player and returns the answer together with what
// was heard. CallFunction gets the question's name from a symbol, and Ask finds it in a table and
// puts it to the player's callback, its file interface or its notifier. Paths, streams and
// notifications that come back are all noted in the text of the one global listener, which the
// inquirers share and each call empties. SetCallback must come before the first question.
constexpr ZelID kAsset = "1C0FFEE0-2B7D-4E19-9A44-5D0C3E8B6F01";

// Eight digits hold any 32-bit number. There are no leading zeros, and to_chars writes no ending
// zero, so the string is built from the two pointers.
std::string Hex(uint32_t number) {
    char digits[8];
    return {digits, std::to_chars(digits, std::end(digits), number, 16).ptr};
}

// Of objects that live as long as somebody else does.
template <typename Interface>
struct Uncounted : Interface {
    ZelError QueryInterface(const ZelID&, void**) override { return kNoInterface; }
    uint32_t AddRef() override { return 1; }
    // Never deletes, whatever the count: the path objects live on the stack of Ask, and the
    // listener is a global.
    uint32_t Release() override { return 1; }

 protected:
    // Neither public nor virtual, so nobody can delete such an object through this base.
    ~Uncounted() = default;
};

// Fills a numbered slot of an interface with a refusal.
#define RESERVED(n) \
    ZelError Reserved##n() override { return kNotOffered; }

struct PathSource final : Uncounted<IZelPathSource> {
    explicit PathSource(std::string text) : path(std::move(text)) {}
    // clang-format off
    RESERVED(3) RESERVED(4) RESERVED(5) RESERVED(6) RESERVED(7) RESERVED(8) RESERVED(9) RESERVED(10)
    RESERVED(11) RESERVED(12) RESERVED(13) RESERVED(14) RESERVED(15) RESERVED(16) RESERVED(17)
    ZelError GetPathLength(int32_t* length) override { return *length = static_cast<int32_t>(path.size()), kOk; }
    // clang-format on
    ZelError GetPath(char* buffer, int32_t size) override {
        return ZelCopyText(path, buffer, size, kTooLarge);
    }
    std::string path;
};

struct PathTarget final : Uncounted<IZelPathTarget> {
    explicit PathTarget(std::string& notes) : heard(notes) {}
    // The leading space keeps notes apart in the common text.
    ZelError SetPath(const char* path, Kind kind, int32_t, int32_t) override {
        heard += (kind == kAddress ? " address " : " path ") + std::string(path);
        return kOk;
    }
    RESERVED(4)
    ZelError Forwarded(int32_t) override { return kOk; }
    // Refers to the listener's text, so the notes outlast this target, which is gone when Ask
    // returns.
    std::string& heard;
};

// Notes the number under which it was registered; of the timer also the time that has passed.
struct Listener final : Uncounted<IZelNotifyClient> {
    // The timer is registered under 1 and the animation steps under 2. An elapsed time of 25 gives
    // " 1:25"; without a time it is just " 2".
    ZelError Notify(const ZelID*, const int32_t* elapsed, intptr_t refcon) override {
        heard += " " + std::to_string(refcon) + (elapsed ? ":" + std::to_string(*elapsed) : "");
        return kOk;
    }
    std::string heard;
};
Listener listener;  // the player holds it until it ends

struct InquirerData : HostServices<IZelHostValue, IZelHostNotify> {
    using HostServices::HostServices;
    ZelRef<IZelMMAssetCallback> player;
};

class Inquirer final : public ModletAsset<Inquirer, InquirerData> {
 public:
    using ModletAsset::ModletAsset;
    ZelError SetCallback(IZelMMAssetCallback* callback) override {
        data().player = ZelRef<IZelMMAssetCallback>::Share(callback);
        return kOk;
    }
    ZelError NewXActor(void**) override { return kNotSupported; }

    ZelError GetStreamOutPropsSize(int32_t* size) override { return *size = -1, kOk; }
    // Four letters without an ending zero; NoteText supplies that when the properties are read
    // back.
    ZelError StreamOutProps(IZelStream* stream) override { return stream->Write("kept", 4, nullptr); }
    ZelError StreamInProps(IZelStream* stream) override { return NoteText(" props ", *stream); }
    ZelError StreamInMedia(IZelStream* stream) override { return NoteText(" media ", *stream); }
    ZelError FreeMedia() override { return heard() += " freed", kOk; }

    ZelError CallFunction(int32_t symbol, int32_t count, const ZelMMValue* arguments,
                          ZelMMValue* result) override {
        IZelHostValue& values = data().Service<IZelHostValue>();
        // Stays empty if the symbol can't be read; Ask then finds no question and the call still
        // returns what was heard.
        char name[32] = "";
        char* text = nullptr;
        (void)values.SymbolGetString(symbol, name, sizeof(name));
        // The text is optional: Ask gets an empty one if there is no second argument or the lock
        // yields nothing.
        if (count > 1) (void)values.ValueLockText(&arguments[1], &text);
        const uint32_t answer = static_cast<uint32_t>(Ask(name, text == nullptr ? "" : text)) & 0xFFFF;
        // Runs after Ask has finished, so notes made during the question are included. The
        // exchange empties the text for the next call. The answer 0x12 after a " freed" gives "12
        // freed/".
        return values.StringToValue((Hex(answer) + std::exchange(heard(), "") + "/").c_str(), result);
    }

 private:
    static std::string& heard() { return listener.heard; }
    static ZelError NoteText(const char* kind, IZelStream& stream) {
        // Reads at most 15 bytes into 16 zeroed ones, so the text always has its end. Longer
        // streams are cut.
        char text[16] = "";
        (void)stream.Read(text, sizeof(text) - 1, nullptr);
        heard() += kind + std::string(text);
        return kOk;
    }

    // Builds the table anew for each question, because its entries refer to the locals above it.
    // They run before Ask returns, while those still exist. Numbers and flags travel as a ZelError
    // too, and CallFunction turns them back into a number.
    ZelError Ask(const std::string& name, const std::string& text) {
        // Static, so that its address outlives the call and "deaf" passes the same one as "timer"
        // did.
        static constexpr int32_t kInterval = 25;  // 400 ms
        IZelMMAssetCallback& player = *data().player;
        IZelHostNotify& notify = data().Service<IZelHostNotify>();
        const auto file = ZelQuery<IZelAssetFile>(player);
        PathSource source(text);
        PathTarget target(heard());
        ZelRef<IZelStream> stream;
        int32_t caps = 0;
        const std::map<std::string, std::function<ZelError()>> questions = {
            {"load", [&] { return player.ReloadMedia(); }},
            {"unload", [&] { return player.UnloadMedia(); }},
            {"caps", [&] { return (void)player.GetCaps(&caps), ZelError(caps); }},
            {"flag",
             [&] { return (void)file->SetExternalFlag(!text.empty()), ZelError(file->GetExternalFlag()); }},
            {"has", [&] { return ZelError(file->HasIconFile()); }},
            {"link", [&] { return file->SetIconFile(&source); }},
            {"open", [&] { return file->OpenIconFile(&target); }},
            {"copy", [&] { return file->CopyPath(&source, 0, &target); }},
            {"stream",
             [&] {
                 // If a stream came out, its text is noted and the error is dropped.
                 const ZelError error = file->OpenIconStream(stream.Out());
                 return stream ? NoteText(" stream ", *stream) : error;
             }},
            {"timer", [&] { return notify.RegisterClient(&listener, &kZelNotifyTimer, &kInterval, 1); }},
            {"steps", [&] { return notify.RegisterClient(&listener, &kZelNotifyAnimationStep, nullptr, 2); }},
            {"deaf",
             [&] {
                 (void)notify.UnregisterClient(&listener, &kZelNotifyAnimationStep, nullptr);
                 // Only the timer's result becomes the answer; that of the animation steps is
                 // dropped.
                 return notify.UnregisterClient(&listener, &kZelNotifyTimer, &kInterval);
             }},
        };
        const auto found = questions.find(name);
        // An unknown name counts as success and asks nothing, so a script can use one merely to
        // collect the notes.
        return found == questions.end() ? kOk : found->second();
    }
};

void Describe(RegistryWriter& registry) {
    constexpr int32_t kCaps = 0x12;
    DescribeSprite(registry, kAsset, "Inquirer");
    registry.Put(kZelKeyAssetCaps, ZelDictType::kRaw, &kCaps, sizeof(kCaps));
}

}  // namespace

MODLET_FILE(ZelMakeClass<InquirerData, ModletRegister<Describe>, Inquirer>(kAsset, 1))
