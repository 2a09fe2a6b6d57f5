/*
 * Lets a reader use a download as a random-access stream before all of it has come. Four
 * interfaces work on one StreamData: the stream itself, the address and transfer controls, a sink,
 * and a control for readers that poll. The session reports to a Reports object; reads go through
 * WaitFor, which pumps until enough is there, while ServiceReadAhead pumps without waiting. Bytes
 * lie in the transfer's collector while it exists and in held afterwards. The address must be set
 * before the stream opens.
 */
#include "player/host/network/internet_stream.h"

#include <cstring>
#include <optional>

#include "platform/system/clock.h"
#include "platform/system/network.h"
#include "player/core/net_profile.h"
#include "player/host/data/read_only_stream.h"
#include "player/host/network/net_transfer.h"
#include "player/host/registry/player_classes.h"
#include "player/host/registry/session.h"
#include "player/host/runtime/plain_object.h"
#include "player/store/files/url_text.h"
#include "player/ui/input_polling.h"
#include "player/ui/progress.h"

namespace player {
namespace {

constexpr uint32_t kTimeout = 10000;  // milliseconds of silence
// For a reader that asks whether data is ready and never waits: longer than the sound that it has in hand.
constexpr uint32_t kReadAheadTimeout = 30000;
constexpr int32_t kUnknown = -1;

// What has been reported of one transfer. The session holds this and not the stream, so a stream that is released
// in the middle of a transfer does go.
class Reports final : public PlainObject<IZelNetSink> {
 public:
    ZelError OnStart(ZelError reported, int32_t) override {
        if (connecting) connecting->Update(1);
        connecting.reset();
        receiving_.emplace(NetProfKind::kUrlTransfer);
        isFinished = false;
        received = 0;
        NoteActivity();
        return SetStatus(reported);
    }
    ZelError OnFinish(ZelError reported, int32_t) override {
        if (receiving_) receiving_->Update(0);
        receiving_.reset();
        isFinished = true;
        // A server that named no length leaves total at -1 until now: after 5000 bytes and a good
        // end it becomes 5000, and Has can answer yes. After a failure it stays unknown.
        if (reported == ZelError::kOk && total < 0) total = received;
        return SetStatus(reported);
    }
    ZelError OnData(ZelError reported, int32_t, int32_t, int32_t named, int32_t, int32_t count) override {
        received = AddedBytes(received, count);
        total = named;
        if (count > 0) NoteActivity();
        if (count > 0 && receiving_) receiving_->Update(static_cast<uint32_t>(count));
        return SetStatus(reported);
    }
    ZelError SetStatus(ZelError reported) override {
        status = reported;
        return ZelError::kOk;
    }

    // False for any count, even 0, while the length is unknown; WaitFor(0) uses this to wait for
    // the length alone.
    bool Has(int32_t bytes) const { return total >= 0 && received >= bytes; }
    void NoteActivity() {
        lastActivity = platform::ClockMs();
        hasTimedOut = false;
    }

    ZelError status = ZelError::kOk;
    bool isFinished = false;
    bool hasTimedOut = false;
    int32_t total = kUnknown;
    int32_t received = 0;
    uint32_t lastActivity = 0;
    std::optional<NetProfTimer> connecting;

 private:
    std::optional<NetProfTimer> receiving_;
};

struct StreamData : ZelStreamState {
    explicit StreamData(ZelInstanceHeader& instance) : host(*instance.host) {
        access = ZelStreamAccess::kRandom;
    }

    bool IsRunning() const { return transfer.exists() && !reports->isFinished; }
    bool HasFailed() const { return reports->isFinished && reports->status != ZelError::kOk; }
    // A good end that came short, such as 800 of 1000 bytes, is neither complete nor failed, so
    // the next Open fetches again. TakeData empties held, which has the same effect.
    bool IsComplete() const {
        return reports->isFinished && !HasFailed() && held.data && reports->received == reports->total;
    }
    std::span<uint8_t> bytes() const { return transfer.exists() ? transfer.collected() : held.bytes(); }

