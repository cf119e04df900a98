/*
 * Places the shapes that entities draw and passes them to a `GraphUnitOpt`. A shape goes through
 * the matrix of the surrounding blocks, if there is one, and `resolved` attaches the traits'
 * current display parameters just before it is added. Circles and arcs stay curves as long as the
 * matrix keeps them round, and become chords otherwise. `QvWorldDrawInEcs` puts an inner geometry
 * into the draw and restores the outer one at its end, so such objects must end in the reverse
 * order of their making. The geometry gets its traits when a `KyGiWorldDrawImp` is made with it.
 */
#include "display/world/world_geometry.h"

#include <algorithm>

#include "display/appearance/image_registry.h"
#include "display/builders/unit_options.h"
#include "display/world/traits.h"
#include "foundation/scoped.h"
#include "geometry/basics/plane_matrices.h"
#include "geometry/basics/turns.h"
#include "geometry/curves/arc3d.h"

namespace {

using Run = std::vector<KyGePoint2d>;

// Serves for radii and, in `Ellipse`, for a start angle close to 0.
bool isNothing(double radius) { return QvT::IsZero(radius, KyGe::kNoLength); }

// A linetype runs on from chord to chord: begun anew with each, it would never get to its first gap.
template <class Points>
void addChords(Points& points, const KyGeMatrix2d* matrix, GraphUnitOpt& options) {
  // The points are changed in place, so callers hand over a container of their own. Null says that
  // they are placed already.
  if (matrix) {
    for (KyGePoint2d& point : points) point.transformBy(*matrix);
  }
  options.AddLines({points.begin(), points.end()}, false, true);
}

}  // namespace

void KyGiWorldGeometryImp::SetWordDraw(KyGiWorldDrawImp* draw) {
  draw_ = draw;
  traits_ = draw->subEntityTraitsImp();
}

void KyGiWorldGeometryImp::enter(const KyGeMatrix3d& matrix, bool keepsCircles, double scale) {
  // The outer matrix stands on the left, so a point goes through the inner block first.
  ecs_ = ecs_ ? kgeMatrixProduct3d(*ecs_, matrix) : matrix;
  planeEcs_ = ecs_->convertToLocalXYPlane();
  // Once false, this stays false for whatever is nested deeper.
  keepsCircles_ = keepsCircles_ && keepsCircles && isSimilarity(planeEcs_);
  // A mirrored block counts by its size: -2 inside 3 gives 6.
  scale_ *= std::abs(scale);
}

GraphUnitOpt& KyGiWorldGeometryImp::resolved() {
  // Fetched for each shape, because an entity may change its traits between two of them.
  options_->displayParam = traits_->getDisplayParam();
  return *options_;
}

KyGePoint3d KyGiWorldGeometryImp::placed(const KyGePoint3d& point) const {
  return ecs_ ? *ecs_ * point : point;
}
KyGePoint2d KyGiWorldGeometryImp::placed(const KyGePoint2d& point) const {
  return ecs_ ? planeEcs_ * point : point;
}

std::vector<KyGePoint2d> KyGiWorldGeometryImp::placedInPlane(const KyArray<KyGePoint3d>& points) const {
  Run run;
  run.reserve(points.length());
  // Flattened only after placing, since in a tilted block the height has a share in x and y.
  for (const KyGePoint3d& point : points) run.push_back(placed(point).convertXYPlanar2d());
  return run;
}

bool KyGiWorldGeometryImp::line(const KyGePoint2d& start, const KyGePoint2d& end) {
  return line(start.Point3d(), end.Point3d());
}

bool KyGiWorldGeometryImp::line(const KyGePoint3d& start, const KyGePoint3d& end) {
  resolved().AddLine(placed(start), placed(end));
  return true;
}

