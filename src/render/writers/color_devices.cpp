#include <cmath>

#include "platform/files.h"
#include "platform/module.h"
#include "platform/parallel.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "render/modules/hpdrlgl/hpdrlgl.h"
#include "render/modules/rasterband/rasterband.h"
#include "render/writers/color_writers.h"
#include "render/writers/rgb_rows.h"

namespace {

constexpr char kJobName[] = "Dravik Job";

std::string ModuleFor(const ColorJob& job, const char* usual) { return job.module.empty() ? usual : job.module; }

class CpcaWriter : public ColorSheetWriter {
public:
    explicit CpcaWriter(const ColorJob& job) : m_job(job) {}
    ~CpcaWriter() override { Abandon(); }

    Status StartSheet(const ColorSheet& sheet) override {
        m_notice.clear();
        m_colours = std::make_unique<RgbRows>(sheet.settings, m_notice);
        if (m_converter) return Check(m_converter->ReStart(), "starting a page");
        auto module = Module::Load(ModuleFor(m_job, "rasterband.dll"));
        if (!module) return module.Failure();
        auto* const get = module.Value()->Find<decltype(GetCPCAConverterInstance)>("GetCPCAConverterInstance");
        m_converter = get ? get() : nullptr;
        if (!m_converter) return Error{module.Value()->Path() + ": this module makes no print data."};
        m_module = std::move(module.Value());

        const int quality = sheet.settings.quality;
        tagBMPToCPCAParams params;
        params.resolution = sheet.dpi;
        params.outputPath = m_path = sheet.path;
        params.pageWidth = static_cast<float>(sheet.size.cx) / static_cast<float>(sheet.dpi);
        params.pageLength = static_cast<float>(sheet.size.cy) / static_cast<float>(sheet.dpi);
        params.colorTableFolder =
            JoinPath({ExecutableFolder(), "color/canonipf/data/L500XLUT/rgb_8bit_L500_1/iPF700/"});
        params.mediaId = sheet.settings.mediaId;
        params.quality = quality == 2 || quality == 5 ? 2 : quality == 3 || quality == 6 ? 3 : 1;
        const Status ready = Check(m_converter->Init(&params), "describing the job");
        return ready ? Check(m_converter->Start(), "starting the job") : ready;
    }
    Status WriteBand(DeviceBitmap& band) override {
        // It wants the rows one below the other.
        const size_t stride = band.Stride();
        std::vector<uint8_t> rows(stride * static_cast<size_t>(band.Height()));
        ForEachOnThreads(band.Height(), [&](int y) {
            m_colours->Prepare(band.Row(y), static_cast<size_t>(band.Width()));
            std::copy_n(band.Row(y), stride, &rows[stride * static_cast<size_t>(y)]);
        });
        return Check(m_converter->AddBand(band.Width(), band.Height(), rows.data(), 0), "printing");
    }
    Status EndSheet() override { return {}; }
    Status EndDeviceRasterJob() override {
        if (!m_converter) return {};
        const Status ended = Check(m_converter->End(), "ending the job");
        m_converter = nullptr;
        m_module.reset();
        return ended;
    }

private:
    Status Check(int result, const char* step) {
        if (result == 0) return {};
        Abandon();
        return Error{Format("%s: %s failed; the printer's module gives the code %d.", m_path.c_str(), step, result)};
    }
    void Abandon() {
        if (!m_converter) return;
        m_converter->End();
        m_converter = nullptr;
        m_module.reset();
        std::remove(m_path.c_str());
    }

    const ColorJob m_job;
    std::string m_path;  // of the whole job
    std::unique_ptr<RgbRows> m_colours;
    std::unique_ptr<Module> m_module;
    CConvertBMPToCPCA* m_converter = nullptr;
};

/// Takes the data of the printer's module.
struct PrinterChannel {
    std::unique_ptr<ReplacingFile> file;
    Status written;

