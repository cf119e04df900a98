/*
 * Cuts straight segments into the dashes of a linetype and strokes the texts and shapes that stand
 * in it. The apply functions each make a temporary `Laying` for one segment: `runOn` continues a
 * pattern through the caller's `LinetypeState`, while `beginAnew` starts it afresh. Pieces go to
 * the caller's list, and embedded elements go through `placeLinetypeElement` to the stroke runs. A
 * segment that `canLay` refuses is drawn whole. The display's budget of dashes is asked there, and
 * charged when the `Laying` is destroyed.
 */
#include "display/appearance/linetype_patterns.h"

#include <optional>

#include "display/appearance/build_limits.h"

namespace {

constexpr uint32_t kMostElements = 3000;  // along one segment

// A segment, measured from its start. Lengths of the pattern count `scale` times.
template <class Element>
class Laying {
 public:
  Laying(const KyGePoint2d& start, const KyGePoint2d& end, std::span<const Element> pattern, double scale,
         LinetypeSegments& pieces, StrokeRuns* strokes = nullptr, const KyGeMatrix2d* transform = nullptr)
      : start_(start),
        end_(end),
        length_(start.distanceTo(end)),
        along_((end - start) / length_),
        pattern_(pattern),
        scale_(scale),
        pieces_(pieces),
        piecesBefore_(pieces.size()),
        strokes_(strokes),
        transform_(transform) {}
  ~Laying() { addDashCount(pieces_.size() - piecesBefore_); }

  // Works in distances from the segment's start. With the pattern 3, -1 and a segment of 5, a
  // fresh state gives the pieces 0 to 3 and 4 to 5, and is left at index 0 with offset 1, from
  // where the next segment goes on.
  bool runOn(LinetypeState& state, bool drawPartial, LinetypeSegments* pendingGap = nullptr,
             bool atEnd = false, double remaining = 0) {
    pendingGap_ = pendingGap;
    if (!canLay(patternLength(pattern_))) {
      state = {};
      return addRest(0);
    }
    if (state.index >= pattern_.size()) state = {};
    size_t i = state.index;
    // Where the current element ends on this segment: one of length 5 with 2 already used ends at
    // 3.
    double from = stepOf(i) - state.offset;
    const bool staysInElement = !(from < length_);
    if (staysInElement) {
      addLastPiece(i, 0, drawPartial);
      // The whole segment lies inside this element, so the index stays and just the offset grows.
      state.offset += length_;
    } else if (isDash(i)) {
      add(0, from);
    }
    if (isEmbedded(i) && hasRoomAfter(i, remaining) && stepAfter(i) - state.offset < length_) place(i, 0);
    if (staysInElement) return !pieces_.empty();

    // This fresh state stands if the loop below runs out of its count. The rest is then one piece,
    // and the next segment starts the pattern anew.
    state = {};
    for (uint32_t count = 0; count < kMostElements; ++count) {
      i = following(i);
      const double to = from + stepOf(i);
      if (to >= length_) {
        addLastPiece(i, from, drawPartial);
        state = {static_cast<uint32_t>(i), length_ - from};
        return !pieces_.empty();
      }
      if (isDash(i)) add(from, to);
      // On the last segment the room is what is left of the segment itself; before that it is what
      // is left of the path.
      if (isEmbedded(i) && (atEnd ? from + stepAfter(i) < length_ : hasRoomAfter(i, remaining)))
        place(i, from);
      from = to;
    }
    return addRest(from);
  }

  bool beginAnew(bool endMarks, double wholePattern) {
    // `canLay` goes first, as it makes sure that there is a first element to read.
    if (!canLay(wholePattern) || !(std::abs(lengthOf(pattern_[0])) < length_)) return addRest(0);
    const double mark = std::min(length_, wholePattern) / 100;
    double from = 0, lastPieceFrom = 0;
    size_t i = 0;
    // Stops at the element that would reach the end of the segment, which is drawn after the loop.
    for (uint32_t count = 0; from + stepOf(i) < length_; ++count, i = following(i)) {
      if (count > kMostElements) return addRest(from);
      const double to = from + stepOf(i);
      if (isDash(i)) add(from, to);
      if (count == 0 && endMarks && !isDash(i)) add(isGap(i) ? to - mark : from, to);
      lastPieceFrom = to;
      if (isEmbedded(i) && to + stepOf(following(i)) < length_) {
        place(i, from);
      } else if (isEmbedded(i) && i > 0 && isGap(i - 1)) {
        lastPieceFrom = from - stepOf(i - 1);  // no room for the text, so no gap for it either
      }
      from = to;
    }
    // A final dash starts at `lastPieceFrom`, which lies before `from` if the gap of a left-out
    // text has to be covered too.
    if (endMarks || isDash(i)) addRest(isGap(i) ? length_ - mark : lastPieceFrom);
    // A segment that got no piece is drawn whole, so the answer is true on every path.
    return pieces_.size() > piecesBefore_ || addRest(0);
  }

