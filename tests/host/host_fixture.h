// A session over a MODLETS folder of the test's own, into which the test puts plug-in files.
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <memory>
#include <string>

#include "player/host/registry/instance.h"
#include "player/host/registry/player_classes.h"
#include "player/host/registry/session.h"
#include "tests/platform/test_drives.h"
#include "tests/test_folders.h"

class HostTest : public testing::Test {
 protected:
    static constexpr char kFolder[] = "D:\\MODLETS\\";
    static constexpr char kCache[] = "D:\\Run16Q60.mch";

    // Made here, so that a test which installs nothing still has a folder for the session to
    // search.
    HostTest() { std::filesystem::create_directory(drives_.Host("d/MODLETS")); }
    ~HostTest() override {
        if (!session_) return;
        // The allocator is held past the session, since its count means something only once the
        // session has let go of what it had. Members of a derived fixture are gone by now, so a
        // reference kept there has already been given back.
        const auto allocator = ZelRef<player::HostAllocator>::Share(&session_->allocator());
        session_.reset();
        EXPECT_EQ(allocator->blocksInUse(), 0) << "somebody forgot a reference";
    }

    // `name` may name a folder below MODLETS, with slashes.
    void Install(const std::string& modlet, const std::string& name) {
        const std::filesystem::path target = drives_.Host("d/MODLETS/" + name);
        std::filesystem::create_directories(target.parent_path());
        std::filesystem::remove(target);  // one that is loaded must not change under the process
        std::filesystem::copy_file(BinariesFolder() + "/TEST_MODLETS/" + modlet + ".k16", target);
    }

    ZelError Start() {
        session_ = std::make_unique<player::ZelSession>(kCache);
        EXPECT_EQ(session_->AddBuiltIn(player::PlayerEntryPoints()), ZelError::kOk);
        EXPECT_EQ(session_->AddBuiltIn(player::DataEntryPoints()), ZelError::kOk);
        EXPECT_EQ(session_->AddFolder(kFolder, 5), ZelError::kOk);
        const ZelError error = session_->Start();
        // Runs even when Start failed; the caller gets the error of Start alone.
        session_->Interrogate();
        return error;
    }
    void Restart() {
        // The old session must end first: the assignment in Start would otherwise build the new
        // one while the old still stood, both over the same cache file.
        session_.reset();
        EXPECT_EQ(Start(), ZelError::kOk);
    }

    template <typename Interface>
    ZelRef<Interface> Create(const ZelID& classId) {
        return player::ZelCreate<Interface>(*session_, classId);
    }

    TestDrives drives_;
    std::unique_ptr<player::ZelSession> session_;
};
