#include "windows/sendto/queue_commands.h"

#include "core/operator.h"
#include "core/settings.h"
#include "core/shared_file.h"
#include "core/strings.h"
#include "jobs/job_paths.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/queue_library.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/frame_parts.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/sendto/history_combo.h"
#include "windows/sendto/queue_wizard.h"

namespace {

constexpr int kTextCreated = 131, kTextNotCreated = 132, kTextSelectFile = 133, kTextNotRead = 134;

void TellFailure(int text) {
    AskOperator(kBoxOk | kBoxError, Format(LoadResString(text).c_str(), GetLastQueueError().c_str()));
}

void CreateNewQueue() {
    CQueueWizManager wizard(MainFrame()->Services());
    if (!wizard.RunWizard(MainFrame()->Window())) return;
    if (!CreateQueue(wizard.Queue())) return TellFailure(kTextNotCreated);
    CHistoryWideCombo queues(kQueueHistory);  // from now on its list proposes the queue
    queues.Choose(QueueFile(wizard.Queue()));
    queues.Remember();
    AskOperator(kBoxOk | kBoxInformation, LoadResString(kTextCreated));
}

void ConfigureQueue() {
    const std::string file = ChooseQueueFile(MainFrame()->Window());
    if (file.empty()) return;
    SharedFile shared;
    shared.Remember(file);
    CQueueInfo queue;
    const bool isRead = GetQueueInfo(file, queue) != 0;
    if (!isRead) {
        TellFailure(kTextNotRead);
        // A damaged file is written anew; one that lies elsewhere belongs to no queue.
        const std::string name = GetFilePart(file, FilePart::BareName), folder = FolderOfFile(file);
        if (GetFilePart(folder, FilePart::Name) != name) return;
        queue.SetQueueName(name);
        queue.SetQueuePath(FolderOfFile(folder));
    }
    if (!VerifyQueuePassword(queue, MainFrame()->Window())) return;
    const CQueueInfo before = queue;
    if (!CQueueWizManager(MainFrame()->Services(), &queue).RunWizard(MainFrame()->Window())) return;
    if ((isRead && queue == before) || !shared.MayReplace(file)) return;
    if (!ModifyQueue(queue)) AskOperator(kBoxOk | kBoxError, GetLastQueueError());
}

}  // namespace

std::string ChooseQueueFile(QWidget* owner) {
    std::vector<std::string> files;
    ShowOpenFilesDialog("Dravik Queue File (*.dvq) |*.dvq;||", LoadResString(kTextSelectFile), owner, files,
                        CSettingsManager().GetDefaultQPath(), false, true);
    return files.empty() ? "" : files[0];
}

void AddQueuesSendto(FrameParts& parts) {
    parts.commands[kCmdFileNewQueue] = parts.commands[kCmdCreateQueue] = {CreateNewQueue, nullptr};
    parts.commands[kCmdConfigureQueue] = {ConfigureQueue, nullptr};
}
