#pragma once

#include <memory>

#include "readers/core/vector_file.h"

/// True for the types that a reader draws; all other files are pictures or stamps.
bool IsDrawing(int fileType);
/// The reader for a job's file type; null when there is none.
std::unique_ptr<CVectorFile> CreateVectorFile(int fileType);
