#include "readers/hpgl/labels.h"

#include "readers/hpgl/instructions.h"

namespace {

/// Texts aren't drawn yet; their bytes must not be taken for instructions.
void SkipText(HpglContext& context, HpglArguments) {
    (void)context.input.ReadLabelText(context.labels.terminator, context.labels.wide);
}

constexpr HpglInstruction kInstructions[] = {
    {"BL", "", 0, SkipText},
    {"LB", "", 0, SkipText},
};

}  // namespace

std::span<const HpglInstruction> LabelInstructions() { return kInstructions; }

void DrawSymbolAtPen(HpglContext&) {}