 private:
  bool canLay(double wholePattern) const {
    constexpr double kShortest = 0.0001;
    const KyGeVector2d side = end_ - start_;
    // Refuses what would give no sensible division or too many pieces: a pattern of one element, a
    // tiny segment, a pattern of almost no length, or one that fits in more than 3000 times.
    return pattern_.size() >= 2 && std::max(std::abs(side.x), std::abs(side.y)) >= kShortest &&
           wholePattern > 1e-10 && length_ / wholePattern <= kMostElements &&
           std::isfinite(wholePattern * scale_) && canAddDashes();
  }

  size_t following(size_t i) const { return i + 1 < pattern_.size() ? i + 1 : 0; }
  bool isDash(size_t i) const { return lengthOf(pattern_[i]) > 0; }
  bool isGap(size_t i) const { return lengthOf(pattern_[i]) < 0; }
  bool isEmbedded(size_t i) const { return embedded(pattern_[i]) != nullptr; }
  double stepOf(size_t i) const { return std::abs(lengthOf(pattern_[i])) * scale_; }
  // Doesn't wrap round as `following` does: after the last element it is 0, so a text there needs
  // no further room.
  double stepAfter(size_t i) const { return i + 1 < pattern_.size() ? stepOf(i + 1) : 0; }
  // Measured along the axis on which the segment goes farther.
  bool hasRoomAfter(size_t i, double remaining) const {
    // With nothing positive in `remaining` there is no limit. At 45 degrees a step of 4 counts as
    // about 2.83.
    return remaining <= 0 || stepAfter(i) * std::max(std::abs(along_.x), std::abs(along_.y)) < remaining;
  }
  // From the full length on it is `end_` itself, so that the last piece meets the next segment
  // without a rounding error.
  KyGePoint2d at(double distance) const { return distance < length_ ? start_ + along_ * distance : end_; }

  void add(const LinetypeSegment& piece) {
    pieces_.push_back(piece);
    // A shown piece ends the hidden gap, so what was kept of it is no longer wanted.
    if (pendingGap_) pendingGap_->clear();
  }
  void add(double from, double to) { add({at(from), at(to)}); }
  bool addRest(double from) {
    // `start_` is taken as it is, because `along_` can't be used where the segment has no length.
    add({from == 0 ? start_ : at(from), end_});
    return true;
  }
  void addLastPiece(size_t i, double from, bool drawPartial) {
    if (isDash(i) || drawPartial) {
      // Must come before `addRest`, which empties the kept gap by way of `add`.
      if (!isDash(i) && pendingGap_) pieces_.insert(pieces_.end(), pendingGap_->begin(), pendingGap_->end());
      addRest(from);
    } else if (pendingGap_) {
      pendingGap_->push_back({at(from), end_});
    }
  }
  void place(size_t i, double distance) {
    const KyGeMatrix2d& matrix = transform_ ? *transform_ : KyGeMatrix2d::kIdentity;
    placeLinetypeElement(*embedded(pattern_[i]), matrix * at(distance), matrix * (end_ - start_), *strokes_);
  }

  const KyGePoint2d start_, end_;
  // Has to be declared before `along_`, whose initializer divides by it.
  const double length_;
  const KyGeVector2d along_;
  const std::span<const Element> pattern_;
  const double scale_;
  LinetypeSegments& pieces_;
  const size_t piecesBefore_;
  // Null for plain dashes. `place` isn't reached then, since a number is never embedded.
  StrokeRuns* const strokes_;
  const KyGeMatrix2d* const transform_;
  LinetypeSegments* pendingGap_ = nullptr;
};

}  // namespace

bool applyLinetypeToLine(const KyGePoint2d& start, const KyGePoint2d& end, LinetypeElements elements,
                         LinetypeSegments& pieces, StrokeRuns& strokes, LinetypeState& state,
                         bool drawPartial, const KyGeMatrix2d* transform, bool atEnd, double scale,
                         double remaining) {
  return Laying(start, end, elements, scale, pieces, &strokes, transform)
      .runOn(state, drawPartial, nullptr, atEnd, remaining);
}

bool applyLinetypeDashesToLine(const KyGePoint2d& start, const KyGePoint2d& end, LinetypeDashes dashes,
                               LinetypeSegments& pieces, LinetypeState& state, bool drawPartial,
                               double scale) {
  return Laying(start, end, dashes, scale, pieces).runOn(state, drawPartial);
}

bool applyLinetypeDashArrayToLine(const KyGePoint2d& start, const KyGePoint2d& end, LinetypeDashes dashes,
                                  LinetypeSegments& pieces, LinetypeState& state, bool drawPartial,
                                  LinetypeSegments* pendingGap) {
  return Laying(start, end, dashes, 1, pieces).runOn(state, drawPartial, pendingGap);
}

