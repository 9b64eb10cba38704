#include "windows/editor/conversion_options_dialog.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>

#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "platform/paths.h"
#include "platform/registry.h"
#include "platform/text.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"

namespace {

constexpr int kTextOutputFolder = 604, kTextExecutable = 605, kTextWrongFolder = 602, kTextWrongResolution = 603;
constexpr char kHistoryKey[] = "Software\\Dravik\\Dravik\\HistoryCombo", kHistoryName[] = "HistoryGsCmdLine";
constexpr int kHistoryLength = 10;

QStringList ReadHistory() {
    CRegistryKey key;
    if (!key.SetKey(kHistoryKey, false)) return {};
    return QString::fromStdString(key.ReadString(kHistoryName, "")).split('|', Qt::SkipEmptyParts);
}

void AddToHistory(const QString& entry) {
    if (entry.isEmpty()) return;
    QStringList entries = ReadHistory();
    entries.removeAll(entry);
    entries.prepend(entry);
    CRegistryKey key;
    if (key.SetKey(kHistoryKey, true))
        key.WriteString(kHistoryName, entries.mid(0, kHistoryLength).join('|').toStdString());
}

}  // namespace

CPostscriptConvertionOptionsDlg::CPostscriptConvertionOptionsDlg(const std::string& inputPath, bool color,
                                                                 PsConversionOptions& options, QWidget* parent)
    : QDialog(parent), m_options(options), m_inputPath(inputPath) {
    setWindowTitle("PDF, Postscript to TIFF Convertion Settings");
    if (m_options.executable.empty()) m_options.executable = PsExecutableOfSetting();
    MakeControls(inputPath);

    m_executable->addItems(ReadHistory());
    m_executable->setEditText(QString::fromStdString(m_options.executable));
    m_sameSettings->setChecked(m_options.sameSettings);
    m_besideSource->setChecked(m_options.besideSource);
    m_advanced->setChecked(color);  // not what another job was given
    m_type->setCurrentIndex(color ? 1 : 0);
    SetConversionOutput(m_options, color);
    m_resolution->setEditText(QString::number(m_options.resolution));
    FillOutputFolder();
    if (!m_executable->currentText().isEmpty() && m_outputFolder->text().isEmpty()) m_outputFolder->setFocus();
    ShowAdvancedPart();

    connect(m_type, &QComboBox::activated, this, [this] { ChooseType(); });
    connect(m_resolution, &QComboBox::editTextChanged, this, [this] { ChooseResolution(); });
    connect(m_besideSource, &QCheckBox::clicked, this, [this] { FillOutputFolder(); });
    connect(m_outputFolder, &QLineEdit::textEdited, this, [this] { UseOutputFolder(); });
    connect(m_advanced, &QCheckBox::clicked, this, [this] {
        ShowPreview();
        ShowAdvancedPart();
    });
}

