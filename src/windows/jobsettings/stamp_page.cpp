/*
 * Builds the page on which the operator writes a stamp and chooses its font, rotation, spacing and
 * fill. The page keeps no copy of the stamp: its controls write straight into the shared
 * CStampState and then call the sheet's callback, while Fill goes the other way, from the state to
 * the controls. Both directions set off the same Qt signals, so m_filling tells them apart and has
 * to be true while code sets a control for display. The text box leads: the ticks in the option
 * list merely show which tokens occur in it.
 */
#include <QComboBox>
#include <QFontDialog>
#include <QGridLayout>
#include <QLabel>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QSpinBox>

#include "drawing/stamps/stamp_tokens.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/length_edit.h"
#include "windows/jobsettings/stamp_pages.h"

namespace {

// Row i of the option list belongs to token i, because the constructor adds the rows in the order
// of StampTokens.
QString TokenOf(int option) { return StampTokens()[static_cast<size_t>(option)]; }

// The position in this list is the number kept in the stamp as its pattern, so 1 is "100% Black".
// Moving or inserting an entry would change what the numbers already stored mean.
constexpr const char* kFills[] = {"Solid Grey", "100% Black", "95% Black", "85% Black", "80% Black", "75% Black",
                                  "70% Black",  "65% Black",  "60% Black", "55% Black", "50% Black", "45% Black",
                                  "40% Black",  "35% Black",  "20% Black", "15% Black", "10% Black", "0% Black"};

// Whole degrees; a step up from 360 wraps round to 0.
QSpinBox* MakeRotationEdit() {
    auto* edit = new QSpinBox;
    edit->setRange(0, 360);
    edit->setWrapping(true);
    return edit;
}

DecimalEdit* MakeSpacingEdit() {
    auto* edit = new DecimalEdit;
    edit->setDecimals(1);
    edit->setRange(0.1, 10);
    edit->setSingleStep(0.1);
    return edit;
}

}  // namespace

// The stamp counts in tenths of a degree, so 45 becomes 450. One rotation is in force at a time,
// hence the baseline goes back to zero.
void StampPage::TurnCharacters(int degrees) {
    m_stamp.m_nRotationMode = CStampState::kCharacters;
    m_stamp.m_nCharRotation = degrees * 10;
    m_stamp.m_nBaselineRotation = 0;
}

