/*
 * Lets the operator choose the files of a project by date, issue and discipline and hands them to
 * the wizard manager. Activating the page drops the last set and loads the criteria; a build
 * button turns the choice into a query, whose rows go to m_pFileSet and the preview; finishing
 * passes m_pFileSet on. The database is read by free functions that get copies of what they need,
 * so they touch neither the page nor the manager.
 */
#include "windows/orderbridge/file_page.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDateEdit>
#include <QGridLayout>
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QTableWidget>
#include <QTreeWidget>

#include "core/operator.h"
#include "platform/text.h"
#include "windows/controls/awaited_answer.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/house_style.h"
#include "windows/orderbridge/order_database.h"
#include "windows/orderbridge/wizard_manager.h"

namespace {

constexpr char kNoConnection[] = "Invalid database connection";
constexpr char kUnexpected[] = "Failed to read from database Unexpected error";

// An empty failure means that both lists were read; otherwise both are empty.
struct Criteria {
    std::string failure;
    Recordset issues, disciplines;
};

Criteria ReadCriteria(const _tagDVRVLibInitInfo& database, const std::string& projectKey) {
    CRVDBConnector connector(database);
    if (!connector.IsConnected()) return {kNoConnection, {}, {}};
    // The part chooses the list: for project "17", part 2 gives "...
    // @strCase='2',@Project_Key='17'".
    const auto sql = [&](int part) {
        return Format("exec Usp_DV_PROJECT_INFO_q @strCase='%d',@Project_Key='%s'", part,
                      EscapeSql(projectKey).c_str());
    };
    auto issues = connector.Read(sql(2), {"Issue_Name", "Issue_Key"});
    if (!issues) return {std::string(kUnexpected) + "\n" + issues.Failure().text, {}, {}};
    auto disciplines = connector.Read(sql(3), {"File_Type", "File_Type_Key"});
    // The issues were read by now but are given up too, so the page never offers half of the
    // criteria.
    if (!disciplines) return {std::string(kUnexpected) + "\n" + disciplines.Failure().text, {}, {}};
    return {{}, std::move(issues.Value()), std::move(disciplines.Value())};
}

// Keeps a missing connection apart from a failed query, as the page treats them differently. The
// rows start as a failure, so an answer without a query can't pass for an empty set.
struct SetAnswer {
    bool connected = false;
    Result<Recordset> rows = Error{};
};

SetAnswer ReadSet(const _tagDVRVLibInitInfo& database, const std::string& sql) {
    CRVDBConnector connector(database);
    if (!connector.IsConnected()) return {};
    return {true, connector.Read(sql, {"Sheet_Name", "Sheet_Size", "File_Path", "File_Date", "Rotation_Angle",
                                       "Rev_Date", "JobZoom", "Project_Name", "Project_Key"})};
}

QString Shown(const Recordset& rows, const char* column) { return QString::fromStdString(ColumnText(rows, column)); }

}  // namespace

