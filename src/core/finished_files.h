#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/result.h"

/// Gives the finished files of one job their names in a folder that an operator chose. Others use such a folder, too: a
/// file that is there already is replaced only when the operator agrees, and where nobody can be asked the new file
/// takes the next free name. Files that only the program reads don't belong there but into a work folder.
class FinishedFiles {
public:
    explicit FinishedFiles(std::string caption = "Dravik") : m_caption(std::move(caption)) {}

    /// Moves a file that is written completely to `target`, or to a free name beside it, and gives its new path. A
    /// failure without a text means that the operator cancelled, to keep the file that is at `target`.
    Result<std::string> Place(const std::string& finished, const std::string& target);

    /// As Place, for a file whose contents mention its own name. `make` writes the file for the given name and returns
    /// where it lies; it is called again when another station has taken that name meanwhile.
    Result<std::string> PlaceNamed(const std::string& target,
                                   const std::function<Result<std::string>(const std::string& name)>& make);

    /// As Place, but never asks and never replaces. With SameFile an existing file with the same bytes is taken in
    /// place of the new one, so that a file that is made again and again doesn't pile up under numbered names.
    enum class SameBytes { AnotherFile, SameFile };
    static Result<std::string> PlaceBeside(const std::string& finished, const std::string& target,
                                           SameBytes same = SameBytes::AnotherFile);

private:
    enum class Answer { FreeName, Replace, Stop };
    Answer Ask(const std::string& target);

    const std::string m_caption;
    bool m_replacesAll = false;
};

/// For files that are written straight to their final place; call it before writing the first one. Asks one question
/// about all that exist already. The names are relative to `folder`, or whole paths when `folder` is empty. False: the
/// existing files must stay; that is also the answer where nobody can be asked.
bool MayReplaceFiles(const std::string& folder, std::vector<std::string> names, const std::string& caption = "Dravik");
bool MayReplaceFile(const std::string& path);

/// "plan_2.pdf" for "plan.pdf".
std::string NumberedPath(const std::string& path, int number);
