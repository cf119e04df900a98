#pragma once

#include "text/layout/line.h"

// How far lines stand apart.
namespace QvMText {

// Gives a line its height and the gap below it: by the spacing of its paragraph, or by that of the text when
// the paragraph has none. `previous` may be null for a first line. `adjustLeading` takes the gaps at both
// ends off the line's widths, so it may be set only once for each line.
void computeLineSpacing(MTextLine& line, bool isFirstLine, const MTextRendererData& data,
                        const MTextLine* previous, const TextIndent& paragraph, bool adjustLeading);
// Gives a line its height and the gap below it by the spacing of the text alone. The arguments are those of
// `computeLineSpacing`.
void computeDefaultLineSpacing(MTextLine& line, bool isFirstLine, const MTextRendererData& data,
                               const MTextLine* previous, bool adjustLeading);

}  // namespace QvMText
