#pragma once

#include <functional>
#include <string>
#include <vector>

#include "jobs/file_sizes.h"
#include "platform/result.h"

/// Reads the whole file to learn how large the drawing of each of its pages is; there is at least one. Fails for kinds
/// of files without a reader. From any thread.
Result<std::vector<Sides>> MeasureDrawing(const std::string& path, int fileType,
                                          const std::function<bool()>& isStopped);
