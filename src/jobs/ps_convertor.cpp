/*
 * Turns a document into TIFF pages by running gs in a process of its own. ConvertFileToPages
 * builds the arguments, points them at a work folder, fits the sheet to what ReadPostScriptFacts
 * tells, lets Convert run the program and places the pages under names that are free or hold the
 * same page already. While a worker thread runs the program and OutputWatcher reads its output,
 * the calling thread shows the percentage, looks for a cancel and, without operator windows,
 * questions EndlessWatch. Names of pages travel as patterns, with %% for a percent sign and %d for
 * the page.
 */
#include "jobs/ps_convertor.h"

#include <QStandardPaths>
#include <algorithm>
#include <atomic>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <optional>
#include <set>
#include <thread>

#include "core/finished_files.h"
#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "jobs/postscript_facts.h"
#include "kits/page_joining.h"
#include "platform/file_copy.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "platform/rights.h"
#include "platform/text.h"
#include "platform/work_folder.h"

namespace {

constexpr char kOutputOption[] = "-sOutputFile=";
constexpr char kPaperOption[] = "-sPAPERSIZE=";
constexpr char kSafe[] = "-dSAFER";
constexpr int kTextWait = 606;

// Folder and file names become part of a pattern in which a single % opens the page number, so
// "50%" has to go in as "50%%".
std::string DoublePercents(std::string_view text) {
    std::string doubled;
    for (const char c : text) doubled.append(c == '%' ? 2 : 1, c);
    return doubled;
}

/// The other way, for a pattern that the operator sees and changes.
std::string SinglePercents(std::string text) {
    // The search goes on behind the percent sign that stays, so that "%%%%" becomes "%%" and not
    // "%".
    for (size_t at = text.find("%%"); at != text.npos; at = text.find("%%", at + 1)) text.erase(at, 1);
    return text;
}

std::string WithoutQuotes(std::string text) {
    std::erase(text, '"');
    return text;
}

/// A relative name must not read as an option, a list of arguments or a device.
std::string AsFileName(const std::string& path) {
    // Only the first character counts: "-a.pdf" becomes "./-a.pdf", while an absolute path begins
    // with a slash and stays.
    return !path.empty() && std::string_view("-@%").find(path[0]) != std::string_view::npos ? "./" + path : path;
}

bool BeginsNoCase(std::string_view text, std::string_view beginning) {
    return text.size() >= beginning.size() && SameNoCase(text.substr(0, beginning.size()), beginning);
}

/// Follows "Processing pages 1 through 12." and "Page 3", and keeps the last lines for the message of a failure.
class OutputWatcher {
public:
    // A piece of output may end in the middle of a line. What has no line break yet waits in
    // m_line for the next piece.
    void Take(std::string_view piece) {
        m_line += piece;
        for (size_t end = m_line.find('\n'); end != m_line.npos; end = m_line.find('\n')) {
            TakeLine(m_line.substr(0, end));
            m_line.erase(0, end + 1);
        }
        // Output without line breaks would otherwise pile up in memory.
        if (m_line.size() > kLongestLine) m_line.clear();
    }
    int Percent() const { return m_percent; }
    /// The program's own word on what went wrong; read both after the program's end.
    const std::string& Complaint() const { return m_complaint; }
    const std::vector<int>& IncompletePages() const { return m_incomplete; }

private:
    static constexpr size_t kLongestLine = 4000;

    void TakeLine(const std::string& line) {
        constexpr std::string_view kAll = "Processing pages ", kThrough = " through ", kPage = "Page ",
                                   kNotWhole = "Page drawing error occurred";
        if (line.starts_with(kAll)) {
            const size_t at = line.find(kThrough);
            if (at != line.npos) m_pages = ToInt(line.substr(at + kThrough.size()));
        } else if (line.starts_with(kPage) && m_pages > 0) {
            m_page = ToInt(line.substr(kPage.size()));
            // A page is named when it begins, so at page 3 of 12 two are done: 100 * 2 / 12 gives
            // 16. The check for m_pages above also keeps this from dividing by 0.
            m_percent = std::clamp(static_cast<int>(int64_t{100} * (m_page - 1) / m_pages), 0, 100);
        }
        // The message bears no page number and is booked on the page named last; several in a row
        // for one page count once.
        if (line.find(kNotWhole) != line.npos && (m_incomplete.empty() || m_incomplete.back() != m_page))
            m_incomplete.push_back(m_page);
        // The first such line is kept and later ones are passed over. Blanks and asterisks before
        // it go, so that "   **** Error: x" becomes "Error: x".
        if (m_complaint.empty() && (line.find("Error") != line.npos || line.find("password") != line.npos)) {
            m_complaint = TrimBlanks(line.substr(std::min(line.find_first_not_of(" *"), line.size())));
        }
    }

