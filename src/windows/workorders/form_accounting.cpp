/*
 * Fills the accounting fields of the work order form and reads them back. InitializeAccounting
 * decides between the built-in fields and a script of the site, and sets the flags that tell
 * GetFieldValue and SetFieldValue whether a field is a drop-down list or a plain input. It
 * therefore has to run before the fields are filled or read. Where a new order says nothing,
 * values last used by the orderer are offered, and FollowOrderer exchanges these offers when
 * another user is chosen.
 */
#include <sstream>

#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "platform/files.h"
#include "platform/ini.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/workorders/html_work_order.h"

namespace {

enum Text { kEnterProject = 634, kEnterReason = 635, kSetLastUsed = 640 };
constexpr char kProject[] = "fldProject", kReason[] = "fldBillingReason", kBilling[] = "fldBilling";
constexpr char kScripts[] = "dlgScriptHolder";
// 16 MiB, the limit for the script as well as for the list files.
constexpr uint64_t kLargestFile = 16 << 20;
constexpr size_t kLongestValue = 255;
/// "</script>" and the line's end.
constexpr size_t kScriptEnd = 10;

/// Empty when the site has none.
std::string SiteAccountingScript() {
    std::string path = TrimBlanks(ToNativePath(CSettingsManager().GetAccountingFile()));
    if (path.empty()) path = FindPathNoCase(ProgramFolder() + "accounting.js");
    // A file that can't be read gives an empty script, which InitializeAccounting treats like a
    // site without one.
    const auto bytes = ReadWholeFile(path, kLargestFile);
    std::string script = bytes ? FromStored(bytes.Value()) : std::string();
    // With bare line feeds the closing tag and its line end take the ten characters that
    // kScriptEnd counts; with "\r\n" it would be eleven.
    std::erase(script, '\r');
    return script;
}

/// Before the closing tag, also when the file goes on behind it.
size_t PlaceOfCall(const std::string& script) {
    constexpr std::string_view kEnd = "</script";
    // Searches backwards for the last closing tag. In "<script>\nf();\n</script>\n" it is found at
    // 14, which is also 24 - 10, the fallback's answer. Stopping at 0 keeps at - 1 from wrapping
    // round and starting the search anew. The script must be longer than kScriptEnd, or the
    // fallback's subtraction would wrap.
    for (size_t at = script.rfind('<'); at != std::string::npos && at > 0; at = script.rfind('<', at - 1))
        if (SameNoCase(std::string_view(script).substr(at, kEnd.size()), kEnd)) return at;
    return script.size() - kScriptEnd;
}

/// The lines of a file that the site names, up to the first empty one, or else "ITEM1", "ITEM2" and so on.
std::vector<HtmlOption> SiteList(const IniText& site, const std::string& section, const std::string& fileKey) {
    // The first option is blank, so that the field can be left without a choice.
    std::vector<HtmlOption> list{{}};
    const std::string path = CutText(site.Get(section, fileKey), kLongestValue);
    if (const auto lines =
            path.empty() ? Result<std::string>(Error{}) : ReadWholeFile(ToNativePath(path), kLargestFile)) {
        std::istringstream text(FromStored(lines.Value()));
        for (std::string line; std::getline(text, line);) {
            if (line.ends_with('\r')) line.pop_back();
            if (line.empty()) break;
            list.push_back({{}, line});
        }
        // A file that could be read settles the list, even if it gave no lines; the ITEM keys
        // count only without one.
        return list;
    }
    // The first gap ends the list: with ITEM1, ITEM2 and ITEM4 in the section, ITEM4 isn't
    // reached.
    for (int item = 1;; ++item) {
        const std::string text = CutText(site.Get(section, "ITEM" + std::to_string(item)), kLongestValue);
        if (text.empty()) return list;
        list.push_back({{}, text});
    }
}

}  // namespace

void CHTMLWorkOrder::InitializeAccounting(const std::string& project, const std::string& phase,
                                          const std::string& billingCode, const std::string& reason) {
    std::string script = SiteAccountingScript();
    m_customAccounting = !script.empty();
    if (!m_customAccounting) {
        m_helper.Run(Format("InitializeAlternateAcctDropDown(%d, %d)", m_dropListProject, m_dropListReason));
    } else {
        // The site's script takes charge of the fields: they are handled as plain inputs,
        // ReadAccounting doesn't insist on any of them, and the site lists below are passed over.
        m_dropListProject = m_dropListReason = m_projectRequired = m_reasonRequired = false;
        // A script of ten characters or fewer has no room for anything before its closing tag, so
        // it gets no call.
        if (script.size() > kScriptEnd) {
            std::string call = "\n " + LoadResString(kSetLastUsed) + "(";
            // The fourth argument is always empty; the reason is the fifth. The comma is left out
            // only right after the opening bracket.
            for (const std::string& text : {project, phase, billingCode, std::string(), reason})
                call += (call.ends_with('(') ? "" : ",") + ToScript(QString::fromStdString(text));
            script.insert(PlaceOfCall(script), call + " )\n");
        }
        m_helper.SetInnerHTML(kScripts, script);
        // Browsers don't run scripts that arrive through innerHTML, so they are started separately
        // once they are in place.
        m_helper.RunScripts(kScripts);
    }

    const std::string path = ToNativePath(CSettingsManager().GetDefaultSettingsFilePath());
    if (path.empty() || !FileExists(path)) return;
    const IniText site = ReadIniText(path);
    if (m_dropListProject) m_helper.AddOptions(kProject, SiteList(site, "ProjectList", "ProjectDataFile"));
    if (m_dropListReason) m_helper.AddOptions(kReason, SiteList(site, "ReasonList", "ReasonDataFile"));
}