void CPostscriptConvertionOptionsDlg::MakeControls(const std::string& inputPath) {
    auto* title = new QLabel("Convert \"" + QString::fromStdString(inputPath) + "\" to tiff?");
    title->setTextFormat(Qt::PlainText);
    title->setWordWrap(true);
    title->setAutoFillBackground(true);
    title->setBackgroundRole(QPalette::Base);
    title->setMargin(8);
    title->setMinimumWidth(600);
    QFont bold = title->font();
    bold.setBold(true);
    bold.setPointSizeF(bold.pointSizeF() * 1.15);
    title->setFont(bold);

    m_executable = new QComboBox;
    m_executable->setEditable(true);
    m_executable->setCompleter(nullptr);  // it would turn a typed path into another one
    m_executable->setInsertPolicy(QComboBox::NoInsert);
    m_outputFolder = new QLineEdit;
    m_besideSource = new QCheckBox("Use Source file path always");
    m_type = new QComboBox;
    m_type->addItems({"TIFF G4", "TIFF Color"});
    auto* size = new QComboBox;
    size->addItem("As Original");
    m_resolution = new QComboBox;
    m_resolution->setEditable(true);
    m_resolution->setCompleter(nullptr);  // it would turn a typed 120 into 1200
    for (int dpi = 100; dpi <= 1200; dpi += 100) m_resolution->addItem(QString::number(dpi));
    m_sameSettings = new QCheckBox("Use same settings for remaining files");
    m_advanced = new QCheckBox("Use Advanced Command Line Options");
    auto* browseExecutable = BrowseButton("Choose the program");
    auto* browseFolder = new QPushButton("Browse");
    auto* convert = new QPushButton("Convert to Tiff");
    auto* skip = new QPushButton("Cancel/Skip File");
    auto* add = new QPushButton("Just Add to List (Donot Process)");
    convert->setDefault(true);
    for (QPushButton* other : {browseExecutable, browseFolder, skip, add}) other->setAutoDefault(false);

    auto* grid = new QGridLayout;
    grid->addWidget(FieldLabel("Step 1: Executable", m_executable), 0, 0);
    grid->addWidget(m_executable, 0, 1, 1, 3);
    grid->addWidget(browseExecutable, 0, 4);
    grid->addWidget(FieldLabel("Step 2: Path fot Output file", m_outputFolder), 1, 0);
    grid->addWidget(m_outputFolder, 1, 1, 1, 3);
    grid->addWidget(browseFolder, 1, 4);
    grid->addWidget(m_besideSource, 2, 1, 1, 3);
    grid->addWidget(FieldLabel("Step 3: Output Type", m_type), 3, 0);
    grid->addWidget(m_type, 3, 1);
    grid->addWidget(FieldLabel("Output Size", size), 3, 2, Qt::AlignRight);
    grid->addWidget(size, 3, 3);
    grid->addWidget(FieldLabel("Resolution", m_resolution), 4, 0);
    grid->addWidget(m_resolution, 4, 1);
    grid->addWidget(m_sameSettings, 5, 1, 1, 3);
    grid->addWidget(m_advanced, 6, 1, 1, 3);
    grid->setColumnStretch(1, 1);
    grid->setColumnStretch(3, 1);

    auto* buttons = new QHBoxLayout;
    buttons->addStretch();
    for (QPushButton* button : {convert, skip, add}) buttons->addWidget(button);
    auto* all = new QVBoxLayout(this);
    all->addWidget(title);
    all->addLayout(grid);
    all->addWidget(MakeAdvancedPart(), 1);
    all->addLayout(buttons);
    GiveMnemonics(*this);

    connect(browseExecutable, &QPushButton::clicked, this, [this] { BrowseExecutable(); });
    connect(browseFolder, &QPushButton::clicked, this, [this] { BrowseOutputFolder(); });
    connect(convert, &QPushButton::clicked, this, [this] { Convert(); });
    connect(skip, &QPushButton::clicked, this, [this] { done(kSkip); });
    connect(add, &QPushButton::clicked, this, [this] { done(kAddUnconverted); });
}

QWidget* CPostscriptConvertionOptionsDlg::MakeAdvancedPart() {
    auto* group = new QGroupBox("Optional Advanced Command Line Options");
    m_arguments = new QPlainTextEdit;
    m_arguments->setAccessibleName(group->title());
    m_arguments->setLineWrapMode(QPlainTextEdit::NoWrap);
    m_arguments->setTabChangesFocus(true);
    m_arguments->setMinimumHeight(190);
    auto* column = new QVBoxLayout(group);
    column->addWidget(new QLabel("Enter each command line option in a seperate line."));
    column->addWidget(m_arguments, 1);
    return m_advancedPart = group;
}

void CPostscriptConvertionOptionsDlg::ChooseType() {
    SetConversionOutput(m_options, m_type->currentText().indexOf("Color") > 0);
    ReplaceLine("-sDEVICE=", "-sDEVICE=" + QString::fromStdString(m_options.device));
    ReplaceLine("-r", QString("-r%1x%1").arg(m_options.resolution));
    ShowPreview();
}

void CPostscriptConvertionOptionsDlg::ChooseResolution() {
    m_options.resolution = ToInt(m_resolution->currentText().toStdString());
    ReplaceLine("-r", QString("-r%1x%1").arg(m_options.resolution));
    ShowPreview();
}

