#include "dispatch/smart_stream.h"

#include <algorithm>
#include <cstdio>

#include "core/settings.h"
#include "dispatch/cancel_watch.h"
#include "dispatch/file_conversion.h"
#include "jobs/xml_util.h"
#include "kits/pdf.h"
#include "platform/files.h"
#include "platform/identity.h"
#include "platform/ini.h"
#include "platform/log_file.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "platform/rights.h"
#include "platform/text.h"
#include "records/job_values.h"
#include "render/convert/sheet_geometry.h"

namespace {

constexpr char kGreys[] = "sRGB_Grayscale.icc", kColors[] = "sRGB_Color_Space_Profile.icm",
               kInks[] = "CoatedFOGRA39.icc";

constexpr std::chrono::minutes kEngineStep(1), kEnginePage(60);

std::string Millimetres(double inches) { return Format("%.2f", inches * 25.4); }

std::string DoublePercents(std::string text) {
    for (size_t at = text.find('%'); at != text.npos; at = text.find('%', at + 3)) text.replace(at, 1, "%25");
    return text;
}

const char* ResolutionName(int dpi) {
    switch (dpi) {
        case 100: return "RES_72";
        case 200: return "RES_200";
        case 600:
        case 720: return "RES_600";
        case 1200: return "RES_1200";
        default: return "RES_300";
    }
}

/// The colour spaces and the intent of a coloured file, from the job's colour set.
struct Spaces {
    std::string rgb, cmyk, intent;
};
Spaces ReadSpaces(const _tagJobSettings& settings, const _tagJobFileInfo& record) {
    constexpr size_t kLongest = 261;
    static constexpr const char* kIntents[] = {"PERCEPTUAL", "RELATIVE_COLORIMETRIC", "ABSOLUTE_COLORIMETRIC",
                                               "SATURATION"};
    const std::string set = GetColorSetPath(&settings, nullptr), section = ReadField(record.fileId);
    const std::string profile = ReadIniString(set, section, "InputProfile", "", kLongest);
    const int intent = ToInt(ReadIniString(set, section, "Intent", "", kLongest));
    Spaces spaces{profile, profile, kIntents[intent >= 0 && intent <= 3 ? intent : 0]};
    if (SameNoCase(profile, "sRGB") || SameNoCase(profile, "AdobeRGB")) spaces = {kColors, "", spaces.intent};
    else if (SameNoCase(profile, "CMYK")) spaces = {"", kInks, spaces.intent};
    return spaces;
}

/// One element of the ticket; each setting is an element with its value, lengths have theirs in millimetres.
class Group {
public:
    Group(XMLUtil& xml, XmlNode node) : m_xml(xml), m_node(node) {}
    Group Add(const char* name) const { return {m_xml, m_xml.AppendChildElement(m_node, name)}; }
    const Group& Set(const char* name, const std::string& value) const { return Put(name, "value", value); }
    const Group& SetLength(const char* name, const std::string& millimetres) const {
        return Put(name, "valueMM", millimetres);
    }

private:
    const Group& Put(const char* name, const char* attribute, const std::string& value) const {
        m_xml.SetAttribute(m_xml.AppendChildElement(m_node, name), attribute, value);
        return *this;
    }
    XMLUtil& m_xml;
    XmlNode m_node;
};

}  // namespace

bool HasSmartStreamEngine() { return FileExists(CSettingsManager().GetRipShell()); }

Status RunSmartStreamEngine(const std::string& ticketPath, const std::string& renderedPath,
                            const std::shared_ptr<WaitEvent>& cancel) {
    const std::string program = CSettingsManager().GetRipShell(), folder = GetFilePart(ticketPath, FilePart::Folder);
    if (!FileExists(program)) return Error{"The HP SmartStream engine is not available."};
    if (Status safe = IsSafeToRun(program); !safe) return safe;
    const auto run = [&](std::vector<std::string> arguments, const std::shared_ptr<WaitEvent>& end,
                         std::chrono::minutes limit) {
        ProcessRequest request;
        request.arguments = std::move(arguments);
        request.arguments.insert(request.arguments.begin(), program);
        request.cancel = end;
        request.timeLimit = limit;
        request.endsWithCaller = true;
        const auto code = RunToEnd(request);
        return !code               ? Status(code.Failure())
               : code.Value() == 0 ? Status()
                                   : Error{Format("%s ended with code %d.", program.c_str(), code.Value())};
    };
    Status done = run({"--init=" + folder}, cancel, kEngineStep);
    if (done) done = run({"--preview=" + renderedPath, "--jobticket=" + ticketPath}, cancel, kEnginePage);
    // Also after a cancel.
    if (const Status ended = run({"--shutdown=" + folder}, nullptr, kEngineStep); !ended)
        TraceLog("%s", ended.Failure().text.c_str());
    return done;
}

