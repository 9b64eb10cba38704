#pragma once

#include <string>

#include "records/job_records.h"

/// What the pages of the job settings edit. Lengths in inches.
struct JobOptions {
    std::string user, account, jobName, projectName, projectNumber;
    int copies = 0;
    std::string zoom;       // percent
    std::string paperSize;  // the long name of a standard sheet, or any text
    int rotation = 0;       // degrees
    bool mirror = false;
    int media = kJobMediaBond;
    int cutting = kJobCutNotSet;
    double cutLength = 0;  // of the custom cut
    int zoomAdjustment = kJobZoomOff;
    int sizePolicy = kJobSizeNotSet;
    bool manualFeed = false;
    int placement = kJobPlaceByOffset;
    double offsetX = 0, offsetY = 0;
    double stripLeading = 0, stripTrailing = 0, addLeading = 0, addTrailing = 0;
    int folding = kJobFoldOff;
    int finishing = kFinishNone;
    double bindingEdge = 0, bindingLength = 0, bindingWidth = 0;
    int foldMethod = kJobFoldMethodNotSet;
    bool firstFoldOnly = false;
    _tagAddressInfo address;

    enum Finishing { kFinishPunch = 0, kFinishReinforce = 1, kFinishNone = 2 };

    static JobOptions FromRecords(const _tagDefaultJobSettings& records);
    /// What the pages don't show stays.
    void ToRecords(_tagDefaultJobSettings& records) const;
};

/// How a drawing gets its place: the boxes "Placement Offset" and "Place Automatically" exclude each other, both may be
/// off.
enum class PlacedBy { Nothing, Offset, Position };
PlacedBy PlacementOf(int placement);
/// After a click on one of the boxes.
PlacedBy AfterPlacementClick(PlacedBy now, PlacedBy box, bool ticked);
