#include "core/finished_files.h"
#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "core/window_messages.h"
#include "dispatch/job_archive_dispatcher.h"
#include "dispatch/print_order.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/busy_work.h"
#include "windows/controls/command_ids.h"
#include "windows/controls/file_choosers.h"
#include "windows/editor/job_file_commands.h"
#include "windows/editor/plot_list_view.h"
#include "windows/editor/quick_work_order.h"
#include "windows/editor/sending.h"

namespace {

void ArchiveJob(CPlotListView& view, const CommandCall&) {
    if (!FollowChangedDrawings(view, true)) return;
    CJobDef job = view.Model().CopyJob(true);
    std::string path = SafeComponent(NameOfJob(view, *job.settings));
    int filter = -1;
    if (!ShowSaveFileDialog("", "Archive Job/Drive", &view, path, filter, CSettingsManager().GetJobPath())) return;
    const bool named = SameNoCase(GetFilePart(path, FilePart::Extension), "zip");
    WriteField(job.settings->jobName, GetFilePart(path, named ? FilePart::BareName : FilePart::Name));

    SendToChoice archive;
    archive.options.destinationKind = kDispatchArchive;
    archive.options.outputFolder = GetFilePart(path, FilePart::Folder);
    const auto item = MakeDispatchItem(job, archive, Delivery::AsTheJobSays);
    CJobArchiveDispatcher dispatcher(*item);
    dispatcher.m_bZip = AskOperator(kBoxYesNo | kBoxQuestion, LoadResString(172)) == kAnswerYes;
    // The dialog asked about the name as it was typed.
    const std::string zip =
        JoinPath({archive.options.outputFolder, SafeComponent(ReadField(job.settings->jobName))}) + ".zip";
    if (dispatcher.m_bZip && zip != path && !MayReplaceFile(zip)) return;

    bool done = false;
    BusyWork(view).Run([&] { done = dispatcher.Dispatch(); });
    if (done)
        AskOperator(kBoxOk | kBoxInformation, Format(LoadResString(173).c_str(), archive.options.outputFolder.c_str()));
    else AskOperator(kBoxOk | kBoxError, Format(LoadResString(174).c_str(), dispatcher.GetMessage().c_str()));
}

template <DispatchKind Kind>
void SendTo(CPlotListView& view, const CommandCall&) {
    if (AreDrawingsReady(view)) SendJob(view, Kind);
}

void SendAsLastTime(CPlotListView& view, const CommandCall&) {
    if (!AreDrawingsReady(view)) return;
    const int last = CSettingsManager().GetLastDestType();
    if (last == kQuickWorkOrderDestination) return QuickWorkOrder(view);
    SendJob(view, last >= kDispatchPrint && last <= kDispatchFtp ? last : int{kDispatchPrint});
}

const EditorCommand kCommands[] = {
    {kCmdPrintButton, SendAsLastTime, HasRows},
    {kCmdSendToPrinter, SendTo<kDispatchPrint>, HasRows},
    {kCmdSendToQueue, SendTo<kDispatchQueue>, HasRows},
    {kCmdSendToThirdPartyQueue, SendTo<kDispatchKestrinFolder>, HasRows},
    {kCmdArchiveJob, ArchiveJob, HasRows},
    {kCmdSendToFtp, SendTo<kDispatchFtp>, HasRows},
    {kCmdSendToFile, SendTo<kDispatchToFile>, HasRows},
};

intptr_t SetSource(CPlotListView& view, WindowMessage& message) {
    if (const auto* source = message.Value<JobSource>()) view.Source() = *source;
    return 0;
}

const EditorMessage kMessages[] = {{WM_JOB_SOURCE, SetSource}};

}  // namespace

CommandGroup SendCommands() { return {kCommands, kMessages}; }