void SplitSizeText(const std::string& text, float& width, float& height) {
    const size_t cross = std::min(text.find_first_of("xX"), text.size());
    const auto number = [](std::string part) {
        std::erase_if(part, [](char c) { return c != '.' && (c < '0' || c > '9'); });
        return static_cast<float>(ToNumber(part));
    };
    width = number(text.substr(0, cross));
    height = number(text.substr(cross));
}

SmartStreamPlace PlaceForSmartStream(const _tagJobFileInfo& record, double pageWidth, double pageLength) {
    const double scale = GetZoomPercent(record.zoom, record.zoomFraction) / 100.0;
    const double x = record.cropX, y = record.cropY, w = record.cropWidth, h = record.cropHeight;
    const int rotation = record.rotation;
    const bool turned = rotation == 90 || rotation == 270;
    const double width = turned ? pageLength : pageWidth, length = turned ? pageWidth : pageLength;
    float sheetWidth = 0, sheetLength = 0;
    SplitSizeText(ReadField(record.paperSize), sheetWidth, sheetLength);
    const SheetSize offset = ComputeAnchorOffset(
        record, {static_cast<float>(width * scale), static_cast<float>(length * scale)}, {sheetWidth, sheetLength});
    const double px = offset.width, py = offset.height, sx = record.shiftX, sy = record.shiftY;

    SmartStreamPlace place{px, py, {}};
    if (rotation != 0 && rotation != 90 && rotation != 180 && rotation != 270) return place;
    double left = x, top = y;
    if (w == 0) {
        place.y = py + scale * length - sheetLength;
    } else {
        const bool fromRight = rotation == 90 || rotation == 180, fromBottom = rotation == 180 || rotation == 270;
        left = (fromRight ? scale * width - (scale * x + scale * w) + sx : scale * x - sx) / scale;
        top = (fromBottom ? scale * length - (scale * y - py + scale * h) : scale * y - py) / scale;
        place.x = x * scale;
        place.y = rotation == 180   ? scale * length + py - scale * top - sheetLength
                  : rotation == 270 ? (y + h) * scale - sheetLength
                                    : (top + h) * scale - sheetLength + sy;
    }
    place.crop = {left, top, w == 0 ? width : left + w, h == 0 ? length : top + h};
    return place;
}

