// Sound lines on the sound card. One card serves all lines, opened by the first of them and kept; its thread
// mixes them under the card's lock, which is also held for every change of a line.
#include <SDL.h>
#include <dlfcn.h>

#include <algorithm>
#include <deque>
#include <memory>

#include "platform/sound/sound_line.h"

namespace platform {
namespace {

constexpr int kCardRate = 44100;
constexpr int kFramesPerCall = 1024;  // 23 ms
constexpr size_t kCardFrameSize = 4;  // 16 bits, left and right

class CardLine;

class Card {
 public:
    // Null without a sound card; then every later call tries again, since one may be plugged in.
    static std::shared_ptr<Card> Open();

    explicit Card(SDL_AudioDeviceID device) : device_(device) {}
    ~Card() { SDL_CloseAudioDevice(device_); }
    Card(const Card&) = delete;
    Card& operator=(const Card&) = delete;

    void Attach(CardLine* line);
    void Detach(CardLine* line);

    class Lock {
     public:
        explicit Lock(const Card& card) : device_(card.device_) { SDL_LockAudioDevice(device_); }
        ~Lock() { SDL_UnlockAudioDevice(device_); }
        Lock(const Lock&) = delete;
        Lock& operator=(const Lock&) = delete;

     private:
        SDL_AudioDeviceID device_;
    };

 private:
    static void Play(void* lines, Uint8* output, int size);

    SDL_AudioDeviceID device_;
    std::vector<CardLine*> lines_;
};

class CardLine final : public SoundLine {
 public:
    using Stream = std::unique_ptr<SDL_AudioStream, decltype(&SDL_FreeAudioStream)>;

    CardLine(std::shared_ptr<Card> card, const SampleFormat& format, Stream stream)
        : card_(std::move(card)), format_(format), stream_(std::move(stream)) {
        card_->Attach(this);
    }
    ~CardLine() override { card_->Detach(this); }

    void Add(std::vector<uint8_t> samples) override {
        Card::Lock lock(*card_);
        queue_.push_back(std::move(samples));
    }
    uint64_t FramesPlayed() override {
        Card::Lock lock(*card_);
        // What the converter still holds has been taken, but not played.
        auto waiting = static_cast<uint64_t>(SDL_AudioStreamAvailable(stream_.get())) / kCardFrameSize;
        waiting = std::min(taken_, waiting * static_cast<uint64_t>(format_.rate) / kCardRate);
        played_ = std::max(played_, taken_ - waiting);
        return played_;
    }
    void SetPaused(bool paused) override {
        Card::Lock lock(*card_);
        paused_ = paused;
    }
    void Clear() override {
        Card::Lock lock(*card_);
        queue_.clear();
        SDL_AudioStreamClear(stream_.get());
        at_ = 0;
        taken_ = 0;
        played_ = 0;
    }
    void SetVolume(int left, int right) override {
        Card::Lock lock(*card_);
        left_ = left;
        right_ = right;
    }

    // The card's thread: adds the next samples to what other lines have put there.
    void Mix(Sint16* output, int frames) {
        if (paused_) return;
        int wanted = frames * static_cast<int>(kCardFrameSize);
        while (SDL_AudioStreamAvailable(stream_.get()) < wanted && !queue_.empty()) Feed(frames);
        mixed_.resize(static_cast<size_t>(frames) * 2);
        int got = SDL_AudioStreamGet(stream_.get(), mixed_.data(), wanted);
        auto add = [](int there, int sample, int volume) {
            return static_cast<Sint16>(std::clamp(there + sample * (volume + 1) / 65536, -32768, 32767));
        };
        for (int i = 0; i + 1 < got / 2; i += 2) {
            output[i] = add(output[i], mixed_[static_cast<size_t>(i)], left_);
            output[i + 1] = add(output[i + 1], mixed_[static_cast<size_t>(i) + 1], right_);
        }
    }

