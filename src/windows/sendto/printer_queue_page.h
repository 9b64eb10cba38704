#pragma once

#include <map>

#include "platform/print/spooler.h"
#include "records/job_records.h"
#include "windows/sendto/delivery.h"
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
    /// Disables what would have no effect there.
    void EnableDelivery();
    /// Jobs can add to what a queue does with all of them, not take it back.
    void DisableDecided(const QueueOptions* queue);
    void EnableFor(const std::vector<DevicePtr>& printers, DeliveryPart part, std::initializer_list<QWidget*> controls);
    void ShowPrinter();
    void AskForRolls(const CDeviceInfo& device);
    void ShowPapers();
    void StayAtTicked();
    void ShowTip();
    /// What a printer or queue decides follows it; what was chosen for it before comes back.
    void ShowDelivery(const std::string& place, const CDeviceInfo& device, const QueueOptions* queue);
    bool IsPresetFor(const std::string& place, bool toQueue) const;
    /// Of a job that was sent to this printer before: where that differed from what the job is shown with there.
    DeliveryChoices ChoicesOfPreset(const CDeviceInfo* printer) const;
    /// What the controls say, but for the paper.
    void TakeDelivery(QueueOptions& options) const;
    QueueOptions Folding() const;
    void ReadQueue();
    void ShowQueue(const std::string& file, const QueueOptions& queue, const std::string& failure);
    DevicePtr Selected() const;
    /// The ticked ones, else the selected one.
    std::vector<DevicePtr> Chosen() const;
    const PrinterQueue* DriverQueue() const;

    ApplicationServices& m_services;
    const SendToRequest& m_request;
    std::vector<DevicePtr> m_devices;  // as in the list
    PicturePtr m_picture;
    std::string m_wantedPaper, m_wantedTray;
    const std::optional<_tagDefaultJobSettings> m_site;
    std::string m_place;                          // whose delivery is shown: a printer's name or a queue's file
    DevicePtr m_placePrinter;                     // null for a queue
    std::map<std::string, QueueOptions> m_left;   // how the delivery stood when another place was chosen
    QueueOptions m_shown;                         // how it stood before the operator changed it for this place
    QueueOptions m_folding;                       // as it was shown
    std::optional<QueueOptions> m_chosenFolding;  // the operator's: goes along to every place
    std::optional<_tagJobSettings> m_unfolded;    // the job's own finishing, where only the queue folds
    /// By printer: what the operator chose for it, or brought along from the one before.
    std::map<std::string, DeliveryChoices> m_chosen;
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
