#pragma once

#include <string>
#include <vector>

#include "jobs/ps_convertor.h"

class CPlotListView;

/// How PostScript and PDF files become pages, as the operator said last.
struct PageConversion {
    PsConversionOptions options;
    int answer = 1;  // of the options dialog
};
/// One for all editors, as long as the program runs. UI thread.
PageConversion& LastPageConversion();

struct PagesOfFile {
    enum Result {
        kConverted = 1,
        kSkipped = 2,
        kRestSkipped = 3,  // this file and all further ones
        kAddAsItIs = 5,
        kFailed = 7
    };
    Result result = kSkipped;
    std::vector<std::string> pages;  // one TIFF file for each page
    std::string cause;               // of a failure
};

/// Asks how to convert when told to, and whenever the same settings aren't to be used again. Pages that don't lie
/// beside their file end with the editor, unless a saved or sent job has them.
PagesOfFile ConvertPagesToTiff(CPlotListView& view, const std::string& path, int pageCount, bool ask);