Status CreateHPSmartStreamJobTicket(const CJobFileDef& file, const CDispatchInfo& item, const std::string& sourcePath,
                                    const std::string& ticketPath) {
    const _tagJobFileInfo& record = *file.record;
    const auto pdf = PdfDocument::Open(sourcePath);
    if (!pdf) return pdf.Failure();
    const auto page = pdf.Value()->Page(record.page);
    if (!page) return page.Failure();
    if (!(GetZoomPercent(record.zoom, record.zoomFraction) > 0)) return Error{"the zoom is 0."};
    const SmartStreamPlace place = PlaceForSmartStream(record, page.Value().width, page.Value().height);
    float sheetWidth = 0, sheetLength = 0;
    SplitSizeText(ReadField(record.paperSize), sheetWidth, sheetLength);
    const bool color = record.colorMode == kJobColorColor;
    const char* const mode = color ? "COLOR" : "GRAYSCALE";
    const std::string resolution = ResolutionName(item.target.resolution);

    XMLUtil xml;
    const XmlNode root = xml.CreateElement("HPSmartStreamJob");
    const Group job(xml, root);
    job.Add("JobSettings").Set("JobName", NewUuid() + "_JOB_TICKET").Set("JobCollate", "OFF").Set("JobCopies", "1");
    const Group processes = job.Add("Processes");
    processes.Add("LinkRIPSettings")
        .Set("DefaultBlackPointCompensation", "false")
        .Set("OverrideRenderIntentAndBPC", "false")
        .Set("DefaultCMYKInputSpace", kInks)
        .Set("DefaultGrayInputSpace", "AdobeGray20.icm")
        .Set("DefaultRGBInputSpace", kColors)
        .Set("DefaultRenderIntent", "PERCEPTUAL")
        .Set("EnableOutputIntent", "false")
        .Set("PantoneEmulation", "false");
    processes.Add("PrintSettings").Set("PrinterModel", "CZ309A");
    processes.Add("SaveSettings")
        .Set("MaxFileSize", "-1")
        .Set("MultipageFile", "true")
        .Set("OutputFilePath", ticketPath)
        .Set("TIFFBackEndCompression", "TIFF_COMPRESSION_PACKBITS");
    processes.Add("SurfaceRIPSettings").Set("RenderMode", "COLOR");
    processes.Add("PreviewSettings").Set("RenderMode", mode).Set("RenderingResolution", resolution);

    const Group surface = job.Add("Surfaces").Add("Surface");
    const Group sheet = surface.Add("SurfaceSettings");
    sheet.Set("sAvoidClipping", "BOOLEAN_FALSE")
        .SetLength("Width", Millimetres(sheetWidth))
        .SetLength("Length", Millimetres(sheetLength));
    for (const char* name : {"TopMargin", "BottomMargin", "LeftMargin", "RightMargin", "CropMarks"})
        sheet.SetLength(name, "0");
    sheet.Set("OutputColorSpace", record.colorMode == kJobColorBlackWhite ? kGreys : kColors);
    surface.Add("SurfaceRIPSettings").Set("RenderingResolution", resolution).Set("RenderMode", "COLOR");
    surface.Add("SurfacePrintSettings").Set("RenderMode", mode);

    const Group link = surface.Add("Links").Add("Link");
    link.Set("surfaceIdx", "0").Set("docIdx", "0").Set("pageIdx", std::to_string(record.page));
    const Group rip = link.Add("LinkRIPSettings");
    const std::string scale = Format("%.4f", GetZoomPercent(record.zoom, record.zoomFraction) / 100.0);
    rip.Set("Mirror", record.mirror ? "ON" : "OFF")
        .Set("Rotation", place.crop ? Format("ROT_%d", record.rotation) : "")
        .Set("ScaleFactorWidth", scale)
        .Set("ScaleFactorLength", scale)
        .SetLength("Shift", Millimetres(place.x) + ", " + Millimetres(place.y));
    if (place.crop) {
        auto [left, top, right, bottom] = *place.crop;
        if (record.rotation == 90 || record.rotation == 270) std::swap(left, top), std::swap(right, bottom);
        rip.SetLength("CropBox", Millimetres(left) + ", " + Millimetres(top) + ", " + Millimetres(right) + ", " +
                                     Millimetres(bottom));
    }
    if (color) {
        const Spaces spaces = ReadSpaces(item.settings, record);
        if (!spaces.rgb.empty()) rip.Set("DefaultRGBInputSpace", spaces.rgb);
        if (!spaces.cmyk.empty()) rip.Set("DefaultCMYKInputSpace", spaces.cmyk);
        rip.Set("DefaultRenderIntent", spaces.intent);
    }

    job.Add("Documents")
        .Add("Document")
        .Set("docIdx", "0")
        .Add("DocumentSettings")
        .Set("OriginalDocumentFileName", DoublePercents(GetFilePart(sourcePath, FilePart::Name)))
        .Set("OriginalDocumentPath", DoublePercents(sourcePath))
        .Set("Password", "");
    return SaveWholeFile(ticketPath, XMLUtil::Markup(root));
}

Status HPSmartStreamPDFProcessor(const CJobFileDef& file, const CDispatchInfo& item, const std::string& sourcePath,
                                 const std::string& outputPath, const std::string& workFolder,
                                 const SmartStreamEngine& engine) {
    if (!IsPdf(*file.record)) return Error{sourcePath + ": the HP SmartStream engine takes PDF files only."};
    const auto folder = MakeTempFolder(workFolder, "smartstream");
    if (!folder) return folder.Failure();
    std::string name = GetFilePart(sourcePath, FilePart::BareName);
    std::erase(name, '%');
    const std::string ticket = JoinPath({folder.Value(), name + ".xml"}),
                      rendered = JoinPath({folder.Value(), name + ".pdf"});
    Status done = CreateHPSmartStreamJobTicket(file, item, sourcePath, ticket);
    const CancelWatch cancel(item);
    if (done) done = engine(ticket, rendered, cancel.event);
    if (done)
        if (const auto file = ReplacingFile::Extend(rendered)) done = file.Value()->Commit();  // brings it to the disk
    if (done && std::rename(rendered.c_str(), outputPath.c_str()) != 0)
        done = Error{"the HP SmartStream engine made no file."};
    DeleteFolder(folder.Value());
    return done ? done : Error{sourcePath + ": " + done.Failure().text};
}
