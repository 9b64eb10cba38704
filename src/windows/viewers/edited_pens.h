#pragma once

#include <string>
#include <vector>

class ZAzarListIterator;

// Pens that were edited in the viewers of a job and not saved: they are seen and don't print.

/// Them all, for the question whether to save the job. Empty without any.
std::string ListEditedPens(const ZAzarListIterator& job);
/// False when the operator cancelled or one can't be saved.
bool SaveEditedPens(ZAzarListIterator& job);
/// Before the job is sent or saved: asks, and saves them when told so. False after Cancel or a failed save.
bool KeepEditedPens(ZAzarListIterator& job);

/// Whether to save these pens; kAnswerNo without any.
int AskAboutPens(const std::vector<std::string>& pens, bool mayCancel);
