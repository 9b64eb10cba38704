#pragma once

#include <cstdint>
#include <string>
#include <vector>

/// The commands of a page, with the place of every path among them: for a slice only those are read that can show
/// there.
class PageContents {
public:
    /// `lineWidth` and `miterLimit`: the largest that the page's graphics states set by name.
    PageContents(std::string commands, double lineWidth, double miterLimit);

    /// `matrix` turns the page's units into pixels of a slice of this size.
    std::string For(const double* matrix, int width, int height) const;

private:
    struct Path {
        size_t begin, end;  // of its commands
        float left, top, right, bottom;  // units of the page, with the width of the lines
    };
    friend class PathFinder;

    std::string m_commands;
    std::vector<Path> m_paths;
};
