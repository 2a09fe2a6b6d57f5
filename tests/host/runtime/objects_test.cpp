/*
 * Exercises the objects the player hands to modlets: the zeroing allocator, interface queries with
 * their reference counts, class creation, memory handles, dictionaries, and the saving of an
 * object's state into bytes. The tests that use session_ call Start() first, while the allocator
 * and dictionary tests build their objects directly. Many expectations are totals compared before
 * and after a scope, or numbers that follow from the calls above them, so statements can't be
 * moved within a test without working out the results again.
 */
#include <cstring>

#include "player/host/registry/object_state.h"
#include "player/host/runtime/dictionary.h"
#include "tests/host/host_fixture.h"
#include "zel/assets.h"
#include "zel/services.h"
#include "zel/stream.h"

using namespace player;

namespace {

TEST(HostAllocator, GivesZeroedMemoryAndRefusesNegativeSizes) {
    const ZelRef<HostAllocator> allocator(new HostAllocator);
    // The sizes fall on both sides of 16 and of 2048, and a size of 0 must still give a real,
    // aligned block.
    for (const int32_t size : {0, 1, 16, 17, 2048, 2049, 100000}) {
        // The first round fills its block with 0xEE before freeing it, so if the second round gets
        // the same memory back, bytes that were not cleared again would show.
        for (int round = 0; round < 2; ++round) {
            auto* const block = static_cast<unsigned char*>(allocator->Alloc(size));
            ASSERT_NE(block, nullptr);
            EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % 16, 0u);
            EXPECT_GE(HostAllocator::SizeOf(block), size);
            for (int32_t i = 0; i < size; ++i) ASSERT_EQ(block[i], 0) << size;
            std::memset(block, 0xEE, static_cast<size_t>(size));
            allocator->Free(block);
        }
    }
    EXPECT_EQ(allocator->Alloc(-1), nullptr);
    // INT32_MAX leaves no room in an int32_t for rounding up or for a header, so it is refused
    // with null like a negative size.
    EXPECT_EQ(allocator->Alloc(INT32_MAX), nullptr);
    EXPECT_EQ(allocator->blocksInUse(), 0);
}

TEST_F(HostTest, EveryQueryMakesAnInterfaceThatHoldsItsInstance) {
    ASSERT_EQ(Start(), ZelError::kOk);
    // Both totals are taken after Start(), because only the difference made by the inner scope
    // matters, not what the session already holds.
    const int32_t blocks = session_->allocator().blocksInUse();
    const int32_t objects = ModletObjectCount;
    const EntryPoints& provider = PlayerEntryPoints();
    {
        const auto stream = Create<IZelStream>(kZelHandleStream);
        ASSERT_TRUE(stream);
        const auto again = ZelQuery<IZelStream>(*stream);
        ASSERT_TRUE(again);
        // Each query makes an interface of its own, so the two stream pointers differ. Identity is
        // decided by asking both for IUnknown, which must give the same pointer.
        EXPECT_NE(stream.get(), again.get());
        EXPECT_EQ(ZelQuery<IUnknown>(*stream).get(), ZelQuery<IUnknown>(*again).get());
        EXPECT_FALSE(ZelQuery<IZelPiece>(*stream));

        // The count belongs to this one interface: it begins at 1 although stream refers to the
        // same instance, so two AddRef calls give 2 and 3.
        EXPECT_EQ(again->AddRef(), 2u);
        EXPECT_EQ(again->AddRef(), 3u);
        EXPECT_EQ(again->Release(), 2u);
        EXPECT_EQ(again->Release(), 1u);
        // Two interfaces are alive here, stream and again. The temporaries of the IUnknown queries
        // were released at the end of their statements, and the live ones keep the player from
        // being unloaded.
        EXPECT_EQ(ModletObjectCount, objects + 2);
        EXPECT_EQ(provider.canUnloadNow(), ZelError::kInUse);
    }
    EXPECT_EQ(ModletObjectCount, objects);
    EXPECT_EQ(session_->allocator().blocksInUse(), blocks);
}

TEST_F(HostTest, ThePlayerListsItsClasses) {
    const ZelRef<HostAllocator> allocator(new HostAllocator);
    ModletGetClassInfoRec* list = nullptr;
    ASSERT_EQ(PlayerEntryPoints().getClassInfo(allocator.get(), &list), ZelError::kOk);
    size_t count = 0, classes = 0;
    // The list carries no length; an entry with kZelNullID ends it. Rows are pairs of class and
    // interface, and counting the class factory rows counts the classes, so 52 rows describe 10 of
    // them.
    for (; list[count].classId != kZelNullID; ++count)
        classes += list[count].interfaceId == IClassFactory::kId;
    EXPECT_EQ(classes, 10u);
    EXPECT_EQ(count, 52u);
    // The list was allocated through the allocator passed in, so the caller gives it back to that
    // same allocator.
    allocator->Free(list);
}

