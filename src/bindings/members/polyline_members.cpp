/*
 * Lets scripts build and edit a polyline through its vertices, with their points, bulges and
 * widths, and ask whether a point lies inside. Reads by index start from default values and return
 * them as they are after the engine's call, without passing on its status. Adding a vertex has an
 * argument type of its own, because the bulge and both widths are optional as a group.
 */
#include "bindings/enumerations.h"
#include "bindings/object_wrapper.h"
#include "entities/polylines/polyline_intersection.h"

// "Polyline": made empty, and filled vertex by vertex.
namespace js {
namespace {

// Bulge and widths of a new vertex: all three, or else none of them.
struct NewSegment {
  using Width = OrElse<SizeOrNone, static_cast<int>(KyDbPolyline::kNoOwnWidth)>;
  std::tuple<OrElse<double>, Width, Width> values;
};
bool take(Args& args, NewSegment& segment) {
  // A failure drops what was already read: if the second width can't be parsed, a bulge of 0.5
  // before it is lost too, and the vertex gets the defaults.
  if (!parseArgs(args, segment.values)) segment = {};
  // Bad values alone don't stop the call; only an exception raised by the script does.
  return !args.threw;
}
bool isSomewhere(const NewSegment& segment) { return js::isSomewhere(segment.values); }

Kyad::ErrorStatus addVertex(KyDbPolyline& self, KyGePoint3d point, NewSegment segment) {
  const auto& [bulge, startWidth, endWidth] = segment.values;
  return self.addVertexAt(point, bulge.value, startWidth.value, endWidth.value);
}

bool pointInPolygon(const KyDbPolyline& self, KyGePoint3d point) {
  // The test is made in the plane, so the point is reduced to two coordinates first.
  return surrounds(*self.getKyDbPolylineImp(), point.convertXYPlanar2d());
}

constexpr MethodRow polylineMethods[] = {
    {"addVertexAt", method<addVertex, Kyad::eInvalidInput>},
    {"getBulgeAt", method<[](const KyDbPolyline& self, uint32_t index) {
       // Stays 0, a straight segment, if the call writes nothing for this index.
       double bulge = 0;
       self.getBulgeAt(index, bulge);
       return bulge;
     }>},
    {"setBulgeAt", method<&KyDbPolyline::setBulgeAt>},
    {"getPointAt", method<[](const KyDbPolyline& self, uint32_t index) {
       KyGePoint3d point;
       self.getPointAt(index, point);
       return point;
     }>},
    {"setPointAt", method<&KyDbPolyline::setPointAt>},
    {"getWidthsAt", method<[](const KyDbPolyline& self, uint32_t index) {
       // Both widths start at 0, and the engine writes straight into the tuple, start before end.
       std::tuple<double, double> widths;
       self.getWidthsAt(index, std::get<0>(widths), std::get<1>(widths));
       return widths;
     }>},
    {"setWidthsAt", method<[](KyDbPolyline& self, uint32_t index, SizeOrNone start, SizeOrNone end) {
       return self.setWidthsAt(index, start, end);
     }>},
    {"removeVertexAt", method<&KyDbPolyline::removeVertexAt>},
    {"pointInPolygon", method<pointInPolygon>},
};
// The constant width is read from the implementation object but set through the polyline itself.
// The number of vertices is read-only, as it changes only by adding or removing them.
constexpr AccessorRow polylineAccessors[] = {
    property<[](const KyDbPolyline& self) { return double{self.getKyDbPolylineImp()->constantWidth()}; },
             setOrNone<&KyDbPolyline::setConstantWidth>>("constantWidth"),
    property<&KyDbPolyline::isClosed, &KyDbPolyline::setClosed>("isClosed"),
    readOnly<&KyDbPolyline::numVerts>("numVerts"),
};

const Definition polyline{
    "Polyline",
    {.methods = polylineMethods, .accessors = polylineAccessors, .engineClass = KyDbPolyline::desc}};

}  // namespace
}  // namespace js
