#include "kits/barcodes.h"

#include <zint.h>

#include <algorithm>
#include <memory>

#include "platform/text.h"

namespace {

struct Kind {
    const char* name;
    int symbology;
    size_t eanDigits;  // with the check digit; 0 for other codes
};
constexpr Kind kKinds[] = {{"Ean13", BARCODE_EANX, 13},     {"Ean8", BARCODE_EANX, 8},
                           {"Code128", BARCODE_CODE128, 0}, {"Code93", BARCODE_CODE93, 0},
                           {"Code39", BARCODE_CODE39, 0},   {"Code25", BARCODE_C25INTER, 0}};

}  // namespace

Result<BarcodeModules> EncodeBarcode(std::string_view type, std::string_view data) {
    const Kind* const kind = std::ranges::find(kKinds, type, &Kind::name);
    if (kind == std::end(kKinds)) return Error{"Could not get barcode type"};
    const auto failed = [&](const std::string& cause) {
        return Error{Format("Barcode %s \"%s\": %s", kind->name, std::string(data).c_str(), cause.c_str())};
    };
    // The library would fill short numbers up and take them for a code of the other length.
    if (kind->eanDigits && (!IsNumeric(data) || (data.size() != kind->eanDigits && data.size() + 1 != kind->eanDigits)))
        return failed(Format("it takes %zu or %zu digits.", kind->eanDigits - 1, kind->eanDigits));
    if (data.empty()) return failed("there is no data.");

    const std::unique_ptr<zint_symbol, void (*)(zint_symbol*)> symbol(ZBarcode_Create(), ZBarcode_Delete);
    if (!symbol) return failed("there is no memory left.");
    const bool hasCheckDigit = kind->eanDigits != 0 && data.size() == kind->eanDigits;
    symbol->symbology = hasCheckDigit ? BARCODE_EANX_CHK : kind->symbology;
    const auto* const bytes = reinterpret_cast<const unsigned char*>(data.data());
    if (ZBarcode_Encode(symbol.get(), bytes, static_cast<int>(data.size())) >= ZINT_ERROR)
        return failed(symbol->errtxt);
    BarcodeModules modules(static_cast<size_t>(symbol->width));
    for (size_t i = 0; i < modules.size(); ++i) modules[i] = (symbol->encoded_data[0][i / 8] >> i % 8 & 1) != 0;
    return modules;
}
