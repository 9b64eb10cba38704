#pragma once

#include <PDFDoc.h>

#include <memory>
#include <mutex>

#include "kits/pdfpages/page_contents.h"
#include "kits/pdfpages/protocol.h"
#include "kits/pdfpages/slice_output.h"

/// Switches the layers that are told apart for screen and paper to what is printed.
void ShowPaperLayers(PDFDoc& document);

/// Draws slices of the pages of one file. All threads share it, each with its own document: the commands of a page are
/// read whole only once.
class PageDrawing {
public:
    /// `memory`: what the program may take.
    explicit PageDrawing(uint64_t memory) : m_pictures(memory / 4) {}
    PictureStore& Pictures() { return m_pictures; }
    /// Returns what is wrong with the page, so that something may be missing in the drawing; else nothing.
    std::string Draw(PDFDoc& document, SliceOutput& output, const PdfPagesOrder& order);

private:
    struct Read {
        std::shared_ptr<const PageContents> contents;
        std::string damage;
    };
    Read ContentsOf(Page& page);

    PictureStore m_pictures;
    std::mutex m_mutex;
    int m_number = 0;  // of the page that was read last
    std::shared_ptr<const PageContents> m_contents;  // null: it has to be read anew for every slice
    std::string m_damage;
};
