/*
 * Creates, copies and prepares the attachment and distribution records that accompany a job, and
 * pins down their binary layout. A record is made for a known version, its texts are passed to
 * CloseAll, and copies of it are collected in lists. The assertions at the end stop the build if a
 * type changes its size.
 */
#include "records/companion_records.h"

#include "platform/text.h"
#include "records/record_layout.h"

// The text must match exactly; for another version, or an empty one, the result is null and the
// caller has to test for it.
std::unique_ptr<CBaseAttachmentInfo> CreateAttachmentInfo(const std::string& version) {
    return version == "1.0" ? std::make_unique<CBaseAttachmentInfo>() : nullptr;
}

std::unique_ptr<CBaseDistributionInfo> CreateDistributionInfo(const std::string& version) {
    return version == "1.0" ? std::make_unique<CBaseDistributionInfo>() : nullptr;
}

void CloseTexts(CBaseAttachmentInfo& r) {
    CloseAll(r.text0, r.text256, r.text512, r.version);
}

void CloseTexts(CBaseDistributionInfo& r) {
    // The address is a record of its own with an overload of its own. The number `sets` is no text
    // and is left out.
    CloseTexts(r.address);
    CloseAll(r.deliveryMethod, r.binding, r.text1418, r.notes);
}

void CloseTexts(_tagPjeHeader& r) {
    CloseAll(r.attachmentVersion, r.distributionVersion);
}

void AddAttachmentCopy(AttachmentList& list, const CBaseAttachmentInfo& record) {
    // The list owns a copy, so later changes to the caller's record don't reach it.
    list.push_back(std::make_unique<CBaseAttachmentInfo>(record));
}

void AddDistributionCopy(DistributionList& list, const CBaseDistributionInfo& record) {
    list.push_back(std::make_unique<CBaseDistributionInfo>(record));
}

// ---- The layout ----------------------------------------------------------------------------------------------------

static_assert(sizeof(CBaseAttachmentInfo) == 773);
// After the name come offset and size in bytes. The fields join without gaps: 768 + 5 is the 773
// asserted above.
JOB_FIELD(CBaseAttachmentInfo, text0, 0, 256);
JOB_FIELD(CBaseAttachmentInfo, text256, 256, 256);
JOB_FIELD(CBaseAttachmentInfo, text512, 512, 256);
JOB_FIELD(CBaseAttachmentInfo, version, 768, 5);

static_assert(sizeof(CBaseDistributionInfo) == 2500);
JOB_FIELD(CBaseDistributionInfo, address, 0, 1306);
JOB_FIELD(CBaseDistributionInfo, deliveryMethod, 1306, 56);
JOB_FIELD(CBaseDistributionInfo, binding, 1362, 56);
JOB_FIELD(CBaseDistributionInfo, text1418, 1418, 56);
JOB_FIELD(CBaseDistributionInfo, notes, 1474, 1024);
// Starts where the notes end, 1474 + 1024 = 2498, and completes the 2500 bytes. Resizing an
// earlier field moves those after it.
JOB_FIELD(CBaseDistributionInfo, sets, 2498, 2);

static_assert(sizeof(_tagPjeHeader) == 18);
JOB_FIELD(_tagPjeHeader, attachmentVersion, 0, 5);
JOB_FIELD(_tagPjeHeader, distributionVersion, 5, 5);
// Follows two texts of 5 bytes each; the offset 10 holds only while nothing is padded between
// them.
JOB_FIELD(_tagPjeHeader, attachmentSize, 10, 2);
JOB_FIELD(_tagPjeHeader, distributionSize, 12, 2);
JOB_FIELD(_tagPjeHeader, attachmentCount, 14, 2);
JOB_FIELD(_tagPjeHeader, distributionCount, 16, 2);