bool KyGiWorldGeometryImp::circle(const KyGePoint3d& center, double radius, const KyGeVector3d&) {
  // The radius is judged at its size in the drawing. A circle that vanishes there is drawn as a
  // line from its center to itself.
  if (isNothing(radius * scale_)) return line(center, center);
  GraphUnitOpt& options = resolved();
  if (keepsCircles_) {
    options.AddCircle(placed(center), radius * KyGeMatrix2d::getMatrixScale(planeEcs_));
    return true;
  }
  KyArray<KyGePoint2d> points;
  KyGePoint2d min, max;
  // The chords are made in the block's coordinates and transformed afterwards, which gives the
  // ellipse that a distorted circle is. Their fineness follows the size in the drawing: a radius
  // of 2 at a scale of 10 counts as 20.
  options.DisperseCircle(center.convertXYPlanar2d(), radius, points, min, max,
                         options.CalcRadiusClass(radius * scale_));
  const KyGeMatrix2d matrix = planeEcsAt(center.z);
  addChords(points, &matrix, options);
  return true;
}

// A tilted plane shows what lies above it somewhere else.
KyGeMatrix2d KyGiWorldGeometryImp::planeEcsAt(double height) const {
  // The shift becomes the place where (0, 0, height) lands, so flat points can go through a 2D
  // matrix and still come out right. If the matrix turns Z into Y, a height of 5 shifts them by 5
  // in Y.
  return KyGeMatrix2d(planeEcs_).setTranslation(
      placed(KyGePoint3d(0, 0, height)).convertXYPlanar2d().asVector());
}

bool KyGiWorldGeometryImp::Arc(const KyGePoint3d& center, double radius, double startAngle, double endAngle) {
  // A copy, because its shift is replaced. `ImpArc` takes a flat center, so the center's height
  // has to come in through the matrix, as in `planeEcsAt`.
  std::optional<KyGeMatrix3d> matrix = ecs_;
  if (matrix) matrix->setTranslation(placed(KyGePoint3d(0, 0, center.z)).asVector());
  ImpArc(center.convertXYPlanar2d(), radius, startAngle, endAngle, &resolved(), matrix ? &*matrix : nullptr,
         keepsCircles_, scale_, 0);
  return true;
}

void KyGiWorldGeometryImp::ImpArc(const KyGePoint2d& center, double radius, double startAngle,
                                  double endAngle, GraphUnitOpt* options, const KyGeMatrix3d* matrix,
                                  bool keepsCircles, double scale, double remainingLength) {
  // The scale counts only together with a matrix.
  if (isNothing(matrix ? radius * scale : radius)) {
    const KyGePoint3d dot = matrix ? *matrix * center.Point3d() : center.Point3d();
    return options->AddLine(dot, dot);
  }
  if (!matrix) return options->AddArc(center, radius, startAngle, endAngle, remainingLength);

  const KyGeMatrix2d plane = matrix->convertToLocalXYPlane();
  const double start = intoFirstTurn(startAngle);
  // The end must lie beyond the start, as their difference is the sweep: 350 to 10 degrees ends at
  // 370. A full turn is asked for on the angles as given, since both ends fall on the same angle
  // within the first turn.
  const double end =
      isFullTurn(startAngle, endAngle) ? start + kgeTurn : raiseEnd(start, intoFirstTurn(endAngle));
  if (!keepsCircles || !isSimilarity(plane)) {
    KyArray<KyGePoint2d> points;
    KyGePoint2d min, max;
    options->DisperseArc(KyGeCircArc2d(center, radius, start, end), points, min, max, scale);
    return addChords(points, &plane, *options);
  }
  // The image of the unit X axis holds both the turn, as its direction, and the scale, as its
  // length.
  const KyGeVector2d x = plane * KyGeVector2d::kXAxis;
  const bool isMirrored = x.crossProduct(plane * KyGeVector2d::kYAxis) < 0;
  const double turn = std::atan2(x.y, x.x);
  // A mirror reverses the sense, so the arc begins where its end lands. Mirrored at the Y axis the
  // turn is 180 degrees, and an arc from 0 to 90 runs from 180 - 90 = 90 to 180.
  const double from = intoFirstTurn(isMirrored ? turn - end : turn + start);
  options->AddArc(plane * center, radius * x.length(), from, from + (end - start),
                  remainingLength * x.length());
}

