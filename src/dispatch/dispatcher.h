#pragma once

#include <memory>
#include <string>

#include "dispatch/dispatch_info.h"

/// Sends the files of an item to one kind of target. Made for one dispatch, on the dispatcher thread.
class IDispatcher {
public:
    explicit IDispatcher(CDispatchInfo& item) : m_item(item) {}
    virtual ~IDispatcher() = default;
    /// Whether anything can be sent there. Asked before the files are prepared, which may take minutes.
    virtual Status Check() { return {}; }
    /// True when the target has everything. When the item is cancelled it ends within a second, with false.
    virtual bool Dispatch() = 0;
    /// The outcome for the operator: printer, step and cause of a failure. Empty: the usual text.
    virtual std::string GetMessage() const { return m_message; }
    virtual CDispatchInfo& GetItem() { return m_item; }
    virtual void ReportStatus(const std::string& text) { m_item.ReportStatus(text); }
    virtual void SetMessage(const std::string& text) { m_message = text; }

protected:
    /// Keeps the failure for the operator.
    bool Finish(const Status& status) {
        if (!status) SetMessage(status.Failure().text);
        return bool(status);
    }

    CDispatchInfo& m_item;
    std::string m_message;
};

/// The dispatcher for where the item goes: that of its device's printer type, of Kestrin folders or of FTP locations.
/// Null when there is none.
std::unique_ptr<IDispatcher> CreateDispatcher(CDispatchInfo& item);
