#pragma once

#include <string>

/// True when the test ran; color then tells whether any page shows a colour. For a file that can't be read color stays
/// as it was. The pages are drawn small for it: keep the answer.
bool PdfIsColorDocument(const std::string& path, bool& color);
