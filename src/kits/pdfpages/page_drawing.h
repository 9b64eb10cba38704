#pragma once

#include <PDFDoc.h>

#include <memory>
#include <mutex>

#include "kits/pdfpages/page_contents.h"
#include "kits/pdfpages/protocol.h"
#include "kits/pdfpages/slice_output.h"

/// Draws slices of the pages of one file. All threads share it, each with its own document: the commands of a page are
/// read whole only once.
class PageDrawing {
public:
    void Draw(PDFDoc& document, SliceOutput& output, const PdfPagesOrder& order);

private:
    std::shared_ptr<const PageContents> ContentsOf(Page& page);

    std::mutex m_mutex;
    int m_number = 0;  // of the page that was read last
    std::shared_ptr<const PageContents> m_contents;  // null: it has to be read anew for every slice
};
