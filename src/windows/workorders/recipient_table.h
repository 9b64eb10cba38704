#pragma once

#include <span>
#include <string>
#include <utility>
#include <vector>

#include "records/work_order.h"
#include "workorders/people.h"

/// One row of a work order's recipients: who gets which set, how many and how.
struct _tagRowData {
    CBaseDistributionInfo Recipient;
    _tagMOSectionInfo* Set = nullptr;  // of the order; null: none is chosen

    bool operator==(const _tagRowData&) const = default;
};
using RecipientRows = std::vector<_tagRowData>;

/// The fields of the form's page that hold who orders, each with its field of the record.
std::vector<std::pair<const char*, std::span<char>>> AddressFields(_tagAddressInfo& address);
/// Without the account.
_tagAddressInfo AddressOf(const _tagUserInfo& user);

/// The rows that the order holds.
RecipientRows RecipientRowsOf(const _tagWorkOrderData& order);
/// A new row gets the order's first set.
_tagRowData RecipientFromUser(const _tagUserInfo& user, const _tagWorkOrderData& order);
_tagRowData RecipientFromContact(const _tagContactInfo& contact, const _tagWorkOrderData& order);
/// The order's recipients become those of the rows.
void StoreRecipients(const RecipientRows& rows, _tagWorkOrderData& order);

/// What the site offers, else what is usual.
struct RecipientChoices {
    std::vector<std::string> deliveries, bindings;
};
RecipientChoices ReadRecipientChoices();

// Both are parts of the form's page; texts of the order are shown as they are and never run. Row N has the fields
// fldSetListN, fldSetsN, fldBindListN and fldShipListN.
std::string MakeRecipientTable(const RecipientRows& rows, const _tagWorkOrderData& order,
                               const RecipientChoices& choices, bool setsAreFixed);
std::string MakeDocumentListing(const _tagWorkOrderData& order, int units);
