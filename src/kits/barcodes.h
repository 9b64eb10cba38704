#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/result.h"

/// The modules of a linear barcode from its first bar to its last; true = dark. No margins.
using BarcodeModules = std::vector<bool>;

/// Types: "Ean13", "Ean8", "Code128", "Code93", "Code39" and "Code25" (interleaved: an odd number of digits gets a
/// leading zero). The check digit of EAN codes may be left out.
Result<BarcodeModules> EncodeBarcode(std::string_view type, std::string_view data);