// The widgets are made without a parent; the layout installed on the page takes them over.
CBuildHistSetPage::CBuildHistSetPage(CWizardManager& manager, CDVTPropertySheet& sheet)
    : CDVPropertyPage("Set File Selection Criteria"), m_manager(manager), m_sheet(sheet),
      m_date(new QDateEdit(QDate::currentDate())), m_issue(new QComboBox), m_disciplines(new QTreeWidget),
      m_selectAll(new QCheckBox("Select All")), m_buildCurrent(new QPushButton("Build Current Set")),
      m_preview(new QLabel("Preview")), m_files(new QTableWidget(0, 4)) {
    m_date->setCalendarPopup(true);
    m_disciplines->setHeaderLabel("Disipline");
    m_disciplines->setRootIsDecorated(false);
    m_disciplines->setUniformRowHeights(true);
    m_disciplines->setMinimumHeight(130);
    auto* buildHistorical = new QPushButton("Build Historical Set");

    m_files->setHorizontalHeaderLabels({"S.No", "Sheet Name", "Sheet Size", "File Path"});
    m_files->verticalHeader()->hide();
    m_files->verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 6);
    m_files->horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    m_files->horizontalHeader()->setStretchLastSection(true);
    m_files->horizontalHeader()->setHighlightSections(false);
    m_files->setEditTriggers(QAbstractItemView::NoEditTriggers);
    m_files->setSelectionBehavior(QAbstractItemView::SelectRows);
    // Tab leaves the table instead of stepping through its cells.
    m_files->setTabKeyNavigation(false);
    m_files->setWordWrap(false);
    m_files->setColumnWidth(0, 50);
    m_files->setColumnWidth(1, 140);
    m_files->setMinimumSize(520, 160);

    auto* left = new QVBoxLayout;
    left->addWidget(FieldLabel("Select files which are 'Current' as of", m_date));
    left->addWidget(m_date);
    left->addWidget(FieldLabel("And with Issue", m_issue));
    left->addWidget(m_issue);
    left->addWidget(m_buildCurrent);
    left->addWidget(buildHistorical);
    left->addStretch();
    auto* head = new QHBoxLayout;
    head->addWidget(FieldLabel("And with Discipline", m_disciplines), 1);
    head->addWidget(m_selectAll);
    auto* right = new QVBoxLayout;
    right->addLayout(head);
    right->addWidget(m_disciplines, 1);
    auto* criteria = new QHBoxLayout;
    criteria->addLayout(left, 1);
    criteria->addSpacing(16);
    criteria->addLayout(right, 1);
    auto* all = new QVBoxLayout(this);
    all->addLayout(criteria);
    all->addWidget(m_preview);
    all->addWidget(m_files, 1);

    // Enter asks for the set that is chosen now, before it takes one.
    const auto change = [this] { m_buildCurrent->setDefault(true); };
    connect(m_date, &QDateEdit::dateChanged, this, [change, last = m_date->date()](QDate date) mutable {
        if (std::exchange(last, date) != date) change();  // Enter tells of the same one too
    });
    connect(m_issue, &QComboBox::currentIndexChanged, this, change);
    connect(m_disciplines, &QTreeWidget::itemChanged, this, [this, change](const QTreeWidgetItem* row) {
        if (row->checkState(0) != Qt::Checked)
            m_selectAll->setChecked(false);  // else its files would come all the same
        change();
    });
    connect(m_buildCurrent, &QPushButton::clicked, this, [this] { BuildSet(kCurrentSet); });
    connect(buildHistorical, &QPushButton::clicked, this, [this] { BuildSet(kHistoricalSet); });
    // Listens to clicked and not to toggled: when a single row is unticked, the box is cleared
    // from code, and that must not untick the other rows as well.
    connect(m_selectAll, &QCheckBox::clicked, this, [this](bool checked) {
        for (int i = 0; i < m_disciplines->topLevelItemCount(); ++i)
            m_disciplines->topLevelItem(i)->setCheckState(0, checked ? Qt::Checked : Qt::Unchecked);
    });
}

void CBuildHistSetPage::OnSetActive() {
    m_sheet.setWindowTitle(Caption());
    m_sheet.SetWizardButtons(true, false, true);
    m_sheet.SetHeader(
        "Build a Set",
        "Build Current or Historical Sets for printing from \n" + QString::fromStdString(m_manager.GetProjectTitle()),
        HouseIcon("job").pixmap(32));
    m_selectAll->setChecked(false);
    // Comes after SetWizardButtons, which gives Enter to the finish button; DropSet gives it back
    // to building a set. It also comes before the loading, so no old set is left if that ends
    // without an answer.
    DropSet();
    LoadCriteria();
}

void CBuildHistSetPage::DropSet() {
    m_pFileSet.Close();
    m_files->setRowCount(0);
    m_preview->setText("Preview");
    m_buildCurrent->setDefault(true);
}

/// Nothing of an earlier project stays, also when its own can't be read.
void CBuildHistSetPage::LoadCriteria() {
    m_issue->clear();
    m_disciplines->clear();
    const auto answer = AwaitAnswer(
        "Reading the project...",
        [database = m_manager.Database(), key = m_manager.GetProjectKey()] { return ReadCriteria(database, key); });
    if (!answer) return;
    // The loops below still run after a failure, but find empty lists.
    if (!answer->failure.empty()) AskOperator(kBoxOk | kBoxError, answer->failure);
    // A copy, because MoveNext changes the recordset and the answer is const.
    Recordset issues = answer->issues;
    // A project without issues gets no "ALL" either, and the current index stays at -1.
    if (!issues.IsEOF()) m_issue->addItem("ALL", "ALL");
    for (; !issues.IsEOF(); issues.MoveNext())
        m_issue->addItem(Shown(issues, "Issue_Name"), Shown(issues, "Issue_Key"));
    for (Recordset types = answer->disciplines; !types.IsEOF(); types.MoveNext()) {
        auto* row = new QTreeWidgetItem(m_disciplines, {Shown(types, "File_Type")});
        row->setCheckState(0, Qt::Unchecked);
        row->setData(0, Qt::UserRole, Shown(types, "File_Type_Key"));
    }
}

