#pragma once

#include <QDialog>

#include "jobs/ps_convertor.h"

class QCheckBox;
class QComboBox;
class QLineEdit;
class QPlainTextEdit;
class QWidget;

/// Asks how a PostScript or PDF file is to be converted, before it enters a job.
class CPostscriptConvertionOptionsDlg : public QDialog {
public:
    enum Answer { kConvert = 1, kSkip = 2, kAddUnconverted = 5 };

    /// The options are those of the last question and get the entered values however the dialog ends. color: for a
    /// colour job.
    CPostscriptConvertionOptionsDlg(const std::string& inputPath, bool color, PsConversionOptions& options,
                                    QWidget* parent = nullptr);
    void done(int answer) override;

private:
    void MakeControls(const std::string& inputPath);
    QWidget* MakeAdvancedPart();
    void ChooseType();
    void ChooseResolution();
    void FillOutputFolder();
    void UseOutputFolder();
    void BrowseExecutable();
    void BrowseOutputFolder();
    void ShowPreview();
    void ShowAdvancedPart();
    void Convert();
    void ReadControls();
    /// Changes one argument among the operator's own lines.
    void ReplaceLine(const QString& option, const QString& line);

    PsConversionOptions& m_options;
    const std::string m_inputPath;
    QComboBox* m_executable;
    QLineEdit* m_outputFolder;
    QCheckBox* m_besideSource;
    QComboBox* m_type;
    QComboBox* m_resolution;
    QCheckBox* m_sameSettings;
    QCheckBox* m_advanced;
    QWidget* m_advancedPart;
    QPlainTextEdit* m_arguments;
};
