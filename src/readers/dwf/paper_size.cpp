/*
 * Turns the plot record of a W2D stream into a paper size in inches and asks the reader to stop at
 * the first one.
 */
#include "readers/dwf/paper_size.h"

DwfPaperSize PaperSizeOf(const W2dPlotInfo& info) {
    // No sheet is so small: such sizes are inches, whatever is said.
    const bool inches = info.inches || (info.width < 100 && info.height < 100);
    const double unit = inches ? 1 : 25.4;
    return {info.width / unit, info.height / unit, inches};
}

bool ReadPaperSize(ByteStream stream, DwfPaperSize& size) {
    struct Finder : W2dHandler {
        using W2dHandler::On;
        DwfPaperSize size;
        void On(const W2dPlotInfo& info) override {
            size = PaperSizeOf(info);
            stop = true;
        }
    } finder;
    ReadW2d(std::move(stream), finder);
    // Negated so that NaN fails like zero, the value that stays when no record came.
    if (!(finder.size.width > 0 && finder.size.height > 0)) return false;
    size = finder.size;
    return true;
}
