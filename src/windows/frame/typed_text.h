#pragma once

/// Takes what stands in an open field of a list or pane, as a click elsewhere does: menus, shortcuts and the close
/// buttons of windows leave the field open. False when it was refused: the operator is at the field again.
bool TakeTypedText();
