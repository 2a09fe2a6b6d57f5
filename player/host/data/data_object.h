// Data objects (zel/data.h): what each format is offered as, a path or a stream.
#pragma once

#include <string>
#include <vector>

#include "player/host/runtime/plain_object.h"
#include "zel/data.h"

namespace player {

class DataObject final : public PlainObject<IZelDataObject> {
 public:
    ZelError GetData(const ZelFormatRecord& format, ZelStorageMedium* medium) override;
    ZelError Reserved4() override { return ZelError::kNotOffered; }
    ZelError Reserved5() override { return ZelError::kNotOffered; }
    ZelError Reserved6() override { return ZelError::kNotOffered; }
    ZelError SetData(const ZelFormatRecord& format, const ZelStorageMedium& medium) override;
    ZelError EnumFormats(int32_t direction, IZelEnumFormats** out) override;

 private:
    struct Offer {
        ZelFormatRecord format;
        std::string path;
        ZelRef<IZelStream> stream;  // in place of a path
    };
    std::vector<Offer> offers_;
};

void ReleaseZelMedium(ZelStorageMedium& medium);

}  // namespace player
