#pragma once

#include <functional>
#include <optional>

#include "render/view/sheet_commands.h"

class QMenu;
class QPoint;
class QWidget;

/// The menu of the embedded viewer, or that of the thumbnails, which are chosen in it too. Disabled: only "Select All"
/// works.
void ShowSheetMenu(QWidget* owner, const QPoint& position, bool thumbnails, bool enabled,
                   std::function<void(int command)> run);

/// The sides that "Margins" and "Borders" ask for; nothing after Cancel. A sheet, when it is given, presets and limits
/// them.
std::optional<SheetRect> AskSides(int command, const CImageCommandState* sheet, QWidget* parent);
