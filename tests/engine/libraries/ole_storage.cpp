// The tests' STORAGE.DLL.
#include "tests/engine/libraries/ole_kit.h"

using namespace ole;

// Puts text storages on lock bytes: ordinal_2 starts empty, whatever the bytes hold, while
// ordinal_4 reads them.
Q6_EXPORT Result ordinal_2(ILockBytes* bytes, uint32_t, uint32_t, IStorage** storage) {
    *storage = new TextStorage(bytes);
    return kOk;
}

Q6_EXPORT Result ordinal_4(ILockBytes* bytes, IStorage*, uint32_t, void*, uint32_t, IStorage** storage) {
    const std::string& text = static_cast<ITextBytes*>(bytes)->text();
    // "FILEon" gives a storage with "on"; without the mark none is made.
    if (!text.starts_with(kFileMark)) return kFailed;
    *storage = new TextStorage(bytes);
    TextStorage::Of(*storage) = text.substr(kFileMark.size());
    return kOk;
}
