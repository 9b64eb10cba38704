#pragma once

#include "windows/orderbridge/orderbridge.h"

/// What the library keeps while it is in use.
class CRVManager {
public:
    explicit CRVManager(_tagDVRVLibInitInfo settings) : m_InitInfo(std::move(settings)) {}
    const _tagDVRVLibInitInfo& Settings() const { return m_InitInfo; }
    /// The last failure of ReadOrder; a success doesn't clear it.
    const std::string& LastError() const { return m_strLastError; }
    /// What was read before a failure stays in the order.
    bool ReadOrder(_tagRaveloOrderInfo& order, const std::string& orderId);

private:
    bool Fail(const char* text, const std::string& cause);

    const _tagDVRVLibInitInfo m_InitInfo;
    std::string m_strLastError;
};
