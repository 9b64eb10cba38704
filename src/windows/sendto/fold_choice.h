#pragma once

#include <QGroupBox>

#include "devices/device_record.h"
#include "queues/queue_options.h"

class LengthEdit;
class QCheckBox;
class QComboBox;
class QLabel;
class QRadioButton;

/// How a printer folds the sheets.
class FoldChoice : public QGroupBox {
public:
    explicit FoldChoice(bool metric);
    void ShowPrinter(const CDeviceInfo* device);
    void Load(const QueueOptions& options);
    /// A queue folds all its jobs: they only say how.
    void SetAlways(bool always);
    QWidget* Orientation() const { return m_orientation; }
    /// The list of patterns when the job's own isn't there any more.
    QWidget* FindMissingPattern() const;
    /// Its width, when a custom folding has no size.
    QWidget* FindMissingSize() const;
    /// Null when all lengths are usable, else the field that isn't.
    QWidget* FindWrongLength() const;
    void Take(QueueOptions& options) const;

private:
    void EnableControls();
    void SelectPattern();
    const bool m_metric;
    bool m_always = false;
    QLabel* m_available;
    QCheckBox *m_fold, *m_punch, *m_reinforce, *m_firstOnly, *m_custom, *m_binding;
    QComboBox* m_pattern;
    int m_wantedPattern = 0;
    std::string m_wantedName;
    LengthEdit *m_width, *m_length, *m_bindingWidth;
    QWidget* m_orientation;
    QRadioButton *m_automatic, *m_portrait;
};
