// Gives libFuzzer's bytes, or the files that it is named, to everything that reads files from outside. The preset
// "fuzz" builds it; the variable READER chooses one row of the table: READER=plan.plt fuzz -max_len=20000 CORPUS.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "drawing/pen_set.h"
#include "drawing/stamps/stamp_file.h"
#include "jobs/file_checker.h"
#include "jobs/job_ticket.h"
#include "jobs/kestrin_job.h"
#include "jobs/listed_files.h"
#include "jobs/pfs_job.h"
#include "jobs/version1_import.h"
#include "jobs/work_order_file.h"
#include "kits/hotwatch/taken_files.h"
#include "kits/pictures.h"
#include "kits/zip.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "queues/queue_file.h"
#include "readers/factory/create_vector_file.h"

namespace {

// The file type is a template argument, so each type gives a plain function that fits the pointer
// in kReaders.
template <int type>
void ReadDrawing(const std::string& path) {
    loadParamBlk_t load;
    CreateVectorFile(type)->LoadFile(path, load);
}

void ReadPicture(const std::string& path) {
    const auto picture = PictureReader::Open(path);
    if (!picture) return;
    const PictureInfo& info = picture.Value()->Info();
    // Bits are rounded up to whole bytes: 10 pixels of 1 bit give (10 + 7) / 8 = 2. The width is
    // widened to 64 bits first, because its product with the bits per pixel can pass 32 bits.
    std::vector<uint8_t> row((uint64_t{info.width} * static_cast<unsigned>(info.bitsPerPixel) + 7) / 8);
    // Ends at the first row that fails and after 100 rows at the latest, so a great height in the
    // header can't make one input run for long.
    for (uint32_t y = 0; y < std::min(info.height, 100u) && picture.Value()->ReadRow(row); ++y) {}
}

void ReadTicket(const std::string& path) {
    CJobDef job;
    CJobTicketArchiveRead ticket(path, 0);
    if (ticket.ReadJob(job)) ticket.ReadJobSettings(job.settings);
}

void ReadKestrinJob(const std::string& path) {
    const CKSJobTicketReader ticket(path);
    _tagJobSettings settings;
    JobFileList files;
    ticket.GetJobSettings(settings);
    ticket.GetJobFiles(files);
}

void ReadCompanion(const std::string& path) {
    _tagPjeHeader header;
    AttachmentList attachments;
    DistributionList distributions;
    CJobExtensionFile(path, 1).Read(header, attachments, distributions);
}

void ReadPens(const std::string& path) {
    _tagStructPenSet pens;
    LoadPenTable(path, pens);
}

// The name serves twice: READER is compared with it, and the input is written to a file of that
// name. Changing one therefore changes the command line as well as the extension that the reader
// sees.
constexpr struct {
    const char* name;  // with the extension that the reader expects
    void (*read)(const std::string& path);
} kReaders[] = {
    {"plan.plt", ReadDrawing<kFileHpgl2>},
    {"plan.000", ReadDrawing<kFileCalComp>},
    {"plan.907", ReadDrawing<kFileCalComp907>},
    {"plan.ipl", ReadDrawing<kFileInterPlot>},
    {"plan.dwf", ReadDrawing<kFileDwf>},
    {"plan.tif", ReadPicture},
    {"any.file",
     [](const std::string& path) {
         tagFileCheckInfo info;
         CFileChecker().CheckFile(path, info);
     }},
    {"job.pjt", ReadTicket},
    {"job.pje", ReadCompanion},
    {"job.job", ReadKestrinJob},
    {"job.pfs",
     [](const std::string& path) {
         CJobDef job;
         // ReadPfsJob gets a job that already has a settings object.
         job.settings = std::make_unique<_tagJobSettings>();
         (void)ReadPfsJob(path, job);
     }},
    {"job.txt", [](const std::string& path) { (void)ReadListedFiles(path); }},
    {"order.dwo",
     [](const std::string& path) {
         _tagWorkOrderData order;
         CDVWorkOrder(path).Read(order);
     }},
    {"queue.dvq", [](const std::string& path) { (void)ReadQueueFiles(path); }},
    {"queue.journal", [](const std::string& path) { (void)TakenFiles(path).Read(); }},
    {"pens.ppn", ReadPens},
    {"pens.pen", ReadPens},
    {"pens.ctb", ReadPens},
    {"stamp.psf",
     [](const std::string& path) {
         CStampState stamp;
         (void)CPersistStampState().Read(path, stamp);
     }},
    {"package.zip", [](const std::string& path) { (void)ZipReader::Open(path); }},
};

}  // namespace

/// What the font library keeps for itself.
extern "C" const char* __lsan_default_suppressions() { return "leak:libfontconfig"; }

// Writes the input to a file for each chosen row, because the readers take paths and not bytes.
// Without READER every row gets the same input in turn; a name that matches no row reads nothing.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    // Static, so that one folder, made at the first input, serves the whole run.
    static const std::string folder = MakeTempFolder(PrivateTempFolder(), "fuzz").Value();
    static const char* const chosen = std::getenv("READER");
    for (const auto& reader : kReaders) {
        if (chosen && std::strcmp(chosen, reader.name) != 0) continue;
        const std::string path = JoinPath({folder, reader.name});
        FILE* file = std::fopen(path.c_str(), "wb");
        // Going on would only look like a run in which nothing is read, so the failure is made
        // loud.
        if (!file) std::abort();
        std::fwrite(data, 1, size, file);
        // The file is closed before the reader opens it; until then bytes may still wait in the
        // buffer of stdio.
        std::fclose(file);
        reader.read(path);
        // Not reached when a reader crashes, so the file that caused it stays in the folder.
        std::remove(path.c_str());
    }
    return 0;
}
