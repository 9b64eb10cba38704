#pragma once

#include <span>

#include "windows/controls/command_ids.h"

/// One line of a menu or one button of a toolbar.
struct MenuEntry {
    int id = 0;                         // the command; 0 is a separator
    const char* text = nullptr;         // null: the string table's text of the command
    const char* icon = nullptr;
    std::span<const MenuEntry> items = {};  // of a sub-menu
};

/// The menus of the menu bar, left to right.
extern const std::span<const MenuEntry> kMenuBar;

struct ToolbarEntry {
    MenuEntry button;
    std::span<const MenuEntry> menu = {};  // drops down beside the button
};
struct ToolbarTable {
    CommandBar id;
    int nameId;  // of the string table
    std::span<const ToolbarEntry> buttons;
};
extern const std::span<const ToolbarTable> kToolbars;

/// What to open for a command of the viewers or the print monitor; empty for others.
const char* WindowOfCommand(int command);

/// Sub-menus that are filled when they are opened.
enum FilledMenu { kMenuRecentJobs = -1, kMenuRecentPensets = -2, kMenuWindow = -3, kMenuSendTo = -4 };

/// A key and the commands that it may mean: the first one that is enabled runs.
struct KeyEntry {
    const char* key;
    int commands[2];
};
extern const std::span<const KeyEntry> kKeys;
