#pragma once

#include <string>

#include "orderfetch/document.h"

/// Where the documents of a project go unless the operator says otherwise: from the stored defaults and the folder of
/// the project on its website. Without a document: the root alone.
std::string ProposeDestination(const CDnldDoc* document);
/// The longest beginning of the path that is a folder; empty when there is none.
std::string ExistingPartOf(std::string path);
