#pragma once

#include <string>
#include <vector>

#include "platform/text.h"

/// A PDF file of equal pages, 612 x 792 points unless told; with a red line on the last one when wanted.
inline std::string MakePdf(int pages, const std::string& box = "0 0 612 792", bool red = false) {
    const std::string line = "0 0 m 300 300 l S", last = red ? "1 0 0 RG " + line : line;
    std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R>>", "",
                                     Format("<</Length %zu>>\nstream\n%s\nendstream", line.size(), line.c_str()),
                                     Format("<</Length %zu>>\nstream\n%s\nendstream", last.size(), last.c_str())};
    std::string kids;
    for (int i = 0; i < pages; ++i) {
        kids += Format("%zu 0 R ", objects.size() + 1);
        objects.push_back(Format("<</Type/Page/Parent 2 0 R/Contents %d 0 R>>", i + 1 == pages ? 4 : 3));
    }
    objects[1] = "<</Type/Pages/Kids[" + kids + Format("]/Count %d/MediaBox[%s]>>", pages, box.c_str());
    std::string pdf = "%PDF-1.4\n", table;
    for (size_t i = 0; i < objects.size(); ++i) {
        table += Format("%010zu 00000 n \n", pdf.size());
        pdf += Format("%zu 0 obj\n", i + 1) + objects[i] + "\nendobj\n";
    }
    return pdf + Format("xref\n0 %zu\n0000000000 65535 f \n", objects.size() + 1) + table +
           Format("trailer<</Size %zu/Root 1 0 R>>\nstartxref\n%zu\n%%%%EOF\n", objects.size() + 1, pdf.size());
}
