/*
 * These tests fetch from small servers on this machine and compare how a fetch ended, the
 * announced length and the bytes received. A fetch is started, then polled until it reports an
 * end, with a wait for the network between polls. The test servers keep their answers by path, and
 * redirects lead from one to another, so both the first address and the one it leads to can be
 * judged.
 */
#include "platform/system/network.h"

#include <gtest/gtest.h>

#include "tests/platform/test_drives.h"
#include "tests/platform/test_server.h"

namespace platform {
namespace {

// A total of -1 means that no length was announced. The comparison covers the three fields, so
// bytes that arrive before a failure count too.
struct Fetched {
    FetchEnd end;
    int32_t total = -1;
    std::string bytes = {};
    friend bool operator==(const Fetched&, const Fetched&) = default;
};

Fetched Finish(Fetch& fetch) {
    for (std::string bytes;; WaitForNetwork(1)) {
        const FetchNews news = fetch.Poll();
        // The bytes are taken before the end is looked at, since the last news may carry both.
        bytes.append(news.bytes.begin(), news.bytes.end());
        if (news.end) return {*news.end, news.total, bytes};
    }
}
// The fetch is a temporary that lives until Finish has returned.
Fetched Get(const std::string& address) { return Finish(*Fetch::Start(address)); }

TEST(Network, OnlyWholeAnswersAreSuccesses) {
    TestDrives drives;
    TestServer server;
    // The file exists, so the redirect to it below is refused for its kind of address and not
    // because nothing is there.
    ASSERT_TRUE(WriteText("D:\\SECRET", "secret"));
    const std::string body = NumberedText(700'000);
    const std::string plain = server.PutFile("/plain", body);
    // This is the encoded form of the address that a case below gives raw, with a space, a Latin
    // letter and a line break. The query keeps its backslash.
    server.PutFile("/a%20b/%C3%A9%0D%0A?x=\\", "odd");
    // A cut answer keeps its four bytes of ten but has failed. The length of five thousand million
    // does not fit the 32-bit total and is refused at once. A redirect that names no target is a
    // failure as well.
    const std::pair<std::string, Fetched> cases[] = {
        {plain, {FetchEnd::kWhole, 700'000, body}},
        {server.PutChunked("/chunked", body), {FetchEnd::kWhole, -1, body}},
        {server.PutRedirect("/moved", "/plain"), {FetchEnd::kWhole, 700'000, body}},
        {server.Url("/a b\\\xE9\r\n?x=\\"), {FetchEnd::kWhole, 3, "odd"}},
        {server.Url("/missing"), {FetchEnd::kNotFound}},
        {server.Put("/broken", "HTTP/1.0 500 Oh\r\n\r\npage"), {FetchEnd::kFailed}},
        {server.Put("/nowhere", "HTTP/1.0 302 Found\r\n\r\npage"), {FetchEnd::kFailed}},
        {server.Put("/cut", TestServer::Head(10) + "half"), {FetchEnd::kFailed, 10, "half"}},
        {server.Put("/huge", TestServer::Head(5'000'000'000) + "x"), {FetchEnd::kTooLarge}},
        {server.PutRedirect("/ring", "/ring"), {FetchEnd::kFailed}},
        {server.PutRedirect("/file", "file://" + drives.Host("d/SECRET")), {FetchEnd::kBadAddress}},
        {server.PutRedirect("/ftp", "ftp://127.0.0.1:1/a"), {FetchEnd::kBadAddress}},
        {"rtsp://127.0.0.1/a", {FetchEnd::kBadAddress}},
        {"http://127.0.0.1:1/", {FetchEnd::kFailed}},
    };
    for (const auto& [address, expected] : cases) {
        const Fetched fetched = Get(address);
        EXPECT_TRUE(fetched == expected)
            << address << ": " << int(fetched.end) << ", " << fetched.bytes.size();
    }
    // The first request and ten redirects make 11, after which the ring is given up.
    EXPECT_EQ(server.Requests("/ring"), 11);
}

TEST(Network, FilesAreThoseOfThePlayersDrives) {
    TestDrives drives;
    const std::string body = NumberedText(300'000);
    ASSERT_TRUE(WriteText("D:\\A B.TXT", body));
    // One file in five spellings: with a bar for the colon, with %20, with a mark behind #, with
    // localhost and as a path of the host.
    const std::string addresses[] = {"file:D:\\a b.txt", "FILE:///d|/a%20b.txt#top",
                                     "file://localhost/D:/A B.TXT", "file://D:\\A B.TXT",
                                     "file://" + drives.Host("d/A%20B.TXT")};
    for (const std::string& address : addresses)
        EXPECT_TRUE(Get(address) == (Fetched{FetchEnd::kWhole, 300'000, body})) << address;
    // An encoded zero must not end the name early, or the existing file would be found.
    EXPECT_EQ(Get("file:D:\\A B.TXT%00").end, FetchEnd::kNotFound);
    EXPECT_EQ(Get("file://elsewhere/D:/A B.TXT").end, FetchEnd::kBadAddress);
}

TEST(Network, FetchesRunSideBySideAndNeverThroughAProxyToThisMachine) {
    TestServer server, proxy;
    setenv("http_proxy", proxy.Url("").c_str(), 1);
    // Names under .invalid never resolve, so this answer can come only through the proxy.
    proxy.PutFile("http://far.invalid/c", "third");
    auto silent = Fetch::Start(server.PutSilence("/silent"));
    const auto first = Fetch::Start(server.PutFile("/a", "first"));
    // The proxy has no such page, so the right answer shows that the server was asked directly.
    // The silent fetch is still open and must not hold this one up.
    EXPECT_EQ(Get(server.PutFile("/b", "second")).bytes, "second");
    EXPECT_FALSE(silent->Poll().end);
    // A fetch may be given up before its end, and the others go on.
    silent.reset();
    EXPECT_EQ(Finish(*first).bytes, "first");
    // Either variable could exempt addresses from the proxy and spoil the next check.
    unsetenv("no_proxy");
    unsetenv("NO_PROXY");
    EXPECT_EQ(Get("http://far.invalid/c").bytes, "third");
    unsetenv("http_proxy");
}

TEST(Network, AServerThatVouchesForItselfIsRefused) {
    TestDrives drives;
    TestServer server;
    // The certificate names the right address, so its only fault is that it signed itself. Port 0
    // lets the system choose a free one. The server ends after two connections, or after 60
    // seconds if they do not come, so pclose cannot wait for ever.
    const std::string command =
        "cd '" + drives.Host("d") +
        "' && openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -subj /CN=127.0.0.1"
        " -addext subjectAltName=IP:127.0.0.1 -keyout key -out certificate 2>/dev/null"
        " && timeout 60 openssl s_server -accept 127.0.0.1:0 -naccept 2 -www -key key -cert certificate "
        "2>/dev/null";
    FILE* const secure = popen(command.c_str(), "r");
    int port = 0;
    // Other lines leave port at 0, so reading goes on until the server reports its port or ends.
    for (char line[200]; port == 0 && fgets(line, sizeof line, secure);)
        sscanf(line, "ACCEPT 127.0.0.1:%d", &port);
    EXPECT_NE(port, 0);
    const std::string address = "https://127.0.0.1:" + std::to_string(port) + "/";
    EXPECT_TRUE(Get(address) == Fetched{FetchEnd::kUntrusted});
    // The same check has to hold when a plain address leads there.
    EXPECT_TRUE(Get(server.PutRedirect("/there", address)) == Fetched{FetchEnd::kUntrusted});
    pclose(secure);
}

}  // namespace
}  // namespace platform
