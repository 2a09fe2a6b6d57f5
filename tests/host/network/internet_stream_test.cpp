// The internet stream over the player's own session class, against a server of the test's own.
#include "platform/desktops/machine.h"
#include "platform/system/clock.h"
#include "platform/windows/desktop.h"
#include "platform/windows/windows.h"
#include "player/core/net_profile.h"
#include "tests/host/host_fixture.h"
#include "tests/platform/test_server.h"
#include "zel/stream.h"

namespace player {
namespace {

class InternetStreamTest : public HostTest {
 protected:
    InternetStreamTest() {
        platform::StartRehearsalClock(5000);
        EXPECT_EQ(Start(), ZelError::kOk);
    }

    // Called while the members are being made: it may use drives_, which the base class has ready,
    // but none of the members below.
    platform::MachineOptions Options() const {
        platform::MachineOptions options;
        options.userFolder = drives_.Host("c");
        return options;
    }
    void Open(const std::string& url) {
        url_ = Create<IZelUrlStream>(kZelInternetStream);
        // Two interfaces of one object. When a test opens a second URL, the old object lives until
        // stream_ is replaced as well.
        stream_ = ZelQuery<IZelStream>(*url_);
        EXPECT_EQ(url_->SetUrl(url.c_str()), ZelError::kOk);
        EXPECT_EQ(stream_->Open(ZelStreamMode::kRead, ZelStreamAccess::kRandom), ZelError::kOk);
    }
    // The count goes in as the bytes wanted and comes back as the bytes read, to which the text is
    // cut: Read(100) on a body of 60 returns 60 bytes with kOk.
    std::string Read(int32_t count, ZelError expected = ZelError::kOk) {
        std::string bytes(static_cast<size_t>(count), 0);
        EXPECT_EQ(stream_->Read(bytes.data(), count, &count), expected);
        return bytes.substr(0, static_cast<size_t>(count));
    }

    platform::Machine machine_{Options()};
    TestServer server_;
    // Declared last and so released first, before the server and the machine go and before
    // ~HostTest counts the blocks.
    ZelRef<IZelUrlStream> url_;
    ZelRef<IZelStream> stream_;
};

TEST_F(InternetStreamTest, AShortResourceIsFetchedOnceWithOrWithoutALength) {
    const std::string body = NumberedText(60);
    NetProfClear();
    for (const std::string& url : {server_.PutFile("/plain", body), server_.PutChunked("/chunked", body)}) {
        Open(url);
        EXPECT_EQ(Read(100), body);
        EXPECT_EQ(Read(1, ZelError::kEndOfData), "");
        EXPECT_EQ(stream_->SetPosition(61), ZelError::kBadPosition);
        EXPECT_EQ(stream_->SetPosition(-1), ZelError::kBadPosition);
        EXPECT_EQ(stream_->SetPosition(50), ZelError::kOk);
        char rest[20];
        EXPECT_EQ(stream_->ReadAhead(rest, -1, nullptr), ZelError::kBadMode);
        // Only ten bytes are left after position 50. Looking ahead does not move the position, so
        // the Read below still gets those ten.
        EXPECT_EQ(stream_->ReadAhead(rest, 20, nullptr), ZelError::kEndOfData);
        EXPECT_EQ(Read(10), body.substr(50));

        void* block = nullptr;
        int32_t length = 0;
        // Refused while the stream is open; the same call succeeds after the Close below.
        EXPECT_EQ(url_->TakeData(&block, &length), ZelError::kInputOutput);
        EXPECT_EQ(stream_->Close(), ZelError::kOk);
        EXPECT_EQ(stream_->Open(ZelStreamMode::kWrite, ZelStreamAccess::kRandom), ZelError::kNotAllowed);
        EXPECT_EQ(stream_->Open(ZelStreamMode::kRead, ZelStreamAccess::kRandom), ZelError::kOk);
        EXPECT_EQ(Read(4), "0 1 ");
        EXPECT_EQ(stream_->Close(), ZelError::kOk);
        ASSERT_EQ(url_->TakeData(&block, &length), ZelError::kOk);
        EXPECT_EQ(std::string(static_cast<char*>(block), static_cast<size_t>(length)), body);
        // TakeData hands the block over, so the caller frees it.
        std::free(block);
        EXPECT_EQ(url_->IsTransferComplete(), 0);
    }
    // One request although the stream was opened twice: the second reading came from the data
    // already held.
    EXPECT_EQ(server_.Requests("/plain"), 1);
    EXPECT_EQ(NetProfGetStat(NetProfKind::kUrlConnect, NetProfStat::kCount), 2);
    // Two transfers of 60 bytes each.
    EXPECT_EQ(NetProfGetStat(NetProfKind::kUrlTransfer, NetProfStat::kCount), 120);
}

TEST_F(InternetStreamTest, FailuresReachTheReader) {
    Open(server_.Url("/missing"));
    EXPECT_EQ(Read(1, ZelError::kNotFound), "");
    EXPECT_EQ(url_->GetStatus(nullptr), ZelError::kNotFound);

    // The head announces ten bytes and four follow; the reader gets the error, not the four.
    Open(server_.Put("/cut", TestServer::Head(10) + "half"));
    EXPECT_EQ(Read(10, ZelError::kInputOutput), "");
    EXPECT_EQ(url_->IsTransferComplete(), 0);
}

// The stream is released while its transfer runs; the fixture sees to it that nothing stays.
TEST_F(InternetStreamTest, WhatHasComeIsReadWhileTheRestTimesOut) {
    Open(server_.Put("/slow", TestServer::Head(10) + "half", TestServer::kFallsSilent));
    EXPECT_EQ(Read(2), "ha");
    EXPECT_EQ(url_->WaitFor(11), ZelError::kEndOfData);
    const auto control = ZelQuery<IZelStreamControl>(*stream_);
    EXPECT_EQ(control->IsDataReady(1), 1);
    EXPECT_EQ(control->IsDataReady(2), 0);
    const uint32_t start = platform::ClockMs();
    // Two bytes are left and a third never comes, so this waits for the time-out; the second call
    // finds the failure already there.
    EXPECT_EQ(Read(3, ZelError::kInputOutput), "");
    EXPECT_EQ(Read(3, ZelError::kInputOutput), "");  // at once
    // Both reads together take 10000 to 10099 ms, which is one time-out; a second wait would give
    // 200.
    EXPECT_EQ((platform::ClockMs() - start) / 100, 100u);
}

TEST_F(InternetStreamTest, EscapeEndsTheTransfer) {
    using namespace platform;
    WindowClass plain;
    plain.name = "plain";
    plain.procedure = DefWindowProc;
    RegisterClass(plain);
    // Key input goes to the window with the focus, so there has to be one for Escape to arrive.
    SetFocus(CreateWindow("plain", "", kWsPopup | kWsVisible, {0, 0, 100, 100}, kNoWindow, 0, 0));
    InputEvent escape;
    escape.kind = InputEvent::kKeyDown;
    escape.virtualKey = kVkEscape;
    PutInput(escape);

    Open(server_.PutSilence("/silent"));
    EXPECT_EQ(Read(1, ZelError::kInputOutput), "");
    EXPECT_EQ(url_->GetStatus(nullptr), ZelError::kInputOutput);  // a time-out would leave it running
}

}  // namespace
}  // namespace player
