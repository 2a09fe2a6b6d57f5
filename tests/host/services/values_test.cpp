/*
 * Tests the services through which plug-ins make, read and change script values, and the collector
 * of changed rectangles. A ZelMMValue is a small cell that names a value held by the player, so
 * several tests look at what remains of a cell once a byte copy of it was released. The fixture
 * starts the host and then the values, makes cells through Cell() and clears them at the end.
 * Text() turns a cell into readable form for comparison.
 */
#include <cstring>

#include "player/core/format.h"
#include "player/display/objects/screen_pass.h"
#include "player/host/services/change_collector.h"
#include "player/host/services/zel_values.h"
#include "player/script/values/list_object.h"
#include "tests/host/host_fixture.h"
#include "tests/platform/test_screen.h"
#include "zel/services.h"

using namespace player;

namespace {

class ValueTest : public HostTest {
 protected:
    ValueTest() {
        EXPECT_EQ(Start(), ZelError::kOk);
        values_ = Service<IZelHostUtilities>();
        StartZelValues();
    }
    // The cells are cleared here because the base destructor, which runs afterwards, belongs to
    // the host they were made under.
    ~ValueTest() override {
        for (ZelMMValue& cell : cells_) ZelValueClear(cell);
    }
    template <typename Interface>
    ZelRef<Interface> Service() {
        return ZelQuery<Interface>(session_->callback());
    }
    ZelMMValue* Cell(const ScriptValue& value = 0) {
        EXPECT_EQ(ZelValueFromVar(value, cells_.emplace_back()), ZelError::kOk);
        return &cells_.back();
    }
    static std::string Text(const ZelMMValue* cell) {
        return FormatString("%v", static_cast<const void*>(cell));
    }

