#pragma once

#include <string>
#include <vector>

#include "kits/tests/make_pdf.h"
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
    return MakePdf(objects);
}
