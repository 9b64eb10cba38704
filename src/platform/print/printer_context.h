#pragma once

#include "platform/gdi/device_context.h"
#include "platform/print/spooler.h"

struct PrinterSetup {
    std::string paper, source;                  // keyword or name; empty: the printer's default
    int32_t customWidth = 0, customLength = 0;  // tenths of a millimetre; take the place of the paper
    int32_t sheetWidth = 0, sheetLength = 0;    // the largest sheet: without a paper it decides on one
    bool landscape = false, colour = false, duplex = false, collate = false;
    int copies = 1;
    int resolution = 0;  // dots per inch; 0: the printer's default
};

/// A print job drawn page by page on a device context, at true scale. Dropped before EndDoc nothing is printed. Not for
/// the UI thread: it talks to the print server.
class PrinterContext {
public:
    static Result<std::unique_ptr<PrinterContext>> StartDoc(Spooler& spooler, const std::string& printer,
                                                            const std::string& title, const PrinterSetup& setup);
    virtual ~PrinterContext() = default;
    /// A white page. Its bitmap is the printable part of the sheet, its caps tell the resolution and where on the sheet
    /// that part lies. Large colour pages come at a lower resolution.
    virtual Result<DeviceContext*> StartPage() = 0;
    virtual Status EndPage() = 0;
    /// The number of the job, which the printer has from now on.
    virtual Result<int> EndDoc() = 0;
};
