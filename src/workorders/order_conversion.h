#pragma once

#include <set>
#include <string>
#include <vector>

#include "records/job_tree.h"
#include "workorders/work_watch.h"

/// A CPC image or a DjVu document, which nothing here prints.
bool NeedsConversion(const _tagJobFileInfo& record);
/// The TIFF file of a document's page, counted from 1: "plan.tif", "plan_P2.tif".
std::string PathOfPage(const std::string& document, int page);

/// The enabled CPC images and DjVu documents of the list become TIFF files beside them, one for each page; further
/// pages get a place of their own behind the first. A file that fails is disabled and its cause added to `failures`.
/// Then all records are filled from their files. False when the operator cancelled. Of the files that are there already
/// only those are replaced that `older` names; what needs the place of another one fails.
bool ConvertOrderFiles(JobFileList& files, WorkWatch& watch, std::vector<std::string>& failures,
                       const std::set<std::string>& older = {});
/// Files that have the names of the TIFF files to come: of an earlier conversion, or others.
std::vector<std::string> FilesInTheWay(const JobFileList& files);
