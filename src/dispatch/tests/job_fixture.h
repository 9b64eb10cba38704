/*
 * Gives dispatch tests real files to send and short texts to compare. Names are relative to a
 * temporary folder that belongs to one test; the Save helpers write drawings of known size there,
 * JobOf turns their paths into a dispatch item, and NamesIn and SizeInInches describe what came
 * out.
 */
#pragma once

#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <string>

#include "dispatch/tests/fake_steps.h"
#include "jobs/file_record.h"
#include "kits/pictures.h"
#include "kits/tiff_writer.h"

/// Real files of a job, in a folder of the test.
class JobFiles : public testing::Test {
protected:
    std::string Path(const std::string& name) const { return JoinPath({m_folder.path().toStdString(), name}); }
    std::string Folder(const std::string& name) const {
        std::filesystem::create_directories(Path(name));
        return Path(name);
    }
    std::string Save(const std::string& name, const std::string& bytes) const {
        std::filesystem::create_directories(GetFilePart(Path(name), FilePart::Folder));
        EXPECT_TRUE(SaveWholeFile(Path(name), bytes));
        return Path(name);
    }
    /// A frame of 4 x 2 inches.
    std::string SavePlot(const std::string& name) const {
        // PS counts 1016 units to the inch, so 4064,2032 gives 4 x 2.
        return Save(name, "\x1B%0BINSP1PW0.05PS4064,2032PU0,0PD4064,0PD4064,2032PD0,2032PD0,0PUSP0PG;");
    }
    /// Pages of 2 x 1, 2 x 2, 2 x 3 ... inches.
    std::string SavePdf(const std::string& name, int pages) const {
        std::string kids, objects;
        for (int i = 0; i < pages; ++i) {
            // Objects 1 and 2 are the catalog and the page list, so page i is object 2i + 3 and
            // its contents 2i + 4. Three pages use 3 to 8, which makes Size 9.
            kids += Format("%d 0 R ", i * 2 + 3);
            objects +=
                Format("%d 0 obj\n<</Type /Page /Parent 2 0 R /MediaBox [0 0 144 %d] /Contents %d 0 R>>\nendobj\n",
                       i * 2 + 3, 72 * (i + 1), i * 2 + 4);
            objects += Format("%d 0 obj\n<</Length 14>>\nstream\n0 0 36 36 re f\nendstream\nendobj\n", i * 2 + 4);
        }
        // No cross-reference table is written, so a reader has to find the objects by scanning the
        // file.
        return Save(
            name, "%PDF-1.4\n1 0 obj\n<</Type /Catalog /Pages 2 0 R>>\nendobj\n2 0 obj\n<</Type /Pages /Kids [" + kids +
                      Format("] /Count %d>>\nendobj\n", pages) + objects +
                      Format("trailer <</Size %d /Root 1 0 R>>\n%%%%EOF\n", pages * 2 + 3));
    }
    /// Black, 2 x 1 inches.
    std::string SaveScan(const std::string& name, uint32_t dpi = 200) const {
        Folder(".");
        auto tiff = std::move(TiffWriter::Create(Path(name), {.width = 400, .height = 200, .compression = 1, .dpi = dpi,
                                                              .rowsPerStrip = 1}).Value());
        // A row of 400 one-bit dots takes 50 bytes, and each strip holds one row. At another dpi
        // than 200 the inches change with it.
        for (int y = 0; y < 200; ++y) EXPECT_TRUE(tiff->WriteStrip(std::vector<uint8_t>(50, 0xFF)));
        EXPECT_TRUE(tiff->Finish());
        return Path(name);
    }

    /// As the editor adds them.
    std::unique_ptr<CDispatchInfo> JobOf(DispatchKind kind, const CDeviceInfo* device,
                                         const std::vector<std::string>& paths) const {
        JobFileList files;
        for (const std::string& path : paths) {
            files.push_back(CreateJobFileDef("1.0"));
            EXPECT_TRUE(InitJobFileFromPath(path, *files.back()));
        }
        _tagJobSettings settings;
        WriteField(settings.jobName, "Harbour");
        return std::make_unique<CDispatchInfo>(kind, device, settings, files);
    }

    static std::string NamesIn(const std::string& folder) {
        // Sorted, since a directory is listed in no fixed order.
        std::set<std::string> names;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
            if (!entry.is_directory()) names.insert(std::filesystem::relative(entry, folder).string());
        std::string all;
        for (const std::string& name : names) all += (all.empty() ? "" : " ") + name;
        return all;
    }
    // A picture that can't be opened yields its error text, which then shows up in the failed
    // comparison. The default scan gives 2x1@200; fractions of an inch are rounded away.
    static std::string SizeInInches(const std::string& path) {
        auto picture = PictureReader::Open(path);
        if (!picture) return picture.Failure().text;
        const PictureInfo& info = picture.Value()->Info();
        return Format("%.0fx%.0f@%.0f", info.width / info.xDpi, info.height / info.yDpi, info.xDpi);
    }

    QTemporaryDir m_folder;
};
