/*
 * Finds the voice codec's library, binds its entries into one shared VoiceCodec and starts it when
 * StartedVoiceCodec is first called. Later calls hand out the same object until Terminate stops
 * the library. A failed start is not remembered, so the next call tries again, beginning with the
 * load.
 */
#include "modlets/sound/common/voice_codec.h"

#include <utility>

#include "platform/system/codepage.h"
#include "platform/system/modules.h"

namespace {

constexpr char kLibraryName[] = "VCT16151.DLL";

VoiceCodec codec;
bool isStarted = false;

platform::Module LoadLibrary() {
    const std::string ownFile = platform::ModulePathOf(kLibraryName);
    // The + 1 keeps the backslash: in C:\P\A.DLL the last one is at 4, so 5 characters stay.
    const auto library =
        platform::Module::Load(ownFile.substr(0, platform::AnsiFindLast(ownFile, "\\") + 1) + kLibraryName);
    return library ? library : platform::Module::Load(platform::ProgramFolder() + kLibraryName);
}

template <typename Entry>
bool Bind(const platform::Module& library, const char* name, Entry& entry) {
    entry = reinterpret_cast<Entry>(library.Symbol(name));
    return entry != nullptr;
}

bool Start() {
    const platform::Module library = LoadLibrary();
    decltype(&VCTSYSTEMINIT) start = nullptr;
    // The library is started last, once all its entries are bound, so a missing one leaves nothing
    // to clean up.
    return Bind(library, "VCTSYSTEMINIT", start) && Bind(library, "VCTSYSTEMCLEANUP", codec.cleanUp) &&
           Bind(library, "VCTUTILITYGETINPUTINFO", codec.getInputInfo) &&
           Bind(library, "VCTCODECGETCLASSINFO", codec.getClassInfo) &&
           Bind(library, "DCMPVOXINIT", codec.initDecoder) &&
           Bind(library, "DCMPVOXCONVERT", codec.convert) &&
           Bind(library, "DCMPVOXFREE", codec.freeDecoder) && start(&codec.system, &codec.classCount) == 0;
}

}  // namespace

const VoiceCodec* StartedVoiceCodec() {
    if (!isStarted) isStarted = Start();
    return isStarted ? &codec : nullptr;
}

void VoiceCodecTerminator::Terminate() {
    if (std::exchange(isStarted, false)) codec.cleanUp(&codec.system);
}
