#pragma once

#include <string>

#include "records/work_order.h"

/// A work-order file (".dwo"): an INI file with the section "DVWorkOrder" and one section "Section.%d" per set.
class CDVWorkOrder {
public:
    explicit CDVWorkOrder(const std::string& path) : m_path(path) {}
    virtual ~CDVWorkOrder() = default;

    /// Stores Fields, SectionCount and Sections; false when the file can't be written.
    bool Write(const _tagWorkOrderData& order);
    /// Fills Fields and SectionCount and appends the sets. Texts that are missing read as "ERROR". False when there is
    /// no such file, the record is then as it was.
    bool Read(_tagWorkOrderData& order);

private:
    std::string m_path;
};