bool KyGiWorldGeometryImp::circularArc(const KyGePoint3d& center, double radius, const KyGeVector3d& normal,
                                       const KyGeVector3d& startVector, double sweepAngle) {
  KyArray<KyGePoint3d> points;
  // `std::clamp` lets a NaN through, so it is caught here; an infinite sweep is cut to one turn
  // below. Nothing is drawn, yet the answer is true.
  if (!std::isfinite(radius) || std::isnan(sweepAngle)) return true;
  KyGeTool::circularArcProc(center, radius, normal, startVector, std::clamp(sweepAngle, -kgeTurn, kgeTurn),
                            getCalcDisperseApproxEps(radius), points);
  Run chords = placedInPlane(points);
  // No matrix, because `placedInPlane` has applied it; the normal may tilt the arc, so its points
  // had to be placed in 3D.
  addChords(chords, nullptr, resolved());
  return true;
}

bool KyGiWorldGeometryImp::lines3d(const KyArray<KyGePoint3d>& points) {
  resolved().AddLines(placedInPlane(points), true, false);
  return true;
}

bool KyGiWorldGeometryImp::point(const QvDrawnPoint& entity) {
  return entity.drawPointSymbol(draw_, options_, ecs());
}

bool KyGiWorldGeometryImp::point(const KyGePoint3d& position) {
  resolved().AddPoint(placed(position).convertXYPlanar2d());
  return true;
}

double KyGiWorldGeometryImp::getCalcDisperseApproxEps(double radius) {
  return options_->CalcDisperseApproxEps(radius);
}

void KyGiWorldGeometryImp::Ellipse(const KyGePoint3d& center, double majorRadius, double minorRadius,
                                   double rotation, double startAngle, double endAngle) {
  // Both radii must vanish. With only one of them gone, a flat ellipse is left to draw.
  if (isNothing(majorRadius) && isNothing(minorRadius)) {
    line(center, center);
    return;
  }
  constexpr double kSameAngle = 1e-7, kNearlyClosed = 0.0001;
  double start = intoFirstTurn(startAngle), end = intoFirstTurn(endAngle);
  // The difference is taken of the angles as given, because an end one turn after the start would
  // fall on it in the first turn. From 0, an end of 6.2831 is about 0.00009 short of a turn and
  // counts as closed too.
  if (QvT::IsEqual(endAngle - startAngle, kgeTurn, kSameAngle) ||
      (isNothing(start) && QvT::IsEqual(end, kgeTurn, kNearlyClosed))) {
    start = 0;
    end = kgeTurn;
  }
  const KyGeMatrix2d matrix = planeEcsAt(center.z);
  ImpEllipseArc(center, majorRadius, minorRadius, rotation, start, end, &resolved(), ecs_ ? &matrix : nullptr,
                scale_);
}

void KyGiWorldGeometryImp::ImpEllipseArc(const KyGePoint3d& center, double majorRadius, double minorRadius,
                                         double rotation, double startAngle, double endAngle,
                                         GraphUnitOpt* options, const KyGeMatrix2d* matrix, double scale) {
  // Turns an angle seen from the center into the parameter of the ellipse. With radii 2 and 1, 45
  // degrees gives atan2(2, 1), about 63.4 degrees, and the point there, (0.894, 0.894), is indeed
  // seen at 45.
  const auto paramOf = [&](double angle) {
    return intoFirstTurn(std::atan2(majorRadius * std::sin(angle), minorRadius * std::cos(angle)));
  };
  const double start = paramOf(startAngle);
  const double end = isFullTurn(startAngle, endAngle) ? start + kgeTurn : raiseEnd(start, paramOf(endAngle));
  const KyGeVector2d major(std::cos(rotation), std::sin(rotation));
  const KyGeEllipArc2d arc(center.convertXYPlanar2d(), major, major.perpVector(), majorRadius, minorRadius,
                           start, end);
  Run points;
  // Either radius may be the larger one, and the larger decides, at its size in the drawing.
  options->SampleEllipseArc(arc, points, std::max(majorRadius, minorRadius) * (matrix ? scale : 1));
  addChords(points, matrix, *options);
}

