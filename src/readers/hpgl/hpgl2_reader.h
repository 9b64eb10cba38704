#pragma once

#include "readers/core/vector_file.h"

/// Reads HP-GL, HP-GL/2 and HP RTL with everything that plot files wrap around them; all pages at once.
class CHPGL2 : public CVectorFile {
public:
    bool LoadFile(const std::string& path, loadParamBlk_t& params) override;
    /// The same for a file that is in memory; `name` is for messages.
    bool LoadData(std::string data, const std::string& name, loadParamBlk_t& params);
    /// Whether a text that begins so is no plot, though it holds the letters of some instructions.
    static bool IsOtherText(std::string head);
    void Render(const _tagRenderParams& params, MDC& target) override { RenderPage(params.page, params, target); }
    int QueryPage(_tagQueryPageParams& io) override {
        QueryPlotPage(io.page, io);
        return 0;
    }
};
