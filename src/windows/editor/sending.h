#pragma once

#include <memory>
#include <string>

class CDispatchInfo;
class CPlotListView;
struct SendToChoice;
struct _tagJobSettings;

/// Shows the "Send Job to" sheet on this kind of destination (DispatchKind) and sends the job where the operator
/// chooses.
void SendJob(CPlotListView& view, int kind);

/// The job is to be delivered as when it was opened, however it was sent since.
void ForgetSending(CPlotListView& view);

/// Its own, or its number, or the title of its window.
std::string NameOfJob(CPlotListView& view, const _tagJobSettings& settings);

/// The enabled files of the job on their way to the chosen destination. The job keeps how it is delivered.
std::unique_ptr<CDispatchInfo> BuildDispatchItem(CPlotListView& view, const SendToChoice& choice);

/// Copies the item into its queue, or gives it to the dispatcher under the status window. Without showResult only a
/// failure is told at the end.
void PostDispatchItem(CPlotListView& view, std::unique_ptr<CDispatchInfo> item, bool showResult = true);