void CPostscriptConvertionOptionsDlg::ReplaceLine(const QString& option, const QString& line) {
    QStringList lines = m_arguments->toPlainText().split('\n');
    for (QString& old : lines)
        if (old.startsWith(option)) old = line;
    m_arguments->setPlainText(lines.join('\n'));
}

void CPostscriptConvertionOptionsDlg::FillOutputFolder() {
    m_outputFolder->setText(QString::fromStdString(m_besideSource->isChecked()
                                                       ? GetFilePart(m_inputPath, FilePart::Folder)
                                                       : CSettingsManager().GetPdfOutputPath()));
    UseOutputFolder();
}

void CPostscriptConvertionOptionsDlg::UseOutputFolder() {
    QString folder = m_outputFolder->text();
    if (!folder.isEmpty() && !folder.endsWith('/')) folder += '/';
    ReplaceLine("-sOutputFile=", "-sOutputFile=" + folder.replace("%", "%%"));
    ShowPreview();
}

void CPostscriptConvertionOptionsDlg::BrowseExecutable() {
    std::vector<std::string> paths;
    if (ShowOpenFilesDialog("All files|*||", ResText(kTextExecutable).toStdString(), this, paths,
                            GetFilePart(m_executable->currentText().toStdString(), FilePart::Folder), false, true) &&
        !paths.empty())
        m_executable->setEditText(QString::fromStdString(paths[0]));
}

void CPostscriptConvertionOptionsDlg::BrowseOutputFolder() {
    std::string folder;
    if (!BrowseForFolder(folder, ResText(kTextOutputFolder).toStdString(), this, m_outputFolder->text().toStdString()))
        return;
    m_besideSource->setChecked(false);
    m_outputFolder->setText(QString::fromStdString(folder));
    CSettingsManager().SetPdfOutputPath(folder);
    UseOutputFolder();
}

void CPostscriptConvertionOptionsDlg::ShowPreview() {
    PsConversionOptions options = m_options;
    options.advanced = m_advanced->isChecked();
    const std::string folder = m_outputFolder->text().toStdString(), own = m_arguments->toPlainText().toStdString();
    std::vector<std::string> arguments;
    if (!CPostScriptConvertor(options).BuildCommandLine(arguments, &m_inputPath, &folder, &own, false)) return;
    QStringList lines;
    for (const std::string& argument : arguments) lines.append(QString::fromStdString(argument));
    m_arguments->setPlainText(lines.join('\n'));
}

void CPostscriptConvertionOptionsDlg::ShowAdvancedPart() {
    m_advancedPart->setVisible(m_advanced->isChecked());
    layout()->activate();
    resize(width(), layout()->sizeHint().height());
}

void CPostscriptConvertionOptionsDlg::ReadControls() {
    m_options.executable = m_executable->currentText().trimmed().toStdString();
    m_options.resolution = ToInt(m_resolution->currentText().toStdString());
    m_options.sameSettings = m_sameSettings->isChecked();
    m_options.besideSource = m_besideSource->isChecked();
    m_options.outputFolder = m_outputFolder->text().toStdString();
    m_options.advanced = m_advanced->isChecked();
    m_options.advancedText = m_arguments->toPlainText().toStdString();
}

void CPostscriptConvertionOptionsDlg::Convert() {
    ReadControls();
    if (const Status usable = CheckConversionOptions(m_options); !usable) {
        const std::string& text = usable.Failure().text;
        QWidget* field = m_executable;
        if (text == LoadResString(kTextWrongFolder)) field = m_outputFolder;
        if (text == LoadResString(kTextWrongResolution)) field = m_resolution;
        Refuse(field, text);
        return;
    }
    AddToHistory(m_executable->currentText().trimmed());
    done(kConvert);
}

void CPostscriptConvertionOptionsDlg::done(int answer) {
    ReadControls();
    QDialog::done(answer == kConvert || answer == kAddUnconverted ? answer : kSkip);
}
