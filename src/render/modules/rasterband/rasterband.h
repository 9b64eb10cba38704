#pragma once

#include <cstdint>
#include <string>

// The module "rasterband", which makes CPCA print data for Canon printers.

struct tagBMPToCPCAParams {
    int resolution = 0;
    int printerModel = 1;
    std::string jobName = "Dravik Job";
    float rollWidth = 36;                 // inches
    std::string outputPath;
    float pageWidth = 0, pageLength = 0;  // inches
    int colorMode = 3;
    std::string colorTableFolder;
    int mediaId = 0, quality = 1;         // 1 to 3
};

/// Every call gives 0, or another number when it failed.
class CConvertBMPToCPCA {
public:
    virtual int Init(const tagBMPToCPCAParams* params) = 0;
    virtual int Start() = 0;
    /// The next page of the job.
    virtual int ReStart() = 0;
    /// Rows of red, green and blue, padded to 4 bytes.
    virtual int AddBand(int width, int rows, const uint8_t* pixels, int) = 0;
    virtual int End() = 0;

protected:
    ~CConvertBMPToCPCA() = default;
};

extern "C" {
/// There is one in the process; it stays the module's.
CConvertBMPToCPCA* GetCPCAConverterInstance();
void ReleaseCPCAConverterInstance();
}
