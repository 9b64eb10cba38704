/*
 * Writes a made-up site plan as HP-GL/2 text, in memory and in one go. MakeSitePlan sends every
 * command through one PlotText, which turns numbers into digits and keeps coordinates on the
 * sheet, and takes the whole text out at the end. Contours come first, then buildings, then
 * labels, between a header that sets up page and pens and a trailer that ejects the page. The
 * contours follow from their index alone, while buildings and labels draw on one random sequence
 * with a fixed seed.
 */
#include "site_plan.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <random>

namespace {

// At 40 units to the millimetre this is 1189 by 841 mm, A0 lying on its side.
constexpr int kWidth = 47560, kHeight = 33640;  // 40 units to the millimetre
// The counts hold for a part of 1. The points of a contour are not scaled, so a smaller plan has
// fewer contours of the same fineness.
constexpr int kContours = 1400, kPoints = 2400, kBuildings = 16000, kLabels = 16000;

class PlotText {
public:
    PlotText& operator<<(const char* text) {
        m_text += text;
        return *this;
    }
    PlotText& operator<<(int number) {
        // The longest 32-bit int has a sign and ten digits, so twelve characters are enough and
        // to_chars can't run out of room.
        char digits[12];
        m_text.append(digits, std::to_chars(digits, digits + sizeof digits, number).ptr);
        return *this;
    }
    // Fractions are cut off before clamping, so an x of 47600.7 becomes 47560. Shapes that reach
    // over the edge are flattened against it.
    PlotText& Point(double x, double y) {
        return *this << std::clamp(static_cast<int>(x), 0, kWidth) << ","
                     << std::clamp(static_cast<int>(y), 0, kHeight);
    }
    // Moves the text out instead of copying many megabytes, so it has to be the last call on the
    // object.
    std::string Take() { return std::move(m_text); }

private:
    std::string m_text;
};

}  // namespace

std::string MakeSitePlan(double part) {
    std::mt19937 random(11);
    // Maps the 32 random bits to the range from least to most. Each call uses up one number, so an
    // added or dropped call changes everything drawn after it.
    const auto number = [&](double least, double most) {
        return least + static_cast<double>(random()) / 4294967296.0 * (most - least);
    };
    // Gives at least one of each kind, however small the part is. A part of 0.1 makes 140
    // contours.
    const auto some = [&](int all) { return std::max(1, static_cast<int>(all * part)); };

    PlotText plot;
    plot << "\x1B%0BINIP0,0," << kWidth << "," << kHeight << ";PS" << kWidth << "," << kHeight
         << ";SP1PW0.13,1PW0.25,2PW0.35,3";

    // Closed lines around hills, wavy and nested.
    const int contours = some(kContours);
    for (int i = 0; i < contours; ++i) {
        // The hills stand in a grid of ten by seven, and each round of 70 contours adds one ring
        // to every hill. Contour 75 is ring 1 of hill 5, with a radius of 380.
        const int hill = i % 70, ring = i / 70;
        const double x = (0.5 + hill % 10) * kWidth / 10, y = (0.5 + hill / 10) * kHeight / 7,
                     radius = 250 + ring * 130;
        plot << (ring % 5 == 0 ? "SP2PU" : "SP1PU");
        for (int k = 0; k < kPoints; ++k) {
            const double angle = k * 6.283185307179586 / kPoints;
            // The waves add up to at most 0.18, so the factor stays between 0.82 and 1.18 and the
            // line never runs through the centre. The angles have whole factors, so the shape
            // meets itself after a full turn. The strongest wave depends on the hill alone, which
            // makes its rings look nested.
            const double wave = 1 + 0.12 * std::sin(3 * angle + hill) + 0.05 * std::sin(11 * angle + ring) +
                                0.01 * std::sin(97 * angle);
            plot.Point(x + radius * wave * std::cos(angle) * 1.3, y + radius * wave * std::sin(angle));
            // The pen goes down after the first point, and the last point ends the command so that
            // the next contour can start.
            plot << (k == 0 ? "PD" : k + 1 < kPoints ? "," : ";");
        }
    }

    // Buildings and parcels: solid, hatched, shaded, and some outlines.
    constexpr const char* kFills[] = {"FT1;", "FT3,40,45;", "FT10,25;", "FT4,60,30;"};
    const int buildings = some(kBuildings);
    for (int i = 0; i < buildings; ++i) {
        const double x = number(300, kWidth - 300), y = number(300, kHeight - 300), turn = number(0, 1.57);
        const double length = number(40, 260), width = number(30, 160), notch = number(0.3, 0.8);
        // An L shape. Length 100, width 100 and notch 0.5 give (0,0), (100,0), (100,50), (50,50),
        // (50,100) and (0,100), which are then turned about the first corner.
        const double corners[][2] = {{0, 0}, {length, 0}, {length, width * notch}, {length * notch, width * notch},
                                     {length * notch, width}, {0, width}};
        plot << "PU";
        for (int k = 0; k < 6; ++k) {
            plot.Point(x + corners[k][0] * std::cos(turn) - corners[k][1] * std::sin(turn),
                       y + corners[k][0] * std::sin(turn) + corners[k][1] * std::cos(turn));
            // Polygon mode begins once the pen is at the first corner and ends after the sixth, so
            // the corners are stored for FP and EP instead of being drawn at once.
            plot << (k == 0 ? "PM0PD" : k < 5 ? "," : "PM2");
        }
        // Every fifth building stays an outline. The others take the four fills in turn.
        if (i % 5 != 0) plot << kFills[i % 4] << "FP";
        plot << "EP";
    }

    // DT makes the asterisk the end of a label, so each LB below must finish with one or the
    // commands after it would be printed as text.
    plot << "SP3SI0.12,0.18DT*";
    const int labels = some(kLabels);
    for (int i = 0; i < labels; ++i) {
        plot << "PU";
        // The wider margin on the right leaves room for the text, which runs on from this point.
        plot.Point(number(300, kWidth - 1500), number(300, kHeight - 300));
        plot << "LB" << 100 + i % 900 << "/" << i << "*";
    }
    plot << "PU0,0;SP0PG;\x1B%0A";
    return plot.Take();
}
