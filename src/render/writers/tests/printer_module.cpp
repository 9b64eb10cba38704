// Stands for the modules of printers and writes down how it is called, in a file beside the print data.
#include <cstdio>
#include <string>

#include "render/modules/hpdrlgl/hpdrlgl.h"
#include "render/modules/rasterband/rasterband.h"

namespace {

// Both interfaces below write to this one log. Init and JobStart empty it, so two jobs can't be
// recorded at the same time.
std::string calls;
HPDRLGL_DataProc* proc;
void* userData;

// Returns 0, the result for success, so that an entry point can note its call and return in one
// statement.
int Note(const std::string& call) {
    calls += call + "\n";
    return 0;
}

class Converter : public CConvertBMPToCPCA {
    int Init(const tagBMPToCPCAParams* params) override {
        path = params->outputPath;
        calls.clear();
        return Note("Init " + std::to_string(params->resolution) + " quality " + std::to_string(params->quality));
    }
    int Start() override { return Note("Start"); }
    int ReStart() override { return Note("ReStart"); }
    // Of the pixels only the first byte is noted, so a band must have at least one.
    int AddBand(int width, int rows, const uint8_t* pixels, int) override {
        return Note("AddBand " + std::to_string(width) + "x" + std::to_string(rows) + " " + std::to_string(pixels[0]));
    }
    int End() override {
        Note("End");
        // The log is written only here, to the path kept by Init. A file that can't be opened is
        // passed over and End still returns 0.
        if (std::FILE* file = std::fopen(path.c_str(), "w")) std::fputs(calls.c_str(), file), std::fclose(file);
        return 0;
    }
    std::string path;
};

}  // namespace

#define EXPORTED extern "C" [[gnu::visibility("default")]]

EXPORTED CConvertBMPToCPCA* GetCPCAConverterInstance() {
    // The one converter lives as long as the module, so callers mustn't delete it.
    static Converter converter;
    return &converter;
}
EXPORTED int HPDRLGL_QueryPrinterInfo(const char*, HPDRLGL_PrinterInfo* info, int) {
    info->flags = HPDRLGL_PrinterInfo::kCopies | HPDRLGL_PrinterInfo::kMediaType | HPDRLGL_PrinterInfo::kEconoMode;
    info->moreFlags = 1;
    std::snprintf(info->sources[0], sizeof info->sources[0], "Tray");
    return 0;
}
EXPORTED int HPDRLGL_JobStart(void** job, const char* text) {
    const std::string xml = text;
    // The callback element holds addresses that change from run to run. It is cut out of the noted
    // text, from its "<" to behind its "/>", after the addresses have been read.
    const size_t callback = xml.find("<PrinterDataProcCallback"), end = xml.find("/>", callback) + 2;
    void* address = nullptr;
    std::sscanf(text + callback, "<PrinterDataProcCallback address=\"%p\" userData=\"%p\"/>", &address, &userData);
    proc = reinterpret_cast<HPDRLGL_DataProc*>(address);
    *job = &proc;
    calls.clear();
    return Note(xml.substr(0, callback) + xml.substr(end));
}
EXPORTED int HPDRLGL_PageStart(void*, const char* text) { return Note(text); }
EXPORTED int HPDRLGL_RasterStart(void*, const char* text, int, int, int, int width, int height, int, int) {
    return Note(std::string(text) + std::to_string(width) + "x" + std::to_string(height));
}
// Rows aren't noted. A row that starts with 66 returns 7, which lets a caller see an error in the
// middle of a page.
EXPORTED int HPDRLGL_RasterRow(void*, const uint8_t* row) { return row[0] == 66 ? 7 : 0; }
EXPORTED int HPDRLGL_RasterEnd(void*) { return Note("RasterEnd"); }
EXPORTED int HPDRLGL_PageEnd(void*) { return Note("PageEnd"); }
EXPORTED int HPDRLGL_JobEnd(void*) {
    Note("JobEnd");
    // The log goes out as the print data, then a call with null and 0 follows. Both must return 1
    // for the job to succeed, and a refused first call drops the second. `proc` comes from
    // JobStart, which must have run before.
    return proc(calls.data(), static_cast<int>(calls.size()), userData) == 1 && proc(nullptr, 0, userData) == 1 ? 0 : 1;
}
