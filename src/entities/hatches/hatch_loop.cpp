/*
 * Keeps the loops of a hatch, which are either vertices with bulges or edges that hold curves, and
 * checks, transforms and files them. An edge deletes its curve unless the type is unknown, and a
 * shared set of addresses tells which curves callers have seen, so that a curve handed in twice
 * gets a copy instead of a second owner. In a file, loops follow one another, each led by its
 * form, until a `kNoLoop` byte; reading and writing must match step by step.
 */
#include "entities/hatches/hatch_loop.h"

#include <unordered_set>
#include <utility>

#include "entities/curves/nurbs_filing.h"
#include "foundation/numbers.h"
#include "geometry/basics/plane_matrices.h"
#include "hatch/types.h"

using Kyad::ErrorStatus;

namespace {

// The curves of all edges whose addresses callers know. Hatches may outlive every static object.
std::unordered_set<const KyGeCurve2d*>& knownCurves() {
  static auto* curves = new std::unordered_set<const KyGeCurve2d*>;
  return *curves;
}

template <class... Number>
bool areUsable(Number... numbers) {
  return (isUsableNumber(numbers) && ...);
}
bool isUsable(const KyGePoint2d& point) { return areUsable(point.x, point.y); }
// Up to a half circle, an arc stays near its ends however large its radius is.
bool isUsable(const QvBulgeSegment& span) {
  // Beyond a half circle the arc swells away from its ends, and for large bulges its radius nears
  // bulge × chord / 4. A chord of 2 with bulge 3 is tested as 1.5, where the radius is 1.67.
  return isUsable(span.start) &&
         (std::abs(span.bulge) <= 1 || areUsable(span.bulge * span.start.distanceTo(span.end) / 4));
}
bool isUsable(const KyGeLineSeg2d& line) { return isUsable(line.startPoint()) && isUsable(line.endPoint()); }
bool isUsable(const KyGeCircArc2d& arc) {
  return isUsable(arc.center()) &&
         areUsable(arc.radius(), arc.startAng(), arc.endAng(), arc.refVec().length());
}
bool isUsable(const KyGeEllipArc2d& arc) {
  return isUsable(arc.center()) &&
         areUsable(arc.majorRadius(), arc.minorRadius(), arc.startAng(), arc.endAng(),
                   arc.majorAxis().length(), arc.minorAxis().length());
}
// With positive weights, a spline stays within the hull of its control points, so these alone
// bound it.
bool isUsable(const KyGeNurbCurve2d& spline) {
  for (int32_t i = 0; i < spline.numControlPoints(); ++i) {
    KyGePoint2d point;
    spline.getControlPointAt(i, point);
    if (!isUsable(point)) return false;
  }
  return true;
}

// Each of these files a curve; after reading, the curve is what was read.
void fields(QvFields& f, KyGeLineSeg2d& line) {
  KyGePoint2d start = line.startPoint(), end = line.endPoint();
  f.Point2d(start);
  f.Point2d(end);
  if (f.reading()) line.set(start, end);
}

void fields(QvFields& f, KyGeCircArc2d& arc) {
  // The file has no place for the reference vector, so the angles must be counted from the x axis
  // before they are written. In reading, these values are merely overwritten.
  const KyGeCircArc2d filed = countedFromXAxis(arc);
  KyGePoint2d center = filed.center();
  double radius = filed.radius(), start = filed.startAng(), end = filed.endAng();
  int8_t isClockwise = filed.isClockWise();
  f.Point2d(center);
  for (double* value : {&radius, &start, &end}) f.Real(*value);
  f.Int8(isClockwise);
  if (f.reading()) arc = {center, radius, start, end, KyGeVector2d::kXAxis, isClockwise == 1};
}

// Both axes are filed, so the angles need no recounting, and the side of the minor axis takes the
// place of a clockwise flag.
void fields(QvFields& f, KyGeEllipArc2d& arc) {
  KyGePoint2d center = arc.center();
  KyGeVector2d majorAxis = arc.majorAxis(), minorAxis = arc.minorAxis();
  double major = arc.majorRadius(), minor = arc.minorRadius(), start = arc.startAng(), end = arc.endAng();
  f.Point2d(center);
  f.Vector2d(majorAxis);
  f.Vector2d(minorAxis);
  for (double* value : {&major, &minor, &start, &end}) f.Real(*value);
  if (f.reading()) arc = {center, majorAxis, minorAxis, major, minor, start, end};
}

// The casts rely on the curve fitting the edge's type. For an unknown type nothing is filed and
// the curve isn't touched.
ErrorStatus fileCurve(KyDbDwgFiler& filer, QvFields::Direction direction, const KyDbHatchEdge& edge) {
  QvFields f(filer, direction);
  KyGeCurve2d* curve = edge.curve();
  if (edge.type() == KyDbHatchEdge::kLine) fields(f, *static_cast<KyGeLineSeg2d*>(curve));
  if (edge.type() == KyDbHatchEdge::kCircularArc) fields(f, *static_cast<KyGeCircArc2d*>(curve));
  if (edge.type() == KyDbHatchEdge::kEllipticArc) fields(f, *static_cast<KyGeEllipArc2d*>(curve));
  if (edge.type() != KyDbHatchEdge::kSpline) return f.status();
  auto& spline = *static_cast<KyGeNurbCurve2d*>(curve);
  return f.reading() ? dwgInNurbCurve2d(&filer, spline) : dwgOutNurbCurve2d(&filer, spline);
}

KyDbHatchEdge edgeOf(const QvBulgeSegment& span) {
  if (!span.isArc()) return {KyDbHatchEdge::kLine, std::make_unique<KyGeLineSeg2d>(span.start, span.end)};
  return {KyDbHatchEdge::kCircularArc, std::make_unique<KyGeCircArc2d>(span.start, span.end, span.bulge)};
}

KyDbHatchEdge ellipticEdge(const KyGeCircArc2d& arc) {
  // An ellipse has no clockwise flag, so the minor axis is turned over instead and the angles
  // stay. From the reference (1, 0), a clockwise arc gets (0, -1), and its 90 degrees lie below
  // the centre as before.
  const KyGeVector2d across = arc.refVec().perpVector();
  return {KyDbHatchEdge::kEllipticArc,
          std::make_unique<KyGeEllipArc2d>(arc.center(), arc.refVec(), arc.isClockWise() ? -across : across,
                                           arc.radius(), arc.radius(), arc.startAng(), arc.endAng())};
}

std::unique_ptr<KyGeCurve2d> newCurve(int32_t type) {
  if (type == KyDbHatchEdge::kLine) return std::make_unique<KyGeLineSeg2d>();
  if (type == KyDbHatchEdge::kCircularArc) return std::make_unique<KyGeCircArc2d>();
  if (type == KyDbHatchEdge::kEllipticArc) return std::make_unique<KyGeEllipArc2d>();
  if (type == KyDbHatchEdge::kSpline) return std::make_unique<KyGeNurbCurve2d>();
  return nullptr;
}

ErrorStatus readVertex(KyDbDwgFiler& filer, KyDbHatchLoopRecord& loop) {
  // Looks at the kind of the next value first, so that too high a count fails here, before a
  // vertex is added.
  if (!filer.nextIs(KyDbDwgFiler::Value::kPoint2d)) return Kyad::eInvalidInput;
  KyDbHatchLoopRecord::Vertex& vertex = loop.vertices.emplace_back();
  const ErrorStatus status = filer.readPoint2d(&vertex.point);
  return status == Kyad::eOk ? filer.readReal(&vertex.bulge) : status;
}

ErrorStatus readEdge(KyDbDwgFiler& filer, KyDbHatchLoopRecord& loop) {
  if (!filer.nextIs(KyDbDwgFiler::Value::kInt8)) return Kyad::eInvalidInput;
  int8_t type = 0;
  const ErrorStatus status = filer.readInt8(&type);
  std::unique_ptr<KyGeCurve2d> curve = newCurve(type);
  // An unknown type adds no edge but isn't an error: the type byte is all that `writeLoop` files
  // for it, so reading can go on with the next edge.
  if (status != Kyad::eOk || !curve) return status;
  // The edge is in the loop before its curve is read, so it stays there if that fails.
  return fileCurve(filer, QvFields::kRead, loop.edges.emplace_back(type, std::move(curve)));
}

ErrorStatus readLoop(KyDbDwgFiler& filer, KyDbHatchLoopRecord& loop) {
  int8_t loopType = 0;
  int32_t count = -1;
  ErrorStatus status = filer.readInt8(&loopType);
  if (status == Kyad::eOk) status = filer.readInt32(&count);
  if (status == Kyad::eOk && count < 0) return Kyad::eInvalidInput;
  // Goes through an unsigned byte so that the highest flag doesn't spread into a negative number:
  // -128 becomes 128.
  loop.loopType = static_cast<uint8_t>(loopType);
  // No room is reserved for the count; the lists grow with what is really read.
  for (; count > 0 && status == Kyad::eOk; --count) {
    status =
        loop.dataType == KyDbHatchLoopRecord::kPolylineForm ? readVertex(filer, loop) : readEdge(filer, loop);
  }
  return status;
}

ErrorStatus writeLoop(KyDbDwgFiler& filer, const KyDbHatchLoopRecord& loop) {
  ErrorStatus status = Kyad::eOk;
  // Keeps the first failure. Later writes are still attempted, but can't hide it.
  const auto keep = [&](ErrorStatus next) {
    if (status == Kyad::eOk) status = next;
  };
  keep(filer.writeInt8(loop.dataType));
  keep(filer.writeInt8(static_cast<int8_t>(loop.loopType)));
  // The form decides which of the two lists is filled, so the sum is the count that `readLoop`
  // expects.
  keep(filer.writeInt32(static_cast<int32_t>(loop.vertices.size() + loop.edges.size())));
  for (const KyDbHatchLoopRecord::Vertex& vertex : loop.vertices) {
    keep(filer.writePoint2d(vertex.point));
    keep(filer.writeReal(vertex.bulge));
  }
  for (const KyDbHatchEdge& edge : loop.edges) {
    // The low byte of an unknown type must not pass for a known one.
    const bool fitsByte = edge.type() == static_cast<int8_t>(edge.type());
    // Type 256 + n would be read back as n, with a curve expected after it. This relies on 0 not
    // being a known type.
    keep(filer.writeInt8(fitsByte ? static_cast<int8_t>(edge.type()) : 0));
    keep(fileCurve(filer, QvFields::kWrite, edge));
  }
  return status;
}

}  // namespace

