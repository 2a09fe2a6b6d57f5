// A plug-in file that is part of this program: the host gets its exports as those of a built-in library.
#include "modlets/framework/modlet.h"

#include "modlets/framework/reader.h"
#include "tests/host/host_fixture.h"
#include "zel/scripting.h"

namespace {

constexpr ZelID kCounter = "0C1A5E10-6D0B-4F3C-9B57-2E0F7A4D8C11";
constexpr ZelID kBroken = "0C1A5E11-6D0B-4F3C-9B57-2E0F7A4D8C11";

// Counts the BrokenData objects alive, so that a test can see whether a failed start also
// destroyed its data.
int liveData = 0;

struct CounterData {
    int32_t count = 0;
};

// The count lives in the data, which the interfaces of one object share, and not in the script
// itself. Method 1 raises it before answering, so the first answer is 1; other methods leave
// `result` alone.
class CounterScript final : public ZelInterface<CounterScript, IZelMMXScript, CounterData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError Call(ZelMMCallInfo* call) override {
        if (call->method == 1) call->result = {ZelMMValue::kInteger, ++data().count};
        return ZelError::kOk;
    }
};

// Fails where its data starts, or, when that is allowed, where its interface does.
struct BrokenData {
    static inline bool startsWell = false;
    explicit BrokenData(ZelInstanceHeader&) { ++liveData; }
    BrokenData(const BrokenData&) = delete;
    ~BrokenData() { --liveData; }
    ZelError Prepare() { return startsWell ? ZelError::kOk : ZelError::kNoWindow; }
};

class BrokenScript final : public ZelInterface<BrokenScript, IZelMMXScript, BrokenData> {
 public:
    using ZelInterface::ZelInterface;
    // The answer differs from that of BrokenData::Prepare, so a test can tell which of the two
    // steps failed.
    ZelError Prepare() { return ZelError::kNotReady; }
    ZelError Call(ZelMMCallInfo*) override { return ZelError::kOk; }
};

void Describe(RegistryWriter& registry) {
    registry.Entry(kCounter, IZelMMXScript::kId)
        .Text(kZelKeyMsgTable, "modlet Counter\nnew object me -- .\nnext object me -- counts on\n");
}

void DescribeWrongly(RegistryWriter& registry) {
    // The name is written first. Two bytes under a type of one byte then fail, and the rest of the
    // chain must write nothing.
    registry.Entry(kBroken, IZelMMXScript::kId)
        .Text(kZelKeyName, "Broken")
        .Put(kZelKeyHasUI, ZelDictType::kByte, "ab", 2)
        .Entry(kBroken, IZelRegister::kId)
        .Text(kZelKeyName, "never written");
}

}  // namespace

// The order here is the order in which DllGetClassInfo lists the classes; 1 and 3 are their
// versions.
MODLET_FILE(ZelMakeClass<CounterData, ModletRegister<Describe>, CounterScript>(kCounter, 1),
            ZelMakeClass<BrokenData, ModletRegister<DescribeWrongly>, BrokenScript>(kBroken, 3))