bool KyGiWorldGeometryImp::pline(const QvDrawnPolyline& entity, uint32_t, uint32_t, bool flag) {
  // The polyline places itself, so it is given the matrix, the scale and whether its arcs may stay
  // arcs.
  entity.drawPline(draw_, &resolved(), flag, ecs(), keepsCircles_, scale_);
  return true;
}

bool KyGiWorldGeometryImp::xline(const KyGePoint3d& base, const KyGeVector3d& direction, bool isRay) {
  resolved().AddXline(placed(base), ecs_ ? *ecs_ * direction : direction, isRay);
  return true;
}

bool KyGiWorldGeometryImp::polyline(uint32_t count, const KyGePoint3d* points, const KyGeVector3d*, int64_t) {
  Run run;
  // A null pointer counts as no points, and `lines` draws nothing for fewer than two.
  for (uint32_t index = 0; points && index < count; ++index) run.push_back(points[index].convertXYPlanar2d());
  return lines(run);
}

bool KyGiWorldGeometryImp::lineXCLIPFRAME(const KyGePoint2d& start, const KyGePoint2d& end) {
  resolved().AddLine2d(start, end);
  return true;
}

bool KyGiWorldGeometryImp::lines(const std::vector<KyGePoint2d>& points, const std::vector<double>* dashes) {
  if (points.size() < 2) return true;
  Run run = points;
  for (KyGePoint2d& point : run) point = placed(point);
  GraphUnitOpt& options = resolved();
  // A single number makes no pattern of dash and gap, so the line keeps the pattern of the traits.
  if (!dashes || dashes->size() < 2) {
    options.AddLines(run, true, false);
    return true;
  }
  // A copy, so that the traits' own parameters keep their pattern. The linetype's elements are
  // emptied, as the dashes take their place.
  CDisplayParam dashed = *options.displayParam;
  dashed.dashes = *dashes;
  dashed.elements.clear();
  // The smallest number is the longest gap: 3, -1, 2, -4 gives 4. Without gaps it is 0.
  dashed.longestGap = std::max(0.0, -*std::min_element(dashes->begin(), dashes->end()));
  // Declared after `dashed`, so it ends first and the options are not left pointing to a local
  // that is gone.
  const Scoped<CDisplayParam*> withDashes(options.displayParam, &dashed);
  options.AddLines(run, true, false);
  return true;
}

bool KyGiWorldGeometryImp::Hatch(QvDrawnHatch* entity) { return entity->drawHatch(&resolved(), ecs()); }

bool KyGiWorldGeometryImp::Spline(const QvDrawnSpline* entity) {
  return entity->drawSpline(draw_, &resolved(), ecs());
}

bool KyGiWorldGeometryImp::Solid(KyGePoint2d a, KyGePoint2d b, KyGePoint2d c, KyGePoint2d d) {
  const FillLoopRecord loop{{placed(a), placed(b), placed(c), placed(d)}};
  // Taken of the placed corners, as a turned block changes the box.
  const QvRect box = QvRect::around(loop.points);
  resolved().AddSolid({&loop, 1}, box.min(), box.max());
  return true;
}

bool KyGiWorldGeometryImp::Wiepout(const KyArray<KyGePoint3d>& outline, bool withFrame) {
  // Fewer than three corners enclose no area, so there is nothing to cover.
  if (outline.length() < 3) return true;
  const Run ring = placedInPlane(outline);
  const QvRect box = QvRect::around(ring);
  resolved().AddWipeout(ring, box.min(), box.max(), traits_->wipeoutColor().color(), withFrame);
  return true;
}

bool KyGiWorldGeometryImp::DrawImage(const KyGePoint2d& position, double width, double height,
                                     double rotation, const QvStringA& name) {
  const KyGeVector2d along(std::cos(rotation), std::sin(rotation));
  // Width runs along the rotation and height at right angles to it: at rotation 0, a width of 3
  // makes the first side (3, 0).
  return DrawImageEx(position, along * width, along.perpVector() * height, name);
}

