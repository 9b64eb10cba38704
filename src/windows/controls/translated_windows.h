#pragma once

/// From now on every window shows its labels, buttons, menus and titles in the installed second language, found by
/// their English texts. What the operator or a file says stays.
void TranslateWindows();
