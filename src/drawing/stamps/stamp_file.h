#pragma once

#include <utility>

#include "drawing/stamps/stamp_state.h"
#include "platform/result.h"

/// Stamp files, ".psf". Labels of the earlier system, ".lbl", are read too.
class CPersistStampState {
public:
    /// The size of the text block before it is turned, inches; set it before Write.
    float m_fStampWidth = 0, m_fStampHeight = 0;

    /// Width and height of the block as the stamp turns it.
    std::pair<float, float> TurnedSize(const CStampState& state) const;

    /// The state stays as it was when the file can't be read.
    Status Read(const std::string& path, CStampState& state);
    Status Write(const std::string& path, const CStampState& state) const;
};