    static int Receive(const void* data, int length, void* channel) {
        auto& self = *static_cast<PrinterChannel*>(channel);
        if (length > 0 && data && self.written)
            self.written = self.file->Write({static_cast<const char*>(data), static_cast<size_t>(length)});
        return self.written ? 1 : 0;
    }
};

std::string OneOf(int number, std::initializer_list<const char*> names, const char* other) {
    return number >= 1 && number <= static_cast<int>(names.size()) ? names.begin()[number - 1] : other;
}

/// The optional parts are those that the printer knows.
std::string DescribeJob(const ColorJob& job, const _tagColorPrintSettings& settings, const char* model,
                        const HPDRLGL_PrinterInfo& printer, PrinterChannel& channel) {
    const auto known = [&](uint32_t flag, const std::string& part) {
        return (printer.flags & flag) != 0 ? part : std::string();
    };
    using Info = HPDRLGL_PrinterInfo;
    const std::string media = settings.mediaId < 1 ? "<MediaTypeId>Plain Paper</MediaTypeId>"
                                                   : Format("<MediaTypeId builtinUniqueId=\"%d\">%s</MediaTypeId>",
                                                            settings.mediaId, EscapeXml(settings.mediaName).c_str());
    const std::string first(printer.sources[0], strnlen(printer.sources[0], sizeof printer.sources[0]));
    const std::string source = OneOf(job.roll, {"Roll1", "Roll2"}, first.c_str());
    const std::string quality =
        OneOf(settings.quality,
              {"Production_CAD", "Normal_CAD", "Best_CAD", "Production_Graphics", "Normal_Graphics", "Best_Graphics"},
              "Production_Graphics");
    return "<?xml version=\"1.0\" encoding=\"UTF-8\" ?><JobInfo>" + known(Info::kCopies, "<Copies>1</Copies>") +
           "<PrinterModel>" + model + "</PrinterModel><JobTitle>" + EscapeXml(job.name.empty() ? kJobName : job.name) +
           "</JobTitle>" +
           Format("<PrinterDataProcCallback address=\"%p\" userData=\"%p\"/>",
                  reinterpret_cast<void*>(&PrinterChannel::Receive), static_cast<void*>(&channel)) +
           "<MediaSource>" + EscapeXml(source) +
           "</MediaSource><MarginType method=\"Included\">Normal</MarginType>"
           "<PrintMode type=\"Standard\">" +
           known(Info::kMediaType, media) + "<Quality>" + quality + "</Quality>" +
           known(Info::kExtraPasses, "<ExtraPasses>Off</ExtraPasses>") +
           known(Info::kGlossEnhancer, "<GlossEnhancer>Off</GlossEnhancer>") +
           known(Info::kEconoMode, "<EconoMode>Off</EconoMode>") +
           ((printer.moreFlags & 1) != 0 ? "<ExtendedPM></ExtendedPM>" : "") + "</PrintMode></JobInfo>";
}

class DesignJetWriter : public ColorSheetWriter {
public:
    explicit DesignJetWriter(const ColorJob& job) : m_description(job) {}
    ~DesignJetWriter() override { Abandon(); }

    Status StartSheet(const ColorSheet& sheet) override {
        m_notice.clear();
        m_colours = std::make_unique<RgbRows>(sheet.settings, m_notice);
        if (!m_job)
            if (const Status started = StartJob(sheet); !started) return started;
        const auto units = [&](int pixels) { return static_cast<long>(9600.0 * pixels / sheet.dpi); };
        const std::string page = Format(
            "<?xml version=\"1.0\" encoding=\"UTF-8\" ?><PageInfo><Width>%ld</Width><Height>%ld</Height></PageInfo>",
            units(sheet.size.cx), units(sheet.size.cy));
        if (const Status done = Check(m_calls.pageStart(m_job, page.c_str()), "starting a page"); !done) return done;
        const int resolution = std::max(sheet.dpi / 150 * 150, 150);
        const std::string format = Format(
            "<?xml version=\"1.0\" encoding=\"UTF-8\" ?><RasterFormat alignment=\"1\"><Plane order=\"0\" hres=\"%d\" "
            "vres=\"%d\" layout=\"RRRRRRRRGGGGGGGGBBBBBBBB\"/></RasterFormat>",
            resolution, resolution);
        const auto [width, height] = sheet.size;
        return Check(m_calls.rasterStart(m_job, format.c_str(), 0, 0, 0, width, height, width, height),
                     "starting a picture");
    }
    Status WriteBand(DeviceBitmap& band) override {
        ForEachOnThreads(band.Height(),
                         [&](int y) { m_colours->Prepare(band.Row(y), static_cast<size_t>(band.Width())); });
        for (int y = 0; y < band.Height(); ++y)
            if (const Status done = Check(m_calls.rasterRow(m_job, band.Row(y)), "printing"); !done) return done;
        return {};
    }
    Status EndSheet() override {
        const Status done = Check(m_calls.rasterEnd(m_job), "ending a picture");
        return done ? Check(m_calls.pageEnd(m_job), "ending a page") : done;
    }
    Status EndDeviceRasterJob() override {
        if (!m_job) return {};
        const int result = m_calls.jobEnd(std::exchange(m_job, nullptr));
        if (const Status ended = Check(result, "ending the job"); !ended) return ended;
        const Status placed = m_channel.file->Commit();
        m_channel.file.reset();
        return placed;
    }

private:
    struct Calls {
        decltype(HPDRLGL_QueryPrinterInfo)* queryPrinterInfo;
        decltype(HPDRLGL_JobStart)* jobStart;
        decltype(HPDRLGL_PageStart)* pageStart;
        decltype(HPDRLGL_RasterStart)* rasterStart;
        decltype(HPDRLGL_RasterRow)* rasterRow;
        decltype(HPDRLGL_RasterEnd)* rasterEnd;
        decltype(HPDRLGL_PageEnd)* pageEnd;
        decltype(HPDRLGL_JobEnd)* jobEnd;
    };