    void Forget() {
        // Finish comes first, so that the OnFinish it causes in a running transfer lands in the
        // old reports and the new ones start clean.
        transfer.Finish();
        held = {};
        reports = ZelRef<Reports>(new Reports);
    }
    ZelError StartTransfer() {
        Forget();
        reports->NoteActivity();
        reports->connecting.emplace(NetProfKind::kUrlConnect);
        return transfer.Start(host, url.c_str(), *reports);
    }
    void StopTransfer() {
        if (!transfer.exists()) return;
        // Finishing a running transfer makes the session report kInputOutput, so a stopped
        // download counts as failed from here on. The count is then taken from the block itself,
        // as a sink can be told any number.
        held = transfer.Finish();
        reports->received = static_cast<int32_t>(held.length);
    }

    // Whether anything came of it.
    bool Pump() {
        const int32_t before = reports->received;
        transfer.Pump();
        if (reports->isFinished) StopTransfer();
        return reports->isFinished || reports->received != before;
    }

    // Gives kOk when the length is known and count bytes have come, even if the transfer failed
    // later: with 3000 of 8000 bytes in hand, WaitFor(2000) still succeeds. If the transfer ends
    // short of count, the result is the reported status, or kInputOutput where that is kOk.
    ZelError WaitFor(int32_t count) {
        ZelError error = ZelError::kOk;
        if (IsRunning() && !reports->Has(count)) {
            // The time in which nobody pumped is not the server's silence.
            if (!reports->hasTimedOut) reports->NoteActivity();
            BeginWaitCursor();
            while (error == ZelError::kOk && IsRunning() && !reports->Has(count)) error = WaitOnce(count);
            EndWaitCursor();
            netWaitHooks.restorePieceCursor();
        }
        if (reports->isFinished) StopTransfer();
        if (error != ZelError::kOk || reports->Has(count)) return error;
        return reports->status != ZelError::kOk ? reports->status : ZelError::kInputOutput;
    }

    ZelError WaitOnce(int32_t count) {
        const bool hasNews = Pump();
        // Stop makes the session tell the sink kInputOutput, so giving up stands as a failure and
        // later opens do not fetch again.
        if (IsRunning() && LearnerGivesUp()) {
            transfer.Stop(ZelError::kInputOutput);
            return ZelError::kInputOutput;
        }
        // Checked after the pump, which may have brought the length: asking for 5000 of 4000 ends
        // here instead of waiting for bytes that will not come.
        if (reports->total >= 0 && count > reports->total) return ZelError::kEndOfData;
        if (hasNews) {
            AnimateWaitCursor();
            return ZelError::kOk;
        }
        // After a timeout WaitFor leaves lastActivity as it was, so the next call pumps once and,
        // without news, fails at once instead of waiting ten more seconds. New data clears the
        // mark through NoteActivity.
        reports->hasTimedOut = platform::ClockMs() - reports->lastActivity > kTimeout;
        if (reports->hasTimedOut) {
            (void)reports->SetStatus(ZelError::kInputOutput);  // until something comes after all
            return reports->status;
        }
        platform::WaitForNetwork(kNetNap);
        return ZelError::kOk;
    }

    IZelHostCallback& host;
    std::string url;
    int32_t readAhead = 0;
    ZelRef<Reports> reports{new Reports};
    NetTransfer transfer;
    NetBlock held;  // the data, once the transfer has stopped
};

class InternetStream final : public ReadOnlyStream<InternetStream, StreamData> {
 public:
    using ReadOnlyStream::ReadOnlyStream;