bool applyLinetypeToSegmentPath(const KyGePoint2d& start, const KyGePoint2d& end, LinetypeElements elements,
                                LinetypeSegments& pieces, StrokeRuns& strokes, bool endMarks,
                                const KyGeMatrix2d* transform, double scale) {
  return Laying(start, end, elements, scale, pieces, &strokes, transform)
      .beginAnew(endMarks, patternLength(elements));
}

bool applyLinetypeDashesToSegmentPath(const KyGePoint2d& start, const KyGePoint2d& end, LinetypeDashes dashes,
                                      LinetypeSegments& pieces, bool endMarks, double scale) {
  return Laying(start, end, dashes, scale, pieces).beginAnew(endMarks, patternLength(dashes) * scale);
}

StrokeRuns strokeGlyphs(std::span<const QvLinetypeGlyph> glyphs, KyGePoint2d pen, const KyGeVector2d& offset,
                        double size, bool perFontHeight, double rotation, double widthFactor,
                        const KyGeVector2d& direction) {
  const KyGeVector2d along = direction.normal(), turned(std::cos(rotation), std::sin(rotation));
  // The offset is measured along the line and square to it, not along the turned glyphs.
  pen += along * offset.x + along.perpVector() * offset.y;
  StrokeRuns runs;
  bool isUnderlined = false, isOverlined = false;
  for (const QvLinetypeGlyph& glyph : glyphs) {
    // A toggle glyph switches its line on or off for the glyphs after it. It has no strokes drawn
    // and doesn't move the pen.
    isUnderlined ^= glyph.kind == QvLinetypeGlyph::kToggleUnderline;
    isOverlined ^= glyph.kind == QvLinetypeGlyph::kToggleOverline;
    if (glyph.kind != QvLinetypeGlyph::kStrokes || (perFontHeight && !(glyph.fontHeight > 0))) continue;
    // A size of 10 with a font height of 20 makes a font unit 0.5 long, so an advance of 12 moves
    // the pen by 6 at width factor 1.
    const double height = perFontHeight ? size / glyph.fontHeight : size, width = height * widthFactor;
    const KyGeMatrix2d matrix =
        KyGeMatrix2d().setCoordSystem(pen, turned * width, turned.perpVector() * height);
    const auto add = [&](StrokeRun run) {
      for (KyGePoint2d& point : run) point.transformBy(matrix);
      // Runs of fewer than two points are dropped, which `placeLinetypeElement` relies on when it
      // subtracts one from the size.
      if (run.size() >= 2) runs.push_back(std::move(run));
    };
    for (const StrokeRun& stroke : glyph.strokes) add(stroke);
    if (isUnderlined) add({{0, -0.2 * glyph.fontHeight}, {glyph.advance, -0.2 * glyph.fontHeight}});
    if (isOverlined) add({{0, 1.2 * glyph.fontHeight}, {glyph.advance, 1.2 * glyph.fontHeight}});
    // The pen follows the direction of the line, whatever the rotation of the glyphs.
    pen += along * (width * glyph.advance);
  }
  return runs;
}

StrokeRuns strokeLinetypeShapeOrText(const KyGePoint2d& insertion, const LinetypePatternElement& element,
                                     double rotation, double widthFactor, const KyGeVector2d& direction) {
  const bool isText = !element.text.empty();
  if (!isText && element.shapeNumber == 0) return {};
  const auto isSimplex = [&] {
    const QvStringA file = foldDrawingText(linetypeFontFileName(element.font));
    return file == "SIMPLEX.SHX" || file == "SIMPLEX";
  };
  // A scale of 2 gives 1 for a shape, 5.8 for a text in this one font and 2 for other texts. For a
  // text that is the height of the font, for a shape the length of one font unit.
  const double size = element.scale * (!isText ? 0.5 : isSimplex() ? 2.9 : 1);
  return strokeGlyphs(linetypeGlyphs(element.text, element.shapeNumber, element.font, element.bigFont),
                      insertion, element.offset, size, isText, rotation, widthFactor, direction);
}

void placeLinetypeElement(const LinetypePatternElement& element, const KyGePoint2d& at,
                          const KyGeVector2d& direction, StrokeRuns& strokes) {
  // Asked before the glyphs are fetched, so a full display costs no font work. Within the budget,
  // one element counts as one graph unit however many strokes it has.
  if (!canAddGraphUnit() || !canAddDashes()) return;
  countGraphUnit();
  // A relative element turns with the line: 0.1 on a line at angle 0.5 gives 0.6. Otherwise the
  // angle of the line plays no part.
  const double rotation = element.rotation + (element.isRelative ? direction.angle() : 0);
  for (StrokeRun& run : strokeLinetypeShapeOrText(at, element, rotation, 1, direction)) {
    addDashCount(run.size() - 1);  // a text can be long
    strokes.push_back(std::move(run));
  }
}
