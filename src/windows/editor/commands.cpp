#include "windows/editor/commands.h"

#include <vector>

#include "windows/editor/plot_list_view.h"

std::span<const CommandGroup> EditorCommands() {
    static const std::vector<CommandGroup> groups = {
        RowCommands(),         ArrangeCommands(), JobFileCommands(), AddFileCommands(),  PropertyCommands(),
        SheetLayoutCommands(), SendCommands(),    ScanCommands(),    WorkOrderCommands()};
    return groups;
}

const EditorCommand* FindEditorCommand(int id) {
    for (const CommandGroup& group : EditorCommands())
        for (const EditorCommand& command : group.commands)
            if (id >= command.first && id <= command.last) return &command;
    return nullptr;
}

const EditorMessage* FindEditorMessage(int number) {
    for (const CommandGroup& group : EditorCommands())
        for (const EditorMessage& message : group.messages)
            if (number == message.number) return &message;
    return nullptr;
}

Status HasRows(const CPlotListView& view) {
    return view.Model().RowCount() > 0 ? Status() : Error{"The job has no drawings yet"};
}
Status HasSelection(const CPlotListView& view) {
    return view.Model().HasSelection() ? Status() : Error{"Choose a drawing first"};
}
Status HasCommandRows(const CPlotListView& view) {
    return view.Model().IsWholeJob() ? HasRows(view) : HasSelection(view);
}