    std::string m_line, m_complaint;
    int m_pages = 0, m_page = 0;
    std::vector<int> m_incomplete;
    // Atomic, because the calling thread asks for it while the output is still coming in.
    std::atomic<int> m_percent = 0;
};

/// A drawing is a program: it may go on for ever and write without end. Looks after one that nobody attends.
class EndlessWatch {
public:
    /// `pattern`: of the pages; `temporary`: the only folder beside theirs where the drawing may write.
    EndlessWatch(std::string pattern, std::string temporary, std::chrono::seconds longestPage)
        : m_pattern(std::move(pattern)),
          m_temporary(std::move(temporary)),
          m_longestPage(longestPage),
          m_room(FreeSpace(GetFilePart(m_pattern, FilePart::Folder))) {}

    /// Why the program has to be ended; empty while all is well.
    std::string Reason() {
        constexpr int kMostPages = 5000;
        const auto now = Clock::now();
        // The caller asks about every 50 ms, but the disk is looked at only twice a second. Empty
        // in between means that nothing was checked.
        if (now < m_next) return {};
        m_next = now + std::chrono::milliseconds(500);
        uint64_t written = 0;
        std::vector<std::string> others;
        FindFiles(m_temporary, "*", kFileNormal | kFileHidden | kFileReadOnly, others);
        for (const std::string& other : others) AddSize(other, written);
        int pages = 0;
        while (pages <= kMostPages && AddSize(CPostScriptConvertor::PagePath(m_pattern, pages + 1), written)) ++pages;
        // Only a further page starts the time anew; one that merely grows doesn't.
        if (pages > m_pages) m_pages = pages, m_lastPage = now;
        // The count above stops at 5001, which is enough to know that there are too many.
        if (pages > kMostPages) return Format("it has more than %d pages.", kMostPages);
        // Pages and temporary files together may take half of what was free at the start: with 10
        // GB free, the program is ended beyond 5 GB.
        if (written > m_room / 2) return "it fills the disk.";
        if (now - m_lastPage < m_longestPage) return {};
        return Format("no new page came within %d seconds.", static_cast<int>(m_longestPage.count()));
    }

private:
    using Clock = std::chrono::steady_clock;
    // Adds the size and tells whether the file is there; the count of pages ends at the first that
    // isn't.
    static bool AddSize(const std::string& path, uint64_t& sum) {
        std::error_code missing;
        const auto size = std::filesystem::file_size(path, missing);
        if (!missing) sum += size;
        return !missing;
    }

