#pragma once

#include <cstdint>

/// The payload of WM_JOB_EXPANDPAGES, which goes to the job editor's window from whoever learns that a file has several
/// pages: each is to get a row of its own. With lParam 0 there is none: the wParam is the address of the row's item
/// record, and its file's record has the number of pages (UI thread). With lParam 1 the payload is an ExpandedFile (any
/// thread).
struct ExpandedFile {
    uint64_t runtimeId = 0;  // of the CJobFileDef
    int pageCount = 0;
};