 private:
    // Hands the converter as much as makes about so many frames of the card.
    void Feed(int cardFrames) {
        std::vector<uint8_t>& next = queue_.front();
        size_t frames = static_cast<size_t>(cardFrames) * static_cast<size_t>(format_.rate) / kCardRate + 1;
        size_t size = std::min(frames * format_.frameSize(), next.size() - at_);
        SDL_AudioStreamPut(stream_.get(), next.data() + at_, static_cast<int>(size));
        at_ += size;
        taken_ += size / format_.frameSize();
        if (at_ < next.size()) return;
        queue_.pop_front();
        at_ = 0;
        if (queue_.empty()) SDL_AudioStreamFlush(stream_.get());
    }

    std::shared_ptr<Card> card_;
    SampleFormat format_;
    Stream stream_;
    std::deque<std::vector<uint8_t>> queue_;
    size_t at_ = 0;  // in the first of the queue
    uint64_t taken_ = 0;
    uint64_t played_ = 0;  // as told last: it never goes back
    bool paused_ = false;
    int left_ = 65535;
    int right_ = 65535;
    std::vector<Sint16> mixed_;
};

void IgnoreComplaint(const char*, int, const char*, int, const char*, ...) {}

// The system's sound library tells the terminal at length that it has found no card. To us that is no error.
void SilenceSoundLibrary() {
    using Handler = void (*)(const char*, int, const char*, int, const char*, ...);
    static void* library = dlopen("libasound.so.2", RTLD_LAZY);
    if (library == nullptr) return;
    auto setHandler = reinterpret_cast<int (*)(Handler)>(dlsym(library, "snd_lib_error_set_handler"));
    if (setHandler != nullptr) setHandler(IgnoreComplaint);
}

bool StartSound() {
    if (SDL_WasInit(SDL_INIT_AUDIO) != 0) return true;
    SilenceSoundLibrary();
    return SDL_InitSubSystem(SDL_INIT_AUDIO) == 0;
}

std::shared_ptr<Card> Card::Open() {
    static std::shared_ptr<Card> card;
    if (card != nullptr || !StartSound()) return card;
    auto opened = std::make_shared<Card>(0);
    SDL_AudioSpec wanted{};
    wanted.freq = kCardRate;
    wanted.format = AUDIO_S16SYS;
    wanted.channels = 2;
    wanted.samples = kFramesPerCall;
    wanted.callback = Play;
    wanted.userdata = &opened->lines_;
    opened->device_ = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
    if (opened->device_ != 0) card = std::move(opened);
    return card;
}

void Card::Attach(CardLine* line) {
    {
        Lock lock(*this);
        lines_.push_back(line);
    }
    SDL_PauseAudioDevice(device_, 0);
}

void Card::Detach(CardLine* line) {
    Lock lock(*this);
    std::erase(lines_, line);
    if (lines_.empty()) SDL_PauseAudioDevice(device_, 1);
}

void Card::Play(void* lines, Uint8* output, int size) {
    std::fill(output, output + size, Uint8{0});
    for (CardLine* line : *static_cast<std::vector<CardLine*>*>(lines)) {
        line->Mix(reinterpret_cast<Sint16*>(output), size / static_cast<int>(kCardFrameSize));
    }
}

}  // namespace

std::unique_ptr<SoundLine> OpenCardLine(const SampleFormat& format) {
    std::shared_ptr<Card> card = Card::Open();
    if (card == nullptr) return nullptr;
    SDL_AudioFormat samples = format.bits == 8 ? AUDIO_U8 : AUDIO_S16LSB;
    CardLine::Stream stream(SDL_NewAudioStream(samples, static_cast<Uint8>(format.channels), format.rate,
                                               AUDIO_S16SYS, 2, kCardRate),
                            SDL_FreeAudioStream);
    if (stream == nullptr) return nullptr;
    return std::make_unique<CardLine>(std::move(card), format, std::move(stream));
}

bool HasSoundCard() { return StartSound() && SDL_GetNumAudioDevices(0) != 0; }

}  // namespace platform
