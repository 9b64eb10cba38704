#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

class ServiceLog;

/// Numbers with their values in the order in which clients know them: by groups of 16 numbers, of which every 17th lie
/// together, and there the newest number first.
template <class Value>
class NumberTable {
public:
    Value* Find(int number) {
        for (auto& [known, value] : m_groups[Group(number)])
            if (known == number) return &value;
        return nullptr;
    }
    void Set(int number, Value value) {
        if (Value* old = Find(number)) *old = std::move(value);
        else m_groups[Group(number)].insert(m_groups[Group(number)].begin(), {number, std::move(value)});
    }
    template <class Visit>
    void ForEach(Visit visit) const {
        for (const auto& group : m_groups)
            for (const auto& [number, value] : group) visit(number, value);
    }

private:
    static size_t Group(int number) { return (static_cast<uint32_t>(number) >> 4) % 17; }
    std::vector<std::pair<int, Value>> m_groups[17];
};

/// The counters of the printing system, from the two databases that its controller keeps. What can't be read is logged
/// and left out.
class SdsMeterReader {
public:
    /// Finds the databases by the service's settings.
    explicit SdsMeterReader(ServiceLog& log);
    std::string BuildMeterXml();

private:
    using Names = NumberTable<std::string>;
    using Values = NumberTable<int>;
    /// Those that hold the part, in small letters.
    void ReadNames(const char* table, const char* numberColumn, const char* part, Names& names);
    void ReadMeterValues(Names& names, Values& values);
    static std::string FormatMeterXml(Names& names, const Values& values);

    ServiceLog& m_log;
    std::string m_logDatabase, m_uiDatabase;
};
