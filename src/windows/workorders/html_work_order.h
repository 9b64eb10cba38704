#pragma once

#include <QWidget>
#include <deque>
#include <functional>
#include <initializer_list>
#include <memory>
#include <string>
#include <vector>

#include "windows/workorders/html_helper.h"
#include "windows/workorders/last_used.h"
#include "windows/workorders/recipient_table.h"
#include "workorders/work_order_dispatcher.h"

class IWebPage;
struct ApplicationServices;

/// Where a new work order goes, as chosen on its form.
struct WorkOrderChoice {
    int kind = 0;      // WorkOrderDestination
    int index = -1;    // id of the printer or of the FTP location, place of the client destination
    std::string path;  // of the queue file
};

/// The page for a work order in one of three ways. The records stay the caller's.
struct WorkOrderFormTask {
    _tagWorkOrderData* order = nullptr;
    _tagJobSettings* accounting = nullptr;  // set: only who orders the job, and its accounting
    bool received = false;                  // the order came from somebody: it is looked at, printed or put on hold
    bool allowPrint = true;                 // of a received order
    bool returnDestination = false;         // of the job in an editor: it has one set and is sent at once
    std::function<bool()> isCurrent = {};   // asked before an answer counts; false: another one came, which was told
};

/// How the operator left the form.
struct WorkOrderFormResult {
    bool accepted = false;
    bool print = false;  // a received order, or the job whose accounting was confirmed
    bool hold = false;   // a received order
    bool saved = false;  // a new order: it has what was entered
    WorkOrderChoice destination = {};
};

/// The web page of a work order. UI thread.
class CHTMLWorkOrder : public QWidget {
public:
    using End = std::function<void(const WorkOrderFormResult&)>;
    /// The end is told once; the form may be gone after it.
    CHTMLWorkOrder(ApplicationServices& services, const WorkOrderFormTask& task, End end);
    ~CHTMLWorkOrder() override;
    /// False when there is no web engine; the operator has been told.
    bool LoadPage();
    /// As the page's own button does: asks first when something was entered.
    void AskToClose() { Do([this] { OnClose({}); }); }
    /// The page as it is shown.
    const CHtmlHelper& Page() const { return m_helper; }

private:
    using Arguments = std::vector<std::string>;
    struct Command {
        const char* name;
        enum Use { kNew = 1, kReceived = 2, kAccounting = 4 };
        int use;
        size_t arguments;
        void (CHTMLWorkOrder::*run)(const Arguments& arguments);
    };
    static const Command kCommands[];

    /// One piece of work after the other: each waits for the page at times, and the next must not begin meanwhile.
    void Do(std::function<void()> work);
    void OnEvent(const std::string& address);
    void Close(WorkOrderFormResult result);

    // Filling the page: html_work_order.cpp, form_accounting.cpp
    void OnDocumentComplete();
    /// The elements leave no gap.
    void Hide(std::initializer_list<const char*> elements);
    void FillOrder();
    void FillAccountingPage();
    void FillUsers();
    /// As far as the order says, or the job whose accounting is asked.
    _tagAddressInfo NamedOrderer() const;
    bool NamesOrderer() const;
    const _tagUserInfo* ChooseUser() const;
    void ApplyUser(const _tagUserInfo& user);
    void ShowAddress(_tagAddressInfo address, bool withName);
    void FillDestinations();
    void ShowShopOfDestination();
    void UpdateHeader();
    /// Who orders the work gets it, as long as nobody has changed his row. True when the rows are new.
    bool OfferRecipient(const _tagUserInfo& orderer);
    void BuildRecipientTable();
    void ShowDueDate(const std::tm& time);