    const std::string m_pattern, m_temporary;
    const std::chrono::seconds m_longestPage;
    // Members are set up in the order of their declaration, and this one is measured in the folder
    // of m_pattern, so it must stay behind that.
    const uint64_t m_room;
    int m_pages = 0;
    // m_lastPage begins with the watch itself, so that the first page has the same time limit as
    // later ones.
    Clock::time_point m_next = Clock::now(), m_lastPage = m_next;
};

/// Where the pages go; empty: the current folder.
std::string FolderForPages(const std::string& path, const PsConversionOptions& options) {
    // The wishes are tried in order: beside the source, the first existing folder in the
    // operator's own lines, the chosen folder, and at last the source's folder again.
    if (options.besideSource) return GetFilePart(path, FilePart::Folder);
    std::vector<std::string> lines;
    if (options.advanced) SplitString(options.advancedText, "\r\n", lines);
    for (const std::string& quoted : lines) {
        const std::string line = WithoutQuotes(quoted);
        if (!BeginsNoCase(line, kOutputOption)) continue;
        // sizeof counts the zero that ends the text, hence the - 1.
        const std::string output = SinglePercents(line.substr(sizeof kOutputOption - 1));
        // The option may name a folder, as "/out", or a pattern within one, as "/out/p%d.tif";
        // both lead to "/out".
        const std::string folder = IsDirectory(output) ? output : GetFilePart(output, FilePart::Folder);
        if (IsDirectory(folder)) return folder;
    }
    return options.outputFolder.empty() ? GetFilePart(path, FilePart::Folder) : options.outputFolder;
}

constexpr char kWorkFolder[] = "conversion-";

/// But for the time at which they were made, which the program writes into them.
bool AreSamePages(const std::string& one, const std::string& other, const std::string& workFolder) {
    std::error_code missing;
    if (std::filesystem::file_size(other, missing) != std::filesystem::file_size(one, missing)) return false;
    const std::string first = workFolder + "one", second = workFolder + "other";
    // Both are written anew in the same way and the copies compared, since the files themselves
    // would differ in their times.
    return JoinTiffFiles({one}, first) && JoinTiffFiles({other}, second) && HaveSameBytes(first, second);
}

/// The sheet of PostScript files that don't set one themselves, by what their comments tell; empty: the usual one. It
/// holds the whole drawing, wherever that begins, and of an encapsulated one nothing else.
std::vector<std::string> SheetArguments(const PostScriptFacts& facts) {
    constexpr double kLetterWidth = 8.5, kLetterHeight = 11;
    // Without a told size, width and height are only the defaults of PostScriptFacts and say
    // nothing of this drawing.
    if (!facts.isPostScript || !facts.toldSize) return {};
    // The sheet of a plain file begins at 0, or further left when the drawing does; that of an
    // encapsulated one begins at its box.
    const double left = facts.encapsulated ? facts.left : std::min(facts.left, 0.0);
    const double bottom = facts.encapsulated ? facts.bottom : std::min(facts.bottom, 0.0);
    const double right = facts.left + facts.width, top = facts.bottom + facts.height;
    const bool hasMargins = facts.left > 0 || facts.bottom > 0;  // the sheet is larger than what is told
    // A box from 1 to 7.5 inches across and 1 to 10 up tells only where the ink lies. It fits on a
    // letter sheet, so the usual sheet stays.
    if (!facts.encapsulated && hasMargins && left == 0 && bottom == 0 && right <= kLetterWidth && top <= kLetterHeight)
        return {};
    // Rounded up, so that the sheet never cuts the drawing, but 612.001 points still give 612 and
    // not 613.
    const auto points = [](double inches) { return static_cast<int>(std::ceil(inches * 72 - 0.01)); };
    std::vector<std::string> arguments{Format("-dDEVICEWIDTHPOINTS=%d", points(right - left)),
                                       Format("-dDEVICEHEIGHTPOINTS=%d", points(top - bottom))};
    // A drawing that begins 1 inch right of the corner is moved by -72 points. Behind "-c" the
    // program reads PostScript code, and "-f" ends that, so that the input's name can follow.
    if (left != 0 || bottom != 0)
        arguments.insert(
            arguments.end(),
            {"-c", Format("<</Install {%.3f %.3f translate}>> setpagedevice", -left * 72, -bottom * 72), "-f"});
    return arguments;
}

}  // namespace

void SetConversionOutput(PsConversionOptions& options, bool color) {
    options.device = color ? "tiff24nc" : "tiffg4";
    options.resolution = color ? 300 : 400;
}

Status CheckConversionOptions(const PsConversionOptions& options) {
    const QString program = QString::fromStdString(options.executable);
    if (program.isEmpty() || QStandardPaths::findExecutable(program).isEmpty()) return Error{LoadResString(601)};
    // With lines of his own the operator sets the folder and the resolution there, so these
    // options needn't be filled.
    if (options.advanced) return {};
    if (!IsDirectory(options.outputFolder)) return Error{LoadResString(602)};
    if (options.resolution <= 0) return Error{LoadResString(603)};
    return {};
}

