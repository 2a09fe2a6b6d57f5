// The variables of a running piece: their places, names and changes, and saving them with the learner's records.
#include "player/script/language/function_table.h"
#include "player/script/language/property_value.h"
#include "player/script/language/variable_table.h"
#include "player/script/variables/variables_store.h"
#include "player/store/icons/icon_items.h"
#include "player/store/icons/node_record.h"
#include "player/store/records/record_items.h"
#include "player/store/records/record_store.h"
#include "player/store/records/record_types.h"
#include "tests/script/expression_cases.h"
#include "tests/store/test_pieces.h"

namespace player {
namespace {

constexpr uint16_t kLibrarySlot = 2;

// Each test gets the small piece below, an empty file for the learner's records and a store that
// acts as script host. Run and Do work as code of icon 1 in the given slot, and tests look at the
// store itself for what scripts cannot see.
class Variables : public testing::Test {
 protected:
    Variables() {
        StartScriptFunctions();
        Open(kPieceSlot, R"(piece "Demo"
    writable
variable score = 5
variable name = "a text of some length"
variable items = list "[1, 2]"
calculation "Calc"
    script
        score := score + 1
wait "Pause"
    time = "score * 2"
)");
        Open(kLearnerSlot, {});
        SetScriptHost(store.get());
        SetCalculationContext(true);
    }
    ~Variables() override {
        // The store is destroyed after this body, so the host has to be taken away first, or the
        // global pointer would outlive it.
        SetScriptHost(nullptr);
        for (uint16_t slot : {kPieceSlot, kLibrarySlot, kLearnerSlot}) WorldClose(slot);
    }

    // An empty record file in memory without a text.
    static void Open(uint16_t slot, std::string_view text) {
        // A failed ASSERT leaves this function and not the test, which goes on with a file that is
        // not open. Without a text, the file is new and empty and no world is opened on it.
        RecordStoreOpenParams params;
        params.slot = slot;
        params.writable = true;
        params.allowNew = text.empty();
        params.bytes = std::make_unique<MemoryFile>(text.empty() ? Bytes() : MakeTestPiece(text));
        ASSERT_EQ(OpenRecordStore(std::move(params)), ErrorCode::kOk);
        if (text.empty()) return;
        ASSERT_EQ(WorldOpen(slot), ErrorCode::kOk);
    }
    static NodeId Icon(std::string_view title, uint16_t slot = kPieceSlot) {
        return NodeFindByName(slot, title).icon;
    }

    std::string Run(std::string_view text, SourceKind kind = SourceKind::kExpression,
                    uint16_t slot = kPieceSlot) {
        Bytes block;
        SourcePart part;
        ScriptError error = ExprCompileText(MakeId(slot, 1), text, kind, {}, block, part);
        ScriptValue value;
        // The block runs if it compiled, so error holds the first failure of either step, and the
        // last line words both the same way.
        if (error == ScriptError::kNone)
            error = EvalCompiled(MakeId(slot, 1), CompiledCode(block), value, true);
        return error == ScriptError::kNone ? ValueToString(value) : ExprErrorText(error, text, part);
    }
    std::string Do(std::string_view statements) { return Run(statements, SourceKind::kStatements); }
    uint16_t Id(std::string_view name) { return store->FindVariable(0, name); }

    // Saves, ends the run and begins a new one with what was saved.
    ErrorCode Resume() {
        Bytes state(VariablesStore::kStateSize);
        if (ErrorCode error = store->Save(state); error != ErrorCode::kOk) return error;
        // The assignment below destroys the old store, so it must not be the host any more. The
        // new one gets nothing but the state bytes and what the record files hold.
        SetScriptHost(nullptr);
        store = std::make_unique<VariablesStore>();
        SetScriptHost(store.get());
        return store->Restore(state);
    }

