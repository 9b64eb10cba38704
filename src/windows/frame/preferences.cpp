/*
 * Puts the Preferences dialog together from its pages and runs it modally; the pages themselves
 * read and store the settings.
 */
#include "windows/frame/preferences.h"

#include "windows/controls/dialog_parts.h"
#include "windows/controls/house_style.h"
#include "windows/controls/preferences_sheet.h"
#include "windows/frame/preference_pages.h"

namespace {
constexpr int kTextPreferences = 536, kTextSelectChild = 537;
}

std::unique_ptr<CPrefernecesSheet> CPreferencesManager::MakeSheet(QWidget* parent) {
    auto sheet = std::make_unique<CPrefernecesSheet>(ResText(kTextPreferences), parent);
    sheet->SetEmptyPageText(ResText(kTextSelectChild));
    // The order in which they are stored.
    sheet->AddPage(new CGeneralPreferencesDlg, HouseIcon("settings"));
    // Has to stay ahead of the paths page: both edit the debug path, and MayReplace lets the later
    // page overwrite it unasked, counting on this order.
    sheet->AddPage(new CLoggingPreferencesDlg, HouseIcon("info"));
    sheet->AddPage(new CDefaultsJobPrefDlg, HouseIcon("job-defaults"));
    sheet->AddPage(new CDefaultPathsPrefDlg, HouseIcon("folder"));
    sheet->AddPage(new CFileProcessingPreferencesDlg, HouseIcon("file"));
    return sheet;
}

bool CPreferencesManager::Run(QWidget* parent) { return MakeSheet(parent)->exec() == QDialog::Accepted; }