std::string PsExecutableOfSetting() {
    const std::string setting = ToNativePath(CSettingsManager().GetPsCmdLine());
    if (IsDirectory(setting)) return JoinPath({setting, "gs"});
    // A setting that ends in a slash gets the program's name added, and an empty one becomes plain
    // "gs", which is looked up in the search path.
    return GetFilePart(setting, FilePart::Name).empty() ? GetFilePart(setting, FilePart::Folder) + "gs" : setting;
}

CPostScriptConvertor::CPostScriptConvertor(PsConversionOptions options) : m_options(std::move(options)) {
    if (m_options.executable.empty()) m_options.executable = PsExecutableOfSetting();
}

std::string CPostScriptConvertor::SuffixForPages(int pages) {
    // The width follows from the highest number: 12 pages give "_%02d", so that _02 sorts before
    // _10.
    return Format("_%%0%zud", std::to_string(std::max(1, pages)).size());
}

std::string CPostScriptConvertor::MakeOutputPath(const std::string& inputPath, const std::string& folderPath,
                                                 bool temporary) const {
    std::string folder = GetFilePart(folderPath, FilePart::Folder);
    // For "/a/b" the folder part is "/a/". Only when b is a folder itself is it added; otherwise
    // it counts as a file's name and is dropped.
    if (const std::string last = GetFilePart(folderPath, FilePart::Name); !last.empty() && IsDirectory(folderPath))
        folder = JoinPath({folder, last}) + "/";
    const std::string suffix = m_pageSuffix.empty() ? "_%d" : m_pageSuffix;
    const std::string name =
        temporary ? "tmpFile%06d" : DoublePercents(GetFilePart(inputPath, FilePart::BareName)) + suffix;
    // Folder and source name are doubled, but not the suffix, whose percent sign has to stay a
    // place for the number.
    return AsFileName(DoublePercents(folder) + name + ".tif");
}

// Has to give the very names that the program makes of the pattern, because the pages are looked
// for under them: "a%%_%03d.tif" and page 7 give "a%_007.tif".
std::string CPostScriptConvertor::PagePath(const std::string& pattern, int page) {
    std::string path;
    for (size_t i = 0; i < pattern.size(); ++i) {
        if (pattern[i] != '%') {
            path += pattern[i];
        } else if (i + 1 < pattern.size() && pattern[i + 1] == '%') {
            path += '%';
            ++i;
        } else {
            const size_t end = pattern.find('d', i);
            if (end == pattern.npos) return path + pattern.substr(i);
            // "06" gives a width of 6, and without digits nothing is padded. The limit keeps a
            // pattern from asking for names of any length.
            const int width = std::clamp(ToInt(pattern.substr(i + 1, end - i - 1)), 0, 20);
            path += Format("%0*d", width, page);
            i = end;
        }
    }
    return path;
}

