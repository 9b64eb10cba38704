#pragma once

#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "platform/result.h"

/// What went wrong without ending the work: "Penset.ppn is damaged, the default pens are used". It is logged and reaches
/// the operator: with the job that the thread works on, else with the program. Nobody has to close a box for it.
void Notice(const std::string& text);
/// Nothing when all went well.
void Notice(const Status& status);
template <class T>
void Notice(const Result<T>& result) {
    if (!result) Notice(result.Failure().text);
}

/// Gathers what is told for one job. From any thread; each sentence once.
class Notices {
public:
    void Add(const std::string& text);
    std::vector<std::string> Take();

private:
    std::mutex m_mutex;
    std::vector<std::string> m_texts;
};

/// As long as the object lives the notices of this thread, and of those that RunOnThreads gives it, go there; null: to
/// the program.
class NoticesTo {
public:
    explicit NoticesTo(Notices* notices);
    ~NoticesTo();
    NoticesTo(const NoticesTo&) = delete;
    NoticesTo& operator=(const NoticesTo&) = delete;

    static Notices* Current();

private:
    Notices* const m_before;
};
