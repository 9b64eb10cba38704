#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

/// Does work that can't be broken off, such as a question to a server, on another thread. When it takes longer, a
/// window says so, and nothing else can be done. False when the operator did not want to wait any more: the work then
/// ends unseen, so it may use only what it owns. UI thread.
bool AwaitWork(const std::string& text, std::function<void()> work);

/// The same for work with an answer; nothing when it was not waited for.
template <class Ask>
auto AwaitAnswer(const std::string& text, Ask ask) -> std::optional<decltype(ask())> {
    const auto answer = std::make_shared<std::optional<decltype(ask())>>();
    if (!AwaitWork(text, [answer, ask = std::move(ask)]() mutable { answer->emplace(ask()); })) return std::nullopt;
    return std::move(*answer);
}