bool CPostScriptConvertor::BuildCommandLine(std::vector<std::string>& arguments, const std::string* inputPath,
                                            const std::string* folderPath, const std::string* advancedText,
                                            bool temporary) const {
    // Null stands for the path of SetInputPath, for the input as well as for the folder.
    const std::string& input = inputPath ? *inputPath : m_inputPath;
    const std::string& folder = folderPath ? *folderPath : m_inputPath;
    if (!m_options.advanced || !advancedText || advancedText->empty()) {
        const int dpi = m_options.resolution;
        // The first argument only holds the place where Convert puts the executable. The input
        // must be the last one: Convert takes it from there, and later options are inserted before
        // it.
        for (const std::string& argument :
             {std::string("pdf2tiff"), std::string(kSafe), std::string("-s"), std::string("-dBATCH"),
              std::string("-dNOPAUSE"), std::string("-dPrinted=true"), "-sDEVICE=" + m_options.device,
              Format("-r%dx%d", dpi, dpi), kOutputOption + MakeOutputPath(input, folder, temporary),
              kPaperOption + m_options.paperSize, AsFileName(input)})
            arguments.push_back(argument);
        // They go in before the input, since the program takes its arguments in order and would
        // have run the file before it read them.
        if (const int page = m_options.page; page > 0)
            arguments.insert(arguments.end() - 1, {Format("-dFirstPage=%d", page), Format("-dLastPage=%d", page)});
        return true;
    }

    std::vector<std::string> lines;
    SplitString(*advancedText, "\r\n", lines);
    // The first line stands for the program and the last for the input, so there must be two at
    // least.
    if (lines.size() < 2) return false;
    // Nothing may switch the safe mode off.
    const auto unsafe = [](const std::string& line) {
        const std::string text = TrimBlanks(WithoutQuotes(line));
        return text == kSafe || BeginsNoCase(text, "-dNOSAFER") || BeginsNoCase(text, "-dDELAYSAFER");
    };
    // The first and last lines are spared because the executable and the input replace them. The
    // option taken out here comes back once, right behind the program and before the operator's
    // other lines.
    lines.erase(std::remove_if(lines.begin() + 1, lines.end() - 1, unsafe), lines.end() - 1);
    lines.insert(lines.begin() + 1, kSafe);
    for (std::string& line : lines) {
        line = WithoutQuotes(line);
        // Of the operator's pattern only the folder is used. Its percent signs are made single
        // first, as MakeOutputPath doubles them again.
        if (BeginsNoCase(line, kOutputOption))
            line =
                kOutputOption + MakeOutputPath(input, SinglePercents(line.substr(sizeof kOutputOption - 1)), temporary);
    }
    lines.back() = AsFileName(input);
    arguments.insert(arguments.end(), lines.begin(), lines.end());
    return true;
}

Status CPostScriptConvertor::Convert(const std::vector<std::string>& arguments,
                                     const std::shared_ptr<WaitEvent>& cancel,
                                     std::vector<int>* incompletePages) const {
    if (arguments.size() < 2) return Error{"There is nothing to convert."};
    if (m_options.executable.starts_with('/'))  // the site's defaults may name it
        if (const Status safe = IsSafeToRun(m_options.executable); !safe) return safe.Failure();
    // The safe mode lets drawings read, change and delete what lies in the temporary folder.
    const WorkFolder temporary(PrivateTempFolder(), kWorkFolder);
    if (!temporary.made) return temporary.made.Failure();
    OutputWatcher watcher;
    ProcessRequest request;
    for (const char* name : {"TMPDIR", "TEMP", "TMP"}) request.environment.emplace_back(name, temporary.made.Value());
    request.endsWithCaller = request.leavesNothing = true;
    request.memory = MemoryForFiles();
    request.arguments = arguments;
    // Only the request's copy is changed. The caller's arguments keep the real name of the input,
    // which the messages and ReadPostScriptFacts below need.
    request.arguments[0] = m_options.executable;
    // The program reads some names as devices. A link must not lie where drawings may write.
    std::optional<WorkFolder> plainName;
    // The folder of the link is held outside this block, since the link has to exist until the
    // program has ended.
    if (std::string& input = request.arguments.back(); input.find_first_of("%\\") != input.npos) {
        plainName.emplace(PrivateTempFolder(), kWorkFolder);
        if (!plainName->made) return plainName->made.Failure();
        const std::string plain = plainName->made.Value() + "input";
        std::error_code failure;
        std::filesystem::create_symlink(std::filesystem::absolute(input, failure), plain, failure);
        if (!failure) input = plain;
    }
    // Whoever takes up such a drawing shows its page, when it doesn't do so itself. The program's own way refuses a box at
    // the end.
    if (ReadPostScriptFacts(arguments.back()).encapsulated) {
        // The option must come before the file. The code at the end runs after it and shows the
        // page only while none was shown, so that a drawing that does so itself doesn't yield a
        // second, blank page.
        request.arguments.insert(request.arguments.begin() + 1, "-dNOEPS");
        request.arguments.insert(request.arguments.end(),
                                 {"-c", "currentpagedevice /PageCount get 0 eq {showpage} if"});
    }
    // An event apart from the caller's: when the watch ends one drawing, the caller must not take
    // that for a cancel.
    const auto end = std::make_shared<WaitEvent>(true);
    request.cancel = end;
    request.onOutput = [&watcher](std::string_view piece) { watcher.Take(piece); };

    std::optional<EndlessWatch> watch;
    if (!InstalledOperatorWindows()) {
        const auto output = std::ranges::find_if(
            arguments, [](const std::string& argument) { return argument.starts_with(kOutputOption); });
        // The watch gets the pattern as the program does, still with doubled percent signs,
        // because PagePath resolves them.
        watch.emplace(output == arguments.end() ? std::string() : output->substr(sizeof kOutputOption - 1),
                      temporary.made.Value(), m_options.longestPage);
    }
    std::string reason;

    // The program runs beside the caller, which keeps its window alive by asking the progress.
    Result<int> code = 0;
    {
        const auto progress = BeginProgress(LoadResString(kTextWait), 100);
        WaitEvent done(true);
        // Joined at the end of this block, before progress goes. Only then may code and the
        // watcher's findings be read without a lock.
        const std::jthread worker([&] {
            code = RunToEnd(request);
            done.Set();
        });
        for (int shown = 0; !done.WaitFor(std::chrono::milliseconds(50));) {
            if (const int percent = watcher.Percent(); percent != shown) progress->SetPosition(shown = percent);
            // The operator's cancel is passed on to the caller's event, when there is one.
            if (progress->Cancelled() && cancel) cancel->Set();
            if (watch && reason.empty()) reason = watch->Reason();
            // This doesn't leave the loop, which goes on until the worker reports that the program
            // is over.
            if (progress->Cancelled() || (cancel && cancel->Test()) || !reason.empty()) end->Set();
        }
    }
    Status result;
    // VMerror is the PostScript error for exhausted memory. It replaces what the watch may have
    // found; the shift by 20 turns bytes into MB.
    if (watcher.Complaint().find("VMerror") != std::string::npos)
        reason = Format("it needs more than %d MB of memory.", static_cast<int>(request.memory >> 20));
    // The reason comes first, because a program that was ended for it also leaves a failure or a
    // code, which would tell less.
    if (!reason.empty()) result = Error{arguments.back() + " can't be converted: " + reason};
    else if (!code) result = code.Failure();
    else if (code.Value() != 0)
        result =
            Error{Format("%s can't be converted: %s", arguments.back().c_str(),
                         watcher.Complaint().empty() ? Format("the program ended with code %d.", code.Value()).c_str()
                                                     : watcher.Complaint().c_str())};
    if (!result) TraceLog("%s", result.Failure().text.c_str());
    if (incompletePages) *incompletePages = watcher.IncompletePages();
    return result;
}

