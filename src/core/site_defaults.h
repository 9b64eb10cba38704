#pragma once

#include "core/ftp_locations.h"

struct SiteDefaultsResult {
    bool WorkOrderSummaryAsHtml = false;  // for this run; the file can only turn it on
};

/// Takes the site's prepared settings over: from the INI file that the setting DefaultSettingsFilePath names. To be
/// called at every start, before the lists are loaded from the database. What can't be taken over is left as it is.
SiteDefaultsResult ImportSiteDefaults(CFtpLocationList& ftpLocations);
