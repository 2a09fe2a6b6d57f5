/*
 * Turns an address into an object that is polled for its bytes. Fetch::Start looks at the scheme
 * and picks a reader of local files, a libcurl transfer, or an object that just reports a failure.
 * The web transfers share one multi handle, so a poll of one moves the others on too and may end
 * them; what they got stays in their own buffers until their owners ask. WaitForNetwork relies on
 * two shared values that the transfers keep up: how many are running, and when something was last
 * heard. Nothing here is locked, so all calls belong on one thread.
 */
#include "platform/system/network.h"

#include <curl/curl.h>
#include <dlfcn.h>

#include <algorithm>
#include <charconv>
#include <chrono>
#include <cstdlib>
#include <string>
#include <vector>

#include "platform/system/clock.h"
#include "platform/system/codepage.h"
#include "platform/system/files.h"

namespace platform {
namespace {

using RealClock = std::chrono::steady_clock;

constexpr long kMostRedirects = 10;
constexpr long kPortion = 256 << 10;  // bytes that are asked for at a time
constexpr char kWebSchemes[] = "http,https";
constexpr auto kRehearsalPatience = std::chrono::seconds(2);
constexpr uint32_t kRehearsalHaste = 10;  // after that, its clock runs so many times as fast as the real one

// `lowerCase` must be in lower case already. The text is cut only on a match.
bool RemovePrefix(std::string_view& text, std::string_view lowerCase) {
    if (AnsiLower(text.substr(0, lowerCase.size())) != lowerCase) return false;
    text.remove_prefix(lowerCase.size());
    return true;
}

class FailedFetch final : public Fetch {
 public:
    explicit FailedFetch(FetchEnd end) : end_(end) {}
    FetchNews Poll() override { return {.bytes = {}, .end = end_}; }

 private:
    FetchEnd end_;
};

// --- Files ---

std::string Unescaped(std::string_view text) {
    std::string plain;
    for (size_t at = 0; at < text.size(); ++at) {
        uint8_t code = 0;
        const char* const digits = text.data() + at + 1;
        // "%41" becomes "A". A percent sign without two hex digits after it, as in "100%" or "%4",
        // stays as written, and so does "%00", whose zero byte would cut the path short for the
        // host.
        const bool isEscape = text[at] == '%' && at + 2 < text.size() &&
                              std::from_chars(digits, digits + 2, code, 16).ptr == digits + 2 && code != 0;
        plain += isEscape ? static_cast<char>(code) : text[at];
        if (isEscape) at += 2;
    }
    return plain;
}

// Of what follows "file:": C:\A.TXT, ///C:/A.TXT, ///C|/A.TXT, //localhost/C:/A.TXT, or without a drive a path of
// the host. Nothing for a file of another machine.
std::optional<std::string> PathOfFileAddress(std::string_view rest) {
    const auto hasDrive = [](std::string_view text) {
        return text.size() > 1 && IsAnsiAlpha(static_cast<uint8_t>(text[0])) &&
               (text[1] == ':' || text[1] == '|');
    };
    // Cut before the escapes are undone, so that a name may hold "%3F" or "%23".
    rest = rest.substr(0, rest.find_first_of("?#"));
    if (RemovePrefix(rest, "//")) {
        RemovePrefix(rest, "localhost");
        if (!rest.starts_with('/') && !hasDrive(rest)) return {};
    }
    std::string path = Unescaped(rest);
    // "/C|/A.TXT" loses its slash; "/home/a.txt" becomes "Z:/home/a.txt", as Z: is the host's
    // root.
    if (path.starts_with('/')) path = hasDrive(path.substr(1)) ? path.substr(1) : "Z:" + path;
    if (hasDrive(path)) path[1] = ':';
    return path;
}

// Reads one portion per poll: 614400 bytes come as 262144, 262144 and 90112, the last with kWhole.
// The size fits int32_t because StartFileFetch lets nothing above kLargestFetch through.
class FileFetch final : public Fetch {
 public:
    explicit FileFetch(File file) : file_(std::move(file)), total_(static_cast<int32_t>(file_.size())) {}

