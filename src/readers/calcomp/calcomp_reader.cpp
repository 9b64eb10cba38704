#include "readers/calcomp/calcomp_reader.h"

#include <new>

#include "platform/files.h"
#include "readers/calcomp/calcomp_decoder.h"

bool CCalcomFile::LoadFile(const std::string& path, loadParamBlk_t& params) {
    Result<std::string> file = ReadWholeFile(path);
    if (file) return LoadData(std::move(file.Value()), path, params);
    m_plot.Clear();
    m_plot.AddPage();
    m_plot.status = 1;
    m_failure = file.Failure().text;
    params.pages = 1;
    return false;
}

bool CCalcomFile::LoadData(std::string data, const std::string& name, loadParamBlk_t& params) {
    m_plot.Clear();
    m_failure.clear();
    params.pages = 1;
    _tagPlotPage& page = m_plot.AddPage();
    m_plot.status = 1;
    try {
        ExtractBlocks(data);
        CalcompDecoder decoder(page, data);
        bool cancelled = false;
        for (int percent = 0; !decoder.AtEnd() && !cancelled;) {
            decoder.DecodeCommand();
            const int now =
                static_cast<int>(100.0 * static_cast<double>(decoder.Position()) / static_cast<double>(data.size()));
            if (!progress || now <= percent) continue;
            percent = now;
            progress(percent, static_cast<int64_t>(decoder.Position()), cancelled);
        }
        decoder.FlushPolyline();
        if (cancelled) m_failure = name + ": the loading was stopped.";
        else m_plot.status = 5;
    } catch (const std::bad_alloc&) {
        m_failure = name + ": the drawing needs more memory than there is.";
    }
    return m_failure.empty();
}
