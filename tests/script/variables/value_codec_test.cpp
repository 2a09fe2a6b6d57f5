// Stored values: what a saved run brings back, and cells that are no values.
#include "player/script/variables/value_codec.h"

#include <gtest/gtest.h>

#include "tests/script/script_runner.h"

namespace player {
namespace {

TEST(StoredValues, ARunComesBackWithItsSharedLists) {
    ScriptRunner runner;
    // The list of a is reached from b twice and from s through b. The long text and the two
    // symbols take the other ways out of a cell, through the text function and the symbol table.
    runner.Run("a := [1]\rb := [a, a, #p]\rs := [#Fresh: \"longer than seven\", #list: b]\rx := -2.5\ry := 7",
               "0");
    std::vector<std::string> texts;
    SymbolDict saved;
    ValueWriter writer(saved, [&](std::string_view text) {
        // Record numbers begin at 1: the size after adding is the number of the text just added.
        texts.emplace_back(text);
        return static_cast<uint16_t>(texts.size());
    });
    ByteWriter cells;
    constexpr const char* kNames[] = {"a", "b", "s", "x", "y"};
    for (const char* name : kNames) writer.Write(cells, runner.host.Variable(name));
    // The objects are written after the cells, since writing the cells is what shows the writer
    // which lists are in use.
    Bytes objects = writer.WriteObjects();

    auto restore = [&](std::span<const uint8_t> stored) {
        // One reader serves all five cells, so that variables can share a list again. Subtracting
        // 1u turns record 0 into a huge number, so it fails the test against the size and gives an
        // empty text like any number too high.
        ValueReader reader(
            saved, [&](uint16_t record) { return record - 1u < texts.size() ? texts[record - 1u] : ""; },
            stored);
        for (size_t i = 0; i < std::size(kNames); ++i) {
            std::span<const uint8_t> cell =
                std::span<const uint8_t>(cells.bytes()).subspan(i * kCellSize, kCellSize);
            runner.host.Variable(kNames[i]) = reader.Read(cell.first<kCellSize>());
        }
    };
    // Clearing the variables makes sure that what is read below came out of the stored bytes.
    runner.Run("a := 0\rb := 0\rs := 0\rx := 0\ry := 0", "0");
    restore(objects);
    // One assignment through a has to show in both places of b; two separate copies would leave a
    // 1 there.
    EXPECT_EQ(runner.Run("a[1] := 5", "b"), "[[5], [5], #p]");
    EXPECT_EQ(runner.Run("a := 0", "s"), "[#Fresh:\"longer than seven\", #list:[[5], [5], #p]]");
    EXPECT_EQ(runner.Eval("x ^ y"), "-2.57");

    // Each byte is changed in turn, and the objects are also cut off at each length, beginning
    // with none. No value is expected, as reading just has to end.
    for (size_t at = 0; at < objects.size(); ++at) {  // damage is survived
        Bytes damaged = objects;
        damaged[at] ^= 0x15;
        restore(damaged);
        restore(std::span(objects).first(at));
    }
}

TEST(StoredValues, InitialValues) {
    ScriptRunner runner;
    // The cell is filled up with zeros behind the given bytes, which must not be more than
    // kCellSize.
    auto decode = [](std::initializer_list<uint8_t> bytes) {
        std::array<uint8_t, kCellSize> cell = {};
        std::copy(bytes.begin(), bytes.end(), cell.begin());
        return DecodeInitialValue(1, PlainHost::kIcon, cell);
    };
    // The second byte is the type, and the number follows from the third, lowest byte first: FE FF
    // FF FF is -2.
    EXPECT_EQ(decode({0, 1, 0xFE, 0xFF, 0xFF, 0xFF}).integer(), -2);
    // The length in the fifth byte includes the closing zero, so "ab" is stored with a 3.
    EXPECT_EQ(ValueToString(decode({0, 0, 0, 0, 3, 0, 0, 0, 'a', 'b', 0})), "ab");
    EXPECT_EQ(ValueToString(decode({0, 19, 0, 0, 7, 0, 0, 0, '[', '1', ',', '2', ']', 0})), "[1, 2]");
    EXPECT_EQ(ValueToString(decode({0, 19, 0, 0, 7, 0, 0, 0, '[', 'x', ']', 0})), "");  // names a variable
    EXPECT_EQ(ValueToString(decode({0, 20, 0, 0, 6, 0, 0, 0, 'o', 'c', 'h', 'r', 'e', 0})), "#ochre");
    EXPECT_TRUE(decode({0, 7, 1, 0, 0, 0}).IsCleared());  // an object of somebody else
    EXPECT_TRUE(decode({0, 0, 1, 0, 9, 0, 0, 0, 1, 2, 3, 4, 5, 6, 7, 8}).IsEmpty());
}

}  // namespace
}  // namespace player