// A null curve fits no type, and an unknown type takes any other curve.
bool KyDbHatchEdge::fits(int32_t type, const KyGeCurve2d* curve) {
  if (type == kLine) return dynamic_cast<const KyGeLineSeg2d*>(curve);
  if (type == kCircularArc) return dynamic_cast<const KyGeCircArc2d*>(curve);
  if (type == kEllipticArc) return dynamic_cast<const KyGeEllipArc2d*>(curve);
  if (type == kSpline) return dynamic_cast<const KyGeNurbCurve2d*>(curve);
  return curve;
}

KyDbHatchEdge KyDbHatchEdge::adopting(int32_t type, KyGeCurve2d* curve) {
  KyDbHatchEdge edge(type, nullptr);
  // If the address is in the set already, another edge owns the curve or has lent it, and this
  // edge gets a clone, which no caller has seen and which isn't entered. Otherwise the edge takes
  // the curve itself. Curves of unknown type are kept as they are, neither entered nor copied.
  edge.curve_ = edge.isKnown() && !knownCurves().insert(curve).second ? curve->clone().release() : curve;
  return edge;
}

KyDbHatchEdge::KyDbHatchEdge(KyDbHatchEdge&& other) noexcept
    : type_(other.type_), curve_(std::exchange(other.curve_, nullptr)) {}

