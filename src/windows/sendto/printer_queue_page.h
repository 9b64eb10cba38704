#pragma once

#include "platform/print/spooler.h"
#include "windows/sendto/send_to_page.h"

class CComboBoxBold;
class CHistoryWideCombo;
class FoldChoice;
class QCheckBox;
class QComboBox;
class QLabel;
class QRadioButton;
class RollChoice;

/// "Printer / Queue": a printer with how the job is delivered on it, or a hot-folder queue. What a controller, the
/// print server or a queue's folder has to tell comes in when it comes.
class CPrinterQueueOptionsPage : public SendToPage {
public:
    CPrinterQueueOptionsPage(ApplicationServices& services, const SendToRequest& request);
    void OnInitDialog() override;
    void OnSetActive() override;
    bool Check() override;
    int Kind() const override;
    void Take(SendToChoice& choice) const override;

private:
    QWidget* MakeTarget();
    QWidget* MakeDelivery();
    void FillPrinters();
    void ChooseKind();
    void ShowNote(const Status& status);
    void ShowWhetherItTakesJobs();
    void EnableDelivery();
    void ShowPrinter();
    void AskForRolls(const CDeviceInfo& device);
    void ShowPapers();
    void LoadPreset(const QueueOptions& options);
    void ReadQueue();
    void ShowQueue(const QueueOptions& queue, const std::string& failure);
    DevicePtr Selected() const;
    const PrinterQueue* DriverQueue() const;

    ApplicationServices& m_services;
    const SendToRequest& m_request;
    std::vector<DevicePtr> m_devices;  // as in the list
    PicturePtr m_picture;
    int m_wantedRoll = 0;
    std::string m_wantedPaper, m_wantedTray;
    bool m_accounting = true;

    DestinationPictures* m_pictures;
    QRadioButton *m_toPrinter, *m_toQueue;
    CComboBoxBold* m_printers;
    CHistoryWideCombo* m_queues;
    QWidget* m_browse;
    QLabel* m_note;  // what is wrong with the chosen queue or printer
    SetsBox* m_sets;
    QCheckBox *m_collate, *m_backToFront, *m_passthru, *m_noHighResolution;
    QRadioButton *m_exact, *m_larger, *m_any;
    QComboBox *m_papers, *m_trays, *m_outputTray, *m_quality;
    QLabel* m_qualityLabel;
    RollChoice* m_rolls;
    FoldChoice* m_fold;
};
