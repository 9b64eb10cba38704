#pragma once

#include <memory>
#include <vector>

#include "devices/device_record.h"
#include "platform/result.h"
#include "queues/queue_options.h"
#include "records/job_tree.h"

class CDispatchInfo;

/// Where a job goes and how it is delivered there: what the operator answered in the "Send Job to" sheet or what a
/// hot-folder queue says.
struct SendToChoice {
    QueueOptions options = {};  // destinationKind is the kind; what belongs to other kinds is as the operator left it
    DevicePtr device = {};      // printer; may be set for other kinds too
    /// The printers that share the sets, the chosen one included; empty: only that one.
    std::vector<DevicePtr> moreDevices = {};
    float rollWidth = -1;  // of the chosen roll; -1: not known
    int rollUnit = 2;      // 1 millimetres, 2 inches
};

/// Whose word counts for copies, order, paper and finishing. A job that is archived keeps all of it.
enum class Delivery { AsChosen, AsTheJobSays };

/// The one place where a job becomes an item to send. Every choice is in it, with the settings of the program; archives
/// hold disabled files too. What senders do differently they do before, to the job and the choice: an editor keeps the
/// delivery with its job, a queue lets the job decide first (OptionsForJob), a work order has the copies of its
/// recipients and a folder or number of its own for each set. Who is told of the end, they say in the item.
std::unique_ptr<CDispatchInfo> MakeDispatchItem(const CJobDef& job, const SendToChoice& choice,
                                                Delivery delivery = Delivery::AsChosen);

/// Choices of a delivery that not everybody is told of.
enum DeliveryPart : unsigned {
    kCollation = 0x01,
    kRollAndFeed = 0x02,
    kSizeRule = 0x04,
    kFinishing = 0x08,
    kAlternateTray = 0x10,
    kPassthru = 0x20,
    kFoldOrientation = 0x40
};
/// A failure when a choice has no effect at such a destination. The device counts for printers only; without one
/// everything can still be chosen.
Status TakesPart(DeliveryPart part, DispatchKind kind, const CDeviceInfo* device);

/// What MakeDispatchItem does to the settings of a job.
void TakeDelivery(_tagJobSettings& settings, const SendToChoice& choice);
