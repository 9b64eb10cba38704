#pragma once

#include <string>
#include <vector>

#include "platform/gdi/font.h"
#include "kits/deflater.h"

/// Drawing commands of a PDF page, in points from its lower left corner. What is in force already isn't said again.
class PdfContent {
public:
    /// `grey`: all colours become greys.
    PdfContent(Deflater::Sink sink, bool grey) : m_deflater(std::move(sink)), m_grey(grey) {}
    Status Finish();

    void Save();
    void Restore();
    void SetColour(ColorRef colour, bool stroke);
    void SetLineWidth(double points);
    /// The codes of the format: ends 0 butt, 1 round, 2 square; joins 0 miter, 1 round, 2 bevel.
    void SetLineEnds(int cap, int join, double miterLimit);
    /// Empty for a solid line.
    void SetDashes(const std::vector<double>& points);
    void SetGraphicsState(const std::string& name);

    void Add(std::span<const PathPoint> path);
    void AddRectangle(double x, double y, double width, double height);
    /// An operator that ends a path or stands alone.
    void Do(const char* operation) { m_text.append(operation).push_back('\r'); Flush(); }
    void Write(const std::string& text) { m_text += text; }

private:
    struct State {
        ColorRef fill = kBlack, stroke = kBlack;
        std::string width = "1", miter = "10", dashes = "[] 0 d\r", state;
        int cap = 0, join = 0;
    };
    /// Two decimals: less would show in small letters.
    void Number(double value);
    void Flush();

    Deflater m_deflater;
    const bool m_grey;
    std::string m_text;
    State m_now;
    std::vector<State> m_saved;
};

/// Three numbers from 0 to 1, or one.
std::string PdfColour(ColorRef colour, bool grey);