TEST_F(HostTest, WhatIsGoneOrNotThereAnswersSo) {
    ASSERT_EQ(Start(), ZelError::kOk);
    // Starting with a pointer that isn't null lets the check below show that a failed creation
    // clears its output.
    void* out = &out;
    EXPECT_EQ(ZelCreateInstance(*session_, kZelAnyClassID, IUnknown::kId, &out), ZelError::kNoClass);
    EXPECT_EQ(ZelCreateInstance(*session_, IZelStream::kId, IZelStream::kId, &out), ZelError::kNoClass);
    EXPECT_EQ(out, nullptr);
    // Here the class exists but lacks the interface, which has an error of its own, apart from
    // that for an unknown class.
    EXPECT_EQ(ZelCreateInstance(*session_, kZelPieceObject, IZelStream::kId, &out), ZelError::kNoInterface);
    EXPECT_EQ(out, nullptr);

    // The ZelRef returned by Create is a temporary that drops its reference at the end of this
    // statement. The pointer then names a released interface, which must still answer with
    // kDeadObject.
    IUnknown* const dead = Create<IUnknown>(kZelHandleStream).get();
    EXPECT_EQ(dead->QueryInterface(IUnknown::kId, &out), ZelError::kDeadObject);
}

TEST_F(HostTest, TheHostCallbackReachesServicesAndAllocator) {
    ASSERT_EQ(Start(), ZelError::kOk);
    HostCallback& host = session_->callback();
    const auto memory = ZelQuery<IZelHostMemory>(host);
    ASSERT_TRUE(memory);
    // The second query starts from the memory interface, not from the host, to show that one
    // service leads on to the next.
    EXPECT_TRUE(ZelQuery<IZelHostNotify>(*memory));
    EXPECT_EQ(ZelQuery<IZelHostAllocator>(host).get(), &session_->allocator());
    EXPECT_FALSE(ZelQuery<IZelMMXAsset>(host));
    const ZelRef<IZelCache> registry(host.GetCache());
    EXPECT_EQ(registry.get(), &session_->registry());
}

TEST_F(HostTest, MemoryHandlesComeBackInTheOrderTheyWereFreed) {
    ASSERT_EQ(Start(), ZelError::kOk);
    const auto memory = ZelQuery<IZelHostMemory>(session_->callback());
    // Handles are numbered from 1 to 8160. Once all are taken, NewHandle answers 0, which is never
    // a handle.
    for (int32_t expected = 1; expected <= 8160; ++expected) ASSERT_EQ(memory->NewHandle(4), expected);
    EXPECT_EQ(memory->NewHandle(4), 0);
    // The entry is fetched before handle 7 is resized, so the later comparison with LockHandle
    // proves that the entry stays in place and follows the block.
    const ZelHandleEntry* const entry = memory->GetHandleEntry(7);
    // FreeHandle returns the handle it freed, or 0 if that handle was already free.
    EXPECT_EQ(memory->FreeHandle(3), 3);
    EXPECT_EQ(memory->FreeHandle(5), 5);
    EXPECT_EQ(memory->FreeHandle(5), 0);
    // A refused size must not use up a free handle: the next call still gets 3, the first one
    // freed, and then 5.
    EXPECT_EQ(memory->NewHandle(-1), 0);
    EXPECT_EQ(memory->NewHandle(4), 3);
    EXPECT_EQ(memory->NewHandle(4), 5);
    EXPECT_EQ(memory->SetHandleSize(7, 100000), 1);
    EXPECT_EQ(memory->GetHandleSize(7), 100000);
    EXPECT_EQ(entry->block, memory->LockHandle(7));
    EXPECT_EQ(memory->LockHandle(8161), nullptr);
    // Detaching takes the block out of the handle's ownership, so the test frees it with
    // std::free, and locking the handle then gives null.
    std::free(ZelQuery<IZelHostHandles>(*memory)->DetachHandle(7));
    EXPECT_EQ(memory->LockHandle(7), nullptr);
}