    ZelRef<IZelHostUtilities> values_;
    // A deque keeps its elements in place when it grows at the end. Tests hold several pointers
    // from Cell() at once, and a vector would move the cells under them.
    std::deque<ZelMMValue> cells_;
};

TEST_F(ValueTest, ValuesAreMadeAndRead) {
    ZelMMValue* const point = Cell();
    const ZelPoint place = {.y = 10, .x = 20};
    ASSERT_EQ(values_->PointToValue(&place, point), ZelError::kOk);
    // ZelPoint has y first, but the script value has x first, so coordinate 0 is 20.
    EXPECT_EQ(PointOf(ZelValueObject(*point))->coordinates()[0], 20);
    ZelRect rect;
    ASSERT_EQ(values_->ValueGetRect(Cell(NewRectValue(1, 2, 3, 4)), &rect), ZelError::kOk);
    EXPECT_EQ(RectFromZel(rect), Rect(1, 2, 3, 4));
    // The script rectangle is left, top, right, bottom; its second number, 2, must land in top.
    EXPECT_EQ(rect.top, 2);
    EXPECT_EQ(values_->ValueGetRect(point, &rect), ZelError::kNotARect);

    int32_t number = 1;
    // The fraction is cut towards zero, so -2.7 gives -2. A text is not converted, even if it
    // reads as a number.
    EXPECT_EQ(values_->ValueGetInteger(Cell(-2.7), &number), ZelError::kOk);
    EXPECT_EQ(number, -2);
    EXPECT_EQ(values_->ValueGetInteger(Cell("7"), &number), ZelError::kNotANumber);
    char buffer[] = "......";
    // The size counts characters without the closing zero: 3 writes four bytes, and the fifth
    // keeps its dot. The buffer must have room for one more than the size passed.
    EXPECT_EQ(values_->ValueGetString(Cell("abcdef"), buffer, 3), ZelError::kOk);
    EXPECT_EQ(std::string(buffer, 5), std::string("abc\0.", 5));
    EXPECT_EQ(values_->SymbolFromString("9abc", &number), ZelError::kNoMemory);
    // The symbol ends at the first space, so only "On" is taken, while a name beginning with a
    // digit is refused.
    ASSERT_EQ(values_->SymbolFromString("On and on", &number), ZelError::kOk);
    EXPECT_EQ(Text(Cell(Symbol{static_cast<uint32_t>(number)})), "#On");

    ZelMMValue* const converted = Cell();
    const auto convert = Service<IZelHostValueConvert>();
    EXPECT_EQ(convert->ConvertValue(Cell(12), ZelValueType::kString, 1, converted), ZelError::kBadArgument);
    EXPECT_EQ(convert->ConvertValue(Cell(12), ZelValueType::kString, 0, converted), ZelError::kOk);
    EXPECT_EQ(Text(converted), "\"12\"");
    // A cell of no known type is printed as its raw type and its value in hexadecimal.
    const ZelMMValue invalid = {9, 255};
    EXPECT_EQ(Text(&invalid), "<9, FF>");

    const auto memory = Service<IZelHostMemory>();
    const int32_t handle = memory->NewHandle(3);
    std::memcpy(memory->LockHandle(handle), "abc", 3);  // and no zero
    ZelMMValue* const text = Cell();
    // The length comes from the handle's size of 3, since no zero ends the text.
    ASSERT_EQ(values_->HandleToValue(handle, text), ZelError::kOk);
    EXPECT_EQ(Text(text), "\"abc\"");
}

TEST_F(ValueTest, AScriptSeesWhatIsDoneToItsList) {
    const auto lists = Service<IZelHostLinearList>();
    const ScriptValue list = NewObjectValue(ValueType::kLinearList, 1, 1);
    ZelMMValue* const cell = Cell(list);
    EXPECT_EQ(lists->ListAppendValue(cell, Cell(2)), ZelError::kOk);
    EXPECT_EQ(lists->ListSetValueAt(cell, 5, Cell(9)), ZelError::kOk);
    EXPECT_EQ(lists->ListInsertValueAt(cell, 1, Cell("a")), ZelError::kOk);
    EXPECT_EQ(lists->ListSetValueAt(cell, 2'000'000'000, Cell(9)), ZelError::kNoMemory);
    EXPECT_EQ(lists->ListAppendValue(cell, cell), ZelError::kBadArgument);
    EXPECT_EQ(lists->ListAppendValue(Cell("text"), cell), ZelError::kBadArgument);
    // The list grows from [1] to [1, 2]. Setting position 5 fills the gap with zeros, [1, 2, 0, 0,
    // 9], and the insertion puts "a" in front. The three refused calls must leave no trace.
    EXPECT_EQ(ObjectValueToText(list), R"(["a", 1, 2, 0, 0, 9])");

    ZelMMValue copy = *cell;  // released as if it had been duplicated
    EXPECT_EQ(values_->ValueRelease(&copy), ZelError::kOk);
    // The release through the copy also ended the cell, so the deletion is refused. The list
    // itself lives on, as the script variable still holds it, and keeps its six elements.
    EXPECT_EQ(lists->ListDeleteAt(cell, 1), ZelError::kBadArgument);
    EXPECT_EQ(list.object()->ElementCount(), 6);
}

// A plug-in may release a byte copy, or hand the same value over twice.
TEST_F(ValueTest, AReleasedValueNamesNothing) {
    for (const ScriptValue& value : {ScriptValue("text"), ScriptValue(1.5)}) {
        ZelMMValue* const cell = Cell(value);
        ZelMMValue copy = *cell;
        // Taking the value through the copy returns it whole and ends it for the original cell
        // too, whose bytes haven't changed.
        EXPECT_EQ(ValueToString(ZelValueTake(copy)), ValueToString(value));
        double number = 1;
        EXPECT_EQ(values_->ValueGetFloat(cell, &number), ZelError::kBadArgument);
        char* text = nullptr;
        EXPECT_EQ(values_->ValueLockText(cell, &text), ZelError::kNotAString);
        EXPECT_EQ(values_->ValueDuplicate(cell), ZelError::kBadArgument);
        // Releasing a cell that names nothing counts as success, while reading or duplicating it
        // is an error.
        EXPECT_EQ(values_->ValueRelease(cell), ZelError::kOk);
    }
}

TEST_F(ValueTest, PropertyListsGoByNameAndByPosition) {
    const auto lists = Service<IZelHostPropList>();
    ZelMMValue *const list = Cell(), *const name = Cell(), *const value = Cell();
    ASSERT_EQ(lists->ListNewProp(list), ZelError::kOk);
    EXPECT_EQ(lists->ListAddProp(list, Cell("a"), Cell(1)), ZelError::kOk);
    EXPECT_EQ(lists->ListSetProp(list, Cell("b"), Cell(2)), ZelError::kOk);
    EXPECT_EQ(lists->ListSetProp(list, Cell("b"), Cell(3)), ZelError::kOk);
    // Setting "b" added it the first time and replaced its value the second. With "c" inserted in
    // front the order is c, a, b, and once "a" is deleted, the value 3 stands at position 2.
    EXPECT_EQ(lists->ListInsertPairAt(list, 1, Cell("c"), Cell(4)), ZelError::kOk);
    EXPECT_EQ(lists->ListDeleteProp(list, Cell("a")), ZelError::kOk);
    EXPECT_EQ(lists->ListDeleteProp(list, Cell("a")), ZelError::kBadArgument);
    int32_t position = 0;
    EXPECT_EQ(lists->ListFindValue(list, Cell(3), &position), ZelError::kOk);
    EXPECT_EQ(position, 2);
    ASSERT_EQ(lists->ListGetPairAt(list, 1, name, value), ZelError::kOk);
    EXPECT_EQ(Text(name) + Text(value), "\"c\"4");
    EXPECT_EQ(lists->ListGetPairAt(list, 3, name, value), ZelError::kBadArgument);
    // Reading by position through the general list service is refused for a property list;
    // ListGetPairAt is the way to do it.
    EXPECT_EQ(Service<IZelHostList>()->ListGetValueAt(list, 1, value), ZelError::kBadArgument);
}

TEST_F(ValueTest, ThePlayerTellsOfItself) {
    const auto info = Service<IZelHostInfo>();
    char text[20] = "x";
    EXPECT_EQ(info->GetInfoText(7, text, sizeof(text)), ZelError::kUnknownKind);
    EXPECT_EQ(info->GetInfoText(4, text, 2), ZelError::kWrongState);  // a path is never cut
    EXPECT_EQ(info->GetInfoText(1, text, sizeof(text)), ZelError::kOk);
    EXPECT_STREQ(text, "Projector");
    ZelRef<IZelPiece> piece;
    // The test has opened no piece, so there is none to hand out.
    EXPECT_EQ(Service<IZelHostPlayer>()->GetPieceObject(piece.Out()), ZelError::kNotFound);
}

TEST_F(ValueTest, ACollectorNotesRectanglesOnItsObject) {
    const auto collector = Create<IZelMMChangeCollector>(kZelChangeCollector);
    const ZelRect rect = {10, 20, 30, 40};
    // A collector does not work until SetTarget, reached through another of its interfaces, has
    // given it an object.
    EXPECT_EQ(collector->AddChangedRect(&rect), ZelError::kWrongState);
    const TestScreen screen;  // what lies outside of the presentation is not noted
    platform::WindowClass windowClass;
    windowClass.name = "piece";
    windowClass.procedure = platform::DefWindowProc;
    platform::RegisterClass(windowClass);
    ScreenAttachWindow(
        platform::CreateWindow("piece", "", platform::kWsPopup, {0, 0, 100, 100}, platform::kNoWindow, 0, 0));
    DisplayObject object;
    ASSERT_EQ(ZelQuery<IZelChangeCollectorInit>(*collector)->SetTarget(&object), ZelError::kOk);
    EXPECT_EQ(collector->AddChangedRect(&rect), ZelError::kOk);
    // The rectangle came in as top 10, left 20, bottom 30, right 40, and Rect takes left before
    // top.
    EXPECT_EQ(object.redrawBelow.Bounds(), Rect(20, 10, 40, 30));
    // The window is detached while the test screen it was made on still exists.
    ScreenDetachWindow();
}

}  // namespace
