// A tracking plug-in, whole, to start from. The player finds each tracking command as a global handler of its name,
// which begins with "CMI" or "QV"; a plug-in offers as many as it likes. This one knows a single learner with two
// objectives, and writes what it is told into C:\GRADES.TXT, one command a line. A real one would speak to its
// course-management system instead.
#include <string>

#include "modlets/framework/host_services.h"
#include "modlets/framework/modlet.h"
#include "modlets/framework/script_call.h"
#include "platform/system/files.h"

namespace {

constexpr ZelID kGradebook = "6BADEB00-0C41-4E7A-9D15-8E2C5A7F3B01";

struct Command {
    const char* declaration;
    void (*answer)(ScriptCall& call) = nullptr;  // without one it is written down
};

constexpr Command kCommands[] = {
    {"QVGetUserName", [](ScriptCall& call) { (void)call.Return("Ada Learner"); }},
    {"CMIGetObjCount", [](ScriptCall& call) { call.Return(2); }},
    {"CMIGetObjID integer n",
     [](ScriptCall& call) { call.Return("goal " + std::to_string(call.Integer(0))); }},
    {"CMIGetObjScore integer n", [](ScriptCall& call) { call.Return(40 * call.Integer(0)); }},
    {"CMIGetObjStatus integer n", [](ScriptCall& call) { (void)call.Return("started"); }},
    {"CMIIsObjCompleted integer n", [](ScriptCall& call) { call.Return(0); }},
    {"CMIIsObjFailed integer n", [](ScriptCall& call) { call.Return(0); }},
    {"CMIIsObjPassed integer n", [](ScriptCall& call) { call.Return(call.Integer(0) - 1); }},
    {"CMIIsObjStarted integer n", [](ScriptCall& call) { call.Return(call.Integer(0)); }},
    {"QVAddInteraction string date, string time, string id, string objective, string type, string correct, "
     "string given, string result, string weight, string latency"},
    {"CMISetScore string score"},
    {"CMISetTime string seconds"},
    {"CMISetStatus string status"},
    {"CMISetPassed"},
    {"QVSetPassed"},  // never called: the other name comes first
    {"QVSetFailed"},
    {"CMISetTimedOut"},
    {"CMISetLoggedOut"},
};

ZelError WriteDown(const std::string& line) {
    using namespace platform;
    constexpr char kPath[] = "C:\\GRADES.TXT";
    auto file =
        File::Open(kPath, Access::kWrite, Share::kAny, GetFileInfo(kPath) ? Create::kNever : Create::kNew);
    const auto* const bytes = reinterpret_cast<const uint8_t*>(line.data());
    return file && file->WriteAt(file->size(), {bytes, line.size()}) == FileError::kNone
               ? ZelError::kOk
               : ZelError::kInputOutput;
}

using GradebookData = HostServices<IZelHostValue>;

class GradebookScript final : public ZelInterface<GradebookScript, IZelMMXScript, GradebookData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError Call(ZelMMCallInfo* info) override {
        if (info->method == 0) return ZelError::kOk;  // "new"
        const Command& command = kCommands[info->method - 1];
        ScriptCall call(data().Service<IZelHostValue>(), *info);
        if (command.answer != nullptr) {
            command.answer(call);
            return ZelError::kOk;
        }
        std::string line = command.declaration;
        line = line.substr(0, line.find(' '));
        for (int32_t i = 0; i < info->count; ++i) line.append("|").append(call.Text(i));
        return WriteDown(line + "\n");
    }
};

void Describe(RegistryWriter& registry) {
    std::string table = "modlet Gradebook\nnew object me\n";
    for (const Command& command : kCommands) table.append("* ").append(command.declaration).append("\n");
    registry.Entry(kGradebook, IZelMMXScript::kId).Text(kZelKeyMsgTable, table.c_str());
}

}  // namespace

MODLET_FILE(ZelMakeClass<GradebookData, ModletRegister<Describe>, GradebookScript>(kGradebook, 1))
