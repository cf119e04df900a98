/*
 * Turns engine calls on curves into script methods, properties and constructors for lines, arcs,
 * circles, ellipses and splines. Plain queries run through `Query`, which makes an ordinary return
 * value out of the engine's status and output reference. Calls that create curves collect untyped
 * pointers, which `takeOver` puts under ownership before they reach the script. `Definition`
 * objects gather the tables under a script name and, for the concrete kinds, an engine class.
 */
#include "bindings/arrays.h"
#include "bindings/entity_rows.h"
#include "bindings/object_wrapper.h"
#include "entities/curves/arc.h"
#include "entities/curves/circle.h"
#include "entities/curves/ellipse.h"
#include "entities/curves/line.h"
#include "entities/curves/spline.h"

// What all curves have; lines, arcs, circles, ellipses and splines.
namespace js {
namespace {

// The script owns what a curve was made into.
std::vector<std::unique_ptr<KyDbObject>> takeOver(const QvNewEntities& curves) {
  std::vector<std::unique_ptr<KyDbObject>> objects;
  // The pointers arrive as `void*`, so the cast is unchecked: the array may hold nothing but
  // `KyDbCurve` pointers. From here the `unique_ptr` deletes them, so nobody else may. An empty
  // array gives an empty list.
  for (void* curve : curves) objects.emplace_back(static_cast<KyDbCurve*>(curve));
  return objects;
}

// The nearest point of the curve itself, never of its extension beyond the ends.
std::optional<KyGePoint3d> closestPoint(const KyDbCurve& self, KyGePoint3d point) {
  KyGePoint3d closest;
  // A failure gives an empty result instead of a zero point, so `orUndefined` can keep it apart
  // from a true answer at the origin.
  if (self.getClosestPointTo(point, closest) != Kyad::eOk) return {};
  return closest;
}

// A question to a curve, which writes its answer after the arguments. When it can't, the answer is zero.
template <class Question>
struct Query;
// Splits a signature such as `double(Point)` into answer and arguments; `Member` then takes `const
// KyGePoint3d&` and `double&` and returns a status.
template <class Answer, class... Arguments>
struct Query<Answer(Arguments...)> {
  using Member = Kyad::ErrorStatus (KyDbCurve::*)(Arguments..., Answer&) const;

