#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include <QImage>

#include "platform/result.h"

// PDF files: facts, pages as pictures, attachments.

struct PdfPage {
    double width = 0, height = 0;  // inches, as seen
};

class PdfDocument {
public:
    static Result<std::unique_ptr<PdfDocument>> Open(const std::string& path, const std::string& password = {});
    virtual ~PdfDocument() = default;
    virtual int PageCount() const = 0;
    virtual Result<PdfPage> Page(int page) const = 0;
    /// A part of the page in pixels at the given resolution; RGB on white.
    virtual Result<QImage> Render(int page, double dpi, int x, int y, int width, int height) const = 0;
    /// Writes every attachment into the folder under its own base name and gives the paths.
    virtual Result<std::vector<std::string>> ExtractAttachments(const std::string& folder) const = 0;
};
