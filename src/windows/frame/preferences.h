#pragma once

#include <memory>

class CPrefernecesSheet;
class QWidget;

/// The Preferences dialog: edits the settings of the user and of the site.
class CPreferencesManager {
public:
    /// True when it was closed with OK.
    bool Run(QWidget* parent);
    static std::unique_ptr<CPrefernecesSheet> MakeSheet(QWidget* parent);
};
