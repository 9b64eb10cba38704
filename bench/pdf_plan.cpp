/*
 * Builds a one-page PDF in memory: first the drawing, then the five objects around it, then the
 * cross-reference table from the byte offset of each object.
 */
#include "pdf_plan.h"

#include <random>

#include "platform/text.h"

std::string MakePdfPlan(int width, int height, int parts, bool savesStates) {
    // Large sheets are stored in larger units, as the format asks.
    const int unit = std::max(width, height) > 5080 ? 2 : 1;
    // A PDF unit is 1/72 inch times UserUnit. 5080 mm is exactly 14400 units; 5100 mm takes unit 2
    // and becomes 7228.35.
    const double right = width / 25.4 * 72 / unit, top = height / 25.4 * 72 / unit;
    std::mt19937 random(7);
    const auto number = [&](double least, double most) {
        return least + static_cast<double>(random()) / 4294967296.0 * (most - least);
    };
    std::string drawing =
        Format("0.5 w 36 36 %.1f %.1f re S BT /F 24 Tf %.1f 60 Td (Title) Tj ET\n", right - 72, top - 72, right - 300);
    for (int i = 0; i < parts; ++i) {
        double x = number(0, right), y = number(0, top);
        if (savesStates) drawing += "q ";
        // Of ten parts, six are lines, three are chains of twelve steps and one is a text; i = 16
        // gives a chain.
        if (i % 10 < 6) {
            drawing += Format("%.2f %.2f m %.2f %.2f l S\n", x, y, x + number(-90, 90), y + number(-5, 5));
        } else if (i % 10 < 9) {
            drawing += Format("%.2f %.2f m", x, y);
            for (int k = 0; k < 12; ++k) drawing += Format(" %.2f %.2f l", x += number(-12, 12), y += number(-12, 12));
            drawing += " S\n";
        } else {
            drawing += Format("BT /F 7 Tf %.2f %.2f Td (%d mm) Tj ET\n", x, y, i);
        }
        if (savesStates) drawing += "Q\n";
    }
    // The place in this array fixes the object number, so references such as 4 0 R hold only in
    // this order.
    const std::string objects[] = {
        "<</Type/Catalog/Pages 2 0 R>>",
        Format("<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 %.2f %.2f]>>", right, top),
        Format("<</Type/Page/Parent 2 0 R/Contents 4 0 R/UserUnit %d/Resources<</Font<</F 5 0 R>>>>>>", unit),
        Format("<</Length %zu>>\nstream\n", drawing.size()) + drawing + "\nendstream",
        "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"};
    std::string pdf = "%PDF-1.6\n", table;
    for (int next = 1; const std::string& object : objects) {
        // The offset is taken before the object is appended, so the first is 9, the length of the
        // header line. Each entry must be 20 bytes long.
        table += Format("%010zu 00000 n \n", pdf.size());
        pdf += Format("%d 0 obj\n", next++) + object + "\nendobj\n";
    }
    // Six counts the five objects and the free entry 0. The table isn't in pdf yet, so its size is
    // where xref begins.
    return pdf + "xref\n0 6\n0000000000 65535 f \n" + table +
           Format("trailer<</Size 6/Root 1 0 R>>\nstartxref\n%zu\n%%%%EOF\n", pdf.size());
}
