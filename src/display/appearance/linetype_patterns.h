#pragma once

#include <span>
#include <vector>

#include "display/appearance/display_parameters.h"
#include "display/appearance/linetype_glyphs.h"

// Lays linetypes along straight segments. A pattern is a list of signed lengths, or of elements that may be
// texts and shapes. Where it can't be laid the segment is one piece.

struct LinetypeSegment {
  KyGePoint2d start, end;
};
inline bool hasNoLength(const LinetypeSegment& s) { return s.start.x == s.end.x && s.start.y == s.end.y; }
using LinetypeSegments = std::vector<LinetypeSegment>;
// One open run of points.
using StrokeRun = std::vector<KyGePoint2d>;
using StrokeRuns = std::vector<StrokeRun>;

using LinetypeDashes = std::span<const double>;
using LinetypeElements = std::span<const LinetypePatternElement>;

// Both kinds of pattern, for code that takes either.
inline double lengthOf(double dash) { return dash; }
inline double lengthOf(const LinetypePatternElement& element) { return element.length; }
inline const LinetypePatternElement* embedded(double) { return nullptr; }
inline const LinetypePatternElement* embedded(const LinetypePatternElement& element) {
  return element.isEmbedded() ? &element : nullptr;
}
inline bool isSpacer(double) { return false; }
inline bool isSpacer(const LinetypePatternElement& element) {
  return element.shapeNumber == LinetypePatternElement::kSpacerShapeNumber;
}
template <class Element>
double patternLength(std::span<const Element> pattern) {
  double sum = 0;
  for (const Element& element : pattern) sum += std::abs(lengthOf(element));
  return sum;
}

// How far a path has got in its pattern.
struct LinetypeState {
  uint32_t index = 0;
  double offset = 0;
};

// For a pattern that runs on from segment to segment. `drawPartial` shows the piece that reaches the end even
// if it is a gap. Lengths are multiplied by `scale`. Texts and shapes stand where `transform` takes them, and
// only where the rest of the path has room: `atEnd` says that there is no rest, `remaining` how long it is,
// if positive. They append, and answer whether there is any piece.
bool applyLinetypeToLine(const KyGePoint2d& start, const KyGePoint2d& end, LinetypeElements elements,
                         LinetypeSegments& pieces, StrokeRuns& strokes, LinetypeState& state,
                         bool drawPartial, const KyGeMatrix2d* transform, bool atEnd, double scale,
                         double remaining);
bool applyLinetypeDashesToLine(const KyGePoint2d& start, const KyGePoint2d& end, LinetypeDashes dashes,
                               LinetypeSegments& pieces, LinetypeState& state, bool drawPartial,
                               double scale);
// With a list for them, the earlier pieces of a gap are kept, and shown when `drawPartial` shows its last.
bool applyLinetypeDashArrayToLine(const KyGePoint2d& start, const KyGePoint2d& end, LinetypeDashes dashes,
                                  LinetypeSegments& pieces, LinetypeState& state, bool drawPartial,
                                  LinetypeSegments* pendingGap);

// For a pattern that begins anew. `endMarks` adds a short piece where the segment begins or ends with a gap.
bool applyLinetypeToSegmentPath(const KyGePoint2d& start, const KyGePoint2d& end, LinetypeElements elements,
                                LinetypeSegments& pieces, StrokeRuns& strokes, bool endMarks,
                                const KyGeMatrix2d* transform, double scale);
bool applyLinetypeDashesToSegmentPath(const KyGePoint2d& start, const KyGePoint2d& end, LinetypeDashes dashes,
                                      LinetypeSegments& pieces, bool endMarks, double scale);

// The strokes of an element's text or shape at a point of a line with this direction.
StrokeRuns strokeLinetypeShapeOrText(const KyGePoint2d& insertion, const LinetypePatternElement& element,
                                     double rotation, double widthFactor, const KyGeVector2d& direction);
// The same from given glyphs, at `size` units for one of the font's own; `perFontHeight` divides that by the
// height of each glyph's font.
StrokeRuns strokeGlyphs(std::span<const QvLinetypeGlyph> glyphs, KyGePoint2d pen, const KyGeVector2d& offset,
                        double size, bool perFontHeight, double rotation, double widthFactor,
                        const KyGeVector2d& direction);
// Appends those of one element, as long as the build has room for them.
void placeLinetypeElement(const LinetypePatternElement& element, const KyGePoint2d& at,
                          const KyGeVector2d& direction, StrokeRuns& strokes);