bool KyGiWorldGeometryImp::DrawImageEx(const KyGePoint3d& origin, const KyGeVector3d& u,
                                       const KyGeVector3d& v, const QvStringA& name) {
  const auto side = [this](const KyGeVector3d& own) {
    // The sides are directions, so they are transformed as vectors, without the shift that the
    // origin gets. They are flattened afterwards, for the same reason as in `placedInPlane`.
    const KyGeVector3d inDrawing = getTransformMatrix() * own;
    return KyGeVector2d(inDrawing.x, inDrawing.y);
  };
  QvDrawTextureManager* textures = traits_->textures();
  // Without a texture manager the image is still added, with 0 as its id.
  resolved().AddImage(placed(origin).convertXYPlanar2d(), side(u), side(v),
                      textures ? textures->imageNameToId(name, true) : 0);
  return true;
}

bool KyGiWorldGeometryImp::drawExDrawingEntity(const QvTessellatedData::Pieces& data, int32_t mode,
                                               double deviation) {
  // Where a host chooses colours by callback, mode 0 is passed whatever the caller asked for. The
  // pieces are not placed here; the matrix goes along with them.
  resolved().AddExDrawing(data, ecs(), traits_->colorCallback() ? 0 : mode, deviation);
  return true;
}

bool KyGiWorldGeometryImp::drawExDrawingEntity_SimplifyData2d(const QvTessellatedData::SimplePieces& data,
                                                              int32_t mode, double deviation) {
  resolved().AddExDrawingSimplify(data, ecs(), traits_->colorCallback() ? 0 : mode, deviation);
  return true;
}

bool KyGiWorldGeometryImp::SelectLine(const KyGePoint3d& start, const KyGePoint3d& end) {
  resolved().AddSelectLine(placed(start).convertXYPlanar2d(), placed(end).convertXYPlanar2d());
  return true;
}

KyGiWorldDrawImp::KyGiWorldDrawImp(KyGiWorldGeometryImp* geometry, KyGiSubEntityTraitsImp* traits,
                                   KyApDocument* document, KyGiRegenType regenType, uint16_t flags)
    : geometry_(geometry), traits_(traits), document_(document), regenType_(regenType), flags_(flags) {
  // Comes last, because `SetWordDraw` asks this draw for its traits, which must be set by then.
  geometry->SetWordDraw(this);
}

KyGiSubEntityTraits& KyGiWorldDrawImp::subEntityTraits() const { return *traits_; }

QvWorldDrawInEcs::QvWorldDrawInEcs(KyGiWorldDraw* draw, const KyGeMatrix3d& matrix, bool keepsCircles,
                                   double scale)
    : draw_(KyGiWorldDrawImp::cast(draw)) {
  // A draw of another class is left as it is, and the destructor then has nothing to restore.
  if (!draw_) return;
  outer_ = draw_->GetGeometry();
  // The inner geometry lives in this object, so the draw may use it only as long as this object
  // exists.
  draw_->SetGeometry(&inner_.emplace(*outer_, matrix, keepsCircles, scale));
}

QvWorldDrawInEcs::~QvWorldDrawInEcs() {
  // Members are destroyed after this body, so the draw has let go of `inner_` before it ends.
  if (draw_) draw_->SetGeometry(outer_);
}

QvWorldDrawInitOCS::QvWorldDrawInitOCS(const KyGeVector3d& normal, KyGiWorldDraw* draw,
                                       const KyGePoint3d& base) {
  constexpr double kUpright = 1e-6;
  // A normal along Z needs no plane of its own: `inPlane_` stays empty and the draw keeps its
  // geometry.
  if (QvT::IsZero(normal.x, kUpright) && QvT::IsZero(normal.y, kUpright) &&
      QvT::IsEqual(normal.z, 1, kUpright)) {
    return;
  }
  KyGeMatrix3d matrix = KyGeMatrix3d::planeToWorld(normal);
  // The shift keeps `base` where it is, since matrix * base + (base - matrix * base) = base. It is
  // worked out while the matrix only turns, before the shift is set.
  inPlane_.emplace(draw, matrix.setTranslation(base - matrix * base));
}