    ZelError Read(void* buffer, int32_t count, int32_t* done) override {
        int32_t read = 0;
        // The base is named outright: the ReadAhead of this class calls Read, so a plain call
        // would never return. The position moves by what was read, even when an error comes with
        // it.
        const ZelError error = ZelStreamBase::ReadAhead(buffer, count, &read);
        data().position += read;
        if (done != nullptr) *done = read;
        // Who is told the count needs no error to see that it is short.
        return error == ZelError::kEndOfData && done != nullptr && read > 0 ? ZelError::kOk : error;
    }
    ZelError ReadAhead(void* buffer, int32_t count, int32_t* done) override {
        const int32_t position = data().position;
        const ZelError error = Read(buffer, count, done);
        data().position = position;
        return error;
    }
    ZelError SetPosition(int32_t position) override {
        const ZelError error = AwaitTotal();
        return error == ZelError::kOk ? ZelStreamBase::SetPosition(position) : error;
    }
    ZelError GetEnd(int32_t* length) override {
        const ZelError error = length == nullptr ? ZelError::kBadMode : AwaitTotal();
        return error == ZelError::kOk ? ZelStreamBase::GetEnd(length) : error;
    }

 private:
    // Readers open a stream several times; it is fetched once, and a failure stands.
    ZelError Begin(ZelStreamMode) override {
        StreamData& stream = data();
        if (stream.url.empty()) return ZelError::kInputOutput;
        // Nothing waits here for data; the first read or GetEnd does that. A new address from
        // SetUrl on a closed stream clears even a failure.
        const bool isFetched = stream.transfer.exists() || stream.HasFailed() || stream.IsComplete();
        return isFetched ? ZelError::kOk : stream.StartTransfer();
    }
    ZelError ReadAt(int32_t position, std::span<uint8_t> into, int32_t& done) override {
        ZelError error = AwaitTotal();
        // The wait is cut to the length, since WaitFor refuses counts beyond it: at 3900 of 4000
        // with room for 500, it waits for 4000 and at most 100 bytes are handed out.
        const int64_t end = std::min(position + std::ssize(into), Length());
        if (error == ZelError::kOk) error = data().WaitFor(static_cast<int32_t>(end));
        if (error != ZelError::kOk) return error;
        // Taken only after the wait, since pumping may move the collector's block.
        const std::span<uint8_t> bytes = data().bytes();
        done = ZelReadFromMemory(bytes.data(), static_cast<int32_t>(std::min(std::ssize(bytes), end)),
                                 position, into);
        return ZelError::kOk;
    }
    int64_t Length() override { return data().reports->total; }
    bool MayGoTo(int32_t position) override { return position <= Length(); }

    // Waits for the length alone, which without one from the server means the whole download.
    ZelError AwaitTotal() { return data().isOpen ? data().WaitFor(0) : ZelError::kNotOpen; }
};

class UrlStream final : public ZelInterface<UrlStream, IZelUrlStream, StreamData> {
 public:
    using ZelInterface::ZelInterface;

    ZelError GetUrl(char** copy) override {
        if (copy == nullptr) return ZelError::kBadMode;
        *copy = data().url.empty() ? nullptr : strdup(data().url.c_str());
        return *copy != nullptr || data().url.empty() ? ZelError::kOk : ZelError::kNoMemory;
    }
    ZelError SetUrl(const char* url) override {
        data().url = url != nullptr ? url : "";
        if (!data().isOpen) data().Forget();  // what came from the address before
        return ZelError::kOk;
    }
    ZelError SetUrlReadAhead(int32_t bytes) override {
        data().readAhead = bytes;
        return ZelError::kOk;
    }
    int32_t IsTransferComplete() override { return data().IsComplete(); }
    ZelError StartTransfer() override { return data().StartTransfer(); }
    ZelError StopTransfer() override {
        data().StopTransfer();
        return ZelError::kOk;
    }
    ZelError GetStatus(int32_t* received) override {
        if (received != nullptr) *received = data().reports->received;
        return data().reports->status;
    }
    ZelError WaitFor(int32_t bytes) override { return data().WaitFor(bytes); }
    ZelError GetDataPointer(void** block) override {
        if (block == nullptr) return ZelError::kBadMode;
        *block = data().bytes().data();
        return ReleaseDataPointer();
    }
    ZelError ReleaseDataPointer() override {
        return data().transfer.exists() || data().held.data ? ZelError::kOk : ZelError::kBadMode;
    }
    // The block becomes the caller's, to be released with free. The stream must be closed, so that
    // no read is left without its bytes, and the data whole.
    ZelError TakeData(void** block, int32_t* length) override {
        if (block == nullptr || length == nullptr) return ZelError::kBadMode;
        if (data().isOpen || !data().IsComplete()) return ZelError::kInputOutput;
        *length = static_cast<int32_t>(std::exchange(data().held.length, 0));
        *block = data().held.data.release();
        return ZelError::kOk;
    }
};

class StreamSink final : public ZelInterface<StreamSink, IZelNetSink, StreamData> {
 public:
    using ZelInterface::ZelInterface;

