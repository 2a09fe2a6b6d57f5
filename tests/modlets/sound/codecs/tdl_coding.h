// A TDL coding for the tests: a step takes up to 1025 bytes and gives each twice. The byte '!' is damage.
#pragma once

#include "modlets/framework/stream_bytes.h"
#include "zel/sound.h"

// Begin must come before Step, and a second Begin is refused until End has been called.
template <typename Base>
class TdlCoding : public Base {
 public:
    using Base::Base;

    ZelError Begin(IZelStream*, const ZelID& decoding, IZelStream*) override {
        if (isRunning_ || decoding != kZelTdlDecoding) return ZelError::kWrongState;
        isRunning_ = true;
        return ZelError::kOk;
    }
    ZelError Step(IZelStream* in, IZelStream* out) override {
        if (!isRunning_) return ZelError::kWrongState;
        std::array<uint8_t, 1025> coded;
        const size_t count = ReadSome(*in, coded);
        for (const uint8_t byte : std::span(coded).first(count)) {
            const uint8_t twice[] = {byte, byte};
            // What precedes the damage is already written: "ab!" gives "aabb" and then the error.
            // A failed write is reported in the same way.
            if (byte == '!' || out->Write(twice, 2, nullptr) != ZelError::kOk) return ZelError::kDamagedMedia;
        }
        // A full buffer may have more behind it. Exactly 1025 bytes therefore take two steps, the
        // second of which reads nothing and ends the pass.
        return count < coded.size() ? ZelError::kPassDone : ZelError::kOk;
    }
    ZelError End(IZelStream*, IZelStream*) override {
        isRunning_ = false;
        return ZelError::kOk;
    }

 protected:
    ~TdlCoding() = default;

 private:
    bool isRunning_ = false;
};
