#pragma once

#include <string>

#include "platform/operator.h"

/// A message box that closes itself with the default answer after its time when the station runs unattended; otherwise it
/// waits. Without windows it answers so at once and the log says so. answeredByOperator, when given, tells whether a
/// person answered. From any thread.
int TimedMessageBox(unsigned style, const std::string& text, const std::string& caption, int timeoutMilliseconds,
                    int defaultAnswer = kAnswerOk, bool* answeredByOperator = nullptr);
