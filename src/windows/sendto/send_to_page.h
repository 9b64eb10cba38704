#pragma once

#include <QSpinBox>
#include <array>

#include "windows/controls/property_page.h"
#include "windows/sendto/send_to.h"

class CDVStaticImageCtrl;

/// One page of the "Send Job to" sheet.
class SendToPage : public CDVPropertyPage {
public:
    using CDVPropertyPage::CDVPropertyPage;
    /// Asked of the page on top when the operator sends; it has told him what is wrong.
    virtual bool Check() = 0;
    /// The kind of destination that the page stands on (DispatchKind).
    virtual int Kind() const = 0;
    /// Adds what the page shows, checked or not.
    virtual void Take(SendToChoice& choice) const = 0;
};

/// A number of sets. Steps stay within 1 to 999; what is typed is kept, so that it can be refused.
class SetsBox : public QSpinBox {
public:
    SetsBox();
    void stepBy(int steps) override;
    void fixup(QString& text) const override;
    bool IsUsable() const { return value() >= 1 && value() <= 999; }
};

/// The pictures at the top of a page, each known by its number.
class DestinationPictures : public QWidget {
public:
    DestinationPictures();
    /// 0 leaves a picture as it is.
    void Show(int first, int second, int third);

private:
    std::array<CDVStaticImageCtrl*, 3> m_pictures;
};
