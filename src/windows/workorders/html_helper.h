#pragma once

#include <QVariant>
#include <optional>
#include <string>
#include <vector>

class IWebPage;

struct HtmlOption {
    std::string value, text;
    bool disabled = false;  // only to be read
};

/// Reads and writes the elements of a page, each named by its id or name. False: there is no such element, or more than
/// one, or it is of another kind; nothing has changed then. UI thread.
class CHtmlHelper {
public:
    virtual ~CHtmlHelper() = default;

    /// The page stays the caller's. To be called each time a page has been loaded.
    bool Attach(IWebPage& page);

    /// For text boxes and hidden fields.
    bool SetInputValue(const std::string& name, const std::string& text) const;
    bool GetTextAreaValue(const std::string& name, std::string& text) const;
    bool SetTextAreaValue(const std::string& name, const std::string& text) const;
    /// For check boxes and radio buttons.
    bool GetChecked(const std::string& name, bool& checked) const;
    bool SetChecked(const std::string& name, bool checked) const;

    bool SetSelectedIndex(const std::string& name, int index) const;
    /// Without regard to case. The selection stays when there is no such option.
    bool SelectByValue(const std::string& name, const std::string& value) const;
    bool SelectByText(const std::string& name, const std::string& text) const;
    /// Without a selection the index is -1 and the answer false.
    bool GetSelectedOption(const std::string& name, int& index, HtmlOption& option) const;
    bool GetOptionAt(const std::string& name, int index, HtmlOption& option) const;
    bool GetOptionCount(const std::string& name, int& count) const;
    std::vector<HtmlOption> GetOptions(const std::string& name) const;
    bool AddOptions(const std::string& name, const std::vector<HtmlOption>& options) const;
    bool AddOption(const std::string& name, const std::string& value, const std::string& text) const;
    /// -1: all of them.
    bool RemoveOption(const std::string& name, int index) const;

    bool SetInnerHTML(const std::string& name, const std::string& html) const;
    /// The scripts inside the element, in their order.
    bool RunScripts(const std::string& name) const;
    /// The element keeps its place.
    bool Focus(const std::string& name) const;
    bool SetVisible(const std::string& name, bool visible) const;
    bool GetAttribute(const std::string& name, const std::string& attribute, std::string& text) const;
    bool SetAttribute(const std::string& name, const std::string& attribute, const std::string& text) const;

    /// For much at once.
    QVariant Run(const std::string& script) const;

private:
    /// One of the operations in pages/dom.js.
    std::optional<QVariant> Call(const char* operation, const QVariantList& arguments) const;
    bool GetText(const char* operation, const QVariantList& arguments, std::string& text) const;

    IWebPage* m_page = nullptr;
};

/// A value as a script writes it, harmless also inside a page.
std::string ToScript(const QVariant& value);