// Month first and without leading zeros, whatever the locale: 5 March 2024 becomes "3/5/2024".
std::string CBuildHistSetPage::GetSelectedDate() const {
    const QDate date = m_date->date();
    return Format("%d/%d/%d", date.month(), date.day(), date.year());
}

std::string CBuildHistSetPage::GetSelectedIssueKey() const {
    // Below 1 means an empty list (-1) or "ALL" (0); both give no key, so the word "ALL" itself
    // never gets into the query.
    return m_issue->currentIndex() < 1 ? std::string() : m_issue->currentData().toString().toStdString();
}

std::string CBuildHistSetPage::GetFileTypeKeys() const {
    std::vector<std::string> keys;
    // With "Select All" ticked the loop ends at once and no keys are listed, just as when no row
    // is ticked.
    for (int i = 0; i < m_disciplines->topLevelItemCount() && !m_selectAll->isChecked(); ++i)
        if (const QTreeWidgetItem* row = m_disciplines->topLevelItem(i); row->checkState(0) == Qt::Checked)
            keys.push_back(row->data(0, Qt::UserRole).toString().toStdString());
    // The quotes are part of the result, which is why BuildSet puts none around @File_Type_Key.
    return "'" + EscapeSql(KeyList(keys)) + "'";
}

void CBuildHistSetPage::BuildSet(SetKind kind) {
    const std::string sql = Format(
        "exec Usp_DV_Get_File_InfoTypIssue @Project_Key='%s',@Flag=%d,@SelDate='%s',@Issue_Key='%s', @File_Type_Key=%s",
        EscapeSql(m_manager.GetProjectKey()).c_str(), kind, GetSelectedDate().c_str(),
        EscapeSql(GetSelectedIssueKey()).c_str(), GetFileTypeKeys().c_str());
    auto answer = AwaitAnswer("Reading the files of the project...",
                              [database = m_manager.Database(), sql] { return ReadSet(database, sql); });
    if (!answer) return;
    // Without an answer or a connection the set shown before stays and can still be taken; a
    // failed query drops it.
    if (!answer->connected) {
        AskOperator(kBoxOk | kBoxError, kNoConnection);
        return;
    }
    const bool current = kind == kCurrentSet;
    if (!answer->rows) {
        // Dropped before the message, so that the old set isn't on show while the operator reads
        // of the failure.
        DropSet();
        AskOperator(kBoxOk | kBoxError, std::string("Failed to get ") + (current ? "current" : "historical") +
                                            " set from database\n" + answer->rows.Failure().text + "\n" + sql);
        return;
    }
    m_pFileSet = std::move(answer->rows.Value());
    ShowPreview();
    m_preview->setText(current ? "Preview-Current Set" : "Preview-Historical Set");
}

void CBuildHistSetPage::ShowPreview() {
    if (m_pFileSet.RecordCount() < 1) {
        DropSet();
        AskOperator(kBoxOk | kBoxInformation, "No files found");
        return;
    }
    m_files->setRowCount(m_pFileSet.RecordCount());
    int row = 0;
    // Walks through a copy, so m_pFileSet keeps its position for BuildFiles.
    for (Recordset files = m_pFileSet; !files.IsEOF(); files.MoveNext(), ++row) {
        int column = 0;
        for (const QString& text : {QString::number(row + 1), Shown(files, "Sheet_Name"), Shown(files, "Sheet_Size"),
                                    Shown(files, "File_Path")})
            m_files->setItem(row, column++, new QTableWidgetItem(text));
    }
    m_files->scrollToTop();
    m_sheet.SetWizardButtons(true, false, true);  // Enter takes the set
}

// Takes the set built last, even if the criteria were changed since; for that case Enter was moved
// to "Build Current Set".
bool CBuildHistSetPage::OnWizardFinish() { return m_manager.BuildFiles(m_pFileSet); }
