#pragma once

#include <vector>

#include "text/fonts/characters.h"
#include "text/layout/fragment.h"

// The format codes of multiline text. Each handler is called after its letter, reads its argument and
// changes the current properties. Those that answer a character give the one that ended them, which is used
// up. Malformed arguments give 0 or nothing.
namespace QvMText {

using ParagraphList = std::vector<TextIndent>;

void pushFragment(FragmentList& fragments, const TextProps& current);
// Ends the pending text, if there is one, before the last character read.
void closeFragment(TextIterator& reader, FragmentList& fragments, TextProps& current);

// Each of these handlers adds a fragment without text that marks a tab or a break.
void handleTab(TextIterator& reader, FragmentList& fragments, TextProps& current);
void handleLineFeed(TextIterator& reader, FragmentList& fragments, TextProps& current);
void handleColumnBreak(TextIterator& reader, FragmentList& fragments, TextProps& current,
                       ParagraphList& paragraphs);
void handleParagraph(TextIterator& reader, FragmentList& fragments, TextProps& current,
                     ParagraphList& paragraphs);

uint16_t handleAlignment(TextIterator& reader, TextProps& current);
// A name without an extension is a shape font with `upperCase`, else a typeface.
uint16_t handleFont(TextIterator& reader, TextProps& current, bool upperCase);
void handleHeight(TextIterator& reader, TextProps& current);
void handleWidthFactor(TextIterator& reader, TextProps& current);
uint16_t handleParagraphProps(MTextIterator& reader, FragmentList& fragments, TextProps& current,
                              TextIndent& paragraph);
uint16_t handleStack(TextIterator& reader, FragmentList& fragments, TextProps& current);
// Answers the character to go on with.
uint16_t skipNumberCode(TextIterator& reader);

// Whole numbers saturate; others count as 0 unless they are finite.
int32_t readCodeInt(TextIterator& reader);
double readCodeReal(TextIterator& reader);
// A number, perhaps with an "x" after it, and the ";" that ends it.
QvString readCodeValueText(TextIterator& reader);
double readCodeNumber(TextIterator& reader);

// What "%%" and this letter stand for; 0 for nothing.
char16_t percentSymbol(char16_t letter, const QvFont& font);

}  // namespace QvMText
