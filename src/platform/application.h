#pragma once

/// To be called right after the application object is made, in every program: numbers and dates of the
/// C library then never follow the user's locale, and its reasons for failures are in the language of the program's own
/// texts. Stored texts of old stations are read by the code page of the system's language.
void AfterApplicationMade();

/// Before the application object of a program with windows: without a screen it says so and ends with exit code 1,
/// in place of an abort.
void BeforeWindows();

/// Whether the only argument is "-h" or "--help"; the usage has been printed then.
bool HelpWasAsked(int argc, char** argv, const char* usage);
