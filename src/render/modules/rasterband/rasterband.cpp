/*
 * Offers one shared converter that checks its parameters in Init and then declines every other
 * step, so a caller that has passed Init learns from Start that no print data can be made.
 */
#include "render/modules/rasterband/rasterband.h"

namespace {

/// The format of the print data isn't known: no job can be started.
class Converter : public CConvertBMPToCPCA {
    enum { kDone, kBadArgument, kNotAvailable };
    int Init(const tagBMPToCPCAParams* params) override {
        return params && params->resolution > 0 ? kDone : kBadArgument;
    }
    int Start() override { return kNotAvailable; }
    int ReStart() override { return kNotAvailable; }
    int AddBand(int, int, const uint8_t*, int) override { return kNotAvailable; }
    int End() override { return kNotAvailable; }
};

}  // namespace

extern "C" {
[[gnu::visibility("default")]] CConvertBMPToCPCA* GetCPCAConverterInstance() {
    static Converter converter;
    return &converter;
}
// Has nothing to free, because the instance is a function's static object.
[[gnu::visibility("default")]] void ReleaseCPCAConverterInstance() {}
}
