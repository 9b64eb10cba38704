/*
 * Checks the dialog that turns a PDF into TIFF files through Ghostscript: the argument text it
 * previews, the entries it accepts and the options it hands back. The tests work on the real
 * widgets and find them by their captions or list entries. The options object is given to the
 * constructor and read again after a button has closed the dialog, so it has to outlive the
 * dialog.
 */
#include "windows/editor/conversion_options_dialog.h"

#include <gtest/gtest.h>

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTemporaryDir>

#include "core/strings.h"
#include "windows/controls/tests/dialog_driver.h"

namespace {

// The mnemonic sign is removed from a copy of the caption, and the start of the text is enough for
// a match.
template <class Widget>
Widget* ByText(QWidget& window, const QString& text) {
    for (Widget* widget : window.findChildren<Widget*>())
        if (widget->text().remove('&').startsWith(text)) return widget;
    return nullptr;
}

QString Arguments(QWidget& window) { return window.findChild<QPlainTextEdit*>()->toPlainText(); }
// A combo box has no caption of its own, so it is recognised by an entry that its list contains.
QComboBox* Box(QWidget& window, const QString& entry) {
    for (QComboBox* box : window.findChildren<QComboBox*>())
        if (box->findText(entry) >= 0) return box;
    return nullptr;
}

TEST(ConversionOptions, ShowsWhatWillRun) {
    PsConversionOptions options;
    options.advanced = true;
    CPostscriptConvertionOptionsDlg dialog("/plans/site.pdf", false, options);
    dialog.show();
    if (const char* file = std::getenv("DRAVIK_SHOW")) dialog.grab().save(file);
    ByText<QCheckBox>(dialog, "Use Source file path")->click();
    // Ghostscript puts the page number in place of %d, so each page gets a file of its own beside
    // the source.
    EXPECT_TRUE(Arguments(dialog).contains("-sOutputFile=/plans/site_%d.tif"));
    Box(dialog, "TIFF Color")->setCurrentIndex(1);
    // Sent by hand, as Qt does not send it for an index set by the program.
    emit Box(dialog, "TIFF Color")->activated(1);
    EXPECT_TRUE(Arguments(dialog).contains("-sDEVICE=tiff24nc\n-r300x300"));
    Box(dialog, "1200")->setEditText("600");
    EXPECT_TRUE(Arguments(dialog).contains("-r600x600"));
    ByText<QPushButton>(dialog, "Just Add")->click();
    EXPECT_EQ(dialog.result(), CPostscriptConvertionOptionsDlg::kAddUnconverted);
    EXPECT_EQ(options.resolution, 600);
    EXPECT_EQ(options.device, "tiff24nc");
    EXPECT_TRUE(options.besideSource);
}

TEST(ConversionOptions, WhatIsTypedIsNotCompletedFromTheLists) {
    PsConversionOptions options;
    CPostscriptConvertionOptionsDlg dialog("/plans/site.pdf", false, options);
    BringUp(dialog);
    dialog.findChildren<QComboBox*>()[0]->addItem("/opt/gs-old");  // as from the history
    // In both pairs the typed text is the beginning of an entry. An editable combo box completes
    // inline by default and would turn 120 into 1200.
    for (const auto& [entry, typed] : {std::pair{"/opt/gs-old", "/opt/gs"}, {"1200", "120"}}) {
        Box(dialog, entry)->setFocus();
        // Selects the old text, so that typing replaces it.
        Press(Qt::Key_A, Qt::ControlModifier);
        Type(typed);
    }
    ByText<QPushButton>(dialog, "Just Add")->click();
    EXPECT_EQ(options.executable, "/opt/gs");
    EXPECT_EQ(options.resolution, 120);
}

TEST(ConversionOptions, StaysOpenUntilTheEntriesAreUsable) {
    AnsweringOperator answers;
    const QTemporaryDir folder;
    PsConversionOptions options;
    options.executable = "/no/program";
    CPostscriptConvertionOptionsDlg dialog("/plans/site.pdf", false, options);
    dialog.show();
    auto* convert = ByText<QPushButton>(dialog, "Convert to Tiff");
    convert->click();
    dialog.findChildren<QComboBox*>()[0]->setEditText("/bin/sh");
    // Line edits inside combo boxes are skipped, which leaves the one for the folder.
    for (QLineEdit* edit : dialog.findChildren<QLineEdit*>())
        if (!qobject_cast<QComboBox*>(edit->parent())) edit->setText("/no/folder");
    convert->click();
    for (QLineEdit* edit : dialog.findChildren<QLineEdit*>())
        if (!qobject_cast<QComboBox*>(edit->parent())) edit->setText(folder.path());
    Box(dialog, "1200")->setEditText("none");
    convert->click();
    // One message for each refused click, in the order program, folder, resolution. Every click
    // gets past the entry mended before it and stops at the next.
    EXPECT_EQ(answers.asked, (std::vector{LoadResString(601), LoadResString(602), LoadResString(603)}));
    EXPECT_TRUE(dialog.isVisible());
    Box(dialog, "1200")->setEditText("200");
    convert->click();
    EXPECT_EQ(dialog.result(), CPostscriptConvertionOptionsDlg::kConvert);
    EXPECT_FALSE(dialog.isVisible());
}

}  // namespace
