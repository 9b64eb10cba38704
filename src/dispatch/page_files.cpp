#include "dispatch/page_files.h"

int ConvertPdfPages(CDispatchInfo&, size_t) { return 7; }

Status ConvertImageToPdf(const std::string& imagePath, const std::string&) {
    return Error{imagePath + ": turning an image into a PDF file is not available."};
}
