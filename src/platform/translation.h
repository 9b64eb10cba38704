#pragma once

#include <map>
#include <string>
#include <string_view>

/// The texts of a second language: by their numbers, and those without one by their English text (see PlainText).
struct Translation {
    std::map<int, std::string> byNumber;
    std::map<std::string, std::string> byText;
};

/// Installed once at start, before any other thread; an empty one takes it away again.
void InstallTranslation(Translation translation);
const Translation& InstalledTranslation();

/// Null when no translation is installed or it lacks the text.
const std::string* FindTranslation(int id);

/// The text of a control without what isn't said: the mark of its letter, its keys ("&Save\tCtrl+S"), blanks around it.
std::string PlainText(std::string_view text);
/// The control's text in the second language, with its letter and keys; as it is when the translation lacks it.
std::string Translated(std::string_view text);
