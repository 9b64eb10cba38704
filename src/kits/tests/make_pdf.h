#pragma once

#include <string>
#include <vector>

#include "platform/text.h"

/// A PDF file of numbered objects; the cross-reference table is made here.
inline std::string MakePdf(const std::vector<std::string>& objects) {
    std::string pdf = "%PDF-1.4\n", table;
    for (size_t i = 0; i < objects.size(); ++i) {
        table += Format("%010zu 00000 n \n", pdf.size());
        pdf += Format("%zu 0 obj\n", i + 1) + objects[i] + "\nendobj\n";
    }
    return pdf + Format("xref\n0 %zu\n0000000000 65535 f \n", objects.size() + 1) + table +
           Format("trailer <</Size %zu /Root 1 0 R>>\nstartxref\n%zu\n%%%%EOF\n", objects.size() + 1, pdf.size());
}
