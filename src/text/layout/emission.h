#pragma once

#include <vector>

#include "text/layout/line.h"

// Turns lines into the fragments that a layout hands out. `centered` and `right` say which point of a line
// lies at the pen; in vertical text they mean its middle and its lower end.
namespace QvMText {

using FragmentOutput = std::vector<MTextFragmentData>;

// The pen goes down by the paragraph's height; in vertical text it goes to the right instead.
void emitParagraph(MTextParagraph& paragraph, GePoint3d& pen, bool centered, bool right, double width,
                   FragmentOutput& out);
void emitVerticalParagraph(MTextParagraph& paragraph, GePoint3d& pen, bool middle, bool bottom, double width,
                           FragmentOutput& out);
// A paragraph's own alignment replaces that of the text, and moves the pen within the width.
void alignParagraph(const TextIndent& paragraph, double width, double& penX, bool& centered, bool& right);

void emitLine(MTextLine& line, GePoint3d& pen, bool centered, bool right, bool isFirstLine,
              const TextIndent& paragraph, FragmentOutput& out, double width);
void emitSegment(MTextWord& segment, const GePoint3d& pen, FragmentOutput& out, bool startsParagraph,
                 bool isLastSegment);
// Emits a segment word by word, or letter by letter for kDistributed, with `extra` in each gap. The pen goes
// to the segment's end.
void emitJustifiedSegment(MTextWord& segment, GePoint3d& pen, FragmentOutput& out, bool startsParagraph,
                          bool isLastSegment, double extra, TextIndent::Alignment alignment);
// Answers how many characters a line has after its last tab. `spaces` gets the number of spaces among them,
// and `tabIndex` the index of the segment after the tab, 0 without one. Blanks at the end of the line don't
// count.
unsigned countJustifyGaps(const MTextLine& line, unsigned& spaces, size_t& tabIndex);

}  // namespace QvMText
