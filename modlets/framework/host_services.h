// The player's services that a class needs, asked for once and held as long as the instance lives. The class's
// data derives from the list:
//
//     struct CounterData : HostServices<IZelHostValue, IZelHostMemory> {
//         using HostServices::HostServices;
//         int32_t count = 0;
//     };
//     ... data().Service<IZelHostValue>().StringToValue("text", &call->result);
//
// No instance is made when one of them is missing. A class that can do without overrides Prepare and asks Has.
#pragma once

#include <tuple>

#include "zel/modlet.h"

template <typename... Services>
class HostServices {
 public:
    explicit HostServices(ZelInstanceHeader& instance) : services_(ZelQuery<Services>(*instance.host)...) {}

    ZelError Prepare() { return HasAll() ? ZelError::kOk : ZelError::kNoInterface; }

    template <typename Interface>
    Interface& Service() const {
        return *std::get<ZelRef<Interface>>(services_);
    }
    template <typename Interface>
    bool Has() const {
        return static_cast<bool>(std::get<ZelRef<Interface>>(services_));
    }
    bool HasAll() const { return (Has<Services>() && ...); }

 private:
    std::tuple<ZelRef<Services>...> services_;
};
