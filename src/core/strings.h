#pragma once

#include <cstddef>
#include <string>

#include "platform/result.h"

struct ProgramText {
    int id;
    const char* text;
};
extern const ProgramText kProgramTexts[];
extern const size_t kProgramTextCount;

/// The text with this number in the language of the user interface; empty when there is none. From any thread.
std::string LoadResString(int id);
/// The same from the program's own table whatever the language.
std::string LoadProgramString(int id);

/// Takes the texts of "DravikCHS.txt" in the site folder, else beside the program, when the user's system speaks
/// Chinese (PRC). To be called first in the start-up, before any other thread. Without the file the program's own texts
/// stay; false then.
bool LoadLanguageTable();
/// Lines "number<tab>text" and "English text<tab>text" in UTF-8, with \n, \t and \\ in the texts; "#" begins a comment.
/// A text whose placeholders differ from the program's own is left out, so that the program's own is shown.
Status LoadLanguageTableFrom(const std::string& path);
