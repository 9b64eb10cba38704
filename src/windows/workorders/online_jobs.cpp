#include "windows/workorders/online_jobs.h"

#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "tableconnect/table_connector.h"
#include "windows/controls/awaited_answer.h"
#include "windows/controls/operator_windows.h"
#include "windows/orderbridge/orderbridge.h"
#include "windows/workorders/order_database_dialog.h"

namespace {

constexpr int kTextNotConnected = 518, kTextPleaseConfigure = 519;

_tagDVRVLibInitInfo StoredDatabase() {
    const CSettingsManager settings;
    return {settings.GetZenlisDBName(), settings.GetZenlisDBUserID(), settings.GetZenlisDBPassword(),
            settings.GetZenlisDBServer()};
}

void StoreDatabase(const _tagDVRVLibInitInfo& database) {
    const CSettingsManager settings;
    if (!settings.SetZenlisDBServer(database.strServer) || !settings.SetZenlisDBName(database.strDatabase) ||
        !settings.SetZenlisDBPassword(database.strPassword) || !settings.SetZenlisDBUserID(database.strUser))
        AskOperator(kBoxOk | kBoxWarning, "The settings of the order database can't be stored.");
}

}  // namespace

bool CRaveloJobBuilder::BuildJob(JobFileList& files, _tagJobSettings& settings) {
    _tagDVRVLibInitInfo database;
    if (!GetDatabaseSettings(database)) {
        AskOperator(kBoxOk | kBoxError, LoadResString(kTextNotConnected));
        return false;
    }
    if (!InitLibrary(database)) return false;
    const bool built = BuildJobFromRAvelo(files, settings) != 0;
    UnInitLibrary();
    return built;
}

bool CRaveloJobBuilder::GetDatabaseSettings(_tagDVRVLibInitInfo& found) {
    found = StoredDatabase();
    if (TestConnection(found)) return true;
    AskOperator(kBoxOk | kBoxWarning, LoadResString(kTextPleaseConfigure));
    CRaveloOptionsDlg dialog(found, OwnerWindow());
    if (dialog.exec() != QDialog::Accepted) return false;
    found = dialog.Entered();
    if (!TestConnection(found)) return false;
    StoreDatabase(found);
    return true;
}

bool CRaveloJobBuilder::TestConnection(const _tagDVRVLibInitInfo& database) {
    if (database.strServer.empty()) return false;
    const auto connects = [text = SqlServerConnectionText(database.strServer, database.strUser, database.strPassword,
                                                          database.strDatabase)] {
        ConnectionPtr connection;
        std::string error;
        CLocalDB access;
        return access.ConnectDB(connection, text, "", "", error) && (access.DisconnectDB(connection, error), true);
    };
    return AwaitAnswer("Connecting to the order database...", connects).value_or(false);
}

void EditOrderDatabase() {
    CRaveloOptionsDlg dialog(StoredDatabase(), OwnerWindow());
    if (dialog.exec() == QDialog::Accepted) StoreDatabase(dialog.Entered());
}
