#pragma once

#include "text/layout/format_codes.h"

namespace QvMText {

// Cuts the reader's contents into fragments: words with their trailing spaces, single East Asian characters,
// stacks, and markers for the breaks. There is always a last one, if only an empty one. `properties` begins
// with those of the whole text; each open brace adds a copy. Every paragraph gets an entry in `paragraphs`.
void parseFragments(MTextIterator& reader, FragmentList& fragments, std::deque<TextProps>& properties,
                    ParagraphList& paragraphs);

}  // namespace QvMText
