#pragma once

/// To be called right after the application object is made, in every program: numbers and dates of the
/// C library then never follow the user's locale, and its reasons for failures are in the language of the program's own
/// texts.
void AfterApplicationMade();
