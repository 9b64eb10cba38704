/*
 * Supplies the list of the programs' own dialogs, each as a name and a function that builds it
 * with sample data. The data sits in one Samples object that is made at the first call of
 * ProgramDialogs and stays until the program ends, so dialogs can refer to it for as long as they
 * are open. The functions run only when a dialog is wanted, and the caller owns what they return.
 * Since all of them use the same samples, what one dialog changes there is still changed for the
 * next.
 */
#include "gallery_windows.h"

#include <QSizeF>

#include "companions/orderfetch/document_properties.h"
#include "companions/orderfetch/pause_dialog.h"
#include "companions/orderfetch/queue_window.h"
#include "companions/orderfetch/start_sheet.h"
#include "companions/orderfetch/trouble_dialog.h"
#include "companions/tallytrack/settings_dialog.h"
#include "core/application_database.h"
#include "core/ftp_locations.h"
#include "core/sheet_sizes.h"
#include "core/settings.h"
#include "devices/device_manager.h"
#include "drawing/pen_set.h"
#include "jobs/file_record.h"
#include "orderfetch/package.h"
#include "queues/queue_info.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/frame_parts.h"
#include "windows/controls/preferences_sheet.h"
#include "windows/devices/device_list_dialog.h"
#include "windows/devices/device_wizard_pages.h"
#include "windows/devices/folder_config_sheet.h"
#include "windows/devices/scan_settings_dialog.h"
#include "windows/editor/conversion_options_dialog.h"
#include "windows/frame/about_dialog.h"
#include "windows/frame/preferences.h"
#include "windows/jobsettings/job_options.h"
#include "windows/jobsettings/settings_manager.h"
#include "windows/jobsettings/stamp_sheet.h"
#include "windows/monitor/acknowledge_dialog.h"
#include "windows/monitor/queue_selection_dialog.h"
#include "windows/sendto/printer_options_sheet.h"
#include "windows/sendto/queue_wizard.h"
#include "windows/sendto/queue_wizard_pages.h"
#include "windows/viewers/pen_info_sheet.h"
#include "windows/workorders/client_destination_dialog.h"
#include "windows/workorders/client_settings_editor.h"
#include "windows/workorders/hub_job_dialog.h"
#include "windows/workorders/order_database_dialog.h"
#include "windows/workorders/people_pages.h"
#include "windows/workorders/people_windows.h"
#include "windows/workorders/set_info_dialog.h"
#include "workorders/people.h"

namespace {

/// What the dialogs show. They keep references to it.
struct Samples {
    // Runs after all members are built, and fills them. The FTP locations are loaded only if the
    // database could be connected.
    Samples() {
        if (database.ConnectDatabase()) locations.Load();
        sizes.LoadSheetSizes();
        // The first two names differ only in their last word, so a list that cuts them shows two
        // rows that look the same.
        for (const auto& [name, type] : {std::pair{"Wide format plotter, second floor, copy room, left", kPrinterOce},
                                         {"Wide format plotter, second floor, copy room, right", kPrinterRoz},
                                         {"Colour plotter", kPrinterHpPageWide}}) {
            // The devices differ only in name and type. The "Device wizard" entry takes the first
            // of the list without a test, so at least one has to be added.
            CDeviceInfo device;
            device.DeviceName = name;
            device.PrinterType = type;
            device.IPAddress = "192.0.2.17";
            device.DeviceModel = "PlotWave 900";
            device.Rolls = 6;
            device.IsController = false;
            device.HasFolder = true;
            device.FolderName = "Folder 2400";
            device.FoldPresets = {{1, "Standard"}, {7, "Fan 190"}};
            devices.AddDevice(device);
        }
        queue.SetQueueName("Large plots");
        queue.SetQueuePath("/srv/queues");
        package.destination = "/home/office/orders/harbour extension";
        // This document isn't added to the package; MakeDocumentProperties hands it to its dialog
        // directly. The error text gives that dialog a failure to show.
        document.name = "A-101.plt";
        document.description = "Ground floor plan";
        document.errorText = "The server refused the document: 403";
    }
    // Builds a new job at each call, with its settings and three files. The job takes over each
    // file record, which is why they are moved into it.
    CJobDef Job() const {
        CJobDef job;
        job.settings = std::make_unique<_tagJobSettings>();
        for (const char* name : {"A-101 ground floor plan.plt", "A-102 first floor plan, revised.plt", "details.pdf"}) {
            auto file = CreateJobFileDef("1.0");
            InitJobFileFromPath(std::string("/projects/harbour/") + name, *file);
            job.files.push_back(std::move(file));
        }
        return job;
    }

