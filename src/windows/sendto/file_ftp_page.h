#pragma once

#include "core/ftp_locations.h"
#include "windows/controls/preselect.h"
#include "windows/sendto/send_to_page.h"

class CComboBoxBold;
class QCheckBox;
class QComboBox;
class QLineEdit;
class QRadioButton;

/// "File / Ftp": files of an output format in a folder, or an FTP location.
class CFileFtpOptionsPage : public SendToPage {
public:
    CFileFtpOptionsPage(ApplicationServices& services, const SendToRequest& request);
    void OnInitDialog() override;
    bool Check() override;
    int Kind() const override;
    void Take(SendToChoice& choice) const override;

    /// The file type code of an output format's name; that of TIFF for all others.
    static int GetOutputFileType(const QString& format);
    /// -1: that of the source.
    static int GetResolutionValue(const QString& resolution);

private:
    QWidget* MakeFileGroup();
    void ChooseKind();
    void FillLocations(int selectedId);
    using MeansLocation = MeansEntry<std::vector<FtpLocationPtr>>;
    /// See Preselect. False: none is chosen by it.
    bool ChooseLocation(const MeansLocation& named, const MeansLocation& last);
    void ConfigureLocations();
    void ShowPreset(const QueueOptions& options);
    bool CheckFolder();

    ApplicationServices& m_services;
    const SendToRequest& m_request;
    DestinationPictures* m_pictures;
    QRadioButton *m_toFtp, *m_toFile;
    QComboBox* m_locations;
    QWidget* m_fileGroup;
    QCheckBox *m_subfolder, *m_ticket, *m_gray;
    QLineEdit *m_folder, *m_mask, *m_sourceRoot;
    CComboBoxBold* m_format;
    QComboBox* m_resolution;
};
