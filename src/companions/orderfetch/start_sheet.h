#pragma once

#include "orderfetch/package.h"
#include "windows/controls/property_sheet.h"

/// Asks where the documents of an order go. It opens with a proposal; the page before it has the defaults behind that.
class CPropShtStart : public CDVTPropertySheet {
public:
    /// Accepted: the package has its destination and subfolders, else they are as they were.
    CPropShtStart(CFolderPackage& package, const DocumentList& documents, QWidget* parent = nullptr);
};

/// For CFolderPackage.
bool ChooseDestinationInSheet(CFolderPackage& package, const DocumentList& documents);
