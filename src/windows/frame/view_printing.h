#pragma once

#include "windows/controls/documents.h"

class QPrinter;

/// Prints the pages of a view that were chosen for the printer. The failure names the page; those before it are
/// printed.
Status PrintView(IDocumentView& view, QPrinter& printer);
/// The print dialog, then the pages.
void PrintWithDialog(IDocumentView& view, QPrinter& printer, QWidget* owner);
void ShowPrintPreview(IDocumentView& view, QPrinter& printer, QWidget* owner);
void ShowPrintSetup(QPrinter& printer, QWidget* owner);
