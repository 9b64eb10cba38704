#pragma once

#include <span>
#include <string>

#include "core/sheet_sizes.h"
#include "platform/messages.h"
#include "platform/result.h"

class CPlotListView;

/// A chosen command. Entries of lists carry their value; their number alone doesn't tell it.
struct CommandCall {
    int id = 0;
    SheetInfoPtr sheet = {};  // of the sheet-size entries
    std::string path = {};    // of the pen sets and fold presets
};

/// One command, or a range of them, of the job editor.
struct EditorCommand {
    using Run = void (*)(CPlotListView& view, const CommandCall& call);
    /// A failure, which is what the tip of the disabled command says.
    using Check = Status (*)(const CPlotListView& view);
    using State = bool (*)(const CPlotListView& view);
    constexpr EditorCommand(int id, Run run, Check ready = nullptr, State checked = nullptr)
        : EditorCommand(id, id, run, ready, checked) {}
    constexpr EditorCommand(int first, int last, Run run, Check ready = nullptr, State checked = nullptr)
        : first(first), last(last), run(run), ready(ready), checked(checked) {}

    int first, last;
    Run run;        // null: not built yet, the command is shown disabled
    Check ready;    // null: always
    State checked;  // null: never
};

/// A numbered message to the job editor's window.
struct EditorMessage {
    int number;
    intptr_t (*run)(CPlotListView& view, WindowMessage& message);
};

struct CommandGroup {
    std::span<const EditorCommand> commands;
    std::span<const EditorMessage> messages = {};
};

// One group for each source file of commands.
CommandGroup RowCommands();         // row_commands.cpp: delete, enable, select, rename, view, folder
CommandGroup ArrangeCommands();     // arrange_commands.cpp: move, sort, format, overlays, thumbnails, error report
CommandGroup JobFileCommands();     // job_file_commands.cpp: open, save, merge, import
CommandGroup AddFileCommands();     // add_file_commands.cpp: files, folders, listings, overlays, pages
CommandGroup PropertyCommands();    // property_commands.cpp: the values of the columns, apply down and all
CommandGroup SheetLayoutCommands(); // sheet_layout_commands.cpp: double up, nest, panel, trim
CommandGroup SendCommands();        // send_commands.cpp: printer, queue, FTP, archive, print
CommandGroup ScanCommands();        // scan_commands.cpp
CommandGroup WorkOrderCommands();   // work_order_commands.cpp

std::span<const CommandGroup> EditorCommands();

/// Null when no group has it.
const EditorCommand* FindEditorCommand(int id);
const EditorMessage* FindEditorMessage(int number);

// Usual conditions of commands.
Status HasRows(const CPlotListView& view);
Status HasSelection(const CPlotListView& view);
/// For commands on JobModel::CommandRows.
Status HasCommandRows(const CPlotListView& view);
