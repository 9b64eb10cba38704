#pragma once

#include "kits/pdf.h"
#include "readers/core/vector_file.h"

/// Shows the pages of PDF files. There is no display list: every part is drawn from the file when it is wanted.
class CPDFFileRender : public CVectorFile {
public:
    bool LoadFile(const std::string& path, loadParamBlk_t& params) override;
    /// Draws into bitmaps of 1 (dots, by the pen set's raster settings), 8, 24 and 32 bits.
    void Render(const _tagRenderParams& params, MDC& target) override;
    int QueryFile(_tagQueryFileParams& out) override;
    int QueryPage(_tagQueryPageParams& io) override;
    /// Size and extents are those of the page, without a margin.
    void GetLogicalSize(IntSize& out, int page) override;
    void GetLogicalExtents(IntRect& out, int page) override;

    /// Lets go of the file; there are no pages then.
    void CloseSourceFile() { m_document.reset(); }

private:
    std::unique_ptr<PdfDocument> m_document;
    std::string m_path;
};
