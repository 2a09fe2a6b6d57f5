// A machine's drives in a host folder of the test's own, which is gone afterwards: C: and an empty D:.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

#include "platform/system/files.h"
#include "platform/system/paths.h"

class TestDrives {
 public:
    TestDrives() {
        std::string folder = (std::filesystem::temp_directory_path() / "q6testXXXXXX").string();
        root_ = mkdtemp(folder.data()) ? folder : "";
        std::filesystem::create_directory(Host("d"));
        platform::StartDrives(Host("c"));
        platform::SetDrive('D', {.hostFolder = Host("d")});
        platform::SetCurrentDrive('D');
    }
    ~TestDrives() {
        std::error_code ignored;
        std::filesystem::remove_all(root_, ignored);
    }
    TestDrives(const TestDrives&) = delete;
    TestDrives& operator=(const TestDrives&) = delete;

    std::string Host(const std::string& below) const { return root_ + '/' + below; }

 private:
    std::string root_;
};

// For files made by the way.
inline bool WriteText(std::string_view path, std::string_view text) {
    return platform::ReplaceFile(path, {reinterpret_cast<const uint8_t*>(text.data()), text.size()}) ==
           platform::FileError::kNone;
}

inline std::string TextOf(std::string_view path) {
    auto bytes = platform::ReadWholeFile(path);
    return bytes ? std::string(bytes->begin(), bytes->end())
                 : "<error " + std::to_string(int(bytes.error())) + '>';
}
