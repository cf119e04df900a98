/*
 * Turns lines, runs of points, arcs and circles into graph units, with the linetype laid along
 * them where it is coarse enough to show and solid otherwise. The helpers at the top append dashes
 * to `pieces` and texts or shapes to `strokes`, from which the `patterned` methods build
 * containers. Where those methods answer null, the calling operation goes on to the solid form, so
 * null means "draw it solid" and not failure. Patterned containers go through `addContainers`,
 * which widens the box to hold them, while solid ones go through `addInBox` or, for a single line,
 * into the pool.
 */
#include "display/builders/unit_options.h"
#include "display/frames/view_data.h"

// The builders of `GraphUnitOpt` for thin lines, straight and round.

namespace {

constexpr double kFinestPattern = 4096;  // logic units

// Lays a pattern from the end with the smaller x, so that a line looks the same in both directions. The first
// element is always drawn, and a gap at the end is marked by a piece without length. False, with nothing
// added, for a segment too short to show a pattern.
template <class Element>
bool applyPatternToSegment(const GraphUnitOpt& options, const KyGePoint2d& first, const KyGePoint2d& second,
                           std::span<const Element> pattern, LinetypeSegments& pieces, StrokeRuns& strokes,
                           bool marksTrailingGap) {
  // With equal x the order of the arguments stands, so a vertical line starts at `first`.
  const KyGePoint2d &start = second.x < first.x ? second : first, &end = second.x < first.x ? first : second;
  const KyGeVector2d side = end - start;
  // `side.x` can't be negative after the swap, so only y needs `abs`. What passes here also has a
  // length above zero, which the division below relies on.
  if (options.viewData.DlongToLlong(std::max(side.x, std::abs(side.y))) < kFinestPattern) return false;
  const double length = side.length(), whole = patternLength(pattern);
  // Written as a negation so that a NaN fails too. A pattern without length would never advance
  // `from`, and the loop below would not end. Such a segment, one with too many repeats, or one
  // past the limit of dashes becomes a single solid piece, and the answer is still true.
  if (!(whole > 1e-10 && length / whole <= options.unitLimit) || !canAddDashes()) {
    pieces.push_back({start, end});
    return true;
  }
  const size_t before = pieces.size();
  const KyGeVector2d along = side / length;
  double from = 0;
  size_t i = 0;
  // With dashes 5, -3 and a length of 14, the loop lays 0 to 5, skips to 8 and lays 8 to 13. The
  // next gap would end at 16, so the loop stops with `from` at 13 and `i` at the gap, for the code
  // below to finish.
  for (bool isFirst = true; from + std::abs(lengthOf(pattern[i])) < length; isFirst = false) {
    const Element& element = pattern[i];
    const double to = from + std::abs(lengthOf(element));
    if (isFirst || lengthOf(element) > 0) pieces.push_back({start + along * from, start + along * to});
    i = i + 1 < pattern.size() ? i + 1 : 0;
    // `i` has moved on already, so this measures the element after the embedded one. If that is 10
    // long, more than 6 must be left of the segment, or the text or shape is left out.
    if (embedded(element) && length - to > 0.6 * std::abs(lengthOf(pattern[i])))
      placeLinetypeElement(*embedded(element), start + along * from, side, strokes);
    from = to;
  }
  // `pattern[i]` is the element that did not fit whole, or that ends exactly at the end. A dash is
  // cut off at the end, but a text or shape can't be cut and is dropped.
  if (lengthOf(pattern[i]) > 0) {
    if (!embedded(pattern[i])) pieces.push_back({start + along * from, end});
  } else if (!embedded(pattern[i]) && (marksTrailingGap || isSpacer(pattern[i]))) {
    pieces.push_back({end, end});
  }
  // Only what this call added counts towards the limit, as `pieces` may hold earlier segments.
  addDashCount(pieces.size() - before);
  return true;
}

// Lays dashes along a segment. One that is too short for them is one piece.
void applyDashesToSegment(const GraphUnitOpt& options, const KyGePoint2d& first, const KyGePoint2d& second,
                          LinetypeDashes dashes, LinetypeSegments& pieces) {
  // Plain dashes embed nothing, so this stays empty and only satisfies the shared template.
  StrokeRuns none;
  if (!applyPatternToSegment(options, first, second, dashes, pieces, none, true))
    pieces.push_back({first, second});
}

// Dashes along a run of points begin anew at each vertex.
void applyDashesToRun(const GraphUnitOpt& options, std::span<const KyGePoint2d> run, LinetypeDashes dashes,
                      LinetypeSegments& pieces) {
  for (size_t i = 0; i + 1 < run.size(); ++i)
    applyDashesToSegment(options, run[i], run[i + 1], dashes, pieces);
}

// A pattern with texts or shapes begins anew at each vertex too.
void applyPatternToRun(const GraphUnitOpt& options, std::span<const KyGePoint2d> run,
                       LinetypeElements elements, LinetypeSegments& pieces, StrokeRuns& strokes) {
  for (size_t i = 0; i + 1 < run.size(); ++i) {
    if (!applyPatternToSegment(options, run[i], run[i + 1], elements, pieces, strokes, false))
      pieces.push_back({run[i], run[i + 1]});
  }
}

// Dashes that run on are laid in logic coordinates, where no chord of a curve is too short for them.
QvDashBatches applyDashesToRunLocal(const QvViewData& view, std::span<const KyGePoint2d> run,
                                    std::vector<double> dashes) {
  constexpr size_t kBatch = 2560;
  // The dashes were taken by value because they are converted here, to match the points that
  // `logic` yields.
  for (double& dash : dashes) dash = view.DlongToLlong(dash);
  const auto logic = [&](size_t i) { return view.pointInLogic(run[i]); };
  QvDashBatches batches;
  LinetypeSegments pieces;
  // Declared outside the loop so that the pattern goes on across vertices. A fresh state for each
  // segment would start it anew.
  LinetypeState state;
  for (size_t i = 0; i + 1 < run.size(); ++i)
    applyLinetypeDashArrayToLine(logic(i), logic(i + 1), dashes, pieces, state, false, nullptr);
  // The pieces are cut into batches of at most 2560: 6000 of them give 2560, 2560 and 880. No
  // pieces give no batches.
  for (size_t first = 0; first < pieces.size(); first += kBatch)
    batches.segments.emplace_back(pieces.begin() + first,
                                  pieces.begin() + std::min(first + kBatch, pieces.size()));
  return batches;
}

// An arc that ends in a gap shows it; a circle doesn't.
void dashesAlongArc(std::span<const KyGePoint2d> chords, LinetypeDashes dashes, bool isCircle,
                    LinetypeSegments& pieces) {
  LinetypeState state;
  // Shared by all chords, like `state`, so that a gap left open at the end of one chord is still
  // known at the next.
  LinetypeSegments pendingGap;
  for (size_t i = 0; i + 1 < chords.size(); ++i) {
    // The flag is set on the last chord of an open arc only. With 5 points there are 4 chords, and
    // the last has `i` = 3.
    applyLinetypeDashArrayToLine(chords[i], chords[i + 1], dashes, pieces, state,
                                 !isCircle && i + 2 == chords.size(), &pendingGap);
  }
}

// Lays a pattern along the chords of an arc or another curve. `remaining` is 0 for one of unknown length.
void patternAlongArc(std::span<const KyGePoint2d> chords, LinetypeElements elements, double remaining,
                     double chordArc, LinetypeSegments& pieces, StrokeRuns& strokes) {
  LinetypeState state;
  for (size_t i = 0; i + 1 < chords.size(); ++i) {
    const bool isLast = i + 2 == chords.size();
    applyLinetypeToLine(chords[i], chords[i + 1], elements, pieces, strokes, state, isLast, nullptr, isLast,
                        1, remaining);
    // Each chord is told what is left from its own start, so the subtraction comes after the call.
    // Zero stays zero and goes on meaning "unknown".
    if (remaining > 0) remaining -= chordArc;
  }
}

}  // namespace

