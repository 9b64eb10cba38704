#include "workorders/order_form.h"

namespace {

using Order = _tagWorkOrderData;
using Fields = _tagWorkOrderFields;

constexpr struct {
    std::string Order::*shown;
    std::string Fields::*stored;
} kTexts[] = {
    {&Order::FormUserName, &Fields::UserName},
    {&Order::FormProject, &Fields::Project},
    {&Order::FormName, &Fields::Name},
    {&Order::FormDueDate, &Fields::DueDate},
    {&Order::FormPO, &Fields::PO},
    {&Order::FormReason, &Fields::Reason},
    {&Order::FormBillingCode, &Fields::BillingCode},
    {&Order::FormProjectPhase, &Fields::ProjectPhase},
    {&Order::FormCustomField, &Fields::CustomField},
    {&Order::FormDistributionFile, &Fields::DistributionFile},
    {&Order::FormTransmittalFile, &Fields::TransmittalFile},
    {&Order::FormInstructions, &Fields::Instructions},
    {&Order::FormOrderDate, &Fields::ReceivedDate},
};

}  // namespace

void StoreForm(_tagWorkOrderData& order) {
    for (const auto& [shown, stored] : kTexts) order.Fields.*stored = order.*shown;
    order.Fields.Reimbursable = order.FormReimbursable;
    order.Fields.Archive = order.FormArchive;
}

void ShowStored(_tagWorkOrderData& order) {
    const auto known = [](const std::string& text) { return text == "ERROR" ? std::string() : text; };
    for (const auto& [shown, stored] : kTexts) order.*shown = known(order.Fields.*stored);
    order.FormReimbursable = order.Fields.Reimbursable;
    order.FormArchive = order.Fields.Archive;
}
