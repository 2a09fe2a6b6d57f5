// Any bytes as a page of icons and as a page of icon data, in both byte orders.
#include <cstdlib>

#include "player/store/icons/node_page.h"
#include "player/store/records/record_swap.h"
#include "tests/store/store_converters.h"

using namespace player;

namespace {

// Pages are written again as they were understood, and then understood alike.
void CheckNodes(Bytes page) {
    std::vector<NodeRecord> nodes = DecodeNodePage(page);
    Bytes written = EncodeNodePage(nodes);
    if (written.size() > 0xFFFF) return;  // offsets of overlapping nodes don't fit any more
    std::vector<NodeRecord> again = DecodeNodePage(written);
    for (size_t i = 0; i < nodes.size(); ++i) {
        if (again[i].type != nodes[i].type ||
            again[i].nextSibling != (nodes[i].type ? nodes[i].nextSibling : 0))
            std::abort();
    }
}

void CheckData(const Bytes& page) {
    std::vector<TaggedItemList> lists = DecodeDataPage(page);
    std::vector<TaggedItemList> again = DecodeDataPage(EncodeDataPage(lists));
    for (size_t i = 0; i < lists.size(); ++i) {
        if (again[i].bytes() != lists[i].bytes()) std::abort();
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    StartStoreConverters();
    Bytes page(data, data + size);
    CheckNodes(page);
    CheckData(page);
    for (int16_t type : {kNodePageRecord, kDataPageRecord}) {
        Bytes swapped = page;
        if (SwapRecord(type, swapped, SwapDirection::kToNative) == ErrorCode::kOk) CheckData(swapped);
    }
    return 0;
}
