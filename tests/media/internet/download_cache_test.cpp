/*
 * Checks how the cache maps an address to a stored record, from opening to closing. Entries are
 * added and looked up by address; a lookup gives a record number, or 0 for none, which the record
 * store then loads. Scheme and host match whatever their case, user name and path do not. The
 * steps build on each other, so their order matters.
 */
#include "player/media/internet/download_cache.h"

#include <gtest/gtest.h>

#include "player/store/records/record_store.h"

namespace player {
namespace {

TEST(DownloadCache, KeepsByExactPathUntilForgottenOrStale) {
    DownloadCacheOpen();
    ASSERT_EQ(AddDownloadCacheEntry("http://Me@Host/a.gif", {1}), ErrorCode::kOk);
    ASSERT_EQ(AddDownloadCacheEntry("http://Me@Host/A.gif", {2}), ErrorCode::kOk);
    ASSERT_EQ(AddDownloadCacheEntry("C:\\a.gif", {3}), ErrorCode::kOk);
    EXPECT_EQ(FindDownloadCacheEntry("http://me@Host/a.gif"), 0u);
    EXPECT_EQ(FindDownloadCacheEntry("C:\\A.gif"), 0u);
    {
        const RecordPtr read = LoadRecord(FindDownloadCacheEntry("HTTP://Me@hOST/a.gif"));
        ASSERT_TRUE(read);
        EXPECT_EQ(read->bytes, Bytes{1});
        // `read` still holds the record, so forgetting is refused until the scope ends.
        EXPECT_EQ(ForgetDownloadCacheEntry("http://Me@Host/a.gif"), ErrorCode::kNothingToResolve);
    }
    EXPECT_EQ(ForgetDownloadCacheEntry("http://Me@Host/a.gif"), ErrorCode::kOk);
    EXPECT_EQ(FindDownloadCacheEntry("http://Me@Host/a.gif"), 0u);

    // As when memory is short.
    ASSERT_TRUE(DiscardRecord(FindDownloadCacheEntry("C:\\a.gif")));
    ASSERT_EQ(AddDownloadCacheEntry("C:\\b.gif", {4}), ErrorCode::kOk);
    ASSERT_EQ(AddDownloadCacheEntry("C:\\c.gif", {5}), ErrorCode::kOk);
    EXPECT_EQ(FindDownloadCacheEntry("C:\\a.gif"), 0u);
    EXPECT_EQ(LoadRecordCopy(FindDownloadCacheEntry("http://Me@Host/A.gif")), Bytes{2});

    DownloadCacheClose();
    EXPECT_EQ(FindDownloadCacheEntry("C:\\b.gif"), 0u);
    EXPECT_EQ(AddDownloadCacheEntry("C:\\b.gif", {4}), ErrorCode::kNothingToResolve);
}

}  // namespace
}  // namespace player
