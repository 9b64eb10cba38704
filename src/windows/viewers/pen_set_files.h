#pragma once

#include <string>

class QWidget;
struct _tagStructPenSet;

/// False, and the operator has been told, when it is no pen set.
bool ReadPenSet(const std::string& path, _tagStructPenSet& penSet);

/// Asks for a pen file to open, beginning in the folder of the pen sets; empty when the operator cancelled.
std::string ChoosePenSet(QWidget* owner);

/// How a name to save under is asked for.
struct PenSetNaming {
    int title;  // a text of the string table
    const char* filter;
    std::string proposed = {};
};
/// Only ".ppn" files are written. Without a path, and when another kind of file has it, the operator is asked; what is
/// there already is replaced only when he says so. Empty when he cancelled.
std::string ChoosePathToSave(std::string path, const PenSetNaming& naming, QWidget* owner);

/// Where pens that were edited for one drawing are to be saved: its pen set, or a new one that is asked for in place of
/// that which came with the program, which all jobs have, and of one that this login can't write. Empty when the
/// operator cancelled.
std::string ChoosePathForDrawing(std::string path, const std::string& drawing, QWidget* owner);

/// Tells the operator when it fails.
bool WritePenSet(const std::string& path, const _tagStructPenSet& penSet);
