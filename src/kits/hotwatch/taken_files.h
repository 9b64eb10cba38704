#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>

#include "platform/result.h"

/// The files of a hot folder that were taken, each with a note of whoever took it, in a file beside them: it outlives
/// the program and is shared by stations. Names are relative to the folder. One object for one thread; several objects
/// and processes may use the same file.
class TakenFiles {
public:
    using Notes = std::map<std::string, std::string>;  // name -> note, which may be empty
    /// Name -> its new note, or nothing to forget it: the next file of that name is another.
    using Changes = std::map<std::string, std::optional<std::string>>;

    explicit TakenFiles(std::string file) : m_file(std::move(file)) {}

    const std::string& File() const { return m_file; }
    bool Exists() const;
    /// As it is now on the disk. While the folder is away, what was known holds.
    const Notes& Read();
    /// From the question to the answer nobody else changes anything. All of the answer is on the disk afterwards or,
    /// after a failure, nothing of it.
    Status Change(const std::function<Changes(const Notes&)>& decide);
    Status Change(const Changes& changes);

private:
    void Take(const std::string& bytes);
    Status Append(const Changes& changes);

    const std::string m_file;
    Notes m_notes;
    uint64_t m_end = 0;  // of the entries that were read; behind it may lie one that was cut off
    std::string m_head;  // how the file begins: tells whether it was written anew
};
