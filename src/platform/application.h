#pragma once

/// To be called right after the application object is made, in every program: numbers and dates of the
/// C library then never follow the user's locale.
void AfterApplicationMade();
