// The trust plug-in: an object by which an installer piece reads and changes the security settings.
#include <optional>

#include "modlets/framework/host_services.h"
#include "modlets/framework/modlet.h"
#include "modlets/framework/script_call.h"
#include "modlets/scripting/trust/security_settings.h"
#include "platform/system/modules.h"

namespace {

constexpr ZelID kRegistration = "5365ECA6-0F8D-11D2-95D9-00AA00B4D6D1";
constexpr ZelID kHestrow = "5365ECA2-0F8D-11D2-95D9-00AA00B4D6D1";
constexpr int32_t kClassVersion = 0x01000040, kSettingsVersion = 2;

constexpr char kMessageTable[] = R"(modlet SecurityInstaller
new object me
-- Template handlers --
GetVersion object me -- .
SetTrustAll object me integer trustAll -- .
GetTrustAll object me -- .
SetWarnTrusted object me integer warn -- .
GetWarnTrusted object me -- .
SetWarnNonTrusted object me integer warn -- .
GetWarnNonTrusted object me -- .
/SetTrustOnceTrustAlways object me integer trust -- .
/GetTrustOnceTrustAlways object me -- .
SetTrustedUrls object me list urls -- .
GetTrustedUrls object me -- .
SaveToDisk object me -- .
)";

// In the order of the table.
enum Method : int32_t {
    kNew,
    kGetVersion,
    kSetTrustAll,
    kGetTrustAll,
    kSetWarnTrusted,
    kGetWarnTrusted,
    kSetWarnNonTrusted,
    kGetWarnNonTrusted,
    kSetTrustOnceTrustAlways,
    kGetTrustOnceTrustAlways,
    kSetTrustedUrls,
    kGetTrustedUrls,
    kSaveToDisk,
};

struct HestrowData : HostServices<IZelHostValue, IZelHostList> {
    using HostServices::HostServices;
    ZelError Prepare() { return ZelError::kOk; }  // its methods tell when a service is missing
    std::optional<SecuritySettings> settings;     // from the first call on
};

class HestrowScript final : public ZelInterface<HestrowScript, IZelMMXScript, HestrowData> {
 public:
    using ZelInterface::ZelInterface;

    ZelError Call(ZelMMCallInfo* info) override {
        if (!data().HasAll()) return ZelError::kNoInterface;
        ScriptCall call(values(), *info);
        std::optional<SecuritySettings>& settings = data().settings;
        // An object that is back after a resume has never heard "new".
        if (info->method == kNew || !settings) settings.emplace().Load(platform::ModulePathOf(kMessageTable));
        switch (info->method) {
            case kGetVersion: call.Return(kSettingsVersion); break;
            case kSetTrustAll: settings->trustsAll = call.Integer(1) != 0; break;
            case kGetTrustAll: call.Return(settings->trustsAll); break;
            case kSetWarnTrusted: settings->warnsOnTrusted = call.Integer(1) != 0; break;
            case kGetWarnTrusted: call.Return(settings->warnsOnTrusted); break;
            case kSetWarnNonTrusted: settings->warnsOnNonTrusted = call.Integer(1) != 0; break;
            case kGetWarnNonTrusted: call.Return(settings->warnsOnNonTrusted); break;
            case kSetTrustedUrls: return SetSites(call);
            case kGetTrustedUrls: return GetSites(call);
            case kSaveToDisk: return settings->Save() ? ZelError::kOk : ZelError::kNotSaved;
            default: break;  // "new" is done
        }
        return ZelError::kOk;
    }

 private:
    IZelHostValue& values() const { return data().Service<IZelHostValue>(); }
    IZelHostList& lists() const { return data().Service<IZelHostList>(); }

    ZelError SetSites(ScriptCall& call) {
        ZelMMValue* const list = call.Argument(1);
        if (list->type != ZelMMValue::kLinearList) return ZelError::kBadArgument;
        data().settings->ClearSites();
        for (int32_t position = 1; position <= lists().ListCount(list); ++position) {
            ZelMMValue item;
            if (const ZelError error = lists().ListGetValueAt(list, position, &item); error != ZelError::kOk)
                return error;
            data().settings->AddSite(call.TextOf(item));
            (void)values().ValueRelease(&item);
        }
        return ZelError::kOk;
    }

    ZelError GetSites(ScriptCall& call) {
        ZelMMValue list;
        ZelError error = lists().ListNewLinear(&list);
        for (const std::string& site : data().settings->sites()) {
            ZelMMValue item;
            if (error == ZelError::kOk) error = values().StringToValue(site.c_str(), &item);
            if (error == ZelError::kOk) error = lists().ListAppendValue(&list, &item);
            (void)values().ValueRelease(&item);
        }
        if (error == ZelError::kOk) {
            call.Return(list);
        } else {
            (void)values().ValueRelease(&list);
        }
        return error;
    }
};

void Describe(RegistryWriter& registry) {
    registry.Entry(kHestrow, IZelMMXScript::kId).Text(kZelKeyMsgTable, kMessageTable);
}

}  // namespace

MODLET_FILE(ZelMakeClass<ZelNoData, ModletRegister<Describe>>(kRegistration, kClassVersion),
            ZelMakeClass<HestrowData, HestrowScript>(kHestrow, kClassVersion))
