#pragma once

#include "platform/database.h"
#include "records/job_tree.h"

// Jobs from the projects of the online order service. One caller at a time, on the UI thread.

#define ORDERBRIDGE_EXPORT [[gnu::visibility("default")]]

/// How the order service's database is reached.
struct _tagDVRVLibInitInfo {
    std::string strDatabase, strUser, strPassword, strServer;
};

/// One order. The sets need no connection any more.
struct _tagRaveloOrderInfo {
    Recordset rsOrderInfo, rsDeliveryAddress, rsDeliveryInfo, rsOrderServices, rsOrderFiles, rsFileInfo;
};

/// 1, or 0 when the library is in use already; the first settings then stay in force.
ORDERBRIDGE_EXPORT int InitLibrary(const _tagDVRVLibInitInfo& settings);
/// Lets the operator choose files of a project. 1 when the operator finished: the files are then replaced, perhaps by
/// none, and the settings got the project's texts. Else 0, and both are as they were.
ORDERBRIDGE_EXPORT int BuildJobFromRAvelo(JobFileList& files, _tagJobSettings& settings);
/// 1 when the whole order was read, else 0 with the reason in GetRVLastError.
ORDERBRIDGE_EXPORT int ReadRaveloOrder(_tagRaveloOrderInfo& order, const std::string& orderId);
ORDERBRIDGE_EXPORT std::string GetRVLastError();
/// Always 1.
ORDERBRIDGE_EXPORT int UnInitLibrary();
