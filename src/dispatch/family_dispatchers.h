#pragma once

#include "dispatch/dispatcher.h"

// One dispatcher for each printer family, and those of the targets that are no printer: in network_dispatchers.cpp,
// ftp_dispatchers.cpp and kestrin_dispatcher.cpp. The others answer "... is not available".

#define DISPATCHER(name)                \
    class name : public IDispatcher {   \
    public:                             \
        using IDispatcher::IDispatcher; \
        Status Check() override;        \
        bool Dispatch() override;       \
    }
DISPATCHER(CGenericDispatcher);
DISPATCHER(COCEDispatcher);
DISPATCHER(CKIPDispatcher);
DISPATCHER(CXEROXDispatcher);
DISPATCHER(CHPDispatcher);
DISPATCHER(CSSLDispatcher);
DISPATCHER(CXEROXFujiDispatcher);
DISPATCHER(CCanonIPFDispatcher);
DISPATCHER(CHPDJDispatcher);
DISPATCHER(CCADGDispatcher);
DISPATCHER(CHPPageWideDispatcher);
DISPATCHER(CKestrinJobDispatcher);
DISPATCHER(CFTPJobDispatcher);
#undef DISPATCHER
