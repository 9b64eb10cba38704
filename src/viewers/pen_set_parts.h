#pragma once

struct FrameParts;

/// The pen-set editor.
void AddPenSets(FrameParts& parts);
