#pragma once

#include <string>

#include "kits/dwf/w2d_writer.h"
#include "render/writers/vector_page.h"

/// Draws the sheet as a W2D stream: in plot units, the upper left corner at (0, 0). Texts in a font that came with a
/// drawing become areas unless the font is among those that go with the stream.
Status WriteW2dFromPlot(const _tagVectorPageLayout& layout, const W2dWriter::Sink& sink,
                        const std::vector<LogFont>& fonts = {});

/// Writes the sheet as a DWF package; with `adds` it comes behind the sheets of the package that is there. `name` is
/// what the sheet says it was made from. A failure leaves what was there.
Status WriteDwfPackage(const std::string& path, const _tagVectorPageLayout& layout, const std::string& name,
                       bool adds = false);
