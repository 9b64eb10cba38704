#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "kits/dwf/w2d_source.h"
#include "kits/zip.h"

// A DWF package: 12 bytes, then a zip archive with sheets as XML descriptions and the files that these name.

/// What the first 12 bytes say a file is.
enum class DwfKind {
    Package,     // of version 06.00 and later
    Stream,      // a W2D drawing of the same versions without a package
    OldDrawing,  // DWF before 06.00
    OtherZip,
    Unknown,
};
DwfKind ClassifyDwf(const std::string& path);

struct DwfResource {
    std::string role, href, objectId;
    std::string canonicalName, logfontName;  // of a font
    bool graphic = false;  // can have a transform
    std::vector<double> transform;  // to paper units, at most 16 numbers, rows first
};

struct DwfPaper {
    bool inches = true;  // else millimetres
    double width = 0, height = 0;
    std::array<uint8_t, 3> colour{255, 255, 255};
    std::optional<std::array<double, 4>> clip;  // left, bottom, right, top of the printable area
};

/// The maker that packages of DwfPackageWriter name.
inline constexpr char kDwfWriter[] = "Tessavon";

struct DwfSheet {
    std::string name;
    std::optional<DwfPaper> paper;
    bool fromOldDrawing = false;
    bool isOurs = false;  // made by DwfPackageWriter: the paper is the sheet on which it was laid out
    std::vector<DwfResource> resources;
};

class DwfPackage {
public:
    static Result<std::unique_ptr<DwfPackage>> Open(const std::string& path, const std::string& password = {});

    int SheetCount() const { return static_cast<int>(m_sheets.size()); }
    /// Fails for a sheet that isn't there and for a damaged description.
    Result<DwfSheet> ReadSheet(int index) const;

    /// The unpacked bytes of a file in the package, as they are asked for.
    Result<ByteStream> OpenFile(const std::string& href) const;
    /// A file as it is packed, for another package.
    Result<PackedZipEntry> OpenPacked(const std::string& href) const;
    /// The size of all files of the sheet, unpacked.
    uint64_t SizeOf(const DwfSheet& sheet) const;
    Result<std::string> ReadFile(const std::string& href, uint64_t mostBytes = uint64_t{256} << 20) const;

private:
    DwfPackage() = default;
    std::optional<size_t> Find(const std::string& href) const;
    std::unique_ptr<ZipReader> m_zip;
    std::string m_path;
    std::vector<std::string> m_sheets;  // their descriptions
};
