#pragma once

#include "windows/controls/house_style.h"
#include "windows/devices/folder_config_sheet.h"

/// A page of the wizard; Back leads to the choice of the printer.
class FolderConfigPage : public CDVPropertyPage {
public:
    struct Header {
        int title, subtitle;  // texts by their number
        const char* icon;
    };
    FolderConfigPage(CFolderConfigSheet& sheet, const Header& header);
    void OnSetActive() override;
    bool OnWizardBack() override;

protected:
    CFolderConfigSheet& m_sheet;

private:
    const Header m_header;
};

/// Copies the presets that the printer's folder told of.
CDVPropertyPage* MakeFoldCopyPage(CFolderConfigSheet& sheet);
/// Defines patterns for Oce folders.
CDVPropertyPage* MakeFoldPatternPage(CFolderConfigSheet& sheet);
