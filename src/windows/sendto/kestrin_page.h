#pragma once

#include "windows/sendto/send_to_page.h"

class CHistoryWideCombo;
class QCheckBox;
class QRadioButton;

/// "Third Party Queue": a queue file of the Kestrin program, whose folder counts the jobs, or a "PLP Mode-3" folder.
class CKestrinQDlg : public SendToPage {
public:
    explicit CKestrinQDlg(const SendToRequest& request);
    void OnInitDialog() override;
    /// Takes a job number.
    bool Check() override;
    int Kind() const override { return kDispatchKestrinFolder; }
    void Take(SendToChoice& choice) const override;

private:
    bool TakeJobNumber();
    void Browse();

    const SendToRequest& m_request;
    std::string m_jobNumber;
    DestinationPictures* m_pictures;
    CHistoryWideCombo* m_queues;
    QRadioButton *m_version425, *m_version421, *m_mode3;
    SetsBox* m_sets;
    QCheckBox *m_collate, *m_backToFront;
};