KyDbHatchEdge& KyDbHatchEdge::operator=(KyDbHatchEdge&& other) noexcept {
  // Swapping leaves this edge's former curve to the other one, whose destructor deletes it.
  std::swap(type_, other.type_);
  std::swap(curve_, other.curve_);
  return *this;
}

KyDbHatchEdge::~KyDbHatchEdge() {
  if (!curve_ || !isKnown()) return;
  // The address must leave the set along with the curve. A new curve may get the same address, and
  // `adopting` would then copy it instead of taking it over.
  knownCurves().erase(curve_);
  delete curve_;
}

// Enters the curve because the caller now knows its address: if it comes back through `adopting`,
// it is cloned and this edge remains the owner.
KyGeCurve2d* KyDbHatchEdge::lend() const {
  if (isKnown()) knownCurves().insert(curve_);
  return curve_;
}

// Gives the curve up without deleting it. Its address is forgotten too, so that a later `adopting`
// can take it over without a copy.
void KyDbHatchEdge::release() {
  if (isKnown()) knownCurves().erase(curve_);
  curve_ = nullptr;
}

KyGeCircArc2d countedFromXAxis(const KyGeCircArc2d& arc) {
  const double reference = std::atan2(arc.refVec().y, arc.refVec().x);
  if (reference == 0) return arc;
  // Clockwise angles run the other way, so the reference counts against them. With the reference
  // at 90 degrees, an arc from 0 to 90 becomes 90 to 180; a clockwise one starts at -90, which the
  // next line makes 270, and ends at 360. The sweep is kept, so the end may pass a full turn.
  double start = arc.startAng() + (arc.isClockWise() ? -reference : reference);
  start -= kgeTurn * std::floor(start / kgeTurn);
  return {arc.center(),         arc.radius(),     start, start + (arc.endAng() - arc.startAng()),
          KyGeVector2d::kXAxis, arc.isClockWise()};
}

