#include "platform/notice.h"

#include <algorithm>
#include <utility>

#include "platform/log_file.h"
#include "platform/operator.h"

namespace {
thread_local Notices* t_notices = nullptr;
}

void Notice(const std::string& text) {
    TraceLog("Notice: %s", text.c_str());
    if (t_notices)
        t_notices->Add(text);
    else
        ShowProgramNotice(text);
}

void Notice(const Status& status) {
    if (!status) Notice(status.Failure().text);
}

void Notices::Add(const std::string& text) {
    std::lock_guard lock(m_mutex);
    if (std::ranges::find(m_texts, text) == m_texts.end()) m_texts.push_back(text);
}

std::vector<std::string> Notices::Take() {
    std::lock_guard lock(m_mutex);
    return std::exchange(m_texts, {});
}

NoticesTo::NoticesTo(Notices* notices) : m_before(std::exchange(t_notices, notices)) {}
NoticesTo::~NoticesTo() { t_notices = m_before; }
Notices* NoticesTo::Current() { return t_notices; }
