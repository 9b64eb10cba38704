/*
 * Saves an empty pen table to the path given as the only argument, making its folder first, and
 * reports success as exit code.
 */
#include <cstdlib>
#include <filesystem>

#include "drawing/pen_set.h"

/// Writes the pen set that new installations have.
int main(int count, char** arguments) {
    if (count != 2) return EXIT_FAILURE;
    std::error_code failed;
    std::filesystem::create_directories(std::filesystem::path(arguments[1]).parent_path(), failed);
    _tagStructPenSet penSet;
    return SavePenTable(arguments[1], CreateEmptyPenTable(penSet)) == 0 ? EXIT_SUCCESS : EXIT_FAILURE;
}
