/*
 * Lets the operator pick a project from a list that is read anew for the chosen kind. Opening the
 * page or clicking a radio button leads to LoadProjects, which has ReadProjects fetch the rows
 * while the operator waits, then fills and sorts the list. Each row carries its project key out of
 * sight, and OnWizardNext passes that key and a title to the manager.
 */
#include "windows/orderbridge/project_page.h"

#include <QGroupBox>
#include <QHBoxLayout>
#include <QRadioButton>

#include "core/operator.h"
#include "platform/text.h"
#include "windows/controls/awaited_answer.h"
#include "windows/controls/house_style.h"
#include "windows/orderbridge/order_database.h"
#include "windows/orderbridge/wizard_manager.h"

namespace {

struct ProjectsAnswer {
    std::string failure;  // empty: the rows are there
    Recordset rows;
};

// Works on its arguments alone and touches no widget, as it runs inside AwaitAnswer. The
// connection ends with this function, so the rows must be usable without it.
ProjectsAnswer ReadProjects(const _tagDVRVLibInitInfo& database, int type) {
    CRVDBConnector connector(database);
    if (!connector.IsConnected())
        return {"Failed to connect to Ravelo database  error (" + connector.GetError() + ")", {}};
    auto rows = connector.Read(Format("EXEC Usp_DV_PROJECT_INFO_q @strCase='1',@Project_Type=%d", type),
                               {"Project_Key", "Project_Name", "ProjectPrfx"});
    if (!rows) return {"Failed to Read Projects Info \n" + rows.Failure().text, {}};
    return {{}, std::move(rows.Value())};
}

}  // namespace

CRaveloProjectOptionsDlg::CRaveloProjectOptionsDlg(CWizardManager& manager, CDVTPropertySheet& sheet)
    : CDVPropertyPage("Select Ravelo Project"),
      m_manager(manager),
      m_sheet(sheet),
      m_public(new QRadioButton("Public")),
      m_private(new QRadioButton("Private")),
      m_projects(new CSortListCtrl({"Project Number", "Project Name"})) {
    auto* planroom = new QGroupBox("Select Planroom");
    auto* choice = new QHBoxLayout(planroom);
    // Both buttons end up with the same parent, which makes Qt treat them as exclusive.
    for (QRadioButton* button : {m_public, m_private}) choice->addWidget(button, 1, Qt::AlignHCenter);
    auto* project = new QGroupBox("Select Project");
    (new QHBoxLayout(project))->addWidget(m_projects);
    m_projects->setColumnWidth(0, 200);
    m_projects->setMinimumSize(480, 200);
    auto* all = new QVBoxLayout(this);
    all->addWidget(planroom);
    all->addWidget(project, 1);
    // setChecked doesn't emit clicked, so OnInitDialog must load the first list itself.
    connect(m_public, &QRadioButton::clicked, this, [this] { LoadProjects(kPublic); });
    connect(m_private, &QRadioButton::clicked, this, [this] { LoadProjects(kPrivate); });
}

void CRaveloProjectOptionsDlg::OnInitDialog() {
    m_private->setChecked(true);
    LoadProjects(kPrivate);
}

void CRaveloProjectOptionsDlg::OnSetActive() {
    m_sheet.setWindowTitle(Caption());
    m_sheet.SetWizardButtons(false, true, false);
    m_sheet.SetHeader("Select Project", "Select a public or private project.", HouseIcon("job").pixmap(32));
}

void CRaveloProjectOptionsDlg::LoadProjects(ProjectType type) {
    const auto answer = AwaitAnswer("Reading the projects of the order service...",
                                    [database = m_manager.Database(), type] { return ReadProjects(database, type); });
    if (!answer) return;
    if (!answer->failure.empty()) {
        AskOperator(kBoxOk | kBoxError, answer->failure);
        return;
    }
    // Cleared only now, so a reading without an answer or with a failure leaves the former rows in
    // place.
    m_projects->clear();
    QList<QTreeWidgetItem*> rows;
    for (Recordset projects = answer->rows; !projects.IsEOF(); projects.MoveNext()) {
        const auto text = [&](const char* column) { return QString::fromStdString(ColumnText(projects, column)); };
        rows.append(new QTreeWidgetItem({text("ProjectPrfx"), text("Project_Name")}));
        // The key sits on the row's item, so sorting can't part it from its project.
        rows.last()->setData(0, Qt::UserRole, text("Project_Key"));
    }
    m_projects->addTopLevelItems(rows);
    // 0 and -1 take in all rows. With fewer than two it returns false, which needs no handling
    // here.
    m_projects->SortByColumnText(0, true, 0, -1);
}

bool CRaveloProjectOptionsDlg::OnWizardNext() {
    // Without a selection the row is -1, for which topLevelItem gives null.
    const QTreeWidgetItem* project = m_projects->topLevelItem(m_projects->GetSelectedRow());
    if (!project) {
        AskOperator(kBoxOk | kBoxWarning, "Please select project");
        return false;
    }
    // Number 1042 and name Pier make the title "1042 (Pier)".
    m_manager.SetProject(project->data(0, Qt::UserRole).toString().toStdString(),
                         (project->text(0) + " (" + project->text(1) + ")").toStdString());
    return true;
}