    FetchNews Poll() override {
        portion_.resize(static_cast<size_t>(std::min<long>(total_ - position_, kPortion)));
        const auto count = file_.ReadAt(static_cast<uint64_t>(position_), portion_);
        // Fewer bytes than asked for, as when the file has been cut since it was opened, count as
        // a failure.
        if (!count || *count != portion_.size()) return {true, total_, {}, FetchEnd::kFailed};
        position_ += static_cast<int32_t>(*count);
        return {true, total_, portion_, position_ == total_ ? std::optional(FetchEnd::kWhole) : std::nullopt};
    }

 private:
    File file_;
    int32_t total_;
    int32_t position_ = 0;
    std::vector<uint8_t> portion_;
};

std::unique_ptr<Fetch> StartFileFetch(std::string_view rest) {
    const std::optional<std::string> path = PathOfFileAddress(rest);
    if (!path) return std::make_unique<FailedFetch>(FetchEnd::kBadAddress);
    auto file = File::Open(*path, Access::kRead);
    if (file && file->size() <= kLargestFetch) return std::make_unique<FileFetch>(std::move(*file));
    const bool isMissing = file.error() == FileError::kNotFound || file.error() == FileError::kPathNotFound;
    return std::make_unique<FailedFetch>(file        ? FetchEnd::kTooLarge
                                         : isMissing ? FetchEnd::kNotFound
                                                     : FetchEnd::kFailed);
}

// --- The web ---

// The library's functions, and the one set of transfers. Both stay to the end, and so do idle connections.
struct Curl {
    // Members are initialised from top to bottom, so `library` and isWhole must stay above the
    // functions, and `transfers` below them.
    void* const library = dlopen("libcurl.so.4", RTLD_LAZY | RTLD_LOCAL);
    bool isWhole = library != nullptr;