Result<ConvertedPages> ConvertFileToPages(const std::string& path, int pages, const PsConversionOptions& options,
                                          const std::shared_ptr<WaitEvent>& cancel,
                                          const std::function<bool(const std::string& page)>& isInUse,
                                          const std::function<bool(const std::string& page)>& isKept) {
    std::string target = FolderForPages(path, options);
    // Empty means the current folder and has to stay so; a slash behind nothing would name the
    // root.
    if (!target.empty()) AddBackslash(target);
    if (!target.empty() && !IsDirectory(target)) return Error{target + ": the folder for the pages is missing."};
    RemoveLeftWorkFolders(PrivateTempFolder(), kWorkFolder);
    const WorkFolder work(PrivateTempFolder(), kWorkFolder);
    if (!work.made) return work.made.Failure();
    const std::string& workFolder = work.made.Value();
    pages = std::max(1, pages);
    // Taken before pages becomes 1 for a chosen page: page 7 of 120 is to be named _007. The
    // temporary files count from 1 even then.
    const std::string suffix = CPostScriptConvertor::SuffixForPages(pages);
    const int first = std::max(1, options.page);
    if (options.page > 0) pages = 1;

    CPostScriptConvertor convertor(options);
    convertor.SetInputPath(path);
    std::vector<std::string> arguments;
    if (!convertor.BuildCommandLine(arguments, nullptr, &workFolder, &options.advancedText, true))
        return Error{"There are no options for the conversion."};
    // The pages are made here first, also where the operator's own lines name a folder.
    const std::string pattern = convertor.MakeOutputPath(path, workFolder, true);
    for (std::string& argument : arguments)
        if (argument.starts_with(kOutputOption)) argument = kOutputOption + pattern;
    // The sheet that the operator named in lines of his own holds; the proposed one gives way to the drawing's.
    const PostScriptFacts facts = ReadPostScriptFacts(path);
    const auto proposed = std::ranges::find(arguments, kPaperOption + options.paperSize);
    if (const auto sheet = SheetArguments(facts); proposed != arguments.end() && !sheet.empty()) {
        arguments.erase(proposed);
        arguments.insert(arguments.end() - 1, sheet.begin(), sheet.end());
    }
    std::vector<int> incomplete;
    if (const Status converted = convertor.Convert(arguments, cancel, &incomplete); !converted) {
        constexpr uint64_t kFull = 1 << 20;  // the program doesn't always say that this was the cause
        return FreeSpace(workFolder) < kFull ? Error{"There is no room left in " + workFolder}
                                            : converted.Failure();
    }

    // An empty file counts as not made, just like a missing one.
    const auto isMade = [&pattern](int page) {
        std::error_code failure;
        const auto size = std::filesystem::file_size(CPostScriptConvertor::PagePath(pattern, page), failure);
        return !failure && size > 0;
    };
    while (isMade(pages + 1)) ++pages;  // PostScript files often don't tell how many pages they have
    const Error nothing{path + ": no page could be converted."};
    // One page is enough to go on; gaps are reported as missing further down.
    int made = 1;
    while (made <= pages && !isMade(made)) ++made;
    if (made > pages) return nothing;  // the older pages stay
    // The count may have grown above: a file that told 1 page but gave 12 needs two digits instead
    // of one.
    convertor.SetPageSuffix(options.page > 0 ? suffix : CPostScriptConvertor::SuffixForPages(pages));
    const auto namesLike = [&](const std::string& source) {
        // Without a target the source's own path goes in, of which MakeOutputPath takes the
        // folder.
        const std::string final = convertor.MakeOutputPath(source, target.empty() ? path : target, false);
        std::vector<std::string> names;
        for (int page = 0; page < pages; ++page) names.push_back(CPostScriptConvertor::PagePath(final, first + page));
        return names;
    };
    ConvertedPages result{namesLike(path), {}, std::move(incomplete), facts.torn};
    std::set<std::string> kept;  // these serve again
    // The names are judged together, so that one taken name moves all pages to the next number and
    // they stay recognizable as one set.
    const auto areTaken = [&] {
        for (int page = 1; page <= pages; ++page) {
            const std::string& name = result.files[static_cast<size_t>(page) - 1];
            // The comparison stands last, as it writes two files and needs a page that was made.
            const bool serves = isKept && isKept(name) && isMade(page) &&
                                AreSamePages(CPostScriptConvertor::PagePath(pattern, page), name, workFolder);
            if (serves) kept.insert(name);
            else if (FileExists(name) || (isInUse && isInUse(name))) return true;
        }
        return false;
    };
    // For "plan.pdf" the next try is "plan (2).pdf", whose pages are "plan (2)_1.tif" and so on.
    // The ending is there to be cut off again; without it a dot in the name itself would be taken
    // for its beginning.
    for (int number = 2; areTaken(); ++number)
        result.files = namesLike(GetFilePart(path, FilePart::BarePath) + Format(" (%d).pdf", number));
    for (int page = 1; page <= pages; ++page) {
        std::string& to = result.files[static_cast<size_t>(page) - 1];
        if (isMade(page)) {
            if (kept.contains(to)) continue;
            const auto placed = FinishedFiles::PlaceBeside(CPostScriptConvertor::PagePath(pattern, page), to);
            if (placed) {
                // The result has to carry the name that PlaceBeside gives back, not the one that
                // was asked for.
                to = placed.Value();
                continue;
            }
            TraceLog("%s", placed.Failure().text.c_str());
        }
        // Reached by pages that weren't made and by those that couldn't be placed. Their names
        // stay in the list, so that its positions go on matching the page numbers.
        result.missing.push_back(page);
    }
    if (result.missing.size() == result.files.size()) return nothing;
    return result;
}
