#include "jobs/version1_import.h"

#include <algorithm>
#include <limits>

#include "core/settings.h"
#include "core/strings.h"
#include "jobs/job_paths.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

int IntFromText(const std::string& text) {
    return ToInt(text);
}

int16_t ShortFromText(const std::string& text) {
    return static_cast<int16_t>(std::clamp<int>(IntFromText(text), std::numeric_limits<int16_t>::min(),
                                                std::numeric_limits<int16_t>::max()));
}

float FloatFromText(const std::string& text) {
    return static_cast<float>(ToNumber(text));
}

/// The fields of one FILE element.
void FillFile(const XMLUtil& document, XmlNode node, const std::string& folder, _tagJobFileInfo& file) {
    const auto text = [&](const char* element) { return document.GetNodeText(node, element); };
    file.setting808 = 2;
    file.fileType = kFileTiff;

    file.enabled = IntFromText(text("ENABLED"));
    const std::string name = FileNameFromJob(text("FILENAME"));
    WriteField(file.name, name);
    WriteField(file.sourceName, name);
    std::string path = ToNativePath(text("FILEPATH"));
    if (path.empty() || !FileExists(path)) path = path.empty() ? folder : JoinPath({folder, path});
    WritePathField(file.folder, path);
    WritePathField(file.sourceFolder, path);
    file.copies = ShortFromText(text("COPIES"));
    WritePathField(file.penSet, ToNativePath(text("PENSETFILEPATH")));
    file.rotation = ShortFromText(text("ROTATION"));
    file.mirror = IntFromText(text("ISMIRROR"));
    file.media = IntFromText(text("MEDIA"));
    file.zoom = ShortFromText(text("ZOOM"));
    file.placement = IntFromText(text("ISSHIFTAUTOMATIC")) ? IntFromText(text("SHIFTING")) : kJobPlaceByOffset;
    // ISSHIFTCUSTOM with SHIFTUPDOWN and SHIFTLEFTRIGHT never counts: these two stand behind them.
    file.shiftX = FloatFromText(text("SHIFTX"));
    file.shiftY = FloatFromText(text("SHIFTY"));
    WriteField(file.drawingSize, text("DRAWINGSIZEX") + "x" + text("DRAWINGSIZEY"));
    WriteField(file.paperSize, text("PAPERSIZEX") + "x" + text("PAPERSIZEY"));
    file.negative = IntFromText(text("INVERTPAPER"));
}

}  // namespace

bool CDVTFileEncryptor::DecryptFileA(const std::string&, const std::string& input, const std::string&,
                                     std::string& error) {
    error = GetFilePart(input, FilePart::Name) + ": reading enciphered job tickets of version 1.0 is not available.";
    return false;
}

std::string Version1Key() {
    const std::string own = CSettingsManager().GetVersion1JobKey();
    return own.empty() ? "D62E18C5-2B93-4C0D-B7F1-05E3AD9C26B8" : own;
}

Status ImportVersion1Job(const std::string& path, CJobTicketArchiveSave& writer, bool needsFiles) {
    XMLUtil document;
    if (!document.LoadEncrypted(path)) return Error{document.LastError()};
    if (!document.Parsed()) return Error{GetFilePart(path, FilePart::Name) + " is damaged."};
    if (needsFiles && !document.SelectSingleNode({}, "//JOB/FILES/FILE"))
        return Error{GetFilePart(path, FilePart::Name) + ": the older job ticket holds no files."};
    return ImportVersion1Document(document, FolderOfFile(path), writer);
}

Status ImportVersion1Document(const XMLUtil& document, const std::string& folder, CJobTicketArchiveSave& writer) {
    if (!document.SelectSingleNode({}, "/JOB")) return Error{"The older job ticket holds no job."};
    const std::vector<XmlNode> files = document.SelectNodes({}, "//JOB/FILES/FILE");
    if (files.size() > static_cast<size_t>(std::numeric_limits<int16_t>::max()))
        return Error{"The older job ticket holds too many files."};

    _tagJobArchiveHeader header;
    header.fileCount = static_cast<int16_t>(files.size());
    _tagJobSettings settings;
    bool written = writer.WriteJobInfo(header, _tagJobAppInfo(), _tagAddressInfo(), settings);
    for (size_t i = 0; written && i < files.size(); ++i) {
        const auto file = CreateJobFileDef("1.0");
        FillFile(document, files[i], folder, *file->record);
        written = writer.WriteFile(*file);
    }
    if (!written || !writer.Close()) return Error{writer.LastError()};
    return {};
}

Status ConvertOlderJobTicket(std::string& path, bool overwrite) {
    // The only copy of a job is never replaced by an empty one.
    const std::string target = overwrite ? path : JoinPath({PrivateTempFolder(), "~convtmp12.pjt"});
    CJobTicketArchiveSave writer(target);
    if (Status done = ImportVersion1Job(path, writer, overwrite); !done) return done;
    path = target;
    return {};
}