bool KyDbHatchLoopRecord::isUsable() const {
  // Bulges are tested by themselves because a huge one on a span without length would come out as
  // 0 in the test of the span.
  bool usable =
      std::all_of(vertices.begin(), vertices.end(), [](const Vertex& each) { return areUsable(each.bulge); });
  walk([&](const auto& piece) { usable = usable && ::isUsable(piece); });
  return usable;
}

void KyDbHatchLoopRecord::makeArcsElliptic() {
  std::vector<KyDbHatchEdge> spans;
  // A loop has a single form, so one arc among the vertices turns all its spans into edges.
  // Polylines with straight spans only keep their vertices.
  if (std::ranges::any_of(vertices, [](const Vertex& vertex) { return vertex.bulge != 0; })) {
    walk([&spans](const auto& piece) {
      if constexpr (std::is_same_v<decltype(piece), const QvBulgeSegment&>) spans.push_back(edgeOf(piece));
    });
    // Form and vertices change only after `walk` has gone through them.
    dataType = kEdgeForm;
    loopType &= ~QvCodeHatch::kLoopPolyline;
    vertices.clear();
    edges = std::move(spans);
  }
  for (KyDbHatchEdge& edge : edges) {
    // The circular curve is deleted with the edge it is swapped into, so pointers to it that were
    // lent before are no longer valid.
    if (edge.type() == KyDbHatchEdge::kCircularArc)
      edge = ellipticEdge(*static_cast<const KyGeCircArc2d*>(edge.curve()));
  }
}

void KyDbHatchLoopRecord::transformBy(const KyGeMatrix2d& matrix) {
  // Has to come before any point moves: a bulge or a circle can't express what unequal scaling
  // makes of an arc, while an ellipse can.
  if (!isSimilarity(matrix)) makeArcsElliptic();
  const bool mirrors = kgeMirrorsPlane(matrix);
  for (Vertex& vertex : vertices) {
    vertex.point.transformBy(matrix);
    // A mirrored arc bends to the other side of its chord, so a bulge of 0.5 becomes -0.5.
    if (mirrors && vertex.bulge != 0) vertex.bulge = -vertex.bulge;
  }
  for (const KyDbHatchEdge& edge : edges) {
    if (edge.isKnown()) edge.curve()->transformBy(matrix);
  }
}

// Appends loops until the end mark. On failure the loops read so far stay in the list, the
// unfinished one included.
ErrorStatus dwgInHatchLoops(KyDbDwgFiler& filer, std::vector<KyDbHatchLoopRecord>& loops) {
  for (;;) {
    int8_t kind = 0;
    ErrorStatus status = filer.readInt8(&kind);
    if (status != Kyad::eOk || kind == KyDbHatchLoopRecord::kNoLoop) return status;
    if (kind != KyDbHatchLoopRecord::kPolylineForm && kind != KyDbHatchLoopRecord::kEdgeForm) {
      return Kyad::eInvalidInput;
    }
    loops.emplace_back().dataType = static_cast<KyDbHatchLoopRecord::DataType>(kind);
    status = readLoop(filer, loops.back());
    if (status != Kyad::eOk) return status;
  }
}

ErrorStatus dwgOutHatchLoops(KyDbDwgFiler& filer, const std::vector<KyDbHatchLoopRecord>& loops) {
  for (const KyDbHatchLoopRecord& loop : loops) {
    const ErrorStatus status = writeLoop(filer, loop);
    if (status != Kyad::eOk) return status;
  }
  // The mark that ends the reader's loop; a hatch without loops files nothing else here.
  return filer.writeInt8(KyDbHatchLoopRecord::kNoLoop);
}
