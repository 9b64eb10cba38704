#pragma once

#include <memory>
#include <string>

#include "platform/operator.h"

/// A message box that closes itself with the default answer after its time when the station runs unattended; otherwise
/// it waits. Without windows it answers so at once and the log says so. answeredByOperator, when given, tells whether a
/// person answered. From any thread.
int TimedMessageBox(unsigned style, const std::string& text, const std::string& caption, int timeoutMilliseconds,
                    int defaultAnswer = kAnswerOk, bool* answeredByOperator = nullptr);

/// The same without a time-out.
int AskOperator(unsigned style, const std::string& text, const std::string& caption = "Dravik");

/// The place of the chosen one; nothing when the operator cancelled. Without windows it is the one given.
std::optional<int> AskChoice(const std::string& prompt, const std::vector<std::string>& choices, int chosen);

/// Never null; without windows nobody sees it.
std::unique_ptr<Progress> BeginProgress(const std::string& text, int range);
