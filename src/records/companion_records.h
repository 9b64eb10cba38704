#pragma once

#include <memory>
#include <string>
#include <vector>

#include "records/job_records.h"

// The records of the companion file (".pje") that lies beside a job. What job_records.h says of its records holds for
// these too.

struct CBaseAttachmentInfo {
    char text0[256] = {};
    char text256[256] = {};
    char text512[256] = {};
    char version[5] = "1.0";

    bool operator==(const CBaseAttachmentInfo&) const = default;
};

/// One recipient.
struct CBaseDistributionInfo {
    _tagAddressInfo address;
    char deliveryMethod[56] = {};
    char binding[56] = {};
    char text1418[56] = {};
    char notes[1024] = {};
    int16_t sets = 1;

    bool operator==(const CBaseDistributionInfo&) const = default;
};

struct _tagPjeHeader {
    char attachmentVersion[5] = "1.0";
    char distributionVersion[5] = "1.0";
    uint16_t attachmentSize = 773;
    uint16_t distributionSize = 2500;
    uint16_t attachmentCount = 0;
    uint16_t distributionCount = 0;

    bool operator==(const _tagPjeHeader&) const = default;
};

// A default record for a stored version; null for a version that is not known.
std::unique_ptr<CBaseAttachmentInfo> CreateAttachmentInfo(const std::string& version);
std::unique_ptr<CBaseDistributionInfo> CreateDistributionInfo(const std::string& version);

// After bytes from outside were copied over a record: every text ends inside its field.
void CloseTexts(CBaseAttachmentInfo& record);
void CloseTexts(CBaseDistributionInfo& record);
void CloseTexts(_tagPjeHeader& record);

using AttachmentList = std::vector<std::unique_ptr<CBaseAttachmentInfo>>;
using DistributionList = std::vector<std::unique_ptr<CBaseDistributionInfo>>;
void AddAttachmentCopy(AttachmentList& list, const CBaseAttachmentInfo& record);
void AddDistributionCopy(DistributionList& list, const CBaseDistributionInfo& record);
