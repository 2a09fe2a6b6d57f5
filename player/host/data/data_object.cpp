#include "player/host/data/data_object.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace player {
namespace {

class FormatEnumerator final : public PlainObject<IZelEnumFormats> {
 public:
    explicit FormatEnumerator(std::vector<ZelFormatRecord> formats) : formats_(std::move(formats)) {}
    ZelError Next(int32_t count, ZelFormatRecord* record, int32_t* fetched) override {
        if (fetched != nullptr) *fetched = 0;
        if (count != 1 || record == nullptr) return ZelError::kBadArgument;
        if (next_ >= formats_.size()) return ZelError::kNotFound;
        *record = formats_[next_++];
        if (fetched != nullptr) *fetched = 1;
        return ZelError::kOk;
    }
    ZelError Skip(int32_t count) override {
        next_ = std::min(next_ + static_cast<size_t>(std::max(count, 0)), formats_.size());
        return ZelError::kOk;
    }
    ZelError Reset() override {
        next_ = 0;
        return ZelError::kOk;
    }

 private:
    const std::vector<ZelFormatRecord> formats_;
    size_t next_ = 0;
};

}  // namespace

// Readers may ask for a file only; they take a stream all the same, since they ask the data services to open
// it.
ZelError DataObject::GetData(const ZelFormatRecord& format, ZelStorageMedium* medium) {
    *medium = {};
    for (const Offer& offer : offers_) {
        if (offer.format.format != format.format) continue;
        if (offer.stream) {
            *medium = {kZelMediumStream, ZelRef<IZelStream>(offer.stream).Detach()};
            return ZelError::kOk;
        }
        char* const path = strdup(offer.path.c_str());
        if (path == nullptr) return ZelError::kNoMemory;
        *medium = {kZelMediumFile, path};
        return ZelError::kOk;
    }
    return ZelError::kUnsupportedFormat;
}

ZelError DataObject::SetData(const ZelFormatRecord& format, const ZelStorageMedium& medium) {
    if (medium.reference == nullptr) return ZelError::kBadArgument;
    Offer offer{format, {}, {}};
    if (medium.kind == kZelMediumFile) {
        offer.path = static_cast<const char*>(medium.reference);
    } else if (medium.kind == kZelMediumStream) {
        offer.stream = ZelRef<IZelStream>::Share(static_cast<IZelStream*>(medium.reference));
    } else {
        return ZelError::kBadArgument;
    }
    std::erase_if(offers_, [&](const Offer& old) { return old.format.format == format.format; });
    offers_.push_back(std::move(offer));
    return ZelError::kOk;
}

ZelError DataObject::EnumFormats(int32_t, IZelEnumFormats** out) {
    std::vector<ZelFormatRecord> formats;
    for (const Offer& offer : offers_) formats.push_back(offer.format);
    *out = new FormatEnumerator(std::move(formats));
    return ZelError::kOk;
}

void ReleaseZelMedium(ZelStorageMedium& medium) {
    if (medium.kind == kZelMediumFile) {
        std::free(medium.reference);
    } else if (medium.kind == kZelMediumStream && medium.reference != nullptr) {
        static_cast<IZelStream*>(medium.reference)->Release();
    }
    medium = {};
}

}  // namespace player