CStampPropertyPage::CStampPropertyPage(CStampState& stamp, Changed changed) : StampPage(stamp, std::move(changed)) {
    m_text = new QPlainTextEdit;
    m_text->setTabChangesFocus(true);
    // Focus given to the page lands in the text box; the sheet relies on this when it opens.
    setFocusProxy(m_text);
    m_text->setLineWrapMode(QPlainTextEdit::NoWrap);
    m_text->setMinimumWidth(m_text->fontMetrics().averageCharWidth() * 48);
    m_options = new QListWidget;
    for (const QString token : StampTokens()) {
        // The list shows a token without its first and last characters. TokenOf gives the whole
        // token again when the text is searched or extended.
        auto* item = new QListWidgetItem(token.mid(1, token.size() - 2), m_options);
        item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsUserCheckable);
        item->setCheckState(Qt::Unchecked);
    }
    // High enough to show the whole list without scrolling: 10 rows of 17 pixels with a frame of 1
    // need 172.
    m_options->setMinimumHeight(m_options->sizeHintForRow(0) * m_options->count() + 2 * m_options->frameWidth());
    m_options->setFixedWidth(m_options->sizeHintForColumn(0) + 40);
    m_charRotation = MakeRotationEdit();
    m_baselineRotation = MakeRotationEdit();
    m_charSpacing = MakeSpacingEdit();
    m_lineSpacing = MakeSpacingEdit();
    auto* chooseFont = new QPushButton("Choose Font...");
    chooseFont->setAutoDefault(false);
    m_fontName = new QLabel;
    m_fontSize = new QLabel;
    m_pattern = new QComboBox;
    for (const char* fill : kFills) m_pattern->addItem(fill);
    m_preview = new CStPreviewPane;

    auto* fields = new QGridLayout;
    const auto add = [fields](int row, int column, const QString& caption, QWidget* field) {
        fields->addWidget(FieldLabel(caption, field), row, column);
        fields->addWidget(field, row, column + 1);
    };
    add(0, 0, "Character Rotation : ", m_charRotation);
    add(1, 0, "Baseline Rotation : ", m_baselineRotation);
    add(0, 2, "Character Spacing : ", m_charSpacing);
    add(1, 2, "Line Spacing : ", m_lineSpacing);
    fields->addWidget(chooseFont, 2, 0);
    auto* font = new QHBoxLayout;
    for (QLabel* part : {new QLabel("Name : "), m_fontName, new QLabel("Size : "), m_fontSize}) font->addWidget(part);
    // Index 2 is the place before "Size : ", so the gap parts the name from the size.
    font->insertSpacing(2, 12);
    font->addStretch();
    fields->addLayout(font, 2, 1, 1, 3);
    add(3, 0, "Pattern : ", m_pattern);
    fields->setColumnStretch(4, 1);
    fields->setHorizontalSpacing(12);

    auto* all = new QGridLayout(this);
    all->addWidget(FieldLabel("Enter Text :", m_text), 0, 0);
    all->addWidget(FieldLabel("Stamping Options : ", m_options), 0, 1);
    all->addWidget(m_text, 1, 0);
    all->addWidget(m_options, 1, 1, 2, 1, Qt::AlignTop);
    all->addLayout(fields, 2, 0);
    all->addWidget(new QLabel("Preview : "), 3, 0);
    all->addWidget(m_preview, 4, 0, 1, 2);
    all->setRowStretch(1, 1);
    all->setRowStretch(4, 3);

    // The signals are connected only after the controls are set up. Adding the first fill already
    // moves the combo box to index 0, which would otherwise be written into the stamp as if the
    // operator had chosen it.
    connect(m_text, &QPlainTextEdit::textChanged, this, OnInput([this] { OnTextChanged(); }));
    // This one doesn't go through OnInput: a click edits the text, and the text's own signal then
    // updates the stamp and tells the sheet.
    connect(m_options, &QListWidget::itemChanged, this, [this](QListWidgetItem* item) {
        if (!m_filling) OnOptionClicked(m_options->row(item), item->checkState() == Qt::Checked);
    });
    connect(m_charRotation, &QSpinBox::valueChanged, this, OnInput([this](int degrees) {
        TurnCharacters(degrees);
        ShowRotation();
    }));
    // The counterpart of TurnCharacters. ShowRotation sets the other box to 0 under m_filling, so
    // that its signal doesn't switch the mode back.
    connect(m_baselineRotation, &QSpinBox::valueChanged, this, OnInput([this](int degrees) {
        m_stamp.m_nRotationMode = CStampState::kBaseline;
        m_stamp.m_nBaselineRotation = degrees * 10;
        m_stamp.m_nCharRotation = 0;
        ShowRotation();
    }));
    connect(m_charSpacing, &QDoubleSpinBox::valueChanged, this,
            OnInput([this](double factor) { m_stamp.m_fCharSpacing = static_cast<float>(factor); }));
    connect(m_lineSpacing, &QDoubleSpinBox::valueChanged, this,
            OnInput([this](double factor) { m_stamp.m_fLineSpacing = static_cast<float>(factor); }));
    connect(m_pattern, &QComboBox::currentIndexChanged, this, OnInput([this](int fill) { m_stamp.m_nPattern = fill; }));
    connect(chooseFont, &QPushButton::clicked, this, [this] { OnChooseFont(); });
}

