#pragma once

#include "text/layout/line.h"

// Both give a line its height and the gap below it. `previous` may be null for a first line. With
// `adjustLeading`, which is for once, the line's widths lose the gaps at its two ends.
namespace QvMText {

// By the paragraph's own spacing, if it has one.
void computeLineSpacing(MTextLine& line, bool isFirstLine, const MTextRendererData& data,
                        const MTextLine* previous, const TextIndent& paragraph, bool adjustLeading);
void computeDefaultLineSpacing(MTextLine& line, bool isFirstLine, const MTextRendererData& data,
                               const MTextLine* previous, bool adjustLeading);

}  // namespace QvMText
