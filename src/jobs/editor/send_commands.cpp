/*
 * Tables the commands that print or send a job, without handlers; all entries carry HasRows except
 * the one from kCmdPrint to kCmdPrintPreview.
 */
#include "app/controls/command_ids.h"
#include "jobs/editor/plot_list_view.h"

namespace {

const EditorCommand kCommands[] = {
    {kCmdPrintButton, nullptr, HasRows},  // to the default destination
    {kCmdSendToPrinter, nullptr, HasRows},
    {kCmdSendToQueue, nullptr, HasRows},
    {kCmdSendToThirdPartyQueue, nullptr, HasRows},
    {kCmdArchiveJob, nullptr, HasRows},
    {kCmdSendToFtp, nullptr, HasRows},
    {kCmdSendToFile, nullptr, HasRows},
    {kCmdPrint, kCmdPrintPreview, nullptr},
};

}  // namespace

CommandGroup SendCommands() { return {kCommands}; }
