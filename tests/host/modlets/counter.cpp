// A scripting class that keeps a number, also in the learner's records, and tells what it was given.
#include "modlets/framework/host_services.h"
#include "modlets/framework/modlet.h"
#include "modlets/framework/script_call.h"
#include "zel/assets.h"

namespace {

constexpr ZelID kCounter = "0C1A5E10-6D0B-4F3C-9B57-2E0F7A4D8C11";
constexpr char kTable[] =
    "modlet Counter\n"
    "new me, *\n"
    "add object me, integer amount\n"
    "given object me, int a, float b, string c, symbol d, list e,*\n"
    "forget object me\n"
    "* forgotten\n"
    "+ broken modlet\n";
// Each value is the place of its line in kTable, counted from 0 after the heading: add is 1 and
// the broken one 5. Lines and values must change together.
enum Method { kNew, kAdd, kGiven, kForget, kForgotten, kBroken };

// Shared by all instances in the file, unlike the count in CounterData.
int32_t forgotten = 0;

// Script and persistence are two interfaces over one such object, so Save writes the number that
// add has changed.
struct CounterData : HostServices<IZelHostValue, IZelHostList> {
    using HostServices::HostServices;
    int32_t count = 0;
};

class CounterScript final : public ZelInterface<CounterScript, IZelMMXScript, CounterData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError Call(ZelMMCallInfo* info) override {
        ScriptCall call(data().Service<IZelHostValue>(), *info);
        // Argument 0 is the object itself. The count starts at 0, so new with 5 returns 5, and add
        // with 3 then returns 8.
        if (info->method == kNew || info->method == kAdd) call.Return(data().count += call.Integer(1));
        if (info->method == kForget) ++forgotten;
        if (info->method == kForgotten) call.Return(forgotten);
        // Says linear list, though no list service made the number in it.
        if (info->method == kBroken) info->result = {ZelMMValue::kLinearList, 12345};
        if (info->method != kGiven) return ZelError::kOk;
        IZelHostList& lists = data().Service<IZelHostList>();
        (void)lists.ListNewLinear(&info->result);
        // Starts at 1 to leave out the object; without other arguments the list stays empty.
        for (int32_t i = 1; i < info->count; ++i)
            (void)lists.ListAppendValue(&info->result, call.Argument(i));
        return ZelError::kOk;
    }
};

class CounterPersist final : public ZelInterface<CounterPersist, IZelModletPersist, CounterData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError GetSaveSize(int32_t* size) override {
        *size = sizeof(int32_t);
        return ZelError::kOk;
    }
    // Four raw bytes, as GetSaveSize says; Load must read the same.
    ZelError Save(IZelStream* stream) override {
        return stream->Write(&data().count, sizeof(int32_t), nullptr);
    }
    ZelError Load(IZelStream* stream) override {
        return stream->Read(&data().count, sizeof(int32_t), nullptr);
    }
};

void Describe(RegistryWriter& registry) {
    registry.Entry(kCounter, IZelMMXScript::kId).Text(kZelKeyMsgTable, kTable);
}

}  // namespace

MODLET_FILE(ZelMakeClass<CounterData, ModletRegister<Describe>, CounterScript, CounterPersist>(kCounter, 1))
