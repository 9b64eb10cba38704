/*
 * Builds small DWF packages on disk and loads them through the reader, so that a test can state a
 * drawing as strings and look at the page that comes out. A test fills Sheet and Resource, whose
 * data may come from Stream and Little, packs them with WritePackage and opens the path with
 * LoadedSheet. The Folder must live as long as its files are needed, since its destructor deletes
 * them.
 */
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "kits/dwf/w2d_writer.h"
#include "kits/zip.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "readers/dwf/dwf_file.h"

/// A folder for the files of one test.
struct Folder {
    std::string path = MakeTempFolder(PrivateTempFolder(), "dwf").Value();
    // Pass a Folder by reference: the destructor of a copy would delete the same folder early.
    ~Folder() { DeleteFolder(path); }
    std::string operator/(const std::string& name) const { return JoinPath({path, name}); }
};

struct Resource {
    std::string role, data;
    std::string transform = "1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1";  // empty: a plain resource
    std::string more = {};                                      // attributes
};
struct Sheet {
    std::string paper = "units='in' width='10' height='8' clip='0.5 0.25 9 7'";
    std::vector<Resource> resources = {};
    std::string properties = {};
};

/// Packs the sheets; the places in the archive count from its own start.
inline std::string WritePackage(const Folder& folder, const std::string& name, const std::vector<Sheet>& sheets) {
    std::string manifest = "<dwf:Manifest xmlns:dwf='DWF-Manifest:6.0'><dwf:Sections>";
    std::vector<std::pair<std::string, std::string>> files;
    for (size_t s = 0; s < sheets.size(); ++s) {
        const std::string section = "com.autodesk.dwf.ePlot_" + std::to_string(s);
        std::string page = "<ePlot:Page xmlns:ePlot='DWF-ePlot:1.2' name='Sheet'><ePlot:Paper " + sheets[s].paper +
                           "/><ePlot:Properties>" + sheets[s].properties + "</ePlot:Properties><ePlot:Resources>";
        for (const Resource& resource : sheets[s].resources) {
            // The number counts the files of the whole package, descriptors included: after a
            // first sheet with two resources, the second sheet begins at 3.
            const std::string file = section + "\\" + std::to_string(files.size());
            const std::string kind = resource.transform.empty() ? "Resource" : "GraphicResource";
            page += "<ePlot:" + kind + " role='" + resource.role + "' href='" + file + "' transform='" +
                    resource.transform + "' " + resource.more + "/>";
            files.emplace_back(file, resource.data);
        }
        files.emplace_back(section + "\\descriptor.xml", page + "</ePlot:Resources></ePlot:Page>");
        // files.back() must still be the descriptor of this sheet here.
        manifest += "<dwf:Section type='com.autodesk.dwf.ePlot' dwf:name='" + section +
                    "'><dwf:Toc><dwf:Resource dwf:role='descriptor' dwf:href='" + files.back().first +
                    "'/></dwf:Toc></dwf:Section>";
    }
    files.emplace_back("manifest.xml", manifest + "</dwf:Sections></dwf:Manifest>");

    const std::string zip = folder / "packed.zip", path = folder / name;
    ZipWriter writer(zip);
    for (size_t i = 0; i < files.size(); ++i) {
        const std::string file = folder / ("part" + std::to_string(i));
        EXPECT_TRUE(SaveWholeFile(file, files[i].second));
        EXPECT_TRUE(writer.AddFile(file, files[i].first));
    }
    // The archive is read back after Save has finished it. The header in front moves its bytes 12
    // places.
    EXPECT_TRUE(writer.Save());
    EXPECT_TRUE(SaveWholeFile(path, "(DWF V06.00)" + ReadWholeFile(zip).Value()));
    return path;
}

inline std::string Stream(const std::string& objects, const char* version = "06.00") {
    return std::string("(W2D V") + version + ")" + objects + "(EndOfDWF)\r\n";
}

/// A number in as many bytes, lowest first.
inline std::string Little(uint64_t value, size_t size) {
    // Little(0x1234, 2) gives 0x34, 0x12. The size may be 8 at most, as a wider shift of the value
    // is undefined.
    std::string bytes;
    for (size_t i = 0; i < size; ++i) bytes += static_cast<char>(value >> 8 * i);
    return bytes;
}

struct LoadedSheet {
    explicit LoadedSheet(const std::string& path, int page = 0, int options = 0) {
        params.page = page;
        params.options = options;
        loaded = file.LoadFile(path, params);
    }
    // Dereferences the page without a test, so check loaded first.
    const _tagPlotPage& Page() const { return *file.Plot().GetPage(0); }
    CDwfFile file;
    loadParamBlk_t params;
    bool loaded = false;
};
