#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/result.h"

/// Gives the finished files of one job their names in a folder that an operator chose. Others use such a folder, too: a
/// file that is there goes only when he agrees, and where nobody can be asked the new one takes the next free name.
/// What only the program reads doesn't belong there but into a work folder.
class FinishedFiles {
public:
    explicit FinishedFiles(std::string caption = "Dravik") : m_caption(std::move(caption)) {}

    /// The finished file, which the disk has already, moves to the target. The answer is the path that it has then. A
    /// failure without a text: the operator wants the file that is there to stay.
    Result<std::string> Place(const std::string& finished, const std::string& target);

    /// For a file that holds its own name: `make` gives the path of one that was made for the name.
    Result<std::string> PlaceNamed(const std::string& target,
                                   const std::function<Result<std::string>(const std::string& name)>& make);

    /// As Place, without a question. What is made again and again doesn't pile up when a file with the same bytes
    /// counts as this one.
    enum class SameBytes { AnotherFile, SameFile };
    static Result<std::string> PlaceBeside(const std::string& finished, const std::string& target,
                                           SameBytes same = SameBytes::AnotherFile);

private:
    enum class Answer { FreeName, Replace, Stop };
    Answer Ask(const std::string& target);

    const std::string m_caption;
    bool m_replacesAll = false;
};

/// For files that are written where they belong, before the first one is: asks once about those that are there already.
/// The names lie below the folder, or are whole paths without one. False: they stay, also where nobody can be asked.
bool MayReplaceFiles(const std::string& folder, std::vector<std::string> names, const std::string& caption = "Dravik");
bool MayReplaceFile(const std::string& path);

/// "plan_2.pdf" for "plan.pdf".
std::string NumberedPath(const std::string& path, int number);
