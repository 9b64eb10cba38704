/*
 * Declares the pages of the job settings, one class for each bit of JobPages, all working on the
 * same JobOptions. AddJobPages makes the chosen ones and hands them to the sheet. Controls are
 * members only where methods other than the constructor may need them.
 */
#pragma once

#include "windows/jobsettings/options_page.h"

class CImagePreview;
class CPrefernecesSheet;
class QComboBox;
class QRadioButton;
class QSpinBox;

/// Which pages the job settings have, in their order.
enum JobPages : unsigned {
    kPageGeneral = 0x02,
    kPageOrientation = 0x04,
    kPageSizeMedia = 0x08,
    kPageShifting = 0x10,
    kPageEdges = 0x20,
    kPageFinishing = 0x40,
    kPageAddress = 0x80,
    // The sum of the seven bits above, 0x02 to 0x80. Bit 0x01 has no page, so a new page changes
    // this value too.
    kAllJobPages = 0xFE
};

/// The options outlive the sheet.
void AddJobPages(CPrefernecesSheet& sheet, unsigned pages, JobOptions& options, bool metric);

class CJobGeneralDlg : public OptionsPage {
public:
    CJobGeneralDlg(JobOptions& options, bool metric);
    // False while more copies are typed than a job may have.
    bool OnKillActive() override;

private:
    // With prefix, a stored text also picks the first entry that begins with it.
    QComboBox* AddList(const QStringList& texts, std::string JobOptions::*option, bool prefix);
    void ShowPreview();
    QSpinBox* m_copies;
    QComboBox *m_zoom, *m_paper;
    CImagePreview* m_preview;
};

class CJobOrientationDlg : public OptionsPage {
public:
    CJobOrientationDlg(JobOptions& options, bool metric);
};

class CJobSizeMediaDlg : public OptionsPage {
public:
    CJobSizeMediaDlg(JobOptions& options, bool metric);
};

class CJobShiftingDlg : public OptionsPage {
public:
    CJobShiftingDlg(JobOptions& options, bool metric);

private:
    void Show(PlacedBy placedBy);
    void Store();
    PlacedBy m_placedBy = PlacedBy::Nothing;
    QCheckBox *m_byOffset, *m_byPosition;
    InchEdit *m_x, *m_y;
    QButtonGroup* m_positions;
    CImagePreview* m_preview;
};

class CEdgeCorrectionDlg : public OptionsPage {
public:
    CEdgeCorrectionDlg(JobOptions& options, bool metric);
};

class CJobFinishingDlg : public OptionsPage {
public:
    CJobFinishingDlg(JobOptions& options, bool metric);
    bool OnKillActive() override;

private:
    // The id of the checked button is the folding value, which OnKillActive compares with
    // kJobFoldCustom.
    QButtonGroup* m_folding;
    InchEdit *m_width, *m_length;
};

class CAddressInfoDlg : public OptionsPage {
public:
    CAddressInfoDlg(JobOptions& options, bool metric);
};
