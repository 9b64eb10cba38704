#include "jobs/editor/plot_list_view.h"

namespace {

const EditorCommand kCommands[] = {
    {25000, 25010, nullptr},  // copies
    {25069, 25078, nullptr},  // zoom
    {25400, 25403, nullptr},  // media
    {25474, 25487, nullptr},  // pen set
    {25488, 25521, nullptr},  // fold preset
    {25530, 25535, nullptr},  // colour
    {25619, 25631, nullptr},  // alignment
    {25640, 25648, nullptr},  // rotation
    {25650, 25651, nullptr},  // Print Portrait, Print Landscape
    {25700, 25800, nullptr},  // sheet sizes; CommandCall::sheet tells which
    {25804, 25810, nullptr},  // paper size
    {20037, 20037, nullptr},  // Borders
    {25900, 26000, nullptr},  // Fit to, by CommandCall::sheet
    {26001, 26100, nullptr},  // Fit to Roll, by CommandCall::sheet
    {30010, 30010, nullptr},  // Apply Down
    {30011, 30011, nullptr},  // Apply All
};

}  // namespace

CommandGroup PropertyCommands() { return {kCommands}; }
