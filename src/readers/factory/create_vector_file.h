#pragma once

#include <memory>

#include "readers/core/vector_file.h"

/// The reader for a job's file type; null when there is none.
std::unique_ptr<CVectorFile> CreateVectorFile(int fileType);
