#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "kits/page_joining.h"

/// A font that travels with a sheet, as an embedded-font stream.
struct DwfFont {
    std::string faceName, data;
};

/// A sheet and its one drawing, whose units are plot units; the paper's upper left corner is the drawing's origin.
struct DwfSheetToWrite {
    std::string title;
    std::string name;                // of the file, without folder and extension
    double width = 0, height = 0;    // inches
    std::vector<DwfFont> fonts;
    using Sink = std::function<Status(std::string_view bytes)>;
    std::function<Status(const Sink& sink)> writeDrawing;  // gives the bytes of the W2D stream
};

/// Writes a package of version 06.00. It takes the place of an older file in Finish; dropping the writer earlier leaves
/// what was there.
class DwfPackageWriter {
public:
    static Result<std::unique_ptr<DwfPackageWriter>> Create(const std::string& path);
    ~DwfPackageWriter();
    DwfPackageWriter(const DwfPackageWriter&) = delete;
    DwfPackageWriter& operator=(const DwfPackageWriter&) = delete;

    Status AddSheet(const DwfSheetToWrite& sheet);
    /// All sheets of a package that this class wrote; their drawings are copied unread. With a title they are called
    /// so.
    Status AddPackage(const std::string& path, const std::string& title = {});
    Status Finish();

private:
    DwfPackageWriter();
    struct State;
    std::unique_ptr<State> m_state;
};

/// One package with the sheets of all parts, in their order. Without a title they keep theirs. The result may take the
/// place of a part.
Status MergeDwfFiles(const std::vector<TitledFile>& parts, const std::string& path);
