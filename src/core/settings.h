#pragma once

#include <string>

#include "platform/registry.h"

// Every setting below "Software\Dravik": X(name, id, root, kind, access[, stored name where it differs]).
//   Text, Number          as stored
//   Flag                  a number read and written as truth
//   Secret                text sealed at rest; plain values of older installations are read as they stand
//   Get, GetSet           the accessors that CSettingsManager gets from this table
//   ById                  read and written through the id
//   Own                   the accessors are written by hand
#define DRAVIK_SETTINGS(X) \
    X(Database, 61456, LocalMachine, Text, Own) \
    X(InstallPath, 61457, LocalMachine, Text, Get) \
    X(DefaultPenPath, 61458, CurrentUser, Text, GetSet) \
    X(DefaultQPath, 61459, CurrentUser, Text, GetSet) \
    X(JobPath, 61460, CurrentUser, Text, GetSet) \
    X(PdfOutputPath, 61461, CurrentUser, Text, GetSet) \
    X(PrintToFile, 61462, CurrentUser, Text, GetSet) \
    X(DebugPath, 61463, CurrentUser, Text, GetSet) \
    X(ScanPath, 61464, CurrentUser, Text, GetSet) \
    X(LastAccessFilesPath, 61465, CurrentUser, Text, GetSet) \
    X(AutoLogin, 61466, CurrentUser, Flag, GetSet) \
    X(SheetRenamePrompt, 61467, CurrentUser, Flag, GetSet) \
    X(SheetRoundOff, 61468, CurrentUser, Flag, GetSet) \
    X(PromptNewDevice, 61469, CurrentUser, Flag, GetSet) \
    X(Rotate90WhenWGH, 61470, CurrentUser, Flag, GetSet) \
    X(SortFiles, 61471, CurrentUser, Flag, GetSet) \
    X(AddDefaultPenAuto, 61472, CurrentUser, Flag, GetSet) \
    X(PromptWOQJobs, 61473, LocalMachine, Flag, GetSet) \
    X(EnableDebugMode, 61474, CurrentUser, Flag, GetSet) \
    X(Units, 61476, CurrentUser, Number, GetSet) \
    X(DefaultMedia, 61477, CurrentUser, Number, GetSet) \
    X(DefaultPenFile, 61478, CurrentUser, Text, GetSet) \
    X(TempPath, 61479, CurrentUser, Text, Own) \
    X(BestPageSizeAuto, 61480, CurrentUser, Flag, GetSet) \
    X(SheetOptions, 61481, CurrentUser, Text, GetSet) \
    X(LastAccessFTP, 61482, CurrentUser, Text, GetSet) \
    X(LastAccessPrinter, 61483, CurrentUser, Text, GetSet) \
    X(LastScanPath, 61487, CurrentUser, Text, GetSet) \
    X(LastScannerAddress, 61488, CurrentUser, Text, GetSet) \
    X(LastScannerSource, 61489, CurrentUser, Text, GetSet) \
    X(ZenlisDBServer, 61490, LocalMachine, Secret, GetSet) \
    X(ZenlisDBName, 61491, LocalMachine, Secret, GetSet) \
    X(ZenlisDBUserID, 61492, LocalMachine, Secret, GetSet) \
    X(ZenlisDBPassword, 61493, LocalMachine, Secret, GetSet) \
    X(EnableScanPreview, 61495, CurrentUser, Flag, GetSet) \
    X(Antialiasing, 61497, CurrentUser, Flag, GetSet) \
    X(LastVXJob, 61498, CurrentUser, Text, GetSet) \
    X(NotifyEmailServer, 61499, LocalMachine, Text, GetSet) \
    X(PsCmdLine, 61500, CurrentUser, Text, GetSet) \
    X(LastSelThirdPartyQueue, 61501, CurrentUser, Number, GetSet) \
    X(RovadOvuziInstallDir, 61502, LocalMachine, Text, Get) \
    X(ColorRender, 61506, CurrentUser, Flag, GetSet) \
    X(DWFUsePaperSettings, 61507, CurrentUser, Flag, GetSet) \
    X(HideCmdLineWnd, 61508, CurrentUser, Flag, GetSet) \
    X(AddExtnWhenRemaing, 61509, CurrentUser, Flag, Get) \
    X(AdvancedContactsLastPath, 61510, CurrentUser, Text, GetSet) \
    X(LastDestType, 61511, CurrentUser, Number, GetSet) \
    X(ToggleHairline, 61512, CurrentUser, Flag, GetSet) \
    X(RasterScalingOption, 61513, CurrentUser, Number, GetSet) \
    X(PromptQueueJobAcct, 61514, LocalMachine, Flag, GetSet) \
    X(DefaultEmailAddress, 61515, LocalMachine, Text, GetSet) \
    X(SmtpUser, 61516, LocalMachine, Text, GetSet) \
    X(SmtpPwd, 61517, LocalMachine, Secret, GetSet) \
    X(QueueColWidths, 61518, CurrentUser, Text, ById) \
    X(PrinterQueueColWidths, 61519, CurrentUser, Text, ById) \
    X(JobColWidths, 61520, CurrentUser, Text, ById) \
    X(AutoPlayWaitTime, 61521, CurrentUser, Number, Get) \
    X(EnableJobLogging, 61522, LocalMachine, Flag, GetSet) \
    X(LogFileLevel, 61523, LocalMachine, Flag, GetSet) \
    X(EnableTrackingPlugins, 61524, LocalMachine, Number, GetSet) \
    X(PdfEngineOption, 61525, CurrentUser, Number, GetSet) \
    X(DailyLogFile, 61526, LocalMachine, Flag, Get) \
    X(DefaultSettingsFilePath, 61527, LocalMachine, Text, GetSet) \
    X(DropListProject, 61530, LocalMachine, Number, GetSet) \
    X(DropListReason, 61531, LocalMachine, Number, GetSet) \
    X(SingleClkMode, 61532, LocalMachine, Number, GetSet) \
    X(DateFormat, 61533, LocalMachine, Text, GetSet) \
    X(ReasonRequired, 61534, LocalMachine, Number, GetSet) \
    X(ProjectRequired, 61535, LocalMachine, Number, GetSet) \
    X(AccountingFile, 61536, CurrentUser, Text, GetSet) \
    X(FoldPresetsPath, 61537, LocalMachine, Text, GetSet) \
    X(PoolSubmit, 61538, LocalMachine, Number, Get) \
    X(DefaultToLastProjectInfo, 61539, CurrentUser, Number, GetSet) \
    X(DestinationsPath, 61540, LocalMachine, Text, GetSet) \
    X(ServerShare, 61542, LocalMachine, Text, GetSet) \
    X(RetainColorVectors, 61543, CurrentUser, Flag, GetSet) \
    X(UnattendedMode, 61544, LocalMachine, Number, GetSet) \
    X(LastOutputTray, 61545, CurrentUser, Number, GetSet) \
    X(LastScanFilePattern, 61546, CurrentUser, Text, GetSet) \
    X(IdentifySmallPDFAsOffice, 61547, CurrentUser, Number, GetSet) \
    X(PrintTransmittals, 61548, LocalMachine, Number, GetSet) \
    X(PDFBookmarkTitle, 61549, CurrentUser, Text, Get) \
    X(EnablePDFBookmarks, 61550, CurrentUser, Number, GetSet) \
    X(LastRipDPI, 61562, CurrentUser, Number, ById) \
    X(AutoDetectFileColor, 61563, CurrentUser, Flag, GetSet) \
    X(SupportAddress, 61571, LocalMachine, Text, GetSet) \
    X(SupportFtpServer, 61572, LocalMachine, Text, GetSet) \
    X(SupportFtpUser, 61573, LocalMachine, Text, GetSet) \
    X(SupportFtpPassword, 61574, LocalMachine, Secret, GetSet) \
    X(SnmpCommunity, 61575, LocalMachine, Text, GetSet) \
    X(IssueServer, 61576, LocalMachine, Text, Get) \
    X(RipShell, 61577, LocalMachine, Text, Get) \
    X(RozMonitorDirect, 61578, LocalMachine, Number, Get) \
    X(Version1JobKey, 61579, LocalMachine, Text, Get) \
    X(OtherSheetSizes, 61580, CurrentUser, Number, GetSet) \
    X(LastFtpLocation, 61581, CurrentUser, Number, GetSet) \
    X(OrderDownloadKey, 61590, LocalMachine, Secret, GetSet) \
    X(OrderDBServer, 61591, LocalMachine, Text, GetSet) \
    X(OrderDBName, 61592, LocalMachine, Text, GetSet) \
    X(OrderDBUserID, 61593, LocalMachine, Text, GetSet) \
    X(OrderDBPassword, 61594, LocalMachine, Secret, GetSet) \
    X(RetainTempFiles, 894, CurrentUser, Flag, Get) \
    X(ProblemErrorCodeValue, 61551, LocalMachine, Flag, Get, "Problem: Error Code")

