// Tells whoever works for long when others should get their turn.
#pragma once

#include <cstdint>
#include <optional>

namespace platform {

class WorkWatch {
 public:
    bool IsLong();  // since the last restart; a first look starts it
    void Restart() { startedAt_.reset(); }

 private:
    std::optional<uint32_t> startedAt_;
};

}  // namespace platform
