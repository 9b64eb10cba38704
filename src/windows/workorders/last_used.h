#pragma once

#include <string>

/// What the next work order begins with: choices of the last one, kept for the user.
struct LastUsedValues {
    std::string User;  // id
    std::string Project, Reason, BillingCode, ProjectPhase;
    bool Reimbursable = false;
    std::string Destination;      // its text, by which it is found again
    int SelID = 0, SelType = -3;  // its place now: see WorkOrderChoice
    std::string QueueHistory;     // queue files offered as destinations, joined with "|"

    /// Without the project and billing values when the site doesn't want them to come back.
    void Load();
    void Save() const;
};
