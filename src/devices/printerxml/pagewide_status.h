#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

/// Readers of what HP PageWide XL printers tell in XML.
namespace CHPPageWideXLStatus {

template <class Entry>
class CTypeCollection {
public:
    int Count() const { return static_cast<int>(m_entries.size()); }
    const Entry& Get(int index) const { return m_entries.at(static_cast<size_t>(index)); }
    void Set(std::vector<Entry> entries) { m_entries = std::move(entries); }

private:
    std::vector<Entry> m_entries;
};

/// The texts of a record's elements in the order of the document, those without text too.
class CTextRecord {
public:
    CTextRecord() = default;
    explicit CTextRecord(std::vector<std::string> texts) : m_texts(std::move(texts)) {}
    /// From 1; empty where there is none.
    const std::string& Text(size_t number) const;

private:
    std::vector<std::string> m_texts;
};

// XMLDeserialize is false for what is no XML document; the old content then stays.

/// What lies in an input tray or on a roll.
struct CMediaEntry {
    std::string MediaState, MediaType, MediaKey, Width, Unit;
};
class CMediaStatus {
public:
    bool XMLDeserialize(std::string_view xml);
    CTypeCollection<CMediaEntry> m_media;
};

/// Text 1 is the overall status ("OK"), text 2 the state ("ready").
class CPrinterStatus {
public:
    bool XMLDeserialize(std::string_view xml);
    CTextRecord m_status;
};

/// Each job is a record of its own.
class CJobsAccountingStatus {
public:
    bool XMLDeserialize(std::string_view xml);
    CTypeCollection<CTextRecord> m_jobs;
};

}  // namespace CHPPageWideXLStatus
