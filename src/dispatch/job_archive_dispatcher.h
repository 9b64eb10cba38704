#pragma once

#include "dispatch/dispatcher.h"

/// Archives a job into a new folder of the item's destination, or into a zip file there. On the UI thread, never posted.
class CJobArchiveDispatcher : public IDispatcher {
public:
    using IDispatcher::IDispatcher;
    bool Dispatch() override;

    bool m_bZip = false;
};