    // One missing function leaves isWhole false for good; later lookups then give null without a
    // search.
    void* Find(const char* name) {
        void* const function = isWhole ? dlsym(library, name) : nullptr;
        isWhole = function != nullptr;
        return function;
    }
#define CURL_FUNCTION(name) \
    decltype(&curl_##name) const name = reinterpret_cast<decltype(&curl_##name)>(Find("curl_" #name))
    CURL_FUNCTION(global_init);
    CURL_FUNCTION(easy_init);
    CURL_FUNCTION(easy_setopt);
    CURL_FUNCTION(easy_getinfo);
    CURL_FUNCTION(easy_cleanup);
    CURL_FUNCTION(multi_init);
    CURL_FUNCTION(multi_add_handle);
    CURL_FUNCTION(multi_remove_handle);
    CURL_FUNCTION(multi_perform);
    CURL_FUNCTION(multi_poll);
    CURL_FUNCTION(multi_info_read);
#undef CURL_FUNCTION

    // Null means that the web can't be used at all. Start checks this before it makes a WebFetch.
    CURLM* const transfers = isWhole && global_init(CURL_GLOBAL_DEFAULT) == CURLE_OK ? multi_init() : nullptr;
};

const Curl& TheCurl() {
    static const Curl curl;
    return curl;
}

int runningTransfers = 0;
RealClock::time_point lastHeard;  // when a transfer last began or brought something

// Authors wrote addresses as they wrote file names: with blanks, accents and backslashes.
std::string WebAddress(std::string_view address) {
    // In "A B\C?D\E" the blank becomes "%20" and the first backslash a slash; the one after the
    // question mark stays, as part of the query. "%" passes unchanged, so existing escapes are not
    // escaped twice.
    constexpr char kDigits[] = "0123456789ABCDEF";
    std::string escaped;
    bool isQuery = false;
    for (const char character : Utf8FromAnsi(address)) {
        const auto code = static_cast<uint8_t>(character);
        isQuery = isQuery || character == '?';
        if (code <= ' ' || code >= 0x7F) {
            escaped += {'%', kDigits[code >> 4], kDigits[code & 15]};
        } else {
            escaped += character == '\\' && !isQuery ? '/' : character;
        }
    }
    return escaped;
}

// This text replaces what libcurl would read from the environment by itself, hence the variable's
// own hosts are added to the names of this machine. "*" has to stand alone: libcurl takes it for
// every host only as the whole text.
std::string HostsWithoutProxy() {
    const char* named = std::getenv("no_proxy");
    if (named == nullptr) named = std::getenv("NO_PROXY");
    const std::string hosts = named != nullptr ? named : "";
    return hosts == "*" ? hosts : "localhost,127.0.0.1,::1," + hosts;
}

class WebFetch final : public Fetch {
 public:
    explicit WebFetch(std::string_view address) : handle_(curl_.easy_init()) {
        // The chain stops at the first option that the loaded library refuses, and adding to the
        // transfers comes last, so nothing starts with an option missing. The texts may be
        // temporaries, as libcurl copies them.
        const bool isReady =
            handle_ != nullptr && Set(CURLOPT_URL, WebAddress(address).c_str()) &&
            Set(CURLOPT_PROTOCOLS_STR, kWebSchemes) && Set(CURLOPT_REDIR_PROTOCOLS_STR, kWebSchemes) &&
            Set(CURLOPT_FOLLOWLOCATION, 1L) && Set(CURLOPT_MAXREDIRS, kMostRedirects) &&
            Set(CURLOPT_SSL_VERIFYPEER, 1L) && Set(CURLOPT_SSL_VERIFYHOST, 2L) &&
            Set(CURLOPT_NOPROXY, HostsWithoutProxy().c_str()) && Set(CURLOPT_USERAGENT, "q6play") &&
            Set(CURLOPT_FAILONERROR, 1L) && Set(CURLOPT_BUFFERSIZE, kPortion) &&
            Set(CURLOPT_MAXFILESIZE, long{kLargestFetch}) &&
            Set(CURLOPT_QUICK_EXIT, 1L) &&  // giving up does not wait for a name server
            Set(CURLOPT_PRIVATE, this) && Set(CURLOPT_PREREQFUNCTION, Connected) &&
            Set(CURLOPT_PREREQDATA, this) && Set(CURLOPT_WRITEFUNCTION, Received) &&
            Set(CURLOPT_WRITEDATA, this) && curl_.multi_add_handle(curl_.transfers, handle_) == CURLM_OK;
        if (!isReady) {
            // With an end set here the destructor skips End, which would lower a count that was
            // never raised.
            news_.end = FetchEnd::kFailed;
            return;
        }
        ++runningTransfers;
        lastHeard = RealClock::now();
    }
    ~WebFetch() override {
        if (!news_.end) End(FetchEnd::kFailed);
        curl_.easy_cleanup(handle_);
    }
    WebFetch(const WebFetch&) = delete;
    WebFetch& operator=(const WebFetch&) = delete;

    // Moves all transfers on; what the others get waits for their own polls.
    FetchNews Poll() override {
        int count = 0;
        if (!news_.end && curl_.multi_perform(curl_.transfers, &count) != CURLM_OK) End(FetchEnd::kFailed);
        // A message may be about another fetch, so the owner is found through the pointer left in
        // CURLOPT_PRIVATE. The result is read before End removes the handle, after which the
        // message is no longer valid.
        while (const CURLMsg* const message = curl_.multi_info_read(curl_.transfers, &count)) {
            char* owner = nullptr;
            curl_.easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &owner);
            auto& fetch = *reinterpret_cast<WebFetch*>(owner);
            fetch.End(fetch.EndOf(message->data.result));
        }
        // Bytes that come during another fetch's poll go to arrived_, so the span handed out stays
        // valid until this fetch is polled again.
        handedOut_.swap(arrived_);
        arrived_.clear();
        news_.bytes = handedOut_;
        return news_;
    }

 private:
    // easy_setopt takes its value through "...", without conversion, so the type has to be the
    // option's own: numbers as long, hence 1L and long{kLargestFetch}.
    template <typename Value>
    bool Set(CURLoption option, Value value) {
        return curl_.easy_setopt(handle_, option, value) == CURLE_OK;
    }

    static int Connected(void* self, char*, char*, int, int) {
        static_cast<WebFetch*>(self)->news_.isConnected = true;
        lastHeard = RealClock::now();
        return CURL_PREREQFUNC_OK;
    }