// kSettingDatabase and so on: the ids.
#define DRAVIK_SETTING_ID(name, id, root, kind, access, ...) kSetting##name = id,
enum SettingId { kSettingsKeyPath = 61449, DRAVIK_SETTINGS(DRAVIK_SETTING_ID) };
#undef DRAVIK_SETTING_ID

/// The name under which a setting is stored; empty for an id that is none.
std::string GetSettingName(int id);

/// One value of "Software\Dravik", named by the id of its setting. Nothing is kept between calls; any thread.
class CRegistryManager {
public:
    explicit CRegistryManager(RegistryRoot root = RegistryRoot::CurrentUser) : m_root(root) {}
    /// Empty when the key or the value is missing or the value is no text.
    std::string GetString(int settingId) const;
    /// 0 when missing.
    int GetInt(int settingId) const;
    bool SetString(int settingId, const std::string& text, bool createKey) const;
    bool SetInt(int settingId, int value, bool createKey) const;

private:
    RegistryRoot m_root;
};

/// The settings of the user and of the site, one getter and mostly one setter each: GetUnits, SetUnits. A missing value
/// reads as an empty text, 0 or false. Setters answer false when the store refuses. Any thread.
class CSettingsManager {
public:
#define DRAVIK_TYPE_Text std::string
#define DRAVIK_TYPE_Secret std::string
#define DRAVIK_TYPE_Number int
#define DRAVIK_TYPE_Flag bool
#define DRAVIK_ARGUMENT_Text const std::string&
#define DRAVIK_ARGUMENT_Secret const std::string&
#define DRAVIK_ARGUMENT_Number int
#define DRAVIK_ARGUMENT_Flag bool
#define DRAVIK_DECLARE_Get(name, kind) DRAVIK_TYPE_##kind Get##name() const;
#define DRAVIK_DECLARE_GetSet(name, kind) \
    DRAVIK_DECLARE_Get(name, kind) bool Set##name(DRAVIK_ARGUMENT_##kind value) const;
#define DRAVIK_DECLARE_ById(name, kind)
#define DRAVIK_DECLARE_Own(name, kind)
#define DRAVIK_DECLARE(name, id, root, kind, access, ...) DRAVIK_DECLARE_##access(name, kind)
    DRAVIK_SETTINGS(DRAVIK_DECLARE)
#undef DRAVIK_DECLARE

    /// The connection string with the path of the system's database file.
    std::string GetDatabase() const;
    /// The working folder, always with a closing separator; without a setting a private one of the user.
    std::string GetTempPath() const;
    /// Text values of the user, as the column widths of the lists.
    std::string GetStringById(int settingId) const;
    bool SetStringById(int settingId, const std::string& text) const;
    /// What a box with a history remembers, the last one first, separated by "|".
    std::string GetHistory(const std::string& name) const;
    bool SetHistory(const std::string& name, const std::string& entries) const;
    std::string GetDefaultQueueList() const;
    bool SetDefaultQueueList(const std::string& queues) const;
};
