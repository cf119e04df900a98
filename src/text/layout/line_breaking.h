#pragma once

#include <vector>

#include "text/layout/format_codes.h"
#include "text/layout/line.h"

// From fragments to words, and from words to lines. The context is handed to every measurement.
namespace QvMText {

// Measures the fragments. There is at least one paragraph afterwards, and each has at least one line.
void buildParagraphs(void* context, const MTextRendererData& data, FragmentList& fragments,
                     const ParagraphList& properties, std::vector<MTextParagraph>& paragraphs);

// Fills each line with as many words as fit. Pieces of words that are split are added to `fragments`.
void breakLines(MTextParagraph& paragraph, std::vector<MTextWord>& words, const MTextRendererData& data,
                FragmentList& fragments, void* context);
// Without tab stops and indentations.
void breakVerticalLines(MTextParagraph& paragraph, std::vector<MTextWord>& words,
                        const MTextRendererData& data, FragmentList& fragments, void* context);

// Gives the paragraph as many full lines of the word's characters as there are; answers the rest, measured.
MTextWord splitWord(const MTextWord& word, MTextParagraph& paragraph, double availableWidth,
                    FragmentList& fragments, void* context);

}  // namespace QvMText