// The longest gap decides: if even that is too small to see, the line would look solid anyway.
// Once the limit of dashes is used up, further primitives come out solid too.
bool GraphUnitOpt::laysPattern() const {
  return displayParam->hasPattern() &&
         viewData.DlongToLlongDoubleForViewPortLineType(displayParam->longestGap) >= kFinestPattern &&
         canAddDashes();
}

bool GraphUnitOpt::IsLinetypePatternVisible(double length) const {
  return displayParam->hasPattern() &&
         viewData.DlongToLlongDoubleForViewPortLineType(length * displayParam->longestGap) > kFinestPattern;
}

void GraphUnitOpt::AddLine(const KyGePoint3d& start, const KyGePoint3d& end) {
  if (!isVisible() || !isFiniteInPlane(start) || !isFiniteInPlane(end)) return;
  const KyGePoint2d a = start.convertXYPlanar2d(), b = end.convertXYPlanar2d();
  if (laysPattern()) {
    // Null falls through to the solid line below.
    if (QvVBOChain containers = patternedLine(a, b))
      return addContainers(std::move(containers), 0, QvRect::between(a, b));
  }
  // The unit is made before the line goes into the pool, so a refused unit takes no room there. If
  // the pool gives no range, the unit is handed back, and discarding a null one does nothing.
  QvGraphUnit* unit = newGraphUnit(QvRect::between(a, b));
  QvVBO::Range* range = unit ? addPooledLine(start, end, *this) : nullptr;
  if (!range) return discardGraphUnit(unit);
  // `kPooledLine` marks the data as a range in a shared container, not a chain of the unit's own.
  // That is why this doesn't go through `addGraphUnit`.
  SpaceData::setDrawnUnitData(*unit, displayParam->record->layerOn, range,
                              QvGraphUnit::kPooledLine | QvGraphUnit::kFillsBox);
  file(unit);
}

