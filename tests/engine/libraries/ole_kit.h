// What the tests' four OLE libraries share. Their compound file is a plain text that begins with "FILE".
#pragma once

#include <cstring>
#include <fstream>
#include <string>

#include "outside/ole.h"

#define IDLE_ORDINAL(number) \
    Q6_EXPORT void ordinal_##number() {}

// A line in ole.log, in the folder that the player was started in.
inline void Log(const std::string& line) { std::ofstream("ole.log", std::ios::app) << line << '\n'; }

template <class Interface>
bool Is(const ole::Id* id) {
    return std::memcmp(id, &Interface::kId, sizeof *id) == 0;
}

template <class... Interfaces>
class Counted : public Interfaces... {
 public:
    virtual ~Counted() = default;
    ole::Result QueryInterface(const ole::Id*, void** found) override {
        *found = nullptr;
        return ole::kNoInterface;
    }
    uint32_t AddRef() override { return ++count_; }
    uint32_t Release() override {
        const uint32_t left = --count_;
        if (left == 0) delete this;
        return left;
    }

 private:
    uint32_t count_ = 1;
};

struct ITextBytes : ole::ILockBytes {
    virtual std::string& text() = 0;
    OLE_NEVER_DELETED(ITextBytes);
};

constexpr std::string_view kFileMark = "FILE";

// On lock bytes, or on nothing.
class TextStorage final : public Counted<ole::IStorage> {
 public:
    explicit TextStorage(ole::ILockBytes* bytes) : bytes_(static_cast<ITextBytes*>(bytes)) {
        if (bytes_) bytes_->AddRef();
    }
    ~TextStorage() override {
        if (bytes_) bytes_->Release();
    }
    static std::string& Of(ole::IStorage* storage) { return static_cast<TextStorage*>(storage)->contents_; }

    ole::Result CopyTo(ole::IStorage* destination) override {
        Of(destination) = contents_;
        return ole::kOk;
    }
    ole::Result Commit() override {
        if (bytes_) bytes_->text() = std::string(kFileMark) + contents_;
        return ole::kOk;
    }

 private:
    ITextBytes* bytes_;
    std::string contents_;
};
