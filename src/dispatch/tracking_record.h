#pragma once

#include <string>

#include "dispatch/dispatch_info.h"

/// Describes one dispatch to the tracking clients, in XML.
class CDispatchToXML {
public:
    explicit CDispatchToXML(const CDispatchInfo& item) : m_item(item) {}
    virtual ~CDispatchToXML() = default;
    bool Build(std::string& text) const;

private:
    const CDispatchInfo& m_item;
};