QvVBOChain GraphUnitOpt::patternedLine(const KyGePoint2d& start, const KyGePoint2d& end) {
  LinetypeSegments pieces;
  StrokeRuns strokes;
  // Either `dashes` holds a plain pattern or, if it is empty, `elements` holds one that may embed
  // texts and shapes. The other methods here tell the two apart in the same way.
  if (displayParam->dashes.empty()) {
    applyPatternToSegment(*this, start, end, LinetypeElements(displayParam->elements), pieces, strokes, true);
  } else {
    applyDashesToSegment(*this, start, end, displayParam->dashes, pieces);
  }
  return pieces.empty() ? nullptr : buildLineContainers(pieces, strokes, 0, *this);
}

void GraphUnitOpt::AddLines(std::span<const KyGePoint2d> run, bool restart, bool continuous) {
  // `accepts` comes last because it counts work for points it refuses, which an invisible or
  // single-point run should not cost.
  if (!isVisible() || run.size() < 2 || !accepts(run)) return;
  if (laysPattern()) {
    if (QvVBOChain containers = patternedRun(run, restart, continuous))
      return addContainers(std::move(containers), 0, QvRect::around(run));
  }
  addInBox(buildIndexedLinesContainer(run, 0, *this), QvRect::around(run), QvGraphUnit::kFillsBox);
}

QvVBOChain GraphUnitOpt::patternedRun(std::span<const KyGePoint2d> run, bool restart, bool continuous) {
  const std::vector<double>& dashes = displayParam->dashes;
  // Only plain dashes have this way through logic coordinates. It returns at once because it has
  // batches of its own instead of `pieces`.
  if (!dashes.empty() && continuous)
    return buildLineRunContainer(applyDashesToRunLocal(viewData, run, dashes), 0, *this);
  LinetypeSegments pieces;
  StrokeRuns strokes;
  if (!dashes.empty()) {
    applyDashesToRun(*this, run, dashes, pieces);
  } else if (restart && !continuous) {
    applyPatternToRun(*this, run, displayParam->elements, pieces, strokes);
  } else {
    // Elements that run on are laid as along a curve, with the vertices as its chords. The zeros
    // say that the length is unknown.
    patternAlongArc(run, displayParam->elements, 0, 0, pieces, strokes);
  }
  return pieces.empty() ? nullptr : buildLineContainers(pieces, strokes, 0, *this);
}

void GraphUnitOpt::AddPolylinePoints(std::span<const KyGePoint3d> run) {
  if (!isVisible()) return;
  QvRect box = QvRect::nothing();
  for (const KyGePoint3d& point : run) box.add(point.convertXYPlanar2d());
  addInBox(buildIndexedPolylineContainer(run, *this), box, QvGraphUnit::kFillsBox);
}

