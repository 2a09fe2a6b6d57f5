// Fetching what an address names: http and https through libcurl, file through the player's own drives. Nothing
// waits and nothing calls back: the owner of a Fetch polls it, and sleeps in WaitForNetwork when nothing came.
//
// Certificates are verified. Redirects are bounded and lead only to http and https. The environment's proxy is
// used, except for this machine itself. Nothing is written to disk. The library is loaded with the first address
// that needs it, so a piece without one pays nothing.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>

namespace platform {

enum class FetchEnd {
    kWhole,
    kNotFound,
    kBadAddress,  // also one of another scheme, and a redirect to such a one
    kUntrusted,   // the server's certificate
    kTooLarge,
    kFailed,  // no connection, an error of the server, endless redirects, data cut off
};

constexpr int32_t kLargestFetch = 512 << 20;  // everything that is fetched is kept in memory

struct FetchNews {
    bool isConnected = false;
    int32_t total = -1;              // as the other side names it; -1: it has not
    std::span<const uint8_t> bytes;  // those since the last poll; valid until the next one
    std::optional<FetchEnd> end;     // no bytes follow these
};

// Destroying one gives it up.
class Fetch {
 public:
    static std::unique_ptr<Fetch> Start(std::string_view address);  // never null: failures come as news
    virtual ~Fetch() = default;
    virtual FetchNews Poll() = 0;
};

// Sleeps until some fetch can go on, at most this long. A rehearsal's clock stands still while servers answer,
// however slow they are; only when all have been silent for two real seconds does it move again.
void WaitForNetwork(uint32_t milliseconds);

}  // namespace platform
