#pragma once

#include <string>

struct PostScriptFacts {
    int pages = 1;
    double width = 8.5, height = 11;  // inches
    double left = 0, bottom = 0;      // where the drawing begins, inches
    bool toldSize = false;            // else it is the one of a letter
    bool encapsulated = false;        // EPS: a drawing without a sheet of its own
};

/// Pages and sheet size as the comments of a PostScript file tell them; letter size without them.
PostScriptFacts ReadPostScriptFacts(const std::string& path);
