/*
 * Publishes dimensions to scripts: one set of methods and properties for what they share, then a
 * class for each kind with its own points, angles and constructor arguments. Shared setters
 * wrapped in `set` or `setVariable` replace the engine's status with true, while methods of the
 * kinds go through `own` and pass the native answer on. Most kinds get their constructor from
 * `from`, which lists the argument types in the order of the native constructor; what it leaves
 * out has to be set on the finished object.
 */
#include "bindings/entity_rows.h"
#include "bindings/enumerations.h"
#include "bindings/object_wrapper.h"
#include "database/tables/block_record.h"
#include "database/tables/dimension_style.h"
#include "dimension/kinds/angular.h"
#include "dimension/kinds/arc_length.h"
#include "dimension/kinds/linear.h"
#include "dimension/kinds/ordinate.h"
#include "dimension/kinds/radial.h"

// What all dimensions have, and their nine kinds.
namespace js {
namespace {

using Point = KyGePoint3d;

// `set` answers true when the setter ran, whatever that answered; `setVariable` answers true in any case.
template <auto Set, class... Arguments>
bool confirm(KyDbDimension& self, Arguments... arguments) {
  // `invoke` lets `Set` be a member such as `SetDimVarInt` or a free function such as
  // `setBlockScale`. The result is dropped, so the answer doesn't tell a script that the engine
  // refused a value.
  std::invoke(Set, self, arguments...);
  return true;
}
template <auto Set, class Value>
constexpr auto set = method<confirm<Set, Value>>;
// The `int32_t` is the variable's number and comes before the new value. The last `true` is what
// `method` answers when the setter didn't run.
template <auto Set, class Value>
constexpr auto setVariable = method<confirm<Set, int32_t, Value>, true>;

void setBlockScale(KyDbDimension& self, Point factors) {
  // Scripts hand the three factors over as a point, so (2, 2, 1) doubles X and Y and leaves Z. A
  // zero goes on as it is, whereas `drawBlockReference` replaces a zero scale.
  self.setDimBlockScale({factors.x, factors.y, factors.z});
}

Kyad::ErrorStatus useDefaultTextPosition(KyDbDimension& self) {
  // Kept because it is the script's answer; what `setTextPosition` answers below doesn't count.
  // That reset runs whatever status came back here.
  const Kyad::ErrorStatus status = self.useDefaultTextPosition();
  // Radii and diameters go by any position, so theirs has to be given up.
  if (dynamic_cast<QvLeaderDimensionImp*>(self.getKyDbDimensionImp())) self.setTextPosition({});
  return status;
}

// Rows that name a member directly, such as `useSetTextPosition`, give the script that member's
// own answer, so moving a row to `set` or back changes what scripts see. Ids of blocks and styles
// both come as `KyDbObjectId`; the record class given to `refer` is what tells them apart, so it
// has to fit the setter beside it.
constexpr MethodRow dimensionMethods[] = {
    {"getTextPosition", method<&KyDbDimension::textPosition>},
    {"setTextPosition", method<&KyDbDimension::putTextAt>},
    {"usingDefaultTextPosition", method<&KyDbDimension::isUsingDefaultTextPosition>},
    {"useDefaultTextPosition", method<useDefaultTextPosition>},
    {"useSetTextPosition", method<&KyDbDimension::useSetTextPosition>},
    {"recomputeDimBlock",
     method<[](KyDbDimension& self, bool force) { return self.recomputeDimBlock(force); }>},
    {"getDimVarInt", method<&KyDbDimension::GetDimVarInt>},
    {"setDimVarInt", setVariable<&KyDbDimension::SetDimVarInt, KeptInt>},
    {"getDimVarDouble", method<&KyDbDimension::GetDimVarDouble>},
    {"setDimVarDouble", setVariable<&KyDbDimension::SetDimVarDouble, double>},
    {"getDimVarString", method<&KyDbDimension::GetDimVarString>},
    {"setDimVarString", setVariable<&KyDbDimension::SetDimVarString, QvStringA>},
    {"getDimVarObjectId", method<&KyDbDimension::GetDimVarObjectId>},
    {"setDimVarObjectId", setVariable<&KyDbDimension::SetDimVarObjectId, KyDbObjectId>},
    {"getDimBlockId", method<&KyDbDimension::dimBlockId>},
    {"setDimBlockId",
     set<refer<KyDbBlockTableRecord, &KyDbDimension::setDimBlockId, KyDbDimension>, KyDbObjectId>},
    {"getDimBlockPosition", method<&KyDbDimension::dimBlockPosition>},
    {"setDimBlockPosition", set<&KyDbDimension::setDimBlockPosition, Point>},
    {"getDimensionStyle", method<&KyDbDimension::dimensionStyle>},
    {"setDimensionStyle",
     set<refer<KyDbDimStyleTableRecord, &KyDbDimension::setDimensionStyle, KyDbDimension>, KyDbObjectId>},
    {"getDimBlockScale", method<&KyDbDimension::dimBlockScale>},
    {"setDimBlockScale", set<setBlockScale, Point>},
};

// `textAttachment` is read as a plain number but written through `AttachmentPoint`, so that
// conversion settles which values are accepted before the setter runs.
constexpr AccessorRow dimensionAccessors[] = {
    property<&KyDbDimension::dimBlockRotation, setOrNone<&KyDbDimension::setDimBlockRotation>>(
        "dimBlockRotation"),
    property<&KyDbDimension::elevation, setOrNone<&KyDbDimension::setElevation>>("elevation"),
    property<[](const KyDbDimension& self) { return QvStringA(self.dimensionText()); },
             &KyDbDimension::setDimensionText>("dimensionText"),
    property<&KyDbDimension::textRotation, setOrNone<&KyDbDimension::setTextRotation>>("textRotation"),
    property<[](const KyDbDimension& self) { return int32_t{self.textAttachment()}; },
             [](KyDbDimension& self, AttachmentPoint point) { self.setTextAttachment(point); },
             KyDbMText::kTopCenter>("textAttachment"),
    property<&KyDbDimension::horizontalRotation, setOrNone<&KyDbDimension::setHorizontalRotation>>(
        "horizontalRotation"),
};

// Has neither forms nor an engine class: it holds what the kinds share and offers no way to build
// a bare dimension from arguments.
const Definition dimension{"QvJSDimension", {.methods = dimensionMethods, .accessors = dimensionAccessors}};

// The one form of a kind: the arguments of its own constructor, without text and style.
template <class Kind, class... Arguments>
constexpr Form from[] = {form<make<Kind, Arguments...>>()};

using Aligned = KyDbAlignedDimension;
constexpr AccessorRow alignedAccessors[] = {
    property<&Aligned::oblique, setOrNone<&Aligned::setOblique>>("oblique"),
    property<&Aligned::xLine1Point, &Aligned::setXLine1Point>("xLine1Point"),
    property<&Aligned::xLine2Point, &Aligned::setXLine2Point>("xLine2Point"),
    property<&Aligned::dimLinePoint, &Aligned::setDimLinePoint>("dimLinePoint"),
};
// The two extension line points come first, then one on the dimension line, the order
// `drawDimAligned` uses too. There the style of the `Draw` object is added; here the script gives
// points alone.
const Definition aligned{"AlignedDimension",
                         {.accessors = alignedAccessors,
                          .forms = from<Aligned, Point, Point, Point>,
                          .engineClass = Aligned::desc}};

using Rotated = KyDbRotatedDimension;
constexpr AccessorRow rotatedAccessors[] = {
    property<&Rotated::oblique, setOrNone<&Rotated::setOblique>>("oblique"),
    property<&Rotated::rotation, setOrNone<&Rotated::setRotation>>("rotation"),
    property<&Rotated::xLine1Point, &Rotated::setXLine1Point>("xLine1Point"),
    property<&Rotated::xLine2Point, &Rotated::setXLine2Point>("xLine2Point"),
    property<&Rotated::dimLinePoint, &Rotated::setDimLinePoint>("dimLinePoint"),
};
// The rotation leads, as in the native constructor: rotation, first point, second point, line
// point. `drawDimRotated` of the `Draw` object takes the same values with the rotation last.
const Definition rotated{"RotatedDimension",
                         {.accessors = rotatedAccessors,
                          .forms = from<Rotated, SizeOrNone, Point, Point, Point>,
                          .engineClass = Rotated::desc}};

using Diametric = KyDbDiametricDimension;
constexpr AccessorRow diametricAccessors[] = {
    property<&Diametric::chordPoint, &Diametric::setChordPoint>("chordPoint"),
    property<&Diametric::farChordPoint, &Diametric::setFarChordPoint>("farChordPoint"),
    property<&Diametric::leaderLength, setOrNone<&Diametric::setLeaderLength>>("leaderLength"),
};
// The leader length is a `SizeOrNone` here and goes through `setOrNone` in the accessor; keep the
// two alike, or constructor and property may read the same value differently.
const Definition diametric{"DiametricDimension",
                           {.accessors = diametricAccessors,
                            .forms = from<Diametric, Point, Point, SizeOrNone>,
                            .engineClass = Diametric::desc}};

using Radial = KyDbRadialDimension;
// The two angles go straight to their setters, unlike the leader length. They aren't constructor
// arguments, so a script that wants its own values sets them afterwards.
constexpr AccessorRow radialAccessors[] = {
    property<&Radial::center, &Radial::setCenter>("center"),
    property<&Radial::chordPoint, &Radial::setChordPoint>("chordPoint"),
    property<&Radial::extArcStartAngle, &Radial::setExtArcStartAngle>("extArcStartAngle"),
    property<&Radial::extArcEndAngle, &Radial::setExtArcEndAngle>("extArcEndAngle"),
    property<&Radial::leaderLength, setOrNone<&Radial::setLeaderLength>>("leaderLength"),
};
const Definition radial{"RadialDimension",
                        {.accessors = radialAccessors,
                         .forms = from<Radial, Point, Point, SizeOrNone>,
                         .engineClass = Radial::desc}};

// Methods of the kinds answer nothing when they didn't run.
template <auto Work>
constexpr auto own = method<Work, Undefined{}>;

using Large = KyDbRadialDimensionLarge;
// Points of this kind are reached by methods, not by properties as in the plain radial dimension.
// The setters skip `confirm`, so a script sees what the setter itself answered.
constexpr MethodRow largeMethods[] = {
    {"getCenter", own<&Large::center>},
    {"setCenter", own<&Large::setCenter>},
    {"getChordPoint", own<&Large::chordPoint>},
    {"setChordPoint", own<&Large::setChordPoint>},
    {"getOverrideCenter", own<&Large::overrideCenter>},
    {"setOverrideCenter", own<&Large::setOverrideCenter>},
    {"getJogPoint", own<&Large::jogPoint>},
    {"setJogPoint", own<&Large::setJogPoint>},
    {"setOverrideCenterPP", own<&Large::setOverrideCenterPP>},
    {"setJogPointPP", own<&Large::setJogPointPP>},
    {"setTextPositionPP", own<&Large::setTextPositionPP>},
};
constexpr AccessorRow largeAccessors[] = {
    property<&Large::jogAngle, &Large::setJogAngle>("jogAngle"),
    property<&Large::extArcStartAngle, &Large::setExtArcStartAngle>("extArcStartAngle"),
    property<&Large::extArcEndAngle, &Large::setExtArcEndAngle>("extArcEndAngle"),
};
const Definition large{"RadiaDimensionLarge",
                       {.methods = largeMethods,
                        .accessors = largeAccessors,
                        .forms = from<Large, Point, Point, Point, Point, double>,
                        .engineClass = Large::desc}};

using TwoLine = KyDb2LineAngularDimension;
constexpr AccessorRow twoLineAccessors[] = {
    property<&TwoLine::arcPoint, &TwoLine::setArcPoint>("arcPoint"),
    property<&TwoLine::xLine1End, &TwoLine::setXLine1End>("xLine1End"),
    property<&TwoLine::xLine1Start, &TwoLine::setXLine1Start>("xLine1Start"),
    property<&TwoLine::xLine2End, &TwoLine::setXLine2End>("xLine2End"),
    property<&TwoLine::xLine2Start, &TwoLine::setXLine2Start>("xLine2Start"),
    property<&TwoLine::extArcOn, &TwoLine::setExtArcOn>("extArcOn"),
};
// Five points: start and end of both lines, 2 + 2, and the arc point. They share one type, so the
// compiler can't notice when a caller mixes up their order.
const Definition twoLine{"TwoLineAngularDimension",
                         {.accessors = twoLineAccessors,
                          .forms = from<TwoLine, Point, Point, Point, Point, Point>,
                          .engineClass = TwoLine::desc}};

using ThreePoint = KyDb3PointAngularDimension;
constexpr AccessorRow threePointAccessors[] = {
    property<&ThreePoint::extArcOn, &ThreePoint::setExtArcOn>("extArcOn"),
    property<&ThreePoint::arcPoint, &ThreePoint::setArcPoint>("arcPoint"),
    property<&ThreePoint::xLine1Point, &ThreePoint::setXLine1Point>("xLine1Point"),
    property<&ThreePoint::xLine2Point, &ThreePoint::setXLine2Point>("xLine2Point"),
    property<&ThreePoint::centerPoint, &ThreePoint::setCenterPoint>("centerPoint"),
};
// Four points for four of the five properties. `extArcOn` isn't among the arguments, so it stays
// as the native constructor left it until a script sets it.
const Definition threePoint{"ThreePtAngularDimension",
                            {.accessors = threePointAccessors,
                             .forms = from<ThreePoint, Point, Point, Point, Point>,
                             .engineClass = ThreePoint::desc}};

using Arc = KyDbArcDimension;
// `hasLeader` answers a number, so a script that compares it with `=== true` gets false.
// `arcSymbolType` is taken as a `KeptInt`, the type `setDimVarInt` uses as well.
constexpr AccessorRow arcAccessors[] = {
    property<&Arc::isPartial, &Arc::setIsPartial>("isPartial"),
    property<&Arc::arcStartParam, &Arc::setArcStartParam>("arcStartParam"),
    property<&Arc::arcEndParam, &Arc::setArcEndParam>("arcEndParam"),
    // Read as a number.
    property<[](const Arc& self) { return int32_t{self.hasLeader()}; }, &Arc::setHasLeader>("hasLeader"),
    property<&Arc::arcSymbolType, [](Arc& self, KeptInt type) { self.setArcSymbolType(type); }>(
        "arcSymbolType"),
    property<&Arc::arcPoint, &Arc::setArcPoint>("arcPoint"),
};
const Definition arc{
    "ArcDimension",
    {.accessors = arcAccessors, .forms = from<Arc, Point, Point, Point, Point>, .engineClass = Arc::desc}};

using Ordinate = KyDbOrdinateDimension;
constexpr MethodRow ordinateMethods[] = {
    {"isUsingXAxis", own<&Ordinate::isUsingXAxis>},
    {"isUsingYAxis", own<&Ordinate::isUsingYAxis>},
    {"useXAxis", own<&Ordinate::useXAxis>},
    {"useYAxis", own<&Ordinate::useYAxis>},
    {"getOrigin", own<&Ordinate::origin>},
    {"setOrigin", own<&Ordinate::setOrigin>},
    {"getDefiningPoint", own<&Ordinate::definingPoint>},
    {"setDefiningPoint", own<&Ordinate::setDefiningPoint>},
    {"getLeaderEndPoint", own<&Ordinate::leaderEndPoint>},
    {"setLeaderEndPoint", own<&Ordinate::setLeaderEndPoint>},
};
constexpr Form ordinateForms[] = {
    form<[](bool usesXAxis, Point definingPoint, Point leaderEnd, QvStringA text, KyDbObjectId style) {
      // Text and style are arguments here, so `from` doesn't serve. `text` is a parameter by
      // value: the pointer from `c_str()` holds while the constructor runs, not beyond this
      // function.
      return std::make_unique<Ordinate>(usesXAxis, definingPoint, leaderEnd, text.c_str(), style);
    }>(),
};
const Definition ordinate{
    "OrdinateDimension", {.methods = ordinateMethods, .forms = ordinateForms, .engineClass = Ordinate::desc}};

}  // namespace
}  // namespace js
