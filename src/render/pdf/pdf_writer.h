#pragma once

#include <optional>

#include "render/pdf/pdf_objects.h"
#include "render/writers/vector_page.h"

/// Writes drawings as a PDF file of one or more pages: lines, areas and letters as paths, pictures in the coding that
/// fits them. The file is complete after every WriteXrefAndTrailer; dropping the writer then leaves the pages that are
/// in it, and before the first one what was there.
class CPdfWriter {
public:
    Status Open(const std::string& path);
    /// Once, with the number of pages to come. The outline has the title and below it the pages.
    void WriteHeader(int pages, const std::string& title, const std::optional<std::string>& producer, bool outlines);
    /// Pages 1 to the last one, in this order.
    Status WritePage(int number, const _tagVectorPageLayout& layout);
    Status WriteXrefAndTrailer();
    Status Close();

private:
    // The numbers of the objects follow from the number of pages.
    int PageObject(int page) const { return page + 2; }
    int ContentObject(int page) const { return m_pages + page + 2; }
    int OutlineObject() const { return 2 * m_pages + 3; }
    int TitleObject() const { return 2 * m_pages + 5; }
    int ItemObject(int page) const { return TitleObject() + page; }
    void WriteCatalog();
    /// The list of pages and the head of the outline, as far as pages are there.
    void WriteLists(int pages);

    std::unique_ptr<PdfObjects> m_objects;
    int m_pages = 1, m_written = 0;
    int m_listed = 0;            // pages in the lists that are in the file
    std::string m_title;
    bool m_hasProducer = false, m_outlines = false, m_hasUnits = false;
    int m_nextResource = 0;      // the number of the next page's first one
    int m_images = 0, m_shadings = 0, m_states = 0;  // of all pages before, for their names
};
