#pragma once

#include <string>

struct PostScriptFacts {
    bool isPostScript = false;
    int pages = 1;
    double width = 8.5, height = 11;  // inches
    double left = 0, bottom = 0;      // where the drawing begins, inches
    bool toldSize = false;            // else it is the one of a letter
    bool encapsulated = false;        // EPS: a drawing without a sheet of its own
    bool torn = false;                // the number of pages, or a drawing's box, was to stand at the end and doesn't
};

/// Pages and sheet size as the comments of a PostScript file tell them; letter size without them. EPS files may begin
/// with a preview for programs that can't draw them.
PostScriptFacts ReadPostScriptFacts(const std::string& path);
