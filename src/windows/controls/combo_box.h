#pragma once

#include <QComboBox>

/// A drop-down list whose entries carry a picture and, in check-box mode, a check box. The box of the shown entry is
/// clicked without opening the list; in the open list Space and clicks on the boxes leave the list open.
class CComboBoxBold : public QComboBox {
    Q_OBJECT
public:
    explicit CComboBoxBold(QWidget* parent = nullptr);
    void SetCheckBoxMode(bool on);
    bool CheckBoxMode() const { return m_checkBoxes; }
    void SetItemIcon(int item, const QIcon& icon);
    void SetItemChecked(int item, bool checked);
    /// False for an entry that never got a state.
    bool IsItemChecked(int item) const;
    /// What the closed box shows: the checked entries, when there are any, else the current one.
    QString ShownText() const;

signals:
    /// The operator changed an entry's check box.
    void ItemChecked(int item);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    bool ClickOnShownBox(const QMouseEvent& event);
    void Toggle(int item);
    bool m_checkBoxes = false;
    bool m_swallowRelease = false;
};
