#pragma once

#include <map>
#include <set>

#include "kits/pdf.h"
#include "kits/pdfpages/protocol.h"

class Companion;

/// Has the pages of one file drawn by the program "pdfpages", which lives as long as this object, or waits for the next
/// one where the thread shares its companions. Damaged files can take it all time and memory there are: it is ended
/// then, and started again for the next page.
class PdfDrawer {
public:
    PdfDrawer(std::string path, std::string password);
    ~PdfDrawer();

    Status Draw(const PdfArea& part, const PdfRenderOptions& options, const std::function<void(const PdfSlice&)>& take);

private:
    /// How a part is cut and drawn.
    struct Plan {
        PdfPixels pixels;
        int rows;  // of a slice
        size_t atOnce;
    };
    Status Start();
    /// True for the next band of the same sheet.
    bool GoesOn(const PdfArea& part) const;
    Status DrawPart(const PdfArea& part, const PdfRenderOptions& options,
                    const std::function<void(const PdfSlice&)>& take);
    /// True when slices should now be cut in another way.
    bool LearnTime(int page, const PdfPagesAnswer& answer);
    Plan PlanFor(const PdfArea& part, const PdfRenderOptions& options, int rows) const;
    /// `next`: the first row that is not handed over yet.
    Status DrawSlices(const PdfArea& part, const PdfRenderOptions& options,
                      const std::function<void(const PdfSlice&)>& take, int& next);

    /// Once for each page.
    void TellDamage(int page, std::string_view damage);

    const std::string m_path, m_password;
    uint32_t m_threads;       // every one reads the page again
    /// Microseconds that a page takes. Its rows may differ: a drawing often begins below a margin.
    struct PageTime {
        uint32_t reading = 0;  // its commands, whatever is drawn of it
        uint32_t slice = 0;    // the slowest one for which that was found out
    };
    std::map<int, PageTime> m_times;
    std::set<int> m_withGreys;        // pages that dots can't show
    std::set<int> m_damaged;          // pages that were told as such
    PdfArea m_last;                   // what was drawn last, in which time with the bands before it
    std::chrono::steady_clock::duration m_spent{};
    std::chrono::steady_clock::time_point m_end;  // of the page's time
    std::string m_start;      // what the program was told, and of which file
    bool m_isDrawing = false;  // also after an exception: slices may still be on their way
    std::unique_ptr<Companion> m_program;
};