    // Any other answer than the count ends the transfer.
    static size_t Received(char* bytes, size_t, size_t count, void* self) noexcept {
        auto& fetch = *static_cast<WebFetch*>(self);
        // Counted before the test, so that EndOf can tell a transfer that grew too large from
        // other failures.
        fetch.received_ += count;
        if (!fetch.IsSuccess() || fetch.received_ > kLargestFetch) return 0;
        curl_off_t total = -1;
        fetch.curl_.easy_getinfo(fetch.handle_, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &total);
        fetch.news_.total = static_cast<int32_t>(std::min<curl_off_t>(total, kLargestFetch));
        const auto* const first = reinterpret_cast<const uint8_t*>(bytes);
        try {
            fetch.arrived_.insert(fetch.arrived_.end(), first, first + count);
        } catch (const std::bad_alloc&) {
            return 0;
        }
        lastHeard = RealClock::now();
        return count;
    }

    long Status() const {
        long status = 0;
        curl_.easy_getinfo(handle_, CURLINFO_RESPONSE_CODE, &status);
        return status;
    }
    bool IsSuccess() const { return Status() / 100 == 2; }

    FetchEnd EndOf(CURLcode result) const {
        constexpr long kNotFound = 404, kGone = 410;
        // The order counts. Data refused by Received shows in `result` merely as a write error,
        // and 404 or 410 as a general HTTP error, so these are looked for before the switch.
        if (received_ > kLargestFetch) return FetchEnd::kTooLarge;
        if (Status() == kNotFound || Status() == kGone) return FetchEnd::kNotFound;
        switch (result) {
            case CURLE_OK: return IsSuccess() ? FetchEnd::kWhole : FetchEnd::kFailed;
            case CURLE_UNSUPPORTED_PROTOCOL:
            case CURLE_URL_MALFORMAT: return FetchEnd::kBadAddress;
            case CURLE_PEER_FAILED_VERIFICATION: return FetchEnd::kUntrusted;
            case CURLE_FILESIZE_EXCEEDED: return FetchEnd::kTooLarge;
            default: return FetchEnd::kFailed;
        }
    }

    // May run just once for an added transfer: a second run would lower runningTransfers again,
    // and WaitForNetwork could take the network for idle.
    void End(FetchEnd end) {
        curl_.multi_remove_handle(curl_.transfers, handle_);
        --runningTransfers;
        news_.end = end;
    }

    // Has to be declared before handle_, whose initialiser uses it.
    const Curl& curl_ = TheCurl();
    CURL* const handle_;
    FetchNews news_;
    size_t received_ = 0;
    std::vector<uint8_t> arrived_, handedOut_;
};

void AwaitSockets(int64_t milliseconds) {
    TheCurl().multi_poll(TheCurl().transfers, nullptr, 0, static_cast<int>(milliseconds), nullptr);
}

}  // namespace

std::unique_ptr<Fetch> Fetch::Start(std::string_view address) {
    std::string_view rest = address;
    if (RemovePrefix(rest, "file:")) return StartFileFetch(rest);
    if (!RemovePrefix(rest, "http://") && !RemovePrefix(rest, "https://"))
        return std::make_unique<FailedFetch>(FetchEnd::kBadAddress);
    if (TheCurl().transfers == nullptr) return std::make_unique<FailedFetch>(FetchEnd::kFailed);
    return std::make_unique<WebFetch>(address);
}

void WaitForNetwork(uint32_t milliseconds) {
    if (runningTransfers == 0) return Sleep(milliseconds);
    if (!IsRehearsalClock()) return AwaitSockets(milliseconds);
    // If something was heard 500 ms ago, this waits up to 1500 real ms and leaves the rehearsal's
    // clock alone. Rounding up keeps a last fraction of a millisecond from counting as none.
    const auto patience =
        std::chrono::ceil<std::chrono::milliseconds>(lastHeard + kRehearsalPatience - RealClock::now());
    if (patience.count() > 0) return AwaitSockets(patience.count());
    // A wait of 50 ms takes at most 5 real ms here; the clock then moves by the full 50, even when
    // a socket ended the wait early.
    AwaitSockets(milliseconds / kRehearsalHaste);
    AdvanceRehearsalClock(milliseconds);
}

}  // namespace platform
