#pragma once

#include <cstdint>
#include <string>

/// The roots of the settings store. Each is one text file; the machine's lies in the site folder, the others with the
/// user. Nothing is cached beyond the file's last state: what another process writes is seen at the next call. A write
/// holds the file's lock, reads again when the file changed, and replaces it whole. Every call may come from any
/// thread.
enum class RegistryRoot { ClassesRoot, CurrentUser, LocalMachine, Users };

enum RegistryType : uint32_t { kRegNone = 0, kRegString = 1, kRegExpandString = 2, kRegBinary = 3, kRegDword = 4 };

/// One key of the store, named by a path below its root ("Software\Dravik"). Value and key names are compared without
/// regard to case.
class CRegistryKey {
public:
    void Reset();
    bool SetRootKey(RegistryRoot root);
    /// With create, a missing key is made; without, a missing key answers false and the old path stays.
    bool SetKey(const std::string& path, bool create);
    const std::string& KeyPath() const { return m_path; }

    /// Text values only (plain or to be expanded, never expanded here); anything else gives the default. So does a
    /// stored text of more than 10239 bytes.
    std::string ReadString(const std::string& name, const std::string& defaultText) const;
    /// Up to four bytes of any type; the default for a missing or longer value.
    int ReadInt(const std::string& name, int defaultValue) const;
    std::string ReadBinary(const std::string& name) const;
    /// False above 10239 bytes and when the store can't be written; the old value then stays.
    bool WriteString(const std::string& name, const std::string& text);
    bool WriteInt(const std::string& name, int value);
    bool WriteBinary(const std::string& name, const std::string& bytes);
    bool DeleteValue(const std::string& name);
    /// Deletes the sub-key with everything below it.
    bool DeleteSubKey(const std::string& name);
    uint32_t GetValueType(const std::string& name);
    int GetSubKeyCount() const;
    /// 1, or -1 after the last.
    int EnumSubKey(int index, std::string& name) const;
    int GetValueCount() const;
    int EnumValue(int index, std::string& name) const;
    /// 0, 2 (not found) or 5 (access denied) of the last call that records it.
    int LastError() const { return m_lastError; }

private:
    int m_lastError = 0;
    RegistryRoot m_root = RegistryRoot::CurrentUser;
    std::string m_path;
};
