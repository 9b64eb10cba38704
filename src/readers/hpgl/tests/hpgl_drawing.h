#pragma once

#include <gtest/gtest.h>

#include <charconv>
#include <cmath>
#include <string>

#include "readers/hpgl/hpgl2_reader.h"

/// A drawing from its text.
struct HpglDrawing : CHPGL2 {
    explicit HpglDrawing(std::string text) { loaded = LoadData(std::move(text), "test.plt", params); }
    loadParamBlk_t params;
    bool loaded = false;
};

inline std::string Number(double value) {
    char digits[32];
    value = std::round(value * 10) / 10 + 0.0;
    return {digits, std::to_chars(digits, digits + sizeof digits, value).ptr};
}

/// What a page holds, as its user sees it: "1: 0,0 10,0; 5,5 6,6" are two lines of pen 1. ~ moves with the pen up, z
/// closes, c stands before the points of a curve. Nodes are separated by " | ". Holds for drawings without scaling and
/// rotation.
inline std::string Describe(const HpglDrawing& drawing, int page = 0) {
    std::string text;
    const _tagPlotPage* const found = drawing.Plot().GetPage(page);
    if (!found) return "no page";
    for (_tagPlotNode* node = found->firstNode; node; node = node->next) {
        if (node != found->firstNode) text += " | ";
        if (const PlotLineTypeNode* type = AsLineType(node)) {
            text += "type " + std::to_string(type->definition.lineType) + ":";
            for (size_t i = 0; i < static_cast<size_t>(type->definition.count); ++i)
                text += " " + Number(type->definition.segments[i]);
        }
        if (const PlotTextNode* label = AsText(node)) text += "'" + std::string(label->text) + "'";
        const PlotPathNode* path = AsPath(node);
        if (!path) continue;
        if (path->operation == kPlotFill) text += "fill ";
        text += std::to_string(path->attributes->pen) + ":";
        bool start = true;
        PathWalker walker(path->Path());
        for (PathStep step; walker.Next(step);) {
            if (step.command == PathCommand::EndFigure || step.command == PathCommand::CloseFigure) {
                if (step.command == PathCommand::CloseFigure) text += " z";
                text += ";";
                start = true;
                continue;
            }
            text += step.command == PathCommand::MoveTo && !start ? " ~"
                    : step.command == PathCommand::Bezier         ? " c"
                                                                  : " ";
            start = false;
            // The page is turned by a quarter.
            for (uint32_t i = 0; i < step.points; ++i)
                text += (i ? " " : "") + Number(step.Point(i).y) + "," + Number(step.Point(i).x);
        }
        if (text.back() == ';') text.pop_back();
    }
    return text;
}
