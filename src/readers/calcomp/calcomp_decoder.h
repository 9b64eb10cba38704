#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "drawing/plot.h"

/// Leaves the contents of the file's blocks, one after another. A block is a control character, a space, the content, a
/// check character and CR.
void ExtractBlocks(std::string& data);

/// The commands of a plot, as ExtractBlocks leaves them.
class CalcompDecoder {
public:
    CalcompDecoder(_tagPlotPage& page, std::string_view data);

    size_t Position() const { return m_at; }
    bool AtEnd() const { return m_at >= m_data.size(); }
    /// Moves on by at least a byte. A command that the data cuts off ends the plot.
    void DecodeCommand();
    /// The lines drawn since the last other command become a node.
    void FlushPolyline();

private:
    /// In steps of the plotter, upwards.
    struct Steps {
        int64_t x = 0, y = 0;
    };
    struct Command;
    static const Command kCommands[];

    void BuildDigitTables(int radix);
    /// The byte at a distance from the command, less 32; 0 behind the end.
    int Value(size_t offset) const;
    int64_t Digits(size_t offset, size_t count) const;
    void Skip(size_t count) { m_at = count < m_data.size() - m_at ? m_at + count : m_data.size(); }
    void EndPlot() { m_at = m_data.size(); }

    bool AtMove() const;
    std::optional<Steps> ReadMove();
    /// With the pen down it draws.
    void Move();
    /// The places that moves reach, at most so many; with the pen up.
    std::vector<PlotPoint> Places(int64_t moves);

    void PenDown();
    void PenUp();
    void ChoosePen();
    void DrawText();
    void TurnText();
    void ChangeRadix();
    void SkipSetup();
    void Parameters();
    void Extended();
    void CircleOrArc();
    void Circle();
    void Arc(bool backwards);

    void SelectPen(int64_t number) { m_pen = static_cast<int>((number % 256 + 256) % 256); }
    PlotPoint PlotPosition(Steps at) const;
    PlotPoint GetScaledPosition() const;
    void ArcToPolyline(PlotPoint centre, double radius, PlotPoint first, PlotPoint last);
    void AddStroke(const std::vector<PlotPoint>& points);
    void AddFillPolygon(const std::vector<PlotPoint>& points);
    PlotPathNode& AddPath(const std::vector<PlotPoint>& points, bool closed);
    void CheckMemory() const;

    _tagPlotPage& m_page;
    const std::string_view m_data;
    size_t m_at = 0;
    std::array<std::array<int32_t, 256>, 3> m_digits{};  // what a byte is worth in each place

    bool m_penDown = false;
    Steps m_position;
    int m_pen = 0;
    int m_resolution = 7;            // of arcs
    bool m_moveTurnsText = false, m_skipMove = false;  // what the next move does instead
    Steps m_textDirection{1, 0};     // as long as a character is high
    std::vector<PlotPoint> m_polyline;  // plot units, upwards
};