  template <Member Ask>
  static Answer ask(const KyDbCurve& self, std::remove_cvref_t<Arguments>... arguments) {
    // The status is dropped, so without the braces a failed call could return an indeterminate
    // number.
    Answer answer{};
    (self.*Ask)(arguments..., answer);
    return answer;
  }
};
// `getFirstDeriv` is asked with a `double` and with a point; the type of `Ask`, built from
// `Question`, picks the matching overload.
template <class Question, typename Query<Question>::Member Ask>
constexpr auto ask = method<Query<Question>::template ask<Ask>>;

using Point = const KyGePoint3d&;

constexpr MethodRow curveMethods[] = {
    {"getArea", method<[](const KyDbCurve& self) {
       double area = 0;
       self.getArea(area);
       return area;
     }>},
    {"getClosestPointTo", orUndefined<closestPoint>},
    {"getDistAtParam", ask<double(double), &KyDbCurve::getDistAtParam>},
    {"getDistAtPoint", ask<double(Point), &KyDbCurve::getDistAtPoint>},
    {"getEndParam", ask<double(), &KyDbCurve::getEndParam>},
    {"getEndPoint", ask<KyGePoint3d(), &KyDbCurve::getEndPoint>},
    {"getFirstDerivByParam", ask<KyGeVector3d(double), &KyDbCurve::getFirstDeriv>},
    {"getFirstDerivByPt", ask<KyGeVector3d(Point), &KyDbCurve::getFirstDeriv>},
    {"getParamAtDist", ask<double(double), &KyDbCurve::getParamAtDist>},
    {"getParamAtPoint", ask<double(Point), &KyDbCurve::getParamAtPoint>},
    {"getPointAtDist", ask<KyGePoint3d(double), &KyDbCurve::getPointAtDist>},
    {"getPointAtParam", ask<KyGePoint3d(double), &KyDbCurve::getPointAtParam>},
    {"getStartParam", ask<double(), &KyDbCurve::getStartParam>},
    {"getStartPoint", ask<KyGePoint3d(), &KyDbCurve::getStartPoint>},
    {"getOffsetCurvesEx", method<[](const KyDbCurve& self, double distance, KyGePoint3d side) {
       // -5 and 5 both reach the engine as 5. A distance that is NaN or infinite skips the call
       // and gives an empty list.
       QvNewEntities curves;
       // The point tells the side, whatever the sign.
       if (std::isfinite(distance)) self.getOffsetCurvesEx(std::abs(distance), curves, side);
       return takeOver(curves);
     }>},
    {"splitCurvesByParams", method<[](const KyDbCurve& self, std::vector<double> params) {
       QvNewEntities pieces;
       // Without parameters the engine isn't called and the list is empty; the whole curve isn't
       // returned as a single piece.
       if (!params.empty()) self.getSplitCurves(arrayOf(params), pieces);
       return takeOver(pieces);
     }>},
    {"splitCurvesByPts", nothing},
    {"getSamplePoints", method<[](const KyDbCurve& self, double approximation) {
       QvPointArray points;
       // The call has to fill it, but the script gets the points alone.
       KyArray<double> params;
       self.getSamplePoints(approximation, points, params);
       return vectorOf<KyGePoint3d>(points);
     }>},
};

const Definition curve{"QvJSCurve", {.methods = curveMethods}};

constexpr AccessorRow lineAccessors[] = {
    property<&KyDbLine::startPoint, &KyDbLine::setStartPoint>("startPoint"),
    property<&KyDbLine::endPoint, &KyDbLine::setEndPoint>("endPoint"),
};
// The 4 is the count of plain numbers: x and y of two points. The other form takes the points as
// such.
constexpr Form lineForms[] = {
    form<make<KyDbLine, KyGePoint2d, KyGePoint2d>>(4),
    form<make<KyDbLine, KyGePoint3d, KyGePoint3d>>(),
};

const Definition line{"Line",
                      {.accessors = lineAccessors, .forms = lineForms, .engineClass = KyDbLine::desc}};

template <class Curve>
KyGePoint3d center(const Curve& self) {
  return self.center();
}
template <class Curve>
constexpr AccessorRow radius = property<[](const Curve& self) { return self.radius(); },
                                        [](Curve& self, double radius) { self.setRadius(radius); }>("radius");

constexpr AccessorRow arcAccessors[] = {
    // Arrays don't count here.
    property<center<KyDbArc>, [](KyDbArc& self, const QvJSPoint* center) { self.setCenter(center->value); }>(
        "center"),
    property<&KyDbArc::startAngle, &KyDbArc::setStartAngle>("startAngle"),
    property<&KyDbArc::endAngle, &KyDbArc::setEndAngle>("endAngle"),
    radius<KyDbArc>,
};
constexpr Form arcForms[] = {
    form<make<KyDbArc, KyGePoint2d, double, double, double>>(5),
    form<make<KyDbArc, KyGePoint3d, double, double, double>>(),
};

const Definition arc{"Arc", {.accessors = arcAccessors, .forms = arcForms, .engineClass = KyDbArc::desc}};

// Unlike the arc's, this setter takes a converted point, so merging the two `center` rows would
// change what a script may assign.
constexpr AccessorRow circleAccessors[] = {
    property<center<KyDbCircle>, [](KyDbCircle& self, KyGePoint3d center) { self.setCenter(center); }>(
        "center"),
    radius<KyDbCircle>,
};
constexpr Form circleForms[] = {
    form<make<KyDbCircle, KyGePoint2d, double>>(3),
    form<[](KyGePoint3d center, double radius) {
      // This constructor wants a normal between center and radius; the script gives none, so the
      // circle lies parallel to the XY plane.
      return std::make_unique<KyDbCircle>(center, KyGeVector3d::kZAxis, radius);
    }>(),
};

const Definition circle{
    "Circle", {.accessors = circleAccessors, .forms = circleForms, .engineClass = KyDbCircle::desc}};

constexpr AccessorRow ellipseAccessors[] = {
    property<&KyDbEllipse::startAngle, &KyDbEllipse::setStartAngle>("startAngle"),
    property<&KyDbEllipse::endAngle, &KyDbEllipse::setEndAngle>("endAngle"),
    property<&KyDbEllipse::radiusRatio, &KyDbEllipse::setRadiusRatio>("radiusRatio"),
    property<&KyDbEllipse::center, &KyDbEllipse::setCenter>("center"),
    readOnly<&KyDbEllipse::majorAxis>("majorAxis"),
    readOnly<&KyDbEllipse::minorAxis>("minorAxis"),
};
template <class Center>
std::unique_ptr<KyDbEllipse> makeEllipse(Center center, double majorX, double majorY, double ratio) {
  // The numbers 0, 0, 3, 4, 0.5 give a major axis of (3, 4, 0), of length 5: it is a vector from
  // the center, not an end point.
  return std::make_unique<KyDbEllipse>(center, KyGeVector3d::kZAxis, KyGeVector3d(majorX, majorY, 0), ratio);
}
constexpr Form ellipseForms[] = {
    form<makeEllipse<KyGePoint2d>>(5),
    form<makeEllipse<KyGePoint3d>>(),
};

const Definition ellipse{
    "Ellipse", {.accessors = ellipseAccessors, .forms = ellipseForms, .engineClass = KyDbEllipse::desc}};

constexpr MethodRow splineMethods[] = {{"getFitData", nothing}};

const Definition spline{"Spline", {.methods = splineMethods, .engineClass = KyDbSpline::desc}};

}  // namespace
}  // namespace js
