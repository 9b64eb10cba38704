#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <unordered_map>

#include "records/job_tree.h"

/// Fills a file's record from the file itself: name and folder, type, sizes, resolution, pages, colours and accounting
/// class. The record's page chooses the page to measure and is 0 afterwards. A missing file counts as 30 by 42 inches.
/// False for an empty path and a node without a record.
bool InitJobFileFromPath(const std::string& path, CJobFileDef& file);
/// Takes over from the file what differs from page to page: size, resolution and kind of print. The sheet stays.
void MeasurePage(CJobFileDef& page, const std::string& path);
/// The same for pages of one file, which is opened once for all of them.
void MeasurePages(std::span<_tagJobFileInfo* const> pages, const std::string& path);
void MeasurePages(std::span<const std::unique_ptr<CJobFileDef>> pages, const std::string& path);
/// Where stamp files want their stamps, each read once as long as this lives: many sheets mostly have the same one.
class StampRules {
public:
    struct Rule {
        int anchor;
        float offsetX, offsetY;  // inches
        std::string size;        // that its file tells: what is printed there differs from sheet to sheet
    };
    /// Null for a file that can't be read.
    const Rule* Find(const std::string& path) const;

private:
    mutable std::unordered_map<std::string, std::optional<Rule>> m_rules;
};
/// The anchor and offsets of a stamp file become its place on the sheet of that file. False for other files and for
/// those that can't be read: they stay where they are.
bool PlaceStamp(_tagJobFileInfo& stamp, const _tagJobFileInfo& sheetOf, const StampRules& rules = {});
/// The file that the record names.
std::string GetFilePath(const _tagJobFileInfo& record);
/// Where the drawing came from, also when the record names a copy of it in a queue, a package or an order.
std::string GetSourcePath(const _tagJobFileInfo& record);
/// False after InitJobFileFromPath when the path was too long for the record, which then names another file.
bool HasPath(const _tagJobFileInfo& record, const std::string& path);
