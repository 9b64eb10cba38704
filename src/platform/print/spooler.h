#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "platform/result.h"

/// A paper of a printer. Lengths in tenths of a millimetre; the margins can't be printed on.
struct PrinterPaper {
    int16_t id = 0;       // its place in the printer's list, from 1
    std::string keyword;  // what the server calls it
    std::string name;     // for the operator: "A4"
    int32_t width = 0, length = 0;
    int32_t left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const PrinterPaper&) const = default;
};

struct PrinterSource {
    int16_t id = 0;
    std::string keyword, name;
    bool operator==(const PrinterSource&) const = default;
};

struct PrinterQueue {
    std::string name;  // names it in every call
    std::string description, location;
    std::string state;  // the printer's own words, may be empty
    bool accepting = true, stopped = false, colour = false;
    std::vector<PrinterPaper> papers;
    std::vector<PrinterSource> sources;
    std::vector<int> resolutions;  // dots per inch
    std::string defaultPaper;      // a keyword
    int defaultResolution = 0;     // 0: not told
    int32_t leastWidth = 0, leastLength = 0;  // of a custom size, tenths of a millimetre
    int32_t mostWidth = 0, mostLength = 0;    // 0: not told
    std::vector<std::string> members;         // of a class, which has what the first of them has; empty: a printer

    /// By keyword or name, without regard to case; an empty text is the default one. Null when there is none.
    const PrinterPaper* FindPaper(const std::string& name) const;
    /// The same; there is no default one.
    const PrinterSource* FindSource(const std::string& name) const;
    /// For a sheet of this size, which may lie turned on it: the smallest that holds it, or one cut to its size. The
    /// largest when none does.
    PrinterPaper PaperFor(int32_t width, int32_t length) const;
    /// A failure when jobs wait there until somebody starts it again.
    Status Works() const;
    bool operator==(const PrinterQueue&) const = default;
};

/// What the print server told last.
struct PrinterPicture {
    std::vector<PrinterQueue> printers;
    std::string defaultPrinter;
    std::string failure;  // why the server could not be asked; the printers are those of the time before
    /// Without regard to case; null when there is none.
    const PrinterQueue* Find(const std::string& name) const;
    bool operator==(const PrinterPicture&) const = default;
};
using PicturePtr = std::shared_ptr<const PrinterPicture>;

enum class SpoolJobState {
    Pending = 3,
    Held = 4,
    Processing = 5,
    Stopped = 6,
    Cancelled = 7,
    Aborted = 8,
    Completed = 9
};

struct SpoolJob {
    int id = 0;
    std::string printer, title, user;
    SpoolJobState state = SpoolJobState::Pending;
    std::string reason;  // the server's own words
    bool operator==(const SpoolJob&) const = default;
};

/// The print server. One background thread asks it for the printers when somebody wants to know, so a server that
/// doesn't answer holds nobody up. The other calls talk to the server themselves and are not for the UI thread.
class Spooler {
public:
    /// "host:port" or the path of a socket; empty: the user's own server.
    explicit Spooler(std::string server = {});
    ~Spooler();
    Spooler(const Spooler&) = delete;
    Spooler& operator=(const Spooler&) = delete;
    const std::string& Server() const;

    /// What is known now, at once; never null. No printers while the server hasn't answered for the first time.
    PicturePtr Printers();
    /// Waits for an answer to a question asked after this call.
    PicturePtr Refresh();
    /// Calls back on the background thread when printers or unfinished jobs have changed. No call runs any more when
    /// the returned object is gone; let go of it on another thread.
    [[nodiscard]] std::shared_ptr<void> OnChange(std::function<void()> call);

    /// Jobs that aren't finished, of one printer or (empty) of all.
    Result<std::vector<SpoolJob>> GetJobs(const std::string& printer = {}) const;
    Result<SpoolJob> GetJob(int id) const;
    Status CancelJob(int id) const;

private:
    struct State;
    std::unique_ptr<State> m;
};

/// The one of the whole program.
Spooler& SystemSpooler();

struct PrintOption {
    std::string name, value;
};

/// A document on its way to a printer, step by step. Dropped before End, or after a failure, it is cancelled: nothing
/// is printed.
class SpoolDocument {
public:
    explicit SpoolDocument(const Spooler& spooler);
    ~SpoolDocument();
    SpoolDocument(const SpoolDocument&) = delete;
    SpoolDocument& operator=(const SpoolDocument&) = delete;

    Status Open(const std::string& printer);
    /// Makes the job.
    Status Start(const std::string& title, const std::vector<PrintOption>& options = {});
    /// Raw documents reach the printer byte for byte.
    Status StartData(const std::string& format = kRaw);
    Status Write(std::span<const uint8_t> bytes);
    Status End();
    /// 0 before Start.
    int JobId() const;
    /// The server's code for the last failure.
    int ErrorCode() const;

    static constexpr char kRaw[] = "application/vnd.cups-raw";

private:
    struct State;
    std::unique_ptr<State> m;
};
