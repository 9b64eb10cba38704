#pragma once

#include <string>

#include "core/operator.h"

/// A message box with the downloader's name, which "-p" changes (the application's name).
int AskDownloads(unsigned style, const std::string& text);
