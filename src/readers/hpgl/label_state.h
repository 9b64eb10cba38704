#pragma once

#include "readers/hpgl/geometry.h"

/// What labels remember between instructions.
struct HpglLabelState {
    uint8_t terminator = 3;       // ETX
    bool wide = false;            // texts in pairs of bytes
    bool symbolMode = false;
    HpglPoint savedPen;           // where a carriage return leads; user units
};
