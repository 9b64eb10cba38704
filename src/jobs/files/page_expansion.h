#pragma once

#include <cstdint>

/// To the job editor's window, from whoever learns that a file has several pages: each is to get a row of its own.
/// With lParam 0 the address of the row's item record is the wParam and its file's record has the number of pages
/// (UI thread). With lParam 1 the payload is an ExpandedFile (any thread).
inline constexpr int kExpandPagesMessage = 1029;

struct ExpandedFile {
    uint64_t runtimeId = 0;  // of the CJobFileDef
    int pageCount = 0;
};
