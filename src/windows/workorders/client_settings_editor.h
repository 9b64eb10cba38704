#pragma once

#include <QDialog>
#include <string>
#include <vector>

class PropertyGrid;

/// Edits the settings file that the workstations of the site take over when they start.
class CClientSettingsEditor : public QDialog {
public:
    explicit CClientSettingsEditor(QWidget* parent = nullptr);
    void accept() override;

    void LoadSettings(const std::string& path);
    /// False when the file can't be written; the operator has been told.
    bool SaveSettings(const std::string& path);
    /// As the file holds it; empty when there is no such row.
    std::string GetItemValue(const std::string& key) const;
    /// Rows count from 1.
    static std::string GetRowDescription(int row);

private:
    const std::string m_path;
    std::vector<std::string> m_loaded;
    PropertyGrid* m_grid;
};
