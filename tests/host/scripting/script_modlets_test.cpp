/*
 * Runs a scripted modlet, Counter, through the calls that create, use, save and restore its
 * objects. The fixture installs and starts it before each test, and objects are known from then on
 * only by integer keys. Saved state has to bring objects back under the same keys after a restart.
 */
#include "player/host/scripting/script_modlets.h"

#include "platform/controls/dialogs.h"
#include "player/script/values/script_object.h"
#include "tests/host/host_fixture.h"
#include "tests/platform/test_screen.h"

using namespace player;

namespace {

class ScriptingTest : public HostTest {
 protected:
    ScriptingTest() {
        Install("counter", "Counter.k16");
        EXPECT_EQ(Start(), ZelError::kOk);
        ScriptModletHostInit(*session_);
    }
    // This runs before the base destructor, so the scripting host is shut down while the session
    // still exists.
    ~ScriptingTest() override { ScriptModletHostShutdown(); }

    static int32_t New(ScriptValue start) { return ScriptModletNewObject("COUNTER", {&start, 1}); }
    static ScriptValue Call(int32_t key, const char* method, std::vector<ScriptValue> arguments) {
        return ScriptModletCallObject(key, method, arguments);
    }
    static int32_t AddToShared(ScriptValue amount) {
        return ScriptModletCallParent("counter", "add", {&amount, 1}).integer();
    }
};

TEST_F(ScriptingTest, ArgumentsAreConvertedAsDeclaredAndTheRestIsPassedOn) {
    const ScriptValue list = NewObjectValue(ValueType::kLinearList, 1, 9);
    // The declared parameters turn "7" into 7, 3 into "3" and "red" into a symbol. The two
    // arguments beyond them arrive unchanged.
    EXPECT_EQ(ObjectValueToText(Call(New(0), "GIVEN", {"7", "2.5", 3, "red", list, "more", 1.5})),
              R"([7, 2.5, "3", #red, [9], "more", 1.5])");
    EXPECT_TRUE(ScriptModletCallParent("counter", "broken", {}).IsEmpty());  // a list that it made up
}

TEST_F(ScriptingTest, ObjectsComeBackUnderTheirKeys) {
    const int32_t first = New(5), second = New(70), deleted = New(1);
    const int32_t forgotten = ScriptModletCallGlobal("forgotten", {}).integer();
    ScriptModletDeleteObject(deleted);
    // Deleting the same key twice is done on purpose.
    ScriptModletDeleteObject(deleted);
    AddToShared(300);
    const Bytes saved = ScriptModletSaveState();
    ScriptModletHostShutdown();
    Restart();
    ScriptModletHostInit(*session_);
    ScriptModletRestoreState(saved);
    EXPECT_EQ(ScriptModletSaveState(), saved);
    // A hundred new objects must not take over the keys of the restored ones.
    for (int i = 0; i < 100; ++i) New(0);
    EXPECT_EQ(Call(first, "add", {1}).integer(), 6);
    EXPECT_EQ(Call(second, "add", {1}).integer(), 71);
    EXPECT_EQ(AddToShared(1), 301);
    EXPECT_EQ(ScriptModletCallGlobal("forgotten", {}).integer(), forgotten + 3);
}

TEST_F(ScriptingTest, WhatStandsBeforeDamageIsRestored) {
    const int32_t first = New(5), second = New(6);
    Bytes saved = ScriptModletSaveState();
    ScriptModletForgetAll(true);
    // The length is far beyond the bytes left, so the first object comes back and the second
    // doesn't.
    StoreU32(&saved[saved.size() - 10], 0xFFFFFFFE);  // the length of the last object's data
    TestScreen screen;
    std::vector<std::string> shown;
    // Queued ahead of each call that opens a message: it notes the text and presses Return to
    // close it.
    const auto answer = [&] {
        shown.push_back(platform::GetDlgItemText(platform::GetActiveWindow(), 100));
        TestScreen::Key(platform::kVkReturn);
    };
    screen.Then(answer);
    ScriptModletRestoreState(saved);
    EXPECT_EQ(Call(first, "add", {1}).integer(), 6);
    screen.Then(answer);
    EXPECT_EQ(Call(second, "add", {1}).integer(), 0);
    ASSERT_EQ(shown.size(), 2u);
    EXPECT_EQ(shown[0], "Cannot restore all object data for Scripting Modlet \"Counter\".");
}

}  // namespace