    std::unique_ptr<VariablesStore> store = std::make_unique<VariablesStore>();
};

TEST_F(Variables, ThatOnlyAnIconHasAreFoundByName) {
    // The same layout as a stored cell: the type in the second byte, then the number 7.
    constexpr uint8_t kSeven[16] = {0, static_cast<uint8_t>(ValueType::kInteger), 7};
    uint16_t id = Id("score");
    TaggedItemList values;
    ASSERT_TRUE(ItemSet(values, id, kSeven));
    ASSERT_EQ(WorldSetNodeItemData(Icon("Calc"), kIconVariableValuesItem, values.bytes()), ErrorCode::kOk);
    // The value now stands at the icon alone. The plain name is then unknown, while the name with
    // its icon still finds the 7.
    ASSERT_EQ(DeleteRecordItem(WorldRecordOfType(kPieceSlot, kVariableValuesRecord), id), ErrorCode::kOk);
    EXPECT_EQ(Run("score@\"Calc\""), "7");
    EXPECT_EQ(Run("score"), "Variable 'score' is not defined.");
}

TEST_F(Variables, BeginWithThePiecesValuesAndTellOfChanges) {
    EXPECT_EQ(Run("Score + 1"), "6");
    EXPECT_EQ(Run("nosuch"), "Variable 'nosuch' is not defined.");
    // FirstName is derived from UserName: of "Miller, ann b." it takes the word after the comma
    // and gives it a capital, hence "Ann".
    EXPECT_EQ(Do("score := 7\rUserName := \"Miller, ann b.\""), "");
    EXPECT_EQ(Run("score ^ name ^ FirstName"), "7a text of some lengthAnn");
    VariableSet changed = store->TakeChangedVariables();
    EXPECT_TRUE(changed[Id("score")] && changed[VariableId("UserName")] && !changed[Id("items")]);
    // AddLinear changes the list without assigning to items, so this change is reported because
    // the variable is watched.
    store->WatchVariable(Id("items"));
    Do("AddLinear(items, 3)");
    changed = store->TakeChangedVariables();
    EXPECT_TRUE(changed[Id("items")] && changed.count() == 1);
    // Taking the changes empties the set, so a second call finds none.
    EXPECT_TRUE(store->TakeChangedVariables().none());

    Do("x := Initialize(score)");
    Do("Initialize(score, UserName)");
    // Initialize with names resets just those: score is 5 again and UserName is empty, while items
    // keeps the added 3.
    EXPECT_EQ(Run("score ^ UserName ^ String(items)"), "5[1, 2, 3]");
    // The set is emptied here so that score in the next one can come from Initialize() alone.
    store->TakeChangedVariables();
    Do("GlobalTempo := 30\rInitialize()");
    EXPECT_TRUE(store->TakeChangedVariables()[Id("score")]);
    // Without names all are reset: items is [1, 2] again, FirstName is empty, and GlobalTempo went
    // from 30 back to 15.
    EXPECT_EQ(Run("String(items) ^ FirstName ^ GlobalTempo"), "[1, 2]15");
}

TEST_F(Variables, AScriptEndsWithItsRun) {
    // Stands for a function that waits while the learner leaves the piece.
    SysFuncHandler leave = [](const CallArguments&) {
        static_cast<VariablesStore&>(GetScriptHost()).Release();
        return ScriptValue();
    };
    // The second table puts an empty handler back for Beep at the end. Handlers are not part of
    // the store, so the one above would stay for later tests.
    const FunctionHandler waits[] = {{FunctionId("Beep"), leave}}, none[] = {{FunctionId("Beep"), nullptr}};
    SetFunctionHandlers(waits);
    // The run is released inside Beep, so the assignment of 8 must not be carried out. The script
    // ends without an error, and score has its first value again.
    EXPECT_EQ(Do("score := 7\rBeep()\rscore := 8"), "");
    EXPECT_EQ(Run("score"), "5");
    SetFunctionHandlers(none);
}

TEST_F(Variables, TheScriptArrayKeepsAnyValue) {
    // 2500 is the last place. ArraySet gives back what it stored, so the two letters come from the
    // first ArraySet and the first ArrayGet, while places 2501 and -1 give nothing.
    EXPECT_EQ(
        Run("ArraySet(2500, \"a\") ^ ArraySet(2501, 1) ^ ArrayGet(2500) ^ ArrayGet(2501) ^ ArrayGet(-1)"),
        "aa");
    // Inside Eval the array cannot be changed: the result is empty, the status is 12, and place 1
    // stays empty.
    EXPECT_EQ(Run("Eval(\"ArraySet(1, 5)\") ^ EvalStatus ^ ArrayGet(1)"), "12");
}

TEST_F(Variables, NamesGivenAtRunTimeAreCountedAndReused) {
    // One letter more than a name keeps: the 41 are cut to 40, which is why the lookups below use
    // substr(1).
    std::string name(41, 'n');
    uint16_t id = store->CreateRuntimeVariable(0, name);
    EXPECT_EQ(id, kFirstRuntimeVariable);
    EXPECT_EQ(store->GetVariableName(0, id), name.substr(1));
    // Upper and lower case are one name, so the library gets the same variable and becomes its
    // second holder.
    EXPECT_EQ(store->CreateRuntimeVariable(MakeId(kLibrarySlot, 5), std::string(40, 'N')), id);
    SetVariable(0, 0, id, 3);
    EXPECT_EQ(Run(name.substr(1) + " + 1"), "4");
    store->ReleaseRuntimeVariable(0, id);
    store->ReleaseRuntimeVariable(0, id);  // counts once
    // The piece has given the name up and no longer finds it, but the library still does. The
    // number is free for "other" after the library lets go as well.
    EXPECT_EQ(store->FindRuntimeVariable(0, name.substr(1)), 0);
    EXPECT_EQ(store->FindRuntimeVariable(MakeId(kLibrarySlot, 1), name.substr(1)), id);
    store->ReleaseRuntimeVariable(MakeId(kLibrarySlot, 1), id);
    EXPECT_EQ(store->CreateRuntimeVariable(0, "other"), id);
    EXPECT_EQ(store->CreateRuntimeVariable(0, ""), 0);
}

TEST_F(Variables, CodeOfALibraryMeansThePiecesVariables) {
    Open(kLibrarySlot, "library \"Shared\"\nvariable own = 9\nvariable SCORE = 1\ncalculation \"Shared\"\n");
    WorldSetLibraryFlag(kLibrarySlot, true);
    // The sum tells whose score was read: 9 + 5 is 14 with the piece's value, while the library's
    // own SCORE of 1 would give 10.
    EXPECT_EQ(Run("own := own + score", SourceKind::kStatements, kLibrarySlot), "");
    EXPECT_EQ(Run("own", SourceKind::kExpression, kLibrarySlot), "14");
    EXPECT_EQ(Run("own"), "14");  // defined for the piece now
    // The number goes the other way here, from the piece's score to SCORE in the library, the
    // second variable declared there.
    EXPECT_EQ(store->TranslateVariableId(MakeId(kPieceSlot, 1), Id("score"), MakeId(kLibrarySlot, 1)), 2);
}

TEST_F(Variables, ComeBackWithTheLearnersRecords) {
    // Both places of name hold the list of items, so the rounds below can tell a shared list from
    // copies.
    Do("items := [1]\rname := [items, items]\rscore := #Fresh\rUserName := \"somebody with a long name\"");
    SetVariable(0, 0, store->CreateRuntimeVariable(0, "later"), "what was said later on");
    // This value belongs to the one icon, so it is looked up through its place and not by a
    // script.
    store->FindPlace(0, Icon("Pause"), VariableId("EntryText"))->value = "typed";
    Run("ArraySet(3, Rect(1, 2, 3, 4))");
    // Each round saves what the one before restored, so a loss that shows up only on a second
    // saving is found too. Round 2 sets the list to [2] through items and expects [[2], [2]] in
    // name.
    for (int round = 1; round <= 3; ++round) {
        ASSERT_EQ(Resume(), ErrorCode::kOk);
        Do("items[1] := " + std::to_string(round));
        std::string n = std::to_string(round);
        EXPECT_EQ(Run("String(name) ^ score ^ later ^ UserName ^ String(ArrayGet(3))"),
                  "[[" + n + "], [" + n +
                      "]]#Freshwhat was said later onsomebody with a long namerect(1, 2, 3, 4)");
    }
    EXPECT_EQ(store->FindPlace(0, Icon("Pause"), VariableId("EntryText"))->value.text(), "typed");
    Do("items := 0");
    EXPECT_EQ(Run("String(name)"), "[[3], [3]]");  // holds its list by itself
}

TEST_F(Variables, ADamagedStateIsRefused) {
    Do("score := [1, \"a text in a record\"]");
    Bytes state(VariablesStore::kStateSize);
    ASSERT_EQ(store->Save(state), ErrorCode::kOk);
    EXPECT_EQ(store->Restore(std::span(state).first(31)), ErrorCode::kWrongSize);
    Bytes damaged = state;
    StoreU32(&damaged[28], 0x20000000);
    EXPECT_EQ(store->Restore(damaged), ErrorCode::kWrongSize);
    // The assignment inside the brackets starts again from the good state, so that each case has
    // one kind of damage.
    StoreU16(&(damaged = state)[0], 999);
    EXPECT_EQ(store->Restore(damaged), ErrorCode::kWrongSize);
    // One record for two parts; then two that changed places: values may be lost, nothing else.
    StoreU16(&(damaged = state)[2], LoadU16(&state[0]));
    EXPECT_EQ(store->Restore(damaged), ErrorCode::kWrongSize);
    // The first 26 bytes are taken as 13 record numbers of two bytes each. The inner loop stays
    // below part, so each of the 78 pairs changes places once.
    for (size_t part = 0; part < 26; part += 2) {
        for (size_t other = 0; other < part; other += 2) {
            damaged = state;
            std::swap_ranges(&damaged[part], &damaged[part + 2], &damaged[other]);
            (void)store->Restore(damaged);
            // The value may be anything by now, but reading it must not fail badly.
            Run("String(score)");
        }
    }
    // The good state still works after all this, so the failed attempts must leave the saved
    // records as they were.
    ASSERT_EQ(store->Restore(state), ErrorCode::kOk);
    EXPECT_EQ(Run("String(score)"), "[1, \"a text in a record\"]");
}

TEST_F(Variables, PropertiesOfIconsAreExpressions) {
    NodeId pause = Icon("Pause");
    // The time of Pause is the expression score * 2, worked out when asked: 5 gives 10, and below
    // 2.5 gives 5.0. The last argument is the answer for a property the icon does not have, as
    // with 77 further down.
    EXPECT_EQ(IconPropLong(pause, 1007, 1), 10);
    Do("score := 2.5");
    EXPECT_EQ(IconPropReal(pause, 1007, 1), 5.0);
    EXPECT_TRUE(IconPropBool(pause, 1007, false));
    EXPECT_EQ(IconPropLong(pause, 1057, 77), 77);
    EXPECT_FALSE(IconPropValue(pause, 1057));

    NodeId calculation = Icon("Calc");
    NodeSetProperty(calculation, 0, 1, 0);
    EXPECT_FALSE(IconRunOnEnter(calculation));
    NodeSetProperty(calculation, 0, 1, 1);
    EXPECT_TRUE(IconRunOnEnter(calculation));
    // The script adds 1, so 3.5 shows that it ran once in the two calls above and not twice.
    EXPECT_EQ(Run("score ^ \"|\" ^ CalcText@\"Calc\""), "3.5|score := score + 1");
}

}  // namespace
}  // namespace player