namespace {

constexpr player::EntryPoints kExports = {DllGetClassObject, DllGetInterface, DllGetClassForm,
                                          DllCanUnloadNow, DllGetClassInfo};

class FrameworkTest : public HostTest {
 protected:
    FrameworkTest() {
        session_ = std::make_unique<player::ZelSession>("");
        EXPECT_EQ(session_->AddBuiltIn(player::PlayerEntryPoints()), ZelError::kOk);
        EXPECT_EQ(session_->AddBuiltIn(kExports), ZelError::kOk);
        (void)session_->Start();
    }
};

TEST_F(FrameworkTest, AFilesClassesAreListedInOrder) {
    ModletGetClassInfoRec* list = nullptr;
    ASSERT_EQ(DllGetClassInfo(&session_->allocator(), &list), ZelError::kOk);
    // Each class brings a class factory and a register interface before its own. Version 3 of
    // kBroken goes to its last two, while the factory stays at 1. The loop also compares the empty
    // entry that ends the list.
    const ModletGetClassInfoRec kExpected[] = {{kCounter, 1, IClassFactory::kId, 1},
                                               {kCounter, 1, IZelRegister::kId, 1},
                                               {kCounter, 1, IZelMMXScript::kId, 1},
                                               {kBroken, 3, IClassFactory::kId, 1},
                                               {kBroken, 3, IZelRegister::kId, 3},
                                               {kBroken, 3, IZelMMXScript::kId, 3},
                                               {}};
    for (size_t i = 0; i < std::size(kExpected); ++i) {
        EXPECT_EQ(list[i].classId, kExpected[i].classId) << i;
        EXPECT_EQ(list[i].version, kExpected[i].version) << i;
        EXPECT_EQ(list[i].interfaceId, kExpected[i].interfaceId) << i;
        EXPECT_EQ(list[i].interfaceVersion, kExpected[i].interfaceVersion) << i;
    }
    // The list came from the allocator passed in, so the caller gives it back there.
    session_->allocator().Free(list);

    // The 7 and, further down, the address in `out` are marks: a refused request must leave the
    // caller's variables as they were.
    int32_t size = 7;
    ZelCreateProcedure create = nullptr;
    ZelDestroyProcedure destroy = nullptr;
    EXPECT_EQ(DllGetClassForm(IUnknown::kId, &size, &create, &destroy), ZelError::kNoClass);
    EXPECT_EQ(size, 7);
    void* out = &size;
    EXPECT_EQ(DllGetInterface(nullptr, kCounter, IZelMMInterrogator::kId, &out), ZelError::kNoInterface);
    EXPECT_EQ(out, &size);
}

TEST_F(FrameworkTest, AnObjectKeepsItsDataWhileAnyInterfaceLives) {
    auto first = Create<IZelMMXScript>(kCounter);
    ZelMMCallInfo call;
    call.method = 1;
    EXPECT_EQ(first->Call(&call), ZelError::kOk);
    // Asking for the same interface again gives a second pointer onto the same data. With `first`
    // gone the count still goes from 1 to 2, while a new object starts afresh and answers 1.
    const auto second = ZelQuery<IZelMMXScript>(*first);
    EXPECT_NE(first.get(), second.get());
    first = {};
    EXPECT_EQ(second->Call(&call), ZelError::kOk);
    EXPECT_EQ(call.result.data, 2);
    EXPECT_EQ(Create<IZelMMXScript>(kCounter)->Call(&call), ZelError::kOk);
    EXPECT_EQ(call.result.data, 1);
}

// Another file: it gives every class an interface, and makes its counters by a class object.
constexpr ZelID kMadeByFactory = "0C1A5E12-6D0B-4F3C-9B57-2E0F7A4D8C11";

// The first class is offered on objects of any class ID. The second offers nothing itself, so its
// instances have to come from the class object. The array is static because the span only points
// to it.
std::span<const ZelClass> OtherClasses() {
    static const ZelClass classes[] = {ZelMakeClass<ZelNoData, ModletAgent>(kZelAnyClassID, 1),
                                       {.id = kMadeByFactory, .offers = {}}};
    return classes;
}

// Refuses the plain way, so an instance can come only through CreateWithHost, which asks the host
// for a kCounter in its place.
class CounterFactory final : public player::PlainObject<IZelClassFactory> {
    ZelError CreateInstance(IUnknown*, const ZelID&, void**) override { return ZelError::kNotOffered; }
    ZelError LockServer(int32_t) override { return ZelError::kOk; }
    ZelError CreateWithHost(IUnknown*, const ZelID& id, void** out, IZelHostCallback* host) override {
        return host->CreateInstance(kCounter, id, out);
    }
};

TEST_F(HostTest, AFileMayServeEveryClassAndMakeInstancesItself) {
    player::EntryPoints other = player::kBuiltInEntryPoints<OtherClasses>;
    other.getClassForm = DllGetClassForm;  // which knows neither class
    other.getClassObject = [](const ZelID&, const ZelID&, void** out) {
        *out = static_cast<IClassFactory*>(new CounterFactory);
        return ZelError::kOk;
    };
    session_ = std::make_unique<player::ZelSession>("");
    for (const player::EntryPoints& file : {player::PlayerEntryPoints(), kExports, other})
        ASSERT_EQ(session_->AddBuiltIn(file), ZelError::kOk);
    (void)session_->Start();

    const auto counter = Create<IZelMMXScript>(kMadeByFactory);
    ASSERT_TRUE(counter);
    const auto agent = ZelQuery<IZelAgent>(*counter);
    ASSERT_TRUE(agent);
    // Counter and agent come from different files but must count as one object, which in COM means
    // that both lead to the same IUnknown.
    EXPECT_EQ(ZelQuery<IUnknown>(*agent).get(), ZelQuery<IUnknown>(*counter).get());
    EXPECT_FALSE(Create<IZelAgent>(kZelAnyClassID));
}

TEST_F(FrameworkTest, AFailedStartLeavesNothingBehind) {
    // Taken once the session has started, so that a difference at the end can come only from the
    // failed attempts.
    const int32_t blocks = session_->allocator().blocksInUse();
    const int32_t objects = ModletObjectCount;
    void* out = nullptr;
    // With false the data fails first; with true the data is ready and the interface fails.
    for (const auto& [startsWell, answer] :
         {std::pair(false, ZelError::kNoWindow), {true, ZelError::kNotReady}}) {
        BrokenData::startsWell = startsWell;
        EXPECT_EQ(player::ZelCreateInstance(*session_, kBroken, IZelMMXScript::kId, &out), answer);
        EXPECT_EQ(out, nullptr);
    }
    EXPECT_EQ(liveData, 0);
    EXPECT_EQ(ModletObjectCount, objects);
    EXPECT_EQ(session_->allocator().blocksInUse(), blocks);
}

TEST_F(FrameworkTest, RegistrationStopsAtTheFirstFailure) {
    // Without this the data would refuse to start, and there would be no object to register with.
    BrokenData::startsWell = true;
    const auto broken = Create<IZelRegister>(kBroken);
    player::ModletRegistry& registry = session_->registry();
    IZelDict *file = nullptr, *modlet = nullptr;
    ASSERT_EQ(registry.AddFile("D:\\MODLETS\\X.k16", {}, 0, &file), ZelError::kOk);
    ASSERT_EQ(registry.AddModlet(file, session_->libraries()[0].get(), &modlet), ZelError::kOk);
    EXPECT_EQ(broken->Register(&registry, modlet), ZelError::kWrongSize);
    std::string found;
    // Notes a piece of text for each entry of kBroken: its name, then a comma for IZelMMXScript or
    // an exclamation mark for another interface. `Broken,` thus shows that the first entry was
    // kept with its name and that the second was not made.
    const auto note = [](IZelDict* entry, const ZelID* classId, const ZelID* interfaceId, void* refcon) {
        char name[20] = "-";
        (void)entry->Get(ZelDictType::kText, name, sizeof(name), kZelKeyName);
        if (*classId == kBroken)
            static_cast<std::string*>(refcon)->append(name).append(*interfaceId == IZelMMXScript::kId ? ","
                                                                                                      : "!");
        return ZelError::kOk;
    };
    EXPECT_EQ(registry.EnumEntries(note, &found), ZelError::kOk);
    EXPECT_EQ(found, "Broken,");
}

}  // namespace
