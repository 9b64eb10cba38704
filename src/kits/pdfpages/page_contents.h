#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

/// What PageContents needs from a page's resources to know how far a command can reach.
struct PageResources {
    double lineWidth, miterLimit;  // the largest that any of the page's named graphics states sets
    /// Where forms and pictures lie when they are drawn: left, bottom, right, top.
    std::map<std::string, std::array<double, 4>, std::less<>> objects;
    std::set<std::string, std::less<>> masks;  // graphics states that lay a soft mask on all that follows
};

/// The commands of a page, and where on the page its paths, forms and pictures lie. With that the library needs to read
/// only those commands for a slice that can show there.
class PageContents {
public:
    PageContents(std::string commands, const PageResources& resources);

    /// The commands without those that can't show in a slice of this size. `matrix` turns the page's units into the
    /// slice's pixels. `onlyPaths`: nothing but paths is left out, so that every slice meets all colours of the page.
    std::string For(const double* matrix, int width, int height, bool onlyPaths) const;
    /// True when For clips soft masks to what is drawn under them. Its commands are then quicker than the page's own
    /// even for a slice that shows the whole page.
    bool HasLimits() const { return !m_masked.empty(); }

private:
    enum class Kind : uint8_t {
        Unplaced,  // it may show anywhere
        Path,
        Object,  // a form or a picture
        States,  // from "q" to "Q", with all that is in it
    };
    struct Part {
        size_t begin, end;               // of its commands
        float left, top, right, bottom;  // units of the page, with the width of the lines
        Kind kind;
        int mask = -1;  // for States that set a soft mask: an index into m_masked
    };
    /// Commands that clip what follows to the part's box, grown by `around` units of the page.
    std::string LimitTo(const Part& part, double around) const;
    friend class PartFinder;

    std::string m_commands;
    std::vector<Part> m_parts;                    // sorted by `begin`
    std::vector<std::array<double, 6>> m_masked;  // the matrix at the "q" of each part that sets a soft mask
};
