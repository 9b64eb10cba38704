#pragma once

#include "kits/pdf.h"
#include "kits/pdfpages/protocol.h"

class Companion;

/// Has the pages of one file drawn by the program "pdfpages", which lives as long as this object. Damaged files can take
/// it all time and memory there are: it is ended then, and started again for the next page.
class PdfDrawer {
public:
    PdfDrawer(std::string path, std::string password, int pages);
    ~PdfDrawer();

    Status Draw(const PdfPart& part, const PdfRenderOptions& options, const std::function<void(const PdfSlice&)>& take);

private:
    Status Start();
    Status DrawSlices(const PdfPart& part, const PdfRenderOptions& options, const std::function<void(const PdfSlice&)>& take);

    const std::string m_path, m_password;
    const uint64_t m_pages;
    std::unique_ptr<Companion> m_program;
};
