#pragma once

#include <functional>
#include <string>

#include "platform/result.h"

struct DrawingSize {
    float width = 0, height = 0;  // of what is drawn, inches
    int pages = 1;
};

/// Reads the whole file to learn how large its drawing is. Fails for kinds of files without a reader. From any thread.
Result<DrawingSize> MeasureDrawing(const std::string& path, int fileType, const std::function<bool()>& isStopped);
