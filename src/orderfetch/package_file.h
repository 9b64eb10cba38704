#pragma once

#include <memory>
#include <string>
#include <vector>

#include "orderfetch/document.h"
#include "platform/result.h"

using DocumentList = std::vector<std::unique_ptr<CDnldDoc>>;

/// What an order package (".vjt") holds.
struct OrderPackage {
    DocumentList documents;  // in the order of the file
    std::string helpUrl;
};

/// Fails when the file can't be read or is no XML. A package of another kind has no documents.
Result<OrderPackage> ReadOrderPackage(const std::string& path);