    /// The fields of the site's script or our own; the texts are what the script is given.
    void InitializeAccounting(const std::string& project, const std::string& phase, const std::string& billingCode,
                              const std::string& reason);
    void FillOrderAccounting();
    /// What the last order had is of use to a new one of the same person.
    LastUsedValues LastOfOrderer() const;
    /// Another person orders: before is what LastOfOrderer gave for the one before.
    void FollowOrderer(const LastUsedValues& before);
    /// What the site's own script knows of the billing.
    std::string BillingValue(const LastUsedValues& last) const;
    std::string GetFieldValue(const std::string& id, bool isList) const;
    void SetFieldValue(const std::string& id, const std::string& text, bool isList);
    /// The project, the reason and the billing as entered. False when something is missing; the operator has been told.
    struct Accounting {
        std::string project, reason, billingCode, phase, customField, purchaseOrder;
        bool reimbursable = false;
    };
    bool ReadAccounting(Accounting& accounting);

    // Commands: form_commands.cpp
    void OnClose(const Arguments&);
    void OnSelectUser(const Arguments& arguments);
    void AddRecipients(const Arguments&);
    void DeleteRecipient(const Arguments& arguments);
    void ChangeSetCount(const Arguments& arguments);
    void ChangeBinding(const Arguments& arguments);
    void ChangeDelivery(const Arguments& arguments);
    _tagRowData* Row(const Arguments& arguments);
    void CopyDown(const Arguments& arguments, const char* fields);
    /// What the page's rows say now.
    void TakeRows();
    void SelectDestination(const Arguments& arguments);
    void RemoveQueueDestination(const Arguments& arguments);
    void BrowseForQueue();
    void BrowseDistribution(const Arguments&) { BrowseInto("fldDistributionFile", "Distribution File"); }
    void BrowseTransmittal(const Arguments&) { BrowseInto("fldTransmittalFile", "Transmittal File"); }
    void BrowseInto(const char* field, const char* title);
    void OpenDistribution(const Arguments&);
    void OpenTransmittal(const Arguments&);
    void PickDueDate(const Arguments&);
    void SetDueToday(const Arguments&);
    void SetDueTomorrow(const Arguments&);
    void MarkDirty() { m_helper.Run("Dirty()"); }

    // Saving: form_saving.cpp
    struct Destination {
        int kind = 0, index = -1;
        std::string text;
        bool IsChosen() const { return kind <= kWorkOrderToPrinter && kind >= kWorkOrderToQueue && index >= 0; }
        bool IsLocal() const { return kind == kWorkOrderToPrinter || kind == kWorkOrderToQueue; }
    };
    Destination ReadDestination() const;
    void Submit(const Arguments&);
    void Save(const Arguments&);
    void Print(const Arguments&);
    void PrintReceived(const Arguments&);
    void Hold(const Arguments&);
    void ConfirmAccounting(const Arguments&);
    bool SaveOrder(bool submit);
    bool CheckRecipients(bool isLocal);
    /// Of several sets those without a recipient are not printed.
    bool ConfirmLeftOutSets() const;
    bool ConfirmMissingDocuments();
    /// Tells the operator what is wrong and puts him into that field; always false.
    bool Refuse(const std::string& text, const std::string& field) const;
    /// Empty when the order can't be named now; the operator has been told.
    std::string MakeWorkOrderName(const Destination& destination) const;
    std::string Value(const std::string& id) const;

    ApplicationServices& m_services;
    const WorkOrderFormTask m_task;
    const End m_end;
    std::unique_ptr<IWebPage> m_page;
    CHtmlHelper m_helper;
    std::deque<std::function<void()>> m_work;
    bool m_working = false, m_closed = false, m_saved = false;

    RecipientRows m_rows;
    RecipientRows m_offered;          // the row that the form itself put in, for the orderer
    bool m_ordererWasAdded = false;   // the operator had put the orderer in before, so the form did not
    LastUsedValues m_last;            // is written with this order's choices when it is saved
    LastUsedValues m_proposed;        // to an order that named nobody
    std::string m_orderName, m_numberedBy;  // the queue whose number it may be
    std::string m_ownHeader;  // what the page says when no print shop is chosen
    bool m_customAccounting = false;
    bool m_dropListProject, m_dropListReason, m_projectRequired, m_reasonRequired;
};

/// The pieces of "event:NAME:ARGUMENT:…", from the name on; an empty piece is none. Nothing for another address.
std::vector<std::string> ParseFormEvent(const std::string& address);
