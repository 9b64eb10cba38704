#pragma once

struct FrameParts;

/// "Create Stamp", "Job Defaults" and the panes with the properties and colours of the job.
void AddJobSettings(FrameParts& parts);