void GraphUnitOpt::AddSelectLine(const KyGePoint2d& start, const KyGePoint2d& end) {
  if (!isVisible() || !isFiniteInPlane(start) || !isFiniteInPlane(end)) return;
  QvGraphUnit* unit = newGraphUnit(QvRect::between(start, end));
  if (!unit) return;
  // The unit gets no containers, so there is nothing to draw. Selection has only its box, and the
  // order of the two ends is lost.
  SpaceData::setSelectUnitData(*unit, displayParam->record->layerOn);
  file(unit);
}

void GraphUnitOpt::AddPoint(const KyGePoint2d& point) {
  if (isVisible()) addInBox(buildPointContainer(point.x, point.y, 0, *this), QvRect::between(point, point));
}

void GraphUnitOpt::AddXline(const KyGePoint3d& base, const KyGeVector3d& direction, bool isRay) {
  if (!isVisible()) return;
  // The box is unbounded because the line is. `newGraphUnit` lets that pass, since it refuses only
  // boxes that become infinite by conversion.
  addInBox(buildXlineContainer(base, direction.normal(), *this, isRay), QvRect::everything(),
           QvGraphUnit::kNeverSmall);
}

void GraphUnitOpt::AddArc(const KyGePoint2d& center, double radius, double start, double end,
                          double remaining) {
  addArc(QvDisplayArc::between(center, radius, start, end), remaining, false);
}

void GraphUnitOpt::AddCircle(const KyGePoint3d& center, double radius) {
  // `addArc` refuses a negative radius, so a circle of radius -5 is made one of 5 first.
  addArc(QvDisplayArc::circle(center.convertXYPlanar2d(), std::abs(radius)), 0, true);
}

void GraphUnitOpt::addArc(const QvDisplayArc& arc, double remaining, bool isCircle) {
  if (!isVisible() || !arc.isFinite() || arc.radius < 0) return;
  if (laysPattern()) {
    if (QvVBOChain containers = patternedArc(arc, remaining, isCircle))
      return addContainers(std::move(containers), 0, arc.box());
  }
  addInBox(buildArcContainer(arc, stepOfRadiusClass(CalcRadiusClass(arc.radius)), isCircle, *this), arc.box(),
           QvGraphUnit::kFillsBox);
}

QvVBOChain GraphUnitOpt::patternedArc(const QvDisplayArc& arc, double remaining, bool isCircle) {
  const CDisplayParam& param = *displayParam;
  const bool isPlain = !param.dashes.empty();
  const double whole =
      isPlain ? patternLength(LinetypeDashes(param.dashes)) : patternLength(LinetypeElements(param.elements));
  // The solid arc replaces a pattern that repeats too often. With a limit of 3000, a pattern 2
  // long on an arc 8000 long would repeat 4000 times and is refused.
  if (!(whole > 1e-10 && arc.length() / whole <= unitLimit)) return nullptr;
  // On an arc 10 long, a `shapeGap` above 3 would leave too little of the curve, so the arc is
  // drawn solid.
  if (!isPlain && param.shapeGap > 0.3 * arc.length()) return nullptr;

  std::vector<KyGePoint2d> chords;
  const double step = appendChords(arc, samplingStep(arc.radius), QvChords::kPatterned, chords);
  LinetypeSegments pieces;
  StrokeRuns strokes;
  if (isPlain) {
    dashesAlongArc(chords, param.dashes, isCircle, pieces);
  } else {
    // The step is in degrees, so this is the length of arc over one chord. Radius 100 and a step
    // of 5 give 628.3 * 5 / 360, about 8.73.
    const double chordArc = QvDisplayArc::circle({}, arc.radius).length() * step / 360;
    // A positive `remaining` reaches beyond this arc to the end of its path. Without one, the arc
    // counts as the whole path.
    patternAlongArc(chords, param.elements, remaining > 0 ? remaining : arc.length(), chordArc, pieces,
                    strokes);
  }
  return pieces.empty() ? nullptr : buildLineContainers(pieces, strokes, 0, *this);
}