void CStampPropertyPage::Fill() {
    const QScopedValueRollback filling(m_filling, true);
    QStringList lines;
    for (const std::string& line : m_stamp.m_Lines) lines << QString::fromStdString(line);
    // Setting the text again would clear the undo history and move the cursor, and Fill runs at
    // each change of tab.
    if (const QString text = lines.join('\n'); text != m_text->toPlainText()) m_text->setPlainText(text);
    m_charSpacing->setValue(static_cast<double>(m_stamp.m_fCharSpacing));
    m_lineSpacing->setValue(static_cast<double>(m_stamp.m_fLineSpacing));
    m_pattern->setCurrentIndex(m_stamp.m_nPattern);
    ShowRotation();
    // Reads the text box and not the stamp, so it has to come after the text is set.
    ShowOptions();
    ShowFont();
}

// This also renews what StampSize returns, since the size is taken from the preview pane.
void CStampPropertyPage::ShowPreview() { m_preview->SetStamp(m_stamp); }

void CStampPropertyPage::ShowRotation() {
    // The rollback restores the former value rather than false, so a call from within Fill leaves
    // the flag set for the rest of Fill.
    const QScopedValueRollback filling(m_filling, true);
    // Tenths are cut off for display: 455 shows as 45, and the stamp keeps 455 until a rotation or
    // the text is changed.
    m_charRotation->setValue(m_stamp.m_nCharRotation / 10);
    m_baselineRotation->setValue(m_stamp.m_nBaselineRotation / 10);
}

void CStampPropertyPage::ShowOptions() {
    const QScopedValueRollback filling(m_filling, true);
    const QString text = m_text->toPlainText();
    for (int i = 0; i < m_options->count(); ++i)
        m_options->item(i)->setCheckState(text.contains(TokenOf(i)) ? Qt::Checked : Qt::Unchecked);
}

void CStampPropertyPage::ShowFont() {
    m_fontName->setText(QString::fromStdString(m_stamp.m_strFaceName));
    m_fontSize->setText(QString::number(m_stamp.m_nFontSize));
}

void CStampPropertyPage::OnTextChanged() {
    m_stamp.m_Lines.clear();
    QStringList lines = m_text->toPlainText().split('\n');
    // An empty text still splits into one empty entry, so last() is valid. "A", "B" and a final
    // line break give three entries, of which the empty last one is dropped; an empty text leaves
    // no lines.
    if (lines.last().isEmpty()) lines.removeLast();
    for (const QString& line : lines) m_stamp.m_Lines.push_back(line.toStdString());
    // An edit of the text returns to character rotation and drops a baseline angle, while the
    // character angle stays.
    m_stamp.m_nRotationMode = CStampState::kCharacters;
    m_stamp.m_nBaselineRotation = 0;
    ShowRotation();
    ShowOptions();
}

// Ticking appends the token to the end of the text; unticking selects its first occurrence and
// replaces it with nothing. If the token occurs twice, one is left and ShowOptions ticks the box
// again.
void CStampPropertyPage::OnOptionClicked(int row, bool checked) {
    // Through the cursor, so that it can be undone.
    QTextCursor cursor = checked ? QTextCursor(m_text->document())
                                 : m_text->document()->find(TokenOf(row), 0, QTextDocument::FindCaseSensitively);
    if (checked) cursor.movePosition(QTextCursor::End);
    cursor.insertText(checked ? TokenOf(row) : QString());
    ShowOptions();
}

void CStampPropertyPage::OnChooseFont() {
    QFont font(QString::fromStdString(m_stamp.m_strFaceName), m_stamp.m_nFontSize);
    // A weight of 0 or less leaves the weight to the font; QFont takes 1000 at most.
    if (m_stamp.m_nWeight > 0) font.setWeight(static_cast<QFont::Weight>(std::min(m_stamp.m_nWeight, 1000)));
    font.setItalic(m_stamp.m_bItalic);
    bool chosen = false;
    font = QFontDialog::getFont(&chosen, font, this);
    if (!chosen) return;
    m_stamp.m_strFaceName = font.family().toStdString();
    m_stamp.m_nFontSize = font.pointSize();
    m_stamp.m_nWeight = font.weight();
    m_stamp.m_bItalic = font.italic();
    ShowFont();
    // No signal of the page's controls leads here, so the stamp is updated and the sheet told by
    // hand.
    OnTextChanged();
    m_changed();
}
