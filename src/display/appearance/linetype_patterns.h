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

// What is asked of an element of a pattern. Both kinds of element answer, so that one template lays them.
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

// Lay a pattern that runs on from segment to segment: it begins where `state` says, and `state` is moved on.
// Lengths of the pattern are multiplied by `scale`. `drawPartial` shows the piece that reaches the end of the
// segment even if it is a gap. The pieces are appended, and the answer is whether the list holds any.
//
// Texts and shapes stand where `transform` takes them, which may be null, and only where the rest of the path
// has room: `atEnd` says that this is its last segment, `remaining` how long the path still is, if positive.
bool applyLinetypeToLine(const KyGePoint2d& start, const KyGePoint2d& end, LinetypeElements elements,
                         LinetypeSegments& pieces, StrokeRuns& strokes, LinetypeState& state,
                         bool drawPartial, const KyGeMatrix2d* transform, bool atEnd, double scale,
                         double remaining);
bool applyLinetypeDashesToLine(const KyGePoint2d& start, const KyGePoint2d& end, LinetypeDashes dashes,
                               LinetypeSegments& pieces, LinetypeState& state, bool drawPartial,
                               double scale);
// A gap may reach over several segments. Where `pendingGap` isn't null it keeps the pieces of such a gap, and
// they are all shown when `drawPartial` shows the last.
bool applyLinetypeDashArrayToLine(const KyGePoint2d& start, const KyGePoint2d& end, LinetypeDashes dashes,
                                  LinetypeSegments& pieces, LinetypeState& state, bool drawPartial,
                                  LinetypeSegments* pendingGap);

// Lay a pattern that begins anew with this segment. `endMarks` adds a short piece where the segment begins or
// ends with a gap.
bool applyLinetypeToSegmentPath(const KyGePoint2d& start, const KyGePoint2d& end, LinetypeElements elements,
                                LinetypeSegments& pieces, StrokeRuns& strokes, bool endMarks,
                                const KyGeMatrix2d* transform, double scale);
bool applyLinetypeDashesToSegmentPath(const KyGePoint2d& start, const KyGePoint2d& end, LinetypeDashes dashes,
                                      LinetypeSegments& pieces, bool endMarks, double scale);

// The strokes of an element's text or shape at a point of a line with this direction.
StrokeRuns strokeLinetypeShapeOrText(const KyGePoint2d& insertion, const LinetypePatternElement& element,
                                     double rotation, double widthFactor, const KyGeVector2d& direction);
// The strokes of glyphs that are set one after the other from `pen` on. One unit of the font becomes `size`
// units, or with `perFontHeight` its whole height does.
StrokeRuns strokeGlyphs(std::span<const QvLinetypeGlyph> glyphs, KyGePoint2d pen, const KyGeVector2d& offset,
                        double size, bool perFontHeight, double rotation, double widthFactor,
                        const KyGeVector2d& direction);
// Appends the strokes of an element's text or shape, as long as the display has room for them.
void placeLinetypeElement(const LinetypePatternElement& element, const KyGePoint2d& at,
                          const KyGeVector2d& direction, StrokeRuns& strokes);
