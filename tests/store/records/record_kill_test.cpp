// Kills a process that writes a learner's records, again and again, at any moment.
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <random>

#include "player/store/records/record_store.h"
#include "tests/platform/test_drives.h"

namespace player {
namespace {

constexpr int kKills = 200;

ErrorCode OpenRecords() {
    RecordStoreOpenParams params;
    params.slot = kLearnerSlot;
    params.type = kLearnerFile;
    params.file = FileSpec("D:\\LEARNER.REC");
    params.writable = params.allowNew = true;
    return OpenRecordStore(std::move(params));
}

// One save: every record holds its generation, the first alone tells how many there are.
ErrorCode SaveGeneration(uint32_t generation) {
    uint32_t count = 1 + generation * 7 % 20;
    for (uint32_t number = 1; number <= count; ++number) {
        ByteWriter content;
        content.U32(generation);
        content.U32(count);
        content.Zeros(generation * 13 % 3000);
        ErrorCode error = StoreRecord(MakeId(kLearnerSlot, number), 2, content.Take());
        if (error != ErrorCode::kOk) return error;
    }
    for (uint32_t number = count + 1; number <= 20; ++number) {
        if (DeleteRecord(MakeId(kLearnerSlot, number)) != ErrorCode::kOk) return RecordStoreLastError();
    }
    return FlushRecordStore(kLearnerSlot);
}

// The generation that the file holds whole; 0 for a file without a save.
uint32_t CheckGeneration() {
    RecordPtr first = LoadRecord(MakeId(kLearnerSlot, 1));
    if (!first) return 0;
    uint32_t generation = LoadU32(first->bytes.data());
    uint32_t count = LoadU32(&first->bytes[4]);
    for (uint32_t number = 1; number <= 20; ++number) {
        RecordPtr record = LoadRecord(MakeId(kLearnerSlot, number));
        EXPECT_EQ(static_cast<bool>(record), number <= count) << number << " of generation " << generation;
        EXPECT_TRUE(!record || record->bytes == first->bytes);
    }
    return generation;
}

TEST(RecordKillTest, TheLastCompletedSaveIsThere) {
    TestDrives drives;
    auto* saved = static_cast<std::atomic<uint32_t>*>(mmap(
        nullptr, sizeof(std::atomic<uint32_t>), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    ASSERT_NE(saved, MAP_FAILED);
    std::mt19937 random(5);
    uint32_t saves = 0;
    for (int kill = 0; kill < kKills; ++kill) {
        pid_t writer = fork();
        if (writer == 0) {
            alarm(20);  // never outlives the test
            if (OpenRecords() != ErrorCode::kOk) _exit(1);
            for (uint32_t generation = *saved + 1;; ++generation) {
                if (SaveGeneration(generation) != ErrorCode::kOk) _exit(2);
                *saved = generation;
            }
        }
        ASSERT_GT(writer, 0);
        uint32_t before = *saved;
        usleep(random() % 25000);
        // A slow machine hardly gets a save done in that time: now and then one is waited for.
        for (int wait = 0; kill % 5 == 0 && *saved == before && wait < 2000; ++wait) usleep(5000);
        ::kill(writer, SIGKILL);
        int status = 0;
        ASSERT_EQ(waitpid(writer, &status, 0), writer);
        ASSERT_TRUE(WIFSIGNALED(status)) << "the writer ended by itself with " << WEXITSTATUS(status);

        ASSERT_EQ(OpenRecords(), ErrorCode::kOk) << "after kill " << kill;
        uint32_t generation = CheckGeneration();
        EXPECT_TRUE(generation == *saved || generation == *saved + 1) << generation << " after " << *saved;
        saves = *saved = generation;
        CloseRecordStore(kLearnerSlot);
        if (HasFailure()) break;
    }
    EXPECT_GT(saves, 20U);
    munmap(saved, sizeof(std::atomic<uint32_t>));
}

}  // namespace
}  // namespace player
