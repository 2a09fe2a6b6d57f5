// Stored code: its exact form, the other byte order, printing, references, and damaged blocks.
#include <gtest/gtest.h>

#include <random>

#include "player/script/language/function_table.h"
#include "player/script/language/program.h"
#include "tests/script/script_runner.h"

namespace player {
namespace {

// The block for 1+2 in the byte order that Compile produces. kSumBig is the same block in the
// other order.
const Bytes kSum = {0x20, 0, 2, 0, 0x18, 0, 0, 0, 3,    0,   1,    0, 3,    0,   2,    0,
                    0x0C, 0, 5, 0, 0,    0, 0, 0, 0x11, '1', 0x11, 5, 0x11, '2', 0x11, 0};
const Bytes kSumBig = {0, 0x20, 0, 2, 0, 0x18, 0, 0, 0,    3,   0,    1, 0,    3,   0,    2,
                       0, 0x0C, 0, 5, 0, 0,    0, 0, 0x11, '1', 0x11, 5, 0x11, '2', 0x11, 0};
const Bytes kChain = {0x3F, 0, 3,  0, 0x2C, 0,                                                    // header
                      1,    0, 0,  0, 0,    0,                                                    // x
                      8,    0, 6,  0, 3,    0, 1, 0,    0x0D, 0,    8,   0,    0x10, 0, 6,    0,  // x > 1 &
                      3,    0, 10, 0, 0x0D, 0, 9, 0,    0x0F, 0,    0,   0,    0,    0, 0,    0,  // < 10
                      0x18, 1, 0,  0, 0,    0, 0, 0x18, 8,    0x11, '1', 0x11, 0x0D, 9, 0x11, '1', '0',
                      0x11, 0};

// Pieces hold such blocks, so the compiler must give these exact bytes and not just an equivalent
// program. With x = 5 the chain means 5 > 1 and 5 < 10, which is 1; the second comparison is
// printed without a left operand, as it was written.
TEST(StoredCode, HasItsExactForm) {
    ScriptRunner runner;
    EXPECT_EQ(runner.Compile("1+2"), kSum);
    EXPECT_EQ(runner.Compile("x>1&<10"), kChain);
    EXPECT_EQ(runner.RunBlock(kSum), "3");
    runner.host.Variable("x") = 5;
    EXPECT_EQ(runner.RunBlock(kChain), "1");
    EXPECT_EQ(ExprDecompile(PlainHost::kIcon, kChain), "x>1&<10");
}

// The flag names the direction: true turns a block from the other order into the one that Compile
// produces, false turns it back.
TEST(StoredCode, SwapsItsByteOrder) {
    Bytes block = kSumBig;
    EXPECT_TRUE(ExprSwapCode(block, true));
    EXPECT_EQ(block, kSum);
    ScriptRunner runner;
    // Mixes a call, a large integer, a real, a text and a symbol, since the swap has to step over
    // each kind correctly.
    block = runner.Compile("ABS(x) + 100000 * 2.5 ^ \"text\" ^ #name");
    const Bytes before = block;
    EXPECT_TRUE(ExprSwapCode(block, false));
    // Without this a swap that did nothing would pass the round trip.
    EXPECT_NE(block, before);
    EXPECT_TRUE(ExprSwapCode(block, true));
    EXPECT_EQ(block, before);
}

TEST(StoredCode, PrintsAsItWasWritten) {
    ScriptRunner runner;
    // The title must exist before the compile, which refuses unknown icons with error 23. Its
    // quotes have to be escaped again when the reference is printed.
    runner.host.AddIcon("Say \"hi\"");
    for (const char* text : {"x := 3.5 -- note", "x := \"a\\tb\\\"\" ^ #Red ^ [1, TRUE]",
                             "repeat with i := 1 to 3\r\n  x := i\r\nend repeat",
                             "x := IconID@\"Say \\\"hi\\\"\"", "Test(x, y := 1)"}) {
        EXPECT_EQ(ExprDecompile(PlainHost::kIcon, runner.Compile(text, SourceKind::kStatements)), text);
    }
    std::string quotes = "x := \"";
    // Each quote takes two characters in the source but one in the value, so printing has to grow
    // 500 characters back to 1000.
    for (int i = 0; i < 500; ++i) quotes += "\\\"";
    quotes += "\"";
    EXPECT_EQ(ExprDecompile(PlainHost::kIcon, runner.Compile(quotes, SourceKind::kStatements)), quotes);
    // A text that holds the byte by which its token ends.
    EXPECT_EQ(runner.Eval("\"a\x12(b\" ^ 1"), "a\x12(b1");
    EXPECT_EQ(runner.Eval("\"a\x12\x1C\" ^ 1").substr(0, 7), "error 2");
}

TEST(StoredCode, ReferencesCanBeChanged) {
    ScriptRunner runner;
    Bytes block = runner.Compile("x + ABS(x)");
    bool changed = false;
    // The visitor sees functions as well as variables, and returns true to go on. Both uses of x
    // are changed in the block itself, while ABS is left as it is.
    EXPECT_TRUE(ExprVisitRefs(
        block,
        [&](CodeReference& reference) {
            if (!reference.isFunction) reference.variable.id = runner.host.FindVariable(0, "y");
            return true;
        },
        &changed));
    EXPECT_TRUE(changed);
    EXPECT_EQ(ExprDecompile(PlainHost::kIcon, block), "y + ABS(y)");
    // Refusing one reference, here ABS, makes the whole visit return false. RandomDamageIsSurvived
    // relies on this to sort out blocks.
    EXPECT_FALSE(ExprVisitRefs(block, [](CodeReference& reference) { return !reference.isFunction; }));
}

TEST(StoredCode, TellsWhatItDependsOn) {
    ScriptRunner runner;
    EXPECT_TRUE(ExprDependencies(runner.Compile("1 + 2")).empty());
    // x is used twice, yet its id is expected once in the item.
    const Bytes stored = ExprDependencies(runner.Compile("x + x + CursorX + SystemSeconds + Minute"));
    // Each read moves the reader on, so the expectations below follow the layout of the item and
    // cannot change places.
    ByteReader item(stored);
    EXPECT_EQ(item.U32(), 0u);
    EXPECT_EQ(item.U32(), 500u);  // the shorter of the two intervals
    EXPECT_EQ(item.U32(), 1u << 1 | 1u << 7);
    EXPECT_EQ(item.U16(), 1);
    EXPECT_EQ(item.U32(), runner.host.FindVariable(0, "x"));
    EXPECT_EQ(item.U32(), 0u);
    EXPECT_EQ(item.U16(), 7);
    item.Skip(8);
    // ok() tells that no read went past the end, and left() that nothing follows the item.
    EXPECT_TRUE(item.ok() && item.left() == 0);
}

// Runs a damaged block in all the ways that code is used. Whatever comes out is fine.
void Use(ScriptRunner& runner, const Bytes& block) {
    runner.RunBlock(block);
    ExprDecompile(PlainHost::kIcon, block);
    // Visiting and swapping write into the block, so they get a copy. The copy is not restored
    // between calls: ExprDependencies receives it with its ids changed and its bytes swapped.
    Bytes copy = block;
    ExprVisitRefs(copy, [](CodeReference& reference) {
        reference.variable.id ^= 1;
        return true;
    });
    ExprSwapCode(copy, true);
    ExprDependencies(copy);
}

// Puts each of the 256 values at each position of both blocks, one byte at a time: 95 bytes make
// 24320 blocks. There are no expectations, so only a crash or a hang fails here.
TEST(DamagedCode, EveryChangedByteIsSurvived) {
    ScriptRunner runner;
    for (const Bytes& original : {kSum, kChain}) {
        for (size_t at = 0; at < original.size(); ++at) {
            for (int value = 0; value < 256; ++value) {
                Bytes block = original;
                block[at] = static_cast<uint8_t>(value);
                Use(runner, block);
            }
        }
    }
}

// A loop may sleep when its body is empty and its condition waits for something outside the
// script, such as the mouse or the clock. Nothing outside changes x in "while x < 3", and a
// counting loop does work by moving i, so neither may sleep.
TEST(Loops, OnlyThoseThatDoNothingButLookMaySleep) {
    ScriptRunner runner;
    const std::pair<std::string, bool> loops[] = {
        {"while ~MouseDown", true},
        {"while SystemSeconds < x + 2 & ~MouseDown", true},
        {"while x < 3", false},
        {"while ~MouseDown\r n := n + 1", false},
        {"while ~MouseDown\r Beep()", false},
        {"while ~MouseDown\r if x then n := 1", false},
        {"while ~MouseDown\r if x then next repeat\r n := 1", false},
        {"with i := 1 to CursorX", false},
    };
    for (const auto& [loop, sleeps] : loops) {
        const auto program = Program::Translate(
            runner.Compile("repeat " + loop + "\rend repeat", SourceKind::kStatements), 100);
        ASSERT_TRUE(program) << loop;
        bool found = false;
        // One step that ends a waiting loop is enough. The count of 100 goes past the end of these
        // short programs, so EndsWaitingLoop has to accept such step numbers and answer false.
        for (size_t step = 0; step < 100; ++step) found |= program->EndsWaitingLoop(step);
        EXPECT_EQ(found, sleeps) << loop;
    }
}

// Asks for a stop whenever it is consulted, so that damage which turns a block into an endless
// loop cannot hang the run.
class ImpatientHost : public PlainHost {
 public:
    bool ShouldStop() override { return true; }
};

TEST(DamagedCode, RandomDamageIsSurvived) {
    ScriptRunner runner;
    ImpatientHost host;
    for (std::string_view name : {"x", "y", "n", "i", "s", "a"}) host.DefineVariable(name);
    host.AddIcon("icon");
    // Must come before the compiles below: this host holds the variables and the icon that their
    // texts name.
    SetScriptHost(&host);
    const Bytes blocks[] = {
        runner.Compile("repeat with i := 1 to 3\r a := [i, \"long enough for the heap\", #s]\r a[2] := s ^ "
                       "i\rend repeat",
                       SourceKind::kStatements),
        runner.Compile(
            "repeat with a[1] in [1, 2]\r if a[1] = 2 & i then exit repeat else next repeat\rend repeat",
            SourceKind::kStatements),
        runner.Compile(
            "n := 0\rrepeat while n < 9\r n := n + 1\r a := [#p: n]\r a[#p] := -n\rend repeat\rexit",
            SourceKind::kStatements),
        runner.Compile(
            "x := Eval(\"x + 1\") ^ Test(x, 2.5, y@icon) ^ (IconID@(x + 2)) ^ (EvalStatus := 100000)"),
        runner.Compile("repeat with a[1] := 3 down to 1\r s := s ^ a[1] ** 2 / 3\rend repeat",
                       SourceKind::kStatements),
    };
    // The fixed seed brings a failing round back on the next run.
    std::mt19937 random(1);
    for (int round = 0; round < 2000; ++round) {
        Bytes block = blocks[random() % std::size(blocks)];
        // Changes one to four bytes; the same byte may be hit twice.
        for (unsigned changes = random() % 4 + 1; changes > 0 && !block.empty(); --changes) {
            // Mostly small numbers, which are the ones that still mean something.
            block[random() % block.size()] = static_cast<uint8_t>(random() % (random() % 2 == 0 ? 40 : 256));
        }
        Bytes copy = block;
        // Damage can turn a function number into that of another function. This visit is a trial
        // on a copy that refuses each function but Eval, and only blocks that pass it are run.
        bool isHarmless = ExprVisitRefs(copy, [](CodeReference& reference) {
            return !reference.isFunction || reference.function == FunctionId("Eval");
        });
        if (isHarmless) Use(runner, block);  // others might delete files
    }
}

}  // namespace
}  // namespace player
