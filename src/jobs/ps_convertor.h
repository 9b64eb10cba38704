#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/result.h"
#include "platform/threads.h"

// PostScript and PDF files become TIFF files, one a page, by Ghostscript.

/// How files are converted. The program's windows keep one set; whoever converts on another thread takes a copy.
struct PsConversionOptions {
    std::string executable;  // empty: the program of the PsCmdLine setting
    std::string device = "tiffg4";  // or "tiff24nc" for colour
    int resolution = 400;    // dots per inch
    std::string paperSize = "letter";  // of files that don't tell
    std::string outputFolder;
    int page = 0;                   // only this one, from 1; 0: all
    bool sameSettings = true;       // the further files of a run are converted without a question
    bool besideSource = false;      // the pages go into the folder of their file
    bool advanced = false;          // the arguments are the operator's own lines
    std::string advancedText;
    std::chrono::seconds longestPage{300};  // where nobody attends: so long the next page may take
};

/// Group 4 at 400 dots per inch, or 24 bits of colour at 300.
void SetConversionOutput(PsConversionOptions& options, bool color);
/// The failure is the message to show: program, output folder or resolution can't be used. With the operator's own
/// lines only the program is looked at.
Status CheckConversionOptions(const PsConversionOptions& options);

/// The program of the PsCmdLine setting: a folder is completed by "gs", and without a setting "gs" is looked up in
/// PATH.
std::string PsExecutableOfSetting();

class CPostScriptConvertor {
public:
    explicit CPostScriptConvertor(PsConversionOptions options = {});
    virtual ~CPostScriptConvertor() = default;

    void SetInputPath(const std::string& path) { m_inputPath = path; }
    /// Stands between the name and ".tif" and holds the place of the page number: "_%02d". Empty: "_%d".
    void SetPageSuffix(const std::string& suffix) { m_pageSuffix = suffix; }
    /// "_%02d" for 10 to 99 pages.
    static std::string SuffixForPages(int pages);

    /// The pattern of the output files: in the folder when it exists, else beside what the path names. Every "%" that
    /// is not ours is doubled in it. Temporary names are "tmpFile%06d".
    std::string MakeOutputPath(const std::string& inputPath, const std::string& folderPath, bool temporary) const;
    /// The pattern's file of one page, counted from 1.
    static std::string PagePath(const std::string& pattern, int page);

    /// Appends the arguments; the first one only stands for the program. Missing paths stand for the input path. With
    /// the advanced option and a text the operator's lines are taken: its output file is named after the input, its
    /// last line replaced by the input. Files are read and written under Ghostscript's safe mode in any case. False,
    /// and nothing appended, when the lines leave nothing to run.
    bool BuildCommandLine(std::vector<std::string>& arguments, const std::string* inputPath,
                          const std::string* folderPath, const std::string* advancedText, bool temporary) const;

    /// Runs the program under a progress window whose Cancel ends it, as does the event. From any thread. Where nobody
    /// attends it also ends when it makes no further page, or far too many. Its memory is limited. The program
    /// also ends well when it left something out; incompletePages then gets the pages of PDF files that it happened to.
    Status Convert(const std::vector<std::string>& arguments, const std::shared_ptr<WaitEvent>& cancel = nullptr,
                   std::vector<int>* incompletePages = nullptr) const;
    /// The same; 0 when the program ended well.
    int ConvertAndWait(const std::vector<std::string>& arguments) const { return Convert(arguments) ? 0 : 1; }

private:
    PsConversionOptions m_options;
    std::string m_inputPath, m_pageSuffix;
};

struct ConvertedPages {
    std::vector<std::string> files;  // of all pages, in order
    std::vector<int> missing;        // pages (from 1) whose file was not made
    std::vector<int> incomplete;     // pages of which something could not be drawn
    bool torn = false;               // the file ends before it is complete: further pages are lost
};

/// Converts a whole file into the options' folder, without one beside the file; a folder in the operator's own lines
/// goes first. "plan.pdf" of 12 pages becomes "plan_01.tif" to "plan_12.tif". Where there is a file of such a name, or
/// it is in use, all pages get another one, "plan (2)_01.tif". Pages that `isKept` knows from an earlier conversion serve
/// again where they are the same. Fails when the program fails, is cancelled or makes no page; nothing new is left
/// behind then.
Result<ConvertedPages> ConvertFileToPages(const std::string& path, int pages, const PsConversionOptions& options,
                                          const std::shared_ptr<WaitEvent>& cancel = nullptr,
                                          const std::function<bool(const std::string& page)>& isInUse = {},
                                          const std::function<bool(const std::string& page)>& isKept = {});
