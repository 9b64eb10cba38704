#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "records/companion_records.h"

/// One set of a work order: a job with its media and binding. The texts are not longer than their field in the
/// work-order file (see kSetNameLength and the following) when they shall come back whole.
struct _tagMOSectionInfo {
    std::string Name;         // unique within the order
    std::string JobFileName;  // in the set's folder
    std::string Path;         // the set's folder, relative to that of the work-order file
    std::string JobPath;      // whole path of the set's job; not stored
    std::string WOInfo;       // name of the set's ".pje" file, in the set's folder
    int LargeMedia = 0;       // of large-format plans: 0 Bond, 1 Vellum, 2 Film
    int SmallMedia = 0;       // of small-format documents
    std::string SmallBinding;  // "Staple", "Edge Binding", "Screw Post"
    std::string LargeBinding;

    void Clear() { *this = {}; }
};

// The longest texts (in stored bytes) that a work-order file gives back.
inline constexpr size_t kSetNameLength = 128, kSetPathLength = 264, kSetBindingLength = 55;

/// The content of a set's ".pje" file.
struct _tagMOSectionExtInfo {
    _tagPjeHeader Header;
    AttachmentList Attachments;
    DistributionList Distributions;
};

/// A work order as its file stores it.
struct _tagWorkOrderFields {
    std::string UserName, Project, Name, DueDate, PO;
    bool Reimbursable = false;
    std::string Reason, BillingCode, ProjectPhase, CustomField, DistributionFile, TransmittalFile, Instructions;
    bool Archive = false;
    std::string ReceivedDate, PrintedDate;
};

/// A customer's order for one or more sets of prints. Fields is what the file stores; the members that begin with Form
/// are what is shown and edited.
struct _tagWorkOrderData {
    std::vector<std::unique_ptr<_tagMOSectionInfo>> Sections;
    int SectionCount = 0;  // as stored; to be set to the number of Sections before the file is written
    _tagWorkOrderFields Fields;
    std::map<std::string, std::unique_ptr<_tagMOSectionExtInfo>> SectionExtInfo;  // by the set's Name
    _tagAddressInfo Address;  // of the orderer
    std::string FormNTUserName, FormUserName, FormUserNumber, FormProject, FormName, FormDueDate, FormProjectPhase,
        FormCustomField, FormPO;
    bool FormReimbursable = false;
    std::string FormReason, FormBillingCode, FormDistributionFile, FormTransmittalFile, FormInstructions;
    bool FormArchive = false;  // "Store on File"
    std::string FormOrderDate;
    std::string FormFilePath;  // the work-order file that the record was read from

    void ClearSections() { Sections.clear(); }
};