TEST(Dictionary, TakesAndGivesValuesByTypeAndSize) {
    const auto keys = std::make_shared<ZelStringPool>();
    const ZelRef<Dictionary> dictionary(new Dictionary(*keys));
    const char bytes[16] = "abc";
    // A size of 0 lets the type decide: kBytes8 stores 8, and kText counts up to and including the
    // zero, so "abc" stores 4. Raw bytes have no size of their own and need one given. A stored
    // size of 0 marks a refused put.
    const struct {
        ZelDictType type;
        int32_t size;
        ZelError expected;
        int32_t stored;
    } kPuts[] = {
        {ZelDictType::kBytes8, 0, ZelError::kOk, 8},
        {ZelDictType::kBytes8, 4, ZelError::kWrongSize, 0},
        {ZelDictType::kByte, 1, ZelError::kOk, 1},
        {ZelDictType::kRaw, 0, ZelError::kWrongSize, 0},
        {ZelDictType::kRaw, 5, ZelError::kOk, 5},
        {ZelDictType::kText, 3, ZelError::kWrongSize, 0},
        {ZelDictType::kText, 0, ZelError::kOk, 4},
        {ZelDictType::kText, 4, ZelError::kOk, 4},
        {ZelDictType(0), 0, ZelError::kWrongType, 0},
        {ZelDictType(13), 0, ZelError::kWrongType, 0},
        {ZelDictType::kRaw, 70000, ZelError::kWrongSize, 0},
    };
    // The key is removed before each row, so after a refused put GetInfo must report no key and
    // leave the size at 0.
    for (const auto& put : kPuts) {
        (void)dictionary->Remove("key");
        ASSERT_EQ(dictionary->Put(put.type, bytes, put.size, "key"), put.expected) << int(put.type);
        int32_t size = 0;
        EXPECT_EQ(dictionary->GetInfo("key", nullptr, &size),
                  put.stored == 0 ? ZelError::kNoKey : ZelError::kOk);
        EXPECT_EQ(size, put.stored);
    }

    ASSERT_EQ(dictionary->Put(ZelDictType::kText, "abc", 0, "key"), ZelError::kOk);
    char buffer[8] = "1234567";
    // The stored text takes 4 bytes with its zero, so room for 3 is refused. The last Get writes
    // just those 4, which leaves the '6' at index 5 in place.
    EXPECT_EQ(dictionary->Get(ZelDictType::kText, buffer, 3, "key"), ZelError::kWrongSize);
    EXPECT_EQ(dictionary->Get(ZelDictType::kLong, buffer, 8, "key"), ZelError::kWrongType);
    EXPECT_EQ(dictionary->Get(ZelDictType::kText, buffer, 8, "Key"), ZelError::kNoKey);
    EXPECT_EQ(dictionary->Get(ZelDictType::kText, buffer, 8, "key"), ZelError::kOk);
    EXPECT_STREQ(buffer, "abc");
    EXPECT_EQ(buffer[5], '6');
    EXPECT_EQ(dictionary->GetNth(-1, nullptr, nullptr, nullptr), ZelError::kNoKey);
    // A key may have up to 259 characters; one more gives null.
    EXPECT_EQ(dictionary->InternKey(std::string(260, 'k').c_str()), nullptr);
    EXPECT_NE(dictionary->InternKey(std::string(259, 'k').c_str()), nullptr);
}

TEST(Dictionary, HoldsObjectsUntilTheyAreReplaced) {
    const auto keys = std::make_shared<ZelStringPool>();
    const ZelRef<Dictionary> dictionary(new Dictionary(*keys));
    const ZelRef<Dictionary> inner(new Dictionary(*keys));
    IZelDict* pointer = inner.get();
    ASSERT_EQ(dictionary->Put(ZelDictType::kDict, &pointer, 0, "inner"), ZelError::kOk);
    // One reference is held by inner and one by the dictionary, so this AddRef gives 3.
    EXPECT_EQ(inner->AddRef(), 3u);
    IZelDict* found = nullptr;
    ASSERT_EQ(dictionary->Get(ZelDictType::kDict, &found, sizeof(found), "inner"), ZelError::kOk);
    EXPECT_EQ(found, inner.get());
    ASSERT_EQ(dictionary->PutNewDict("inner", &found), ZelError::kOk);
    // Get added no reference, and PutNewDict dropped the dictionary's own when it replaced the
    // value. That leaves 2, and this Release undoes the AddRef above and gives 1.
    EXPECT_EQ(inner->Release(), 1u);
}

// Keeps a text.
class Keeper final : public PlainObject<IZelModletPersist> {
 public:
    ZelError GetSaveSize(int32_t* size) override {
        *size = static_cast<int32_t>(text.size());
        return ZelError::kOk;
    }
    ZelError Save(IZelStream* stream) override {
        return stream->Write(text.data(), int32_t(text.size()), nullptr);
    }
    // Takes the whole length of the stream as the text, so the stream must hold nothing else. The
    // text gets its full size first, because Read writes straight into it.
    ZelError Load(IZelStream* stream) override {
        int32_t length = 0;
        (void)stream->GetEnd(&length);
        text.assign(static_cast<size_t>(length), '\0');
        return stream->Read(text.data(), length, nullptr);
    }
    std::string text;
};

TEST_F(HostTest, ObjectsKeepTheirStateWithThePiece) {
    ASSERT_EQ(Start(), ZelError::kOk);
    const ZelRef<Keeper> keeper(new Keeper);
    // The three bytes are there to be replaced: an object with nothing to save must leave the
    // state empty.
    Bytes state(3);
    EXPECT_EQ(SaveModletObject(*session_, *keeper, state), ZelError::kOk);
    EXPECT_TRUE(state.empty());
    keeper->text = std::string(5000, 's');
    ASSERT_EQ(SaveModletObject(*session_, *keeper, state), ZelError::kOk);
    keeper->text.clear();
    ASSERT_EQ(LoadModletObject(*session_, *keeper, state), ZelError::kOk);
    EXPECT_EQ(keeper->text, std::string(5000, 's'));
    // Objects without a state are no failure.
    EXPECT_EQ(LoadModletObject(*session_, session_->callback(), state), ZelError::kOk);
    // The state still holds the 5000 bytes from above, so saving an object without a state has to
    // empty it.
    EXPECT_EQ(SaveModletObject(*session_, session_->callback(), state), ZelError::kOk);
    EXPECT_TRUE(state.empty());
}

}  // namespace
