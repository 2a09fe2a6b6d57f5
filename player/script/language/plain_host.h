// A ScriptHost that keeps everything in memory: for the script console, tests and benchmarks. Variables exist from
// DefineVariable on; icons are just titles in one file.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "player/script/language/host.h"

namespace player {

class PlainHost : public ScriptHost {
 public:
    static constexpr NodeId kIcon = MakeId(1, 2);  // for which scripts run

    uint16_t DefineVariable(std::string_view name);  // its id; the old one when it exists
    NodeId AddIcon(std::string_view title);
    ScriptValue& Variable(std::string_view name);  // which must exist

    VariablePlace* FindPlace(NodeId icon, NodeId owner, uint16_t id) override;
    uint16_t FindVariable(NodeId icon, std::string_view name) override;
    std::string GetVariableName(NodeId icon, uint16_t id) override;
    ScriptError FindIcon(NodeId icon, std::string_view title, NodeId& found) override;
    bool IconIsValid(NodeId icon) override;
    std::string GetIconTitle(NodeId icon) override;

 private:
    std::vector<std::string> names_;  // of the variables 1, 2, ...
    std::vector<std::string> titles_;
    std::map<std::pair<NodeId, uint16_t>, VariablePlace> places_;
};

}  // namespace player
