// A web server of the test's own on 127.0.0.1. It answers each request with the bytes that were put under its path,
// as they stand, so that it can also say what no sound server would. Any other path gets 404.
#pragma once

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <map>
#include <memory>
#include <mutex>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

// A thread of its own takes one connection after another, while the test's thread puts answers and
// asks for counts. The mutex guards the two maps they share; the list of silent connections
// belongs to the server's thread until it has been joined.
class TestServer {
 public:
    // A silent connection stays open after its bytes are sent, so the client can't tell that
    // nothing more will come.
    enum Then { kCloses, kFallsSilent };

    TestServer() : listener_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        auto* const any = reinterpret_cast<sockaddr*>(&address);
        // The port is left at 0, which lets the system choose a free one; getsockname then tells
        // which it was.
        if (bind(listener_, any, size) != 0 || listen(listener_, 16) != 0 ||
            getsockname(listener_, any, &size) != 0)
            throw std::runtime_error("no socket on 127.0.0.1");
        port_ = ntohs(address.sin_port);
        thread_ = std::thread([this] { Serve(); });
    }
    ~TestServer() {
        // Wakes the thread from accept4, which then fails and ends the loop. The listener is
        // closed only after the join, so the thread never uses a number that has been given away.
        shutdown(listener_, SHUT_RDWR);
        thread_.join();
        for (const int connection : silent_) close(connection);
        close(listener_);
    }

    std::string Url(const std::string& path) const {
        return "http://127.0.0.1:" + std::to_string(port_) + path;
    }

    // Each gives the address.
    std::string Put(const std::string& path, std::string answer, Then then = kCloses) {
        const std::lock_guard lock(mutex_);
        answers_[path] = {std::make_shared<std::string>(std::move(answer)), then};
        return Url(path);
    }
    std::string PutFile(const std::string& path, const std::string& body) {
        return Put(path, Head(body.size()) + body);
    }
    std::string PutChunked(const std::string& path, const std::string& body) {
        constexpr size_t kChunk = 1000;
        std::string answer = "HTTP/1.1 200 OK\r\nConnection: close\r\nTransfer-Encoding: chunked\r\n\r\n";
        // Each part has its size in hexadecimal before it: 2500 bytes go as 3e8, 3e8 and 1f4. An
        // empty body has no parts, only the closing 0.
        for (size_t at = 0; at < body.size(); at += kChunk) {
            char size[24];
            std::snprintf(size, sizeof size, "%zx\r\n", std::min(kChunk, body.size() - at));
            answer += size + body.substr(at, kChunk) + "\r\n";
        }
        return Put(path, answer + "0\r\n\r\n");
    }
    std::string PutRedirect(const std::string& path, const std::string& target) {
        // The short body would show up in the result of a client that doesn't follow the redirect.
        return Put(path, "HTTP/1.1 302 Found\r\nConnection: close\r\nLocation: " + target + "\r\n\r\nmoved");
    }
    std::string PutSilence(const std::string& path) { return Put(path, "", kFallsSilent); }

    static std::string Head(size_t length) {
        return "HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: " + std::to_string(length) +
               "\r\n\r\n";
    }

    // Counted before the answer is sent, so a client that has its answer is already included. A
    // path never asked for gives 0.
    int Requests(const std::string& path) {
        const std::lock_guard lock(mutex_);
        return requests_[path];
    }

 private:
    struct Answer {
        // A path without an answer gets this one, since looking it up in the map creates it.
        std::shared_ptr<std::string> bytes =
            std::make_shared<std::string>("HTTP/1.0 404 Not Found\r\n\r\nsorry");
        Then then = kCloses;
    };

    Answer AnswerTo(int connection) {
        std::string request;
        // Reads byte by byte up to the blank line that ends the head, or until the client is gone.
        for (char next; !request.ends_with("\r\n\r\n") && read(connection, &next, 1) == 1;) request += next;
        // For "GET /a.bin HTTP/1.1" start is 4 and the next blank is at 10, which gives the six
        // characters of /a.bin. An empty request gives an empty path.
        const size_t start = request.find(' ') + 1;
        const std::string path = request.substr(start, request.find(' ', start) - start);
        const std::lock_guard lock(mutex_);
        ++requests_[path];
        return answers_[path];
    }

    void Serve() {
        for (int connection; (connection = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;) {
            const Answer answer = AnswerTo(connection);
            // The flag matters when the client has hung up: without it the signal for a broken
            // pipe would end the whole test program.
            send(connection, answer.bytes->data(), answer.bytes->size(), MSG_NOSIGNAL);
            if (answer.then == kCloses) {
                close(connection);
            } else {
                silent_.push_back(connection);
            }
        }
    }

    const int listener_;
    int port_ = 0;
    std::mutex mutex_;
    std::map<std::string, Answer> answers_;
    std::map<std::string, int> requests_;
    std::vector<int> silent_;
    std::thread thread_;
};

// Bytes in which a part that is lost, doubled or moved shows.
inline std::string NumberedText(size_t length) {
    std::string text;
    for (int number = 0; text.size() < length; ++number) text += std::to_string(number) + ' ';
    return text.substr(0, length);
}
