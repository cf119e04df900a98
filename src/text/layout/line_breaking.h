#pragma once

#include <vector>

#include "text/layout/format_codes.h"
#include "text/layout/line.h"

// Joins fragments to words, and fills lines with words. The context is handed to every measurement.
namespace QvMText {

// Measures the fragments. There is at least one paragraph afterwards, and each has at least one line.
void buildParagraphs(void* context, const MTextRendererData& data, FragmentList& fragments,
                     const ParagraphList& properties, std::vector<MTextParagraph>& paragraphs);

// Fills each line with as many words as fit. Pieces of words that are split are added to `fragments`.
void breakLines(MTextParagraph& paragraph, std::vector<MTextWord>& words, const MTextRendererData& data,
                FragmentList& fragments, void* context);
// Fills the lines of vertical text, which has no tab stops and no indentations.
void breakVerticalLines(MTextParagraph& paragraph, std::vector<MTextWord>& words,
                        const MTextRendererData& data, FragmentList& fragments, void* context);

// Splits a word that is wider than a line. The paragraph gets all the full lines. Answers what begins the
// next one, measured.
MTextWord splitWord(const MTextWord& word, MTextParagraph& paragraph, double availableWidth,
                    FragmentList& fragments, void* context);

}  // namespace QvMText
