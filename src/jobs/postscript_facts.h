#pragma once

#include <string>

struct PostScriptFacts {
    int pages = 1;
    double width = 8.5, height = 11;  // inches
};

/// Pages and sheet size as the comments of a PostScript file tell them; letter size without them.
PostScriptFacts ReadPostScriptFacts(const std::string& path);