    Status StartJob(const ColorSheet& sheet) {
        static constexpr char kModel[] = "HP DesignJet 4500";
        if (!m_module) {
            auto loaded = Module::Load(ModuleFor(m_description, "HPDRLGL.dll"));
            if (!loaded) return loaded.Failure();
            bool complete = true;
            const auto bind = [&]<class Call>(Call*& call, const char* name) {
                complete &= (call = loaded.Value()->template Find<Call>(name)) != nullptr;
            };
            bind(m_calls.queryPrinterInfo, "HPDRLGL_QueryPrinterInfo");
            bind(m_calls.jobStart, "HPDRLGL_JobStart");
            bind(m_calls.pageStart, "HPDRLGL_PageStart");
            bind(m_calls.rasterStart, "HPDRLGL_RasterStart");
            bind(m_calls.rasterRow, "HPDRLGL_RasterRow");
            bind(m_calls.rasterEnd, "HPDRLGL_RasterEnd");
            bind(m_calls.pageEnd, "HPDRLGL_PageEnd");
            bind(m_calls.jobEnd, "HPDRLGL_JobEnd");
            if (!complete) return Error{loaded.Value()->Path() + ": this module makes no print data."};
            m_module = std::move(loaded.Value());
        }
        m_path = sheet.path;
        auto file = ReplacingFile::Create(m_path);
        if (!file) return file.Failure();
        m_channel = {std::move(file.Value()), {}};
        HPDRLGL_PrinterInfo printer;
        if (const Status known =
                Check(m_calls.queryPrinterInfo(kModel, &printer, 0), "asking for the printer's abilities");
            !known)
            return known;
        const std::string text = DescribeJob(m_description, sheet.settings, kModel, printer, m_channel);
        return Check(m_calls.jobStart(&m_job, text.c_str()), "starting the job");
    }
    Status Check(int result, const char* step) {
        if (result == 0 && m_channel.written) return {};
        const Status written = m_channel.written;
        Abandon();
        return written ? Error{Format("%s: %s failed; the printer's module gives the code %d.", m_path.c_str(), step,
                                      result)}
                       : written;
    }
    void Abandon() {
        if (m_job) m_calls.jobEnd(std::exchange(m_job, nullptr));
        m_channel = {};
    }

    const ColorJob m_description;
    std::string m_path;  // of the whole job
    std::unique_ptr<RgbRows> m_colours;
    std::unique_ptr<Module> m_module;
    Calls m_calls{};
    PrinterChannel m_channel;
    void* m_job = nullptr;
};

}  // namespace

std::unique_ptr<ColorSheetWriter> MakeCpcaWriter(const ColorJob& job) { return std::make_unique<CpcaWriter>(job); }
std::unique_ptr<ColorSheetWriter> MakeDesignJetWriter(const ColorJob& job) {
    return std::make_unique<DesignJetWriter>(job);
}