    ZelError OnStart(ZelError status, int32_t transfer) override {
        return data().reports->OnStart(status, transfer);
    }
    ZelError OnFinish(ZelError status, int32_t transfer) override {
        return data().reports->OnFinish(status, transfer);
    }
    ZelError OnData(ZelError status, int32_t transfer, int32_t, int32_t total, int32_t,
                    int32_t count) override {
        return data().reports->OnData(status, transfer, 0, total, 0, count);
    }
    ZelError SetStatus(ZelError status) override { return data().reports->SetStatus(status); }
};

class StreamControl final : public ZelInterface<StreamControl, IZelStreamControl, StreamData> {
 public:
    using ZelInterface::ZelInterface;

    // A failed or finished transfer counts as ready, so that a polling reader goes on to read and
    // meets the error or the end. The comparison is strict: with 5000 received at position 4000,
    // 999 bytes are ready and 1000 are not.
    int32_t IsDataReady(int32_t bytes) override {
        const Reports& reports = *data().reports;
        return reports.status != ZelError::kOk || reports.isFinished ||
               reports.received - data().position > bytes;
    }
    int32_t GetReadAhead() override { return data().readAhead; }
    ZelError ServiceReadAhead() override {
        StreamData& stream = data();
        if (!stream.IsRunning() || stream.Pump()) return ZelError::kOk;
        // Waiting for no time is for a rehearsal, whose sound would else outrun any server.
        platform::WaitForNetwork(0);
        // Stopping marks the transfer failed and finished, which turns IsDataReady to true and
        // ends the reader's polling.
        if (platform::ClockMs() - stream.reports->lastActivity > kReadAheadTimeout) stream.StopTransfer();
        return ZelError::kOk;
    }
};

}  // namespace

ZelClass InternetStreamClass() {
    return ZelMakeClass<StreamData, InternetStream, UrlStream, StreamSink, StreamControl>(kZelInternetStream,
                                                                                          1);
}

ZelError NewUrlStream(const std::string& address, ZelRef<IZelStream>& out) {
    ZelRef<IZelUrlStream> setup;
    const ZelError error = ZelCreateAndQuery(kZelInternetStream, IZelUrlStream::kId, setup.OutAny(),
                                             IZelStream::kId, out.OutAny());
    return error == ZelError::kOk ? setup->SetUrl(address.c_str()) : error;
}

ZelError OpenUrlStream(const std::string& text, ZelRef<IZelStream>& out) {
    out = {};
    if (!ClassifyUrl(text, kMediaSchemes)) return ZelError::kOk;
    ZelRef<IZelStream> stream;
    int32_t total = 0;
    ZelError error = NewUrlStream(text, stream);
    if (error == ZelError::kOk) error = stream->Open(ZelStreamMode::kRead, ZelStreamAccess::kRandom);
    // GetEnd waits for the length, WaitFor then for all of it. On failure out stays empty and the
    // local stream is released.
    if (error == ZelError::kOk) error = stream->GetEnd(&total);
    if (error == ZelError::kOk) error = ZelQuery<IZelUrlStream>(*stream)->WaitFor(total);
    if (error == ZelError::kOk) out = std::move(stream);
    return error;
}

}  // namespace player
