#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include <QImage>

#include "kits/pdfpages/protocol.h"
#include "platform/result.h"

// PDF files: facts, pages as pictures, attachments.

struct PdfPage {
    double width = 0, height = 0;  // inches, as seen: turned and cropped as the file says
};

struct PdfRenderOptions {
    bool gray = false;                     // 8 bits a pixel in place of RGB
    bool smooth = true;                    // soft edges; without them rendering is faster, as for one-bit output
    bool smoothLines = true;               // only below the resolution of prints: thin slanted lines turn pale by it
    std::function<bool()> cancelled = {};  // asked several times a second
    std::chrono::seconds timeLimit{300};   // for the page, also in bands; damaged ones can take for ever
};

/// A part of a page in pixels at the given resolution. Pages count from 0.
struct PdfArea {
    int page = 0;
    double dpi = 0;
    int x = 0, y = 0, width = 0, height = 0;
};

/// Some rows of a part; the bytes are those of the protocol and only there during the call.
struct PdfSlice {
    int y, height;
    PdfPixels pixels;
    const uint8_t* bytes;
};

/// One open document. It belongs to one thread at a time; several documents may be used side by side.
class PdfDocument {
public:
    /// The password may be the owner's or the reader's.
    static Result<std::unique_ptr<PdfDocument>> Open(const std::string& path, const std::string& password = {});
    virtual ~PdfDocument() = default;
    virtual int PageCount() const = 0;
    /// Pages count from 0.
    virtual Result<PdfPage> Page(int page) const = 0;
    /// Draws on white, in a process of its own, and gives the slices from the top down. Parts of any size fit together
    /// to the same picture. Fails when the page takes too much time or memory.
    virtual Status Draw(const PdfArea& part, const PdfRenderOptions& options,
                        const std::function<void(const PdfSlice&)>& take) const = 0;
    /// The part as one picture: Format_RGB32 or Format_Grayscale8.
    virtual Result<QImage> Render(int page, double dpi, int x, int y, int width, int height,
                                  const PdfRenderOptions& options = {}) const = 0;
    /// True when anything on the page is not grey. The page is drawn small for it.
    virtual Result<bool> IsColor(int page, const std::function<bool()>& cancelled = {}) const = 0;
    virtual bool HasAttachments() const = 0;
    /// A collection of documents under a cover sheet; other files may carry attachments too.
    virtual bool IsPortfolio() const = 0;
    /// Writes every attachment into the folder under its own base name and gives the paths. A name that is taken gets a
    /// number; nothing is replaced.
    virtual Result<std::vector<std::string>> ExtractAttachments(const std::string& folder) const = 0;
};
