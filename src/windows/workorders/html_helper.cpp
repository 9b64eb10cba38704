/*
 * Turns requests for elements of the page into scripts, and the answers back into C++ values.
 * Attach has to come first: it puts the functions of dom.js into the page, which the scripts then
 * reach through dv. The methods for single elements go through Call, which packs the arguments as
 * JSON and treats an empty answer as failure. Until Attach has succeeded there is no page, so
 * these methods fail or give empty values.
 */
#include "windows/workorders/html_helper.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>

#include "platform/translation.h"
#include "windows/workorders/web_page.h"

namespace {

QString Text(const std::string& text) { return QString::fromStdString(text); }

/// From the list that the page gives: index, value, text.
bool TakeOption(const QVariant& answer, int& index, HtmlOption& option) {
    const QVariantList parts = answer.toList();
    // Set even without an option, so the caller sees -1 when nothing is selected.
    index = parts.value(0, -1).toInt();
    if (parts.size() < 3) return false;
    option = {parts[1].toString().toStdString(), parts[2].toString().toStdString()};
    return true;
}

}  // namespace

std::string ToScript(const QVariant& value) {
    // A JSON document holds a list or an object but no bare value, so the value goes into a list
    // of one and the brackets come off again: [5] becomes 5.
    QByteArray text = QJsonDocument(QJsonArray{QJsonValue::fromVariant(value)}).toJson(QJsonDocument::Compact);
    text = text.sliced(1, text.size() - 2);
    // In JSON this sign occurs only inside texts, where the escape means the same; no text can
    // then end a script element early.
    return text.replace('<', "\\u003c").toStdString();
}

bool CHtmlHelper::Attach(IWebPage& page) {
    QFile file(":/workorder/dom.js");
    if (!file.open(QIODevice::ReadOnly) || !page.Run(QString::fromUtf8(file.readAll())).toBool()) return false;
    // Kept only after the script has run, so a failed Attach doesn't make this page the current
    // one.
    m_page = &page;
    QVariantMap texts;
    for (const auto& [english, text] : InstalledTranslation().byText)
        texts[QString::fromStdString(english)] = QString::fromStdString(text);
    if (!texts.isEmpty()) Run("dv.translate(" + ToScript(texts) + ")");
    return true;
}

QVariant CHtmlHelper::Run(const std::string& script) const { return m_page ? m_page->Run(Text(script)) : QVariant(); }

// For setIndex with fldUserList and 2 the script is dv.setIndex.apply(null, ["fldUserList",2]),
// which spreads the list over the parameters. The value comes back inside a list: an empty list
// means failure, while a list with an empty text is a success. The operation goes in unescaped, so
// it must be a plain function name.
std::optional<QVariant> CHtmlHelper::Call(const char* operation, const QVariantList& arguments) const {
    const QVariantList answer =
        Run("dv." + std::string(operation) + ".apply(null, " + ToScript(arguments) + ")").toList();
    return answer.isEmpty() ? std::nullopt : std::optional(answer.front());
}

// A failure leaves the text as it was, so a caller's default survives.
bool CHtmlHelper::GetText(const char* operation, const QVariantList& arguments, std::string& text) const {
    const auto answer = Call(operation, arguments);
    if (answer) text = answer->toString().toStdString();
    return answer.has_value();
}

bool CHtmlHelper::SetInputValue(const std::string& name, const std::string& text) const {
    return Call("setText", {Text(name), false, Text(text)}).has_value();
}
bool CHtmlHelper::GetTextAreaValue(const std::string& name, std::string& text) const {
    return GetText("getText", {Text(name), true}, text);
}
bool CHtmlHelper::SetTextAreaValue(const std::string& name, const std::string& text) const {
    return Call("setText", {Text(name), true, Text(text)}).has_value();
}

bool CHtmlHelper::GetChecked(const std::string& name, bool& checked) const {
    const auto answer = Call("getChecked", {Text(name)});
    if (answer) checked = answer->toBool();
    return answer.has_value();
}
bool CHtmlHelper::SetChecked(const std::string& name, bool checked) const {
    return Call("setChecked", {Text(name), checked}).has_value();
}

bool CHtmlHelper::SetSelectedIndex(const std::string& name, int index) const {
    return Call("setIndex", {Text(name), index}).has_value();
}
bool CHtmlHelper::SelectByValue(const std::string& name, const std::string& value) const {
    return Call("selectBy", {Text(name), "value", Text(value)}).has_value();
}
bool CHtmlHelper::SelectByText(const std::string& name, const std::string& text) const {
    return Call("selectBy", {Text(name), "textContent", Text(text)}).has_value();
}

bool CHtmlHelper::GetSelectedOption(const std::string& name, int& index, HtmlOption& option) const {
    const auto answer = Call("getSelected", {Text(name)});
    return answer && TakeOption(*answer, index, option);
}
bool CHtmlHelper::GetOptionAt(const std::string& name, int index, HtmlOption& option) const {
    const auto answer = Call("getOption", {Text(name), index});
    return answer && TakeOption(*answer, index, option);
}
// Unlike GetText and GetChecked this changes its result on failure too, to -1.
bool CHtmlHelper::GetOptionCount(const std::string& name, int& count) const {
    const auto answer = Call("getCount", {Text(name)});
    count = answer ? answer->toInt() : -1;
    return answer.has_value();
}
std::vector<HtmlOption> CHtmlHelper::GetOptions(const std::string& name) const {
    std::vector<HtmlOption> options;
    int index = 0;
    for (const QVariant& answer : Call("getOptions", {Text(name)}).value_or(QVariant()).toList())
        TakeOption(answer, index, options.emplace_back());
    return options;
}

bool CHtmlHelper::AddOptions(const std::string& name, const std::vector<HtmlOption>& options) const {
    QVariantList list;
    // The inner QVariant keeps each option a list of its own; append would otherwise add its three
    // parts one by one.
    for (const HtmlOption& option : options)
        list.append(QVariant(QVariantList{Text(option.value), Text(option.text), option.disabled}));
    return Call("addOptions", {Text(name), QVariant(list)}).has_value();
}
bool CHtmlHelper::AddOption(const std::string& name, const std::string& value, const std::string& text) const {
    return AddOptions(name, {{value, text}});
}
bool CHtmlHelper::RemoveOption(const std::string& name, int index) const {
    return Call("removeOption", {Text(name), index}).has_value();
}

// The text is taken as markup, and the escape in ToScript is undone when the script runs, so
// callers have to escape plain text themselves.
bool CHtmlHelper::SetInnerHTML(const std::string& name, const std::string& html) const {
    return Call("setHtml", {Text(name), Text(html)}).has_value();
}
// Scripts that arrive through SetInnerHTML aren't started by the browser on their own.
bool CHtmlHelper::RunScripts(const std::string& name) const { return Call("runScripts", {Text(name)}).has_value(); }
bool CHtmlHelper::Focus(const std::string& name) const { return Call("focus", {Text(name)}).has_value(); }
bool CHtmlHelper::SetVisible(const std::string& name, bool visible) const {
    return Call("setVisible", {Text(name), visible}).has_value();
}
bool CHtmlHelper::GetAttribute(const std::string& name, const std::string& attribute, std::string& text) const {
    return GetText("getAttribute", {Text(name), Text(attribute)}, text);
}
bool CHtmlHelper::SetAttribute(const std::string& name, const std::string& attribute, const std::string& text) const {
    return Call("setAttribute", {Text(name), Text(attribute), Text(text)}).has_value();
}