void CHTMLWorkOrder::FillOrderAccounting() {
    const _tagWorkOrderData& order = *m_task.order;
    // First, because it sets the list flags and adds the options among which SetFieldValue
    // selects.
    InitializeAccounting(order.FormProject, order.FormProjectPhase, order.FormBillingCode, order.FormReason);
    const LastUsedValues last = LastOfOrderer();
    // What the order says wins over the last used value. Phase, custom field and purchase order
    // below have no such fallback.
    SetFieldValue(kProject, order.FormProject.empty() ? last.Project : order.FormProject, m_dropListProject);
    SetFieldValue(kReason, order.FormReason.empty() ? last.Reason : order.FormReason, m_dropListReason);
    m_helper.SetAttribute("fldProjectPhase", "value", order.FormProjectPhase);
    m_helper.SetAttribute("fldCustomField", "value", order.FormCustomField);
    m_helper.SetInputValue("fldPO", order.FormPO);
    if (m_customAccounting) m_helper.SetAttribute(kBilling, "value", BillingValue(last));
    else m_helper.SetChecked(kBilling, order.FormReimbursable);
}

// A received order shows its own code, even an empty one. A new order without a code gets the last
// one used or, if that is empty too, "1" or "0" for the last reimbursable mark.
std::string CHTMLWorkOrder::BillingValue(const LastUsedValues& last) const {
    const std::string& own = m_task.order->FormBillingCode;
    if (!own.empty() || m_task.received) return own;
    return !last.BillingCode.empty() ? last.BillingCode : last.Reimbursable ? "1" : "0";
}

// Compares with the user ID now in the form, so the answer changes as soon as that field does. For
// any other user the values are empty.
LastUsedValues CHTMLWorkOrder::LastOfOrderer() const {
    return SameNoCase(Value("fldUserID"), m_proposed.User) ? m_proposed : LastUsedValues();
}

// `before` has to be taken while the form still shows the former user.
void CHTMLWorkOrder::FollowOrderer(const LastUsedValues& before) {
    const LastUsedValues now = LastOfOrderer();
    const auto follow = [this](const char* id, const std::string& offered, const std::string& text, bool isList) {
        // Only an untouched offer is replaced. If "P1" was offered and "P2" is due now, a field
        // with "P1" changes, while one where the operator entered "X" keeps it.
        if (text != offered && GetFieldValue(id, isList) == offered) SetFieldValue(id, text, isList);
    };
    follow(kProject, before.Project, now.Project, m_dropListProject);
    follow(kReason, before.Reason, now.Reason, m_dropListReason);
    if (m_customAccounting) follow(kBilling, BillingValue(before), BillingValue(now), false);
}

// For a list the text of the option counts, since SiteList leaves the values empty.
std::string CHTMLWorkOrder::GetFieldValue(const std::string& id, bool isList) const {
    if (!isList) return TrimBlanks(Value(id));
    int index = -1;
    HtmlOption option;
    m_helper.GetSelectedOption(id, index, option);
    return TrimBlanks(option.text);
}

void CHTMLWorkOrder::SetFieldValue(const std::string& id, const std::string& text, bool isList) {
    if (!isList) {
        m_helper.SetAttribute(id, "value", text);
    } else if (!m_helper.SelectByText(id, text) && !text.empty()) {
        // The site's list has changed since; the order keeps what it says.
        m_helper.AddOption(id, {}, text);
        m_helper.SelectByText(id, text);
    }
}

// Stops at the first required field that is empty, with the later members of `accounting` not yet
// filled.
bool CHTMLWorkOrder::ReadAccounting(Accounting& accounting) {
    accounting.project = GetFieldValue(kProject, m_dropListProject);
    if (accounting.project.empty() && m_projectRequired) return Refuse(LoadResString(kEnterProject), kProject);
    accounting.reason = GetFieldValue(kReason, m_dropListReason);
    if (accounting.reason.empty() && m_reasonRequired) return Refuse(LoadResString(kEnterReason), kReason);
    accounting.phase = TrimBlanks(Value("fldProjectPhase"));
    accounting.customField = TrimBlanks(Value("fldCustomField"));
    accounting.purchaseOrder = TrimBlanks(Value("fldPO"));
    if (m_customAccounting) {
        accounting.billingCode = Value(kBilling);
        // Code and mark are both filled in either mode: here the mark follows from the code, below
        // the code from the mark.
        accounting.reimbursable = SameNoCase(accounting.billingCode, "Reimbursable");
    } else {
        m_helper.GetChecked(kBilling, accounting.reimbursable);
        accounting.billingCode = accounting.reimbursable ? "Reimbursable" : "Non-Reimbursable";
    }
    return true;
}
