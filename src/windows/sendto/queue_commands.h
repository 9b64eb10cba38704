#pragma once

#include <string>

class QWidget;
struct FrameParts;

/// "Create New Queue" and "Configure Queue" of the main window.
void AddQueuesSendto(FrameParts& parts);

/// Lets the operator pick a queue file; empty when he cancelled.
std::string ChooseQueueFile(QWidget* owner);
