#pragma once

#include <string>

#include "dispatch/dispatch_info.h"

/// Gives a file of several pages one entry for each behind its own, with its size and sheet, and tells the editor's
/// window about them. Nothing happens for fewer than 2 pages and when it was done before.
void ExpandFileInstances(CDispatchInfo& item, size_t position, int count);
/// The same for all files of the item whose pages are known, but for those that its printer takes as they are: what
/// follows decides for sheets. The pages are those that the files have now; new ones that no row prints are noticed.
void ExpandKnownPages(CDispatchInfo& item);
/// The sheets of these files of the item as they are printed, one entry each. Files that go out whole have theirs too;
/// plots are read for it.
JobFileList SheetsOf(const CDispatchInfo& item, JobFileList files);

/// Another program turns these into pages first: PDF files when it is set so, PostScript files because only it can read
/// them.
bool IsSplitFirst(const CDispatchInfo& item, const CJobFileDef& file);
/// Replaces a PDF or PostScript file of the item by one TIFF entry a page, made in the item's work folder. 1: replaced,
/// 7: the converter failed, mostly with a reason, and the list is as it was.
int ConvertPdfPages(CDispatchInfo& item, size_t position, std::string& failure);

/// A PDF of one page that has the physical size of the image.
Status ConvertImageToPdf(const std::string& imagePath, const std::string& pdfPath);
