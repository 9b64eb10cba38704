#pragma once

#include <string>

/// What the next work order begins with: choices of the last one, kept for the user.
struct LastUsedValues {
    std::string User;  // id
    std::string Project, Reason, BillingCode, ProjectPhase;
    bool Reimbursable = false;
    int SelID = 0, SelType = -3;  // of the destination: see WorkOrderChoice
    std::string Destination;      // its text
    std::string QueueHistory;     // queue files offered as destinations, joined with "|"

    /// Without the project and billing values when the site doesn't want them to come back.
    void Load();
    void Save() const;
};
