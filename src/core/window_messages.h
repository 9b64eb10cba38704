#pragma once

#include <cstdint>
#include <string>

/// Messages to the job editor and to what stands beside it in the main window. Models send some of them too.
enum WindowMessageNumber {
    // To a job editor
    WM_JOB_ADDFILE = 1026,          // payload std::string: open this path here
    WM_JOB_SOURCE = 1037,           // payload JobSource: who is told when the job that is open here was sent
    WM_JOB_EXPANDPAGES = 1029,      // jobs/page_expansion.h
    WM_WORKORDER_SUBMITTED = 1034,  // wParam: a JobRequest
    WM_JOB_ENABLEFILE = 3024,       // wParam: the file's position in the job, lParam: 1 enabled, 0 not
    WM_SCAN_FILEREADY = 6625,       // payload std::pair of std::string: the scanner's name, the scanned file

    WM_WORKORDER_OPEN = 1032,  // to the work-order pane; payload std::string: the path
    WM_QUEUE_OPENFILE = 1035,  // to a print monitor; payload std::string: the queue file, none: the operator chooses

    // To an alignment viewer
    WM_VIEWER_REFRESH = 2008,   // its pens or the job's colours were changed
    WM_VIEWER_ADDSTAMP = 2009,  // payload std::string: a stamp file made for the shown drawing

    // To an alignment viewer when its part of the status bar is clicked; payload QRect: that part's place
    WM_STATUS_PAPERSIZE = 4025,
    WM_STATUS_SHEETZOOM = 4026,
    WM_STATUS_ZOOM = 4029
};

enum JobRequest {
    kRequestOpenJob = 1124,
    kRequestAddFiles = 1125,
    // About settings; payload JobSettingRequest
    kRequestApplyDown = 1126,       // copy the setting to the files below
    kRequestApplyAll = 1127,
    kRequestSettingChanged = 1129,  // the sender changed a record of the job: show and keep it
    kRequestRename = 1132,
    kRequestJobColor = 1131         // lParam 1: the whole job in colour, 0: not
};

/// A setting of a file, named the same in every language: "Shift X".
struct JobSettingRequest {
    uint64_t file = 0;  // the runtimeId of its node; 0: the job's own settings
    std::string name, value = {};
};