    // The order of the members matters, as C++ builds them from top to bottom and destroys them in
    // reverse. The database comes before all that is built on it, services after the six members
    // it is given, and queueWizard after services. A member moved above one that it uses would get
    // an object that doesn't exist yet.
    ApplicationDatabase database;
    CFtpLocationList locations{database};
    CSheetSizeManager sizes{database};
    CDeviceManager devices;
    CUserData users{database};
    CContactsData contacts{database};
    ApplicationServices services{database, locations, sizes, devices, {}, false, false, nullptr, &users, &contacts};
    CQueueInfo queue;
    CQueueWizManager queueWizard{services};
    SendToRequest request;
    JobOptions options;
    _tagStructPenSet pens;
    PsConversionOptions conversion;
    _tagMOSectionInfo set;
    CFolderPackage package;
    CDnldDoc document;
};

// Puts the list of users and the list of contacts into one tabbed sheet, each page working on its
// part of the samples.
QDialog* MakePeople(Samples& samples, QWidget* owner) {
    auto* sheet = new CDVTPropertySheet(CDVTPropertySheet::Kind::Tabs, ResText(136), owner);
    sheet->AddPage(new CUserListDlg(samples.users));
    sheet->AddPage(new CContactsListDlg(samples.contacts));
    return sheet;
}

// The owner must not be null here, because the dialog takes it as a reference. ShowDocument then
// chooses the document, as the constructor only gets the package.
QDialog* MakeDocumentProperties(Samples& samples, QWidget* owner) {
    auto* dialog = new CDocPropDlg(samples.package, *owner);
    dialog->ShowDocument(samples.document);
    return dialog;
}

}  // namespace

// The functions use s without capturing it, which works because it is static. It is made at the
// first call, so that call has to come after main has set DRAVIK_HOME and made the application.
std::vector<std::pair<const char*, DialogMaker>> ProgramDialogs() {
    static Samples s;
    // Read once, when the list is made. A change of units in the Preferences dialog doesn't reach
    // the "Job defaults" entry in the same run.
    const bool metric = CSettingsManager().GetUnits() == 1;
    return {
        {"About", [](QWidget* p) { return new CAboutDlg(p); }},
        {"Preferences", [](QWidget* p) { return CPreferencesManager::MakeSheet(p).release(); }},
        {"Job defaults",
         [=](QWidget* p) {
             // The manager is a temporary and gone once the sheet is returned, while the options
             // in s remain. release() hands the sheet over to the caller, who has to delete it.
             return CDVSettingsManager(p, kAllJobPages, ResText(139), metric).MakeSheet(s.options).release();
         }},
        {"Send job to", [](QWidget* p) { return new CPrinterOptionsSheet(s.services, s.request, p); }},
        {"Device list", [](QWidget* p) { return new CDeviceList(s.services, CDeviceList::kManage, p); }},
        {"Device wizard", [](QWidget* p) { return new CDVDeviceWiz(s.database, s.services.devices.GetDeviceList()[0].get(), p); }},
        {"New device", [](QWidget* p) { return new CDVDeviceWiz(s.database, nullptr, p); }},
        {"Fold patterns", [](QWidget* p) { return new CFolderConfigSheet(s.devices, p); }},
        {"Scan settings", [](QWidget* p) { return new CScanSettingsDlg(s.services, p); }},
        {"Queue wizard", [](QWidget* p) { return new CQueueWizardSheet(s.queueWizard, p); }},
        {"Queue selection",
         [](QWidget* p) { return new CQueueSelectionDlg(s.queue, s.devices.GetDeviceList(), p); }},
        {"Job acknowledgement",
         [](QWidget* p) {
             // Path and file are static because the dialog is used after this function has
             // returned, when locals would be gone. The file is built from the path at the first
             // opening and then reused.
             static const std::string path = "/srv/queues/Large plots/harbour.pjt";
             static const ShownFile file(path);
             return new CJobAcknowldgeDlg(path, s.Job(), file, p);
         }},
        {"Conversion",
         [](QWidget* p) { return new CPostscriptConvertionOptionsDlg("/projects/plan.ps", true, s.conversion, p); }},
        {"Pen settings", [](QWidget* p) { return new CPenInfoSheet(s.pens, 3, p); }},
        {"Stamp", [](QWidget* p) { return new CStampPropertySheet(ResText(137), {48, 36}, {}, p); }},
        {"Client destination", [](QWidget* p) { return new CClientDestCreateDlg(p); }},
        {"Client settings", [](QWidget* p) { return new CClientSettingsEditor(p); }},
        {"Order database", [](QWidget* p) { return new CRaveloOptionsDlg({}, p); }},
        {"Order ticket", [](QWidget* p) { return new CVXJobPromptActionDlg("/orders/harbour.vjt", p); }},
        {"Set of a work order", [](QWidget* p) { return new CSetInfoDlg(s.set, p); }},
        {"People", [](QWidget* p) { return MakePeople(s, p); }},
        {"User", [](QWidget* p) { return new CAddUserDlg(s.users, nullptr, p); }},
        {"Contact", [](QWidget* p) { return new CAddContactDlg(s.contacts, nullptr, p); }},
        {"Accounting", [](QWidget* p) { return new CTelloxSettingsDlg(nullptr, p); }},
        {"Downloads", [](QWidget*) { return new CDnldDlg(s.package); }},
        {"Downloads, start", [](QWidget* p) { return new CPropShtStart(s.package, s.package.Documents(), p); }},
        {"Downloads, pause", [](QWidget* p) { return new CPauseDlg(s.package, p); }},
        {"Downloads, log", [](QWidget* p) { return new CTroubleDlg(s.package, p); }},
        {"Downloads, document", [](QWidget* p) { return MakeDocumentProperties(s, p); }},
    };
}
