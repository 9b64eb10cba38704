#pragma once

#include <ctime>
#include <string>

#include "records/job_tree.h"
#include "records/work_order.h"

/// Breaks a text of more than 59 characters into lines at its blanks.
std::string WrapText(const std::string& text);
/// "03/03/2010 02:05:09 PM"
std::string FormatFileTime(const std::tm& time);

/// The order sheet of a work order: a small page, or plain text with tabs.
class WorkOrderSummary {
public:
    explicit WorkOrderSummary(bool html) : m_html(html) {}

    void BeginSummary();
    void EndSummary();
    void AppendHeadingRow(const std::string& label, const std::string& data);
    void AppendEmptyRow() { AppendHeadingRow({}, {}); }
    /// Nothing for an empty text.
    void AppendItemLine(const std::string& text);

    /// The order's own data as they were edited.
    void AppendOrder(const std::string& orderNumber, const _tagWorkOrderData& order);
    /// The same for an order that was read from a file, in a shorter form.
    void AppendReadOrder(const _tagWorkOrderData& order);
    /// The recipients of a set; null: none.
    void AppendRecipients(const _tagMOSectionExtInfo* companion);
    void AppendReadRecipients(const _tagMOSectionExtInfo& companion);
    /// The files that are printed: how many, and their names.
    void AppendFileList(const JobFileList& files);
    /// A table of all files with their scale and sizes; plain text has the names of those that are printed.
    void AppendFileTable(const JobFileList& files);
    void Append(const WorkOrderSummary& part) { m_text += part.m_text; }

    const std::string& Text() const { return m_text; }

private:
    void AppendDocuments(const _tagWorkOrderData& order, bool emptyRows);

    bool m_html;
    std::string m_text;
};
