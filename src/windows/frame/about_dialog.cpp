#include "windows/frame/about_dialog.h"

#include <QCoreApplication>
#include <QDesktopServices>
#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QUrl>
#include <QVBoxLayout>

#include "core/strings.h"
#include "core/text_ids.h"
#include "core/version_info.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/house_style.h"

CAboutDlg::CAboutDlg(QWidget* parent) : QDialog(parent) {
    constexpr int kVersion = 117, kName = 57344, kNotAccessible = 633;
    setWindowTitle("About " + ResText(kName));
    auto* picture = new QLabel;
    picture->setPixmap(HouseIcon("dravik").pixmap(QSize(72, 72), devicePixelRatio()));

    QString version = ResText(kTextTitle), legal;
    CFileVersionInfo info;
    if (info.Load(QCoreApplication::applicationFilePath().toStdString())) {
        version += QString::fromStdString(" " + LoadProgramString(kVersion) + " " + info.GetValue("FileVersion"))
                       .replace(", ", ".")
                       .replace(',', '.');
        legal = QString::fromStdString(info.GetValue("LegalCopyright") + "  " + info.GetValue("CompanyName"));
    }
    auto* versionLine = new QLabel("<b style='font-size:large'>" + version.toHtmlEscaped() + "</b>");
    auto* legalLine = new QLabel(legal);
    auto* licence = new QLabel("<a href='licence'>View the End-User License Agreement</a>");
    for (QLabel* line : {versionLine, licence}) line->setTextFormat(Qt::RichText);
    licence->setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
    connect(licence, &QLabel::linkActivated, this, [] {
        const std::string file = ProgramFolder() + "EULA.rtf";
        if (!FileExists(file) || !QDesktopServices::openUrl(QUrl::fromLocalFile(QString::fromStdString(file))))
            ShowMessage(file + " " + LoadResString(kNotAccessible));
    });

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Close);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::accept);
    auto* texts = new QVBoxLayout;
    texts->setSpacing(8);
    for (QLabel* line : {versionLine, legalLine, licence}) texts->addWidget(line);
    texts->addStretch();
    auto* top = new QHBoxLayout;
    top->setSpacing(20);
    top->addWidget(picture, 0, Qt::AlignTop);
    top->addLayout(texts, 1);
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(20, 20, 20, 12);
    all->setSpacing(16);
    all->addLayout(top);
    all->addWidget(buttons);
    all->setSizeConstraint(QLayout::SetFixedSize);
}
