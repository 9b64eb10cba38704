#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

/// What the resources of a page tell of its drawing.
struct PageResources {
    double lineWidth, miterLimit;  // the largest that its graphics states set by name
    /// Where forms and pictures lie when they are drawn: left, bottom, right, top.
    std::map<std::string, std::array<double, 4>, std::less<>> objects;
    std::set<std::string, std::less<>> masks;  // graphics states that lay a soft mask on all that follows
};

/// The commands of a page, with the place of all that has one: for a slice only that is read which can show there.
class PageContents {
public:
    PageContents(std::string commands, const PageResources& resources);

    /// `matrix` turns the page's units into pixels of a slice of this size. `onlyPaths`: all colours are read.
    std::string For(const double* matrix, int width, int height, bool onlyPaths) const;
    /// True when they cost less than the page's own, also for all of it.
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
        int mask = -1;  // States with a soft mask: the place of their matrix
    };
    /// Commands that limit what follows to the part, and `around` units of the page more.
    std::string LimitTo(const Part& part, double around) const;
    friend class PartFinder;

    std::string m_commands;
    std::vector<Part> m_parts;  // by their begin
    std::vector<std::array<double, 6>> m_masked;
};
