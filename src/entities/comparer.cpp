/*
 * Tells in what respect two entities differ, as a single answer. `compareEntitiesById` looks both
 * up, compares the properties that every entity has, then finds the `compare` for their class in a
 * table, and merges the two results. Layers, linetypes, text styles and blocks are matched by the
 * names of their records and not by ids, so that entities of two drawings can be found alike.
 * Numbers and most points go through `same`, which allows for a small tolerance.
 */
#include "entities/comparer.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "database/objects/writable.h"
#include "database/tables/symbol_table.h"
#include "dimension/kinds/angular.h"
#include "dimension/kinds/linear.h"
#include "dimension/kinds/radial.h"
#include "entities/blocks/block_reference.h"
#include "entities/curves/arc.h"
#include "entities/curves/circle.h"
#include "entities/curves/ellipse.h"
#include "entities/curves/line.h"
#include "entities/curves/spline.h"
#include "entities/figures/point.h"
#include "entities/hatches/hatch.h"
#include "entities/polylines/polyline.h"
#include "entities/sheets/viewport.h"
#include "entities/texts/mtext.h"
#include "entities/texts/text.h"
#include "foundation/code_page.h"

namespace {

constexpr double kTolerance = 1e-7;

// The tolerance is absolute, whatever the size of the numbers: 5 and 5.00000005 are the same, 5
// and 5.0000002 are not. Flags and counts that come here through `sameIn` are turned into doubles,
// so they must match exactly.
bool same(double a, double b) { return std::abs(a - b) < kTolerance; }
// The tolerance is one of the distance of points, but of the squared difference of vectors.
template <class Value>
requires requires(Value value) { value.x; }
bool same(const Value& a, const Value& b) { return a.isEqualTo(b, KyGeTol(kTolerance)); }

template <class List>
bool sameItems(const List& a, const List& b) {
  // Both ends are given, so lists of different length are unequal and neither is read past its
  // end.
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](const auto& x, const auto& y) { return same(x, y); });
}

// Whether both answer the same to each of the getters.
template <class T, class... Getter>
bool sameIn(const T& a, const T& b, Getter... get) {
  // The getters are asked in the order given, and the first that differs ends the comparison.
  return (same((a.*get)(), (b.*get)()) && ...);
}

QvDifference geometry(bool isSame) { return isSame ? kNoDifference : kOtherGeometry; }

// An id that leads to no such record gives an empty name, so two of them count as equal.
QvStringA nameOf(KyDbObjectId id) {
  const auto* record = peekLive<KyDbSymbolTableRecord>(id);
  return record ? record->name() : QvStringA();
}

bool isGenerated(const QvStringA& name) {
  // Looks at the first two bytes only. "*U12" and "A$C5" count as generated, and so does an empty
  // name, but a lone "*" doesn't, as something must follow the star.
  const std::string start = foldDrawingText(name).bytes().substr(0, 2);
  return start.empty() || (start.size() == 2 && start[0] == '*') || start == "A$" || start == "$D";
}

// One `compare` for each kind, and a row for it below.

QvDifference compare(const KyDbLine& a, const KyDbLine& b) {
  // A line has no direction here: from (0, 0) to (1, 0) is the same as from (1, 0) to (0, 0).
  const bool isSame = (a.startPoint() == b.startPoint() && a.endPoint() == b.endPoint()) ||
                      (a.startPoint() == b.endPoint() && a.endPoint() == b.startPoint());
  return isSame ? kNoDifference : kOtherShape;
}

QvDifference compare(const KyDbPolyline& a, const KyDbPolyline& b) {
  const auto sameVertex = [](const QvPolylineVertex& x, const QvPolylineVertex& y) {
    return same(x.place(), y.place()) && same(x.bulge, y.bulge) && same(x.startWidth, y.startWidth) &&
           same(x.endWidth, y.endWidth);
  };
  // The vertices must match in number and order, so a polyline that runs the other way differs.
  // Once they match, the count of one serves for both, and for two empty polylines the closed flag
  // doesn't matter.
  const bool isSame = std::ranges::equal(a.getKyDbPolylineImp()->vertices(),
                                         b.getKyDbPolylineImp()->vertices(), sameVertex) &&
                      (a.numVerts() == 0 || a.isClosed() == b.isClosed());
  return isSame ? kNoDifference : kOtherShape;
}

QvDifference compare(const KyDbEllipse& a, const KyDbEllipse& b) {
  // The axes and angles are compared as they stand. An ellipse of the same form with its major
  // axis pointing the opposite way counts as different.
  return geometry(sameIn(a, b, &KyDbEllipse::center, &KyDbEllipse::majorAxis, &KyDbEllipse::minorAxis,
                         &KyDbEllipse::radiusRatio, &KyDbEllipse::startAngle, &KyDbEllipse::endAngle));
}

QvDifference compare(const KyDbSpline& first, const KyDbSpline& second) {
  // Reads all the data of a spline in one call. The members get their initial values before the
  // constructor's body runs, so the call then writes over them.
  struct Nurbs {
    explicit Nurbs(const KyDbSpline& spline) {
      spline.getNurbsData(degree, rational, closed, periodic, points, knots, weights, pointTolerance,
                          knotTolerance);
    }
    int32_t degree = 0;
    bool rational = false, closed = false, periodic = false;
    QvPointArray points;
    KyArray<double> knots, weights;
    double pointTolerance = 0, knotTolerance = 0;
  } const a(first), b(second);
  // Compares the definition, not the course of the curve: the same curve with an additional knot
  // is another spline.
  return geometry(a.degree == b.degree && a.rational == b.rational && a.closed == b.closed &&
                  a.periodic == b.periodic && same(a.pointTolerance, b.pointTolerance) &&
                  same(a.knotTolerance, b.knotTolerance) && sameItems(a.points, b.points) &&
                  sameItems(a.knots, b.knots) && sameItems(a.weights, b.weights));
}

QvDifference compare(const KyDbArc& a, const KyDbArc& b) {
  // The normal isn't asked for here or in the other kinds, because `compareProperties` looks at
  // it.
  return geometry(sameIn(a, b, &KyDbArc::center, &KyDbArc::radius, &KyDbArc::startAngle, &KyDbArc::endAngle));
}

QvDifference compare(const KyDbCircle& a, const KyDbCircle& b) {
  return geometry(sameIn(a, b, &KyDbCircle::center, &KyDbCircle::radius));
}

QvDifference compare(const KyDbPoint& a, const KyDbPoint& b) {
  return geometry(same(a.position(), b.position()));
}

QvDifference compare(const KyDbBlockReference& a, const KyDbBlockReference& b) {
  const QvStringA name = nameOf(a.blockTableRecord()), otherName = nameOf(b.blockTableRecord());
  // Older drawings hold the factors in single precision.
  const KyGeVector3dFloat factors = a.scaleFactors(), otherFactors = b.scaleFactors();
  // Both factors are rounded to single precision first. Otherwise 100.1 and its single-precision
  // value, which lie about 0.0000015 apart, would exceed the tolerance. Generated names may
  // differ, so blocks "*U5" and "*U9" match whatever they contain. The z factor and the attributes
  // don't count.
  return geometry(sameIn(a, b, &KyDbBlockReference::position, &KyDbBlockReference::rotation) &&
                  same(factors.x, otherFactors.x) && same(factors.y, otherFactors.y) &&
                  (name == otherName || (isGenerated(name) && isGenerated(otherName))));
}

QvDifference compareStyles(const KyDbEntity& a, const KyDbEntity& b) {
  // Only the names of the styles are compared, not their settings.
  return nameOf(a.textStyle()) == nameOf(b.textStyle()) ? kNoDifference : kOtherTextStyle;
}

// An escape is the character that it stands for.
std::u16string wordsOf(const KyDbText& text) {
  return codePageToWideString(text.textStringConst(), CodePage::kSimplifiedChinese);
}

QvDifference compare(const KyDbText& a, const KyDbText& b) {
  KyDbExtents box, otherBox;
  // Texts whose points differ still stand alike when they fill the same box. The boxes are worked
  // out only in that case, and a text that yields none counts as standing elsewhere.
  const bool standAlike = sameIn(a, b, &KyDbText::position, &KyDbText::alignmentPoint) ||
                          (a.getGeomExtents(box) == Kyad::eOk && b.getGeomExtents(otherBox) == Kyad::eOk &&
                           sameIn(box, otherBox, &KyDbExtents::minPoint, &KyDbExtents::maxPoint));
  if (!standAlike ||
      !sameIn(a, b, &KyDbText::oblique, &KyDbText::rotation, &KyDbText::height, &KyDbText::widthFactor)) {
    return kOtherGeometry;
  }
  // The order of the checks decides the answer: with other words and another justification it is
  // `kOtherText`, while another height comes before both. The style is reached only when all else
  // matches.
  if (wordsOf(a) != wordsOf(b)) return kOtherText;
  const bool isSame = sameIn(a, b, &KyDbText::horizontalMode, &KyDbText::verticalMode,
                             &KyDbText::isMirroredInX, &KyDbText::isMirroredInY);
  return isSame ? compareStyles(a, b) : kOtherGeometry;
}

QvDifference compare(const KyDbMText& a, const KyDbMText& b) {
  if (!sameIn(a, b, &KyDbMText::location, &KyDbMText::direction, &KyDbMText::rotation, &KyDbMText::width,
              &KyDbMText::textHeight, &KyDbMText::attachment)) {
    return kOtherGeometry;
  }
  // `compareContent` is true when the contents differ, the reverse of the `same` functions.
  return a.getKyDbMTextImp()->compareContent(&b) ? kOtherText : compareStyles(a, b);
}

bool sameEdge(const KyGeLineSeg2d& a, const KyGeLineSeg2d& b) {
  // Unlike for `KyDbLine`, the direction counts: an edge with its ends swapped is another one.
  return sameIn(a, b, &KyGeLineSeg2d::startPoint, &KyGeLineSeg2d::endPoint);
}
bool sameEdge(const KyGeCircArc2d& first, const KyGeCircArc2d& second) {
  // Start and end angles can be compared only when both arcs count them from the same direction.
  const KyGeCircArc2d a = countedFromXAxis(first), b = countedFromXAxis(second);
  const auto sameAngle = [](double x, double y) {
    // Whole turns drop out, so an angle of exactly one turn equals 0. The tolerance is far wider
    // than `kTolerance`, and holds for the angles only.
    return QvT::IsEqual(std::fmod(x, kgeTurn), std::fmod(y, kgeTurn), 0.009);
  };
  return sameIn(a, b, &KyGeCircArc2d::center, &KyGeCircArc2d::radius, &KyGeCircArc2d::isClockWise) &&
         sameAngle(a.startAng(), b.startAng()) && sameAngle(a.endAng(), b.endAng());
}
bool sameEdge(const KyGeEllipArc2d& a, const KyGeEllipArc2d& b) {
  using Arc = KyGeEllipArc2d;
  return sameIn(a, b, &Arc::center, &Arc::minorRadius, &Arc::majorRadius, &Arc::isClockWise, &Arc::startAng,
                &Arc::endAng, &Arc::minorAxis, &Arc::majorAxis);
}
bool sameEdge(const KyGeNurbCurve2d&, const KyGeNurbCurve2d&) { return true; }

bool sameLoop(const KyDbHatchLoopRecord& a, const KyDbHatchLoopRecord& b) {
  const auto sameVertices = [](const auto& x, const auto& y) {
    return same(x.point, y.point) && same(x.bulge, y.bulge);
  };
  const auto sameEdges = [](const KyDbHatchEdge& x, const KyDbHatchEdge& y) {
    // The types must be compared first, because the cast below takes the curve of `y` for the
    // class of the curve of `x`.
    bool isSame = x.type() == y.type();
    if (isSame)
      x.visit([&](const auto& curve) { isSame = sameEdge(curve, static_cast<decltype(curve)>(*y.curve())); });
    return isSame;
  };
  // Vertices and edges are compared in their order, so the same outline begun at another corner
  // counts as different. A list that is empty in both loops is no difference.
  return std::ranges::equal(a.vertices, b.vertices, sameVertices) &&
         std::ranges::equal(a.edges, b.edges, sameEdges);
}

QvDifference compare(const KyDbHatch& a, const KyDbHatch& b) {
  // The loops must also come in the same order. Of the pattern's definitions only their number is
  // compared, beside its name, type, angle and scale.
  return geometry(std::ranges::equal(a.getKyDbHatchImp()->loops, b.getKyDbHatchImp()->loops, sameLoop) &&
                  QvStringA(a.patternName()) == b.patternName() &&
                  sameIn(a, b, &KyDbHatch::patternType, &KyDbHatch::patternAngle, &KyDbHatch::patternScale,
                         &KyDbHatch::numPatternDefinitions, &KyDbHatch::hatchObjectType,
                         &KyDbHatch::gradientType));
}

// Checks what all the kinds of dimensions below share, the text with its place and rotation, then
// the getters that the caller adds for its own kind.
template <class T, class... Getter>
QvDifference compareDimensions(const T& a, const T& b, Getter... get) {
  return geometry(QvStringA(a.dimensionText()) == b.dimensionText() &&
                  sameIn(a, b, &T::textPosition, &T::textRotation, get...));
}

QvDifference compare(const KyDbRotatedDimension& a, const KyDbRotatedDimension& b) {
  using T = KyDbRotatedDimension;
  // Each point is compared with its namesake, so a dimension with its first and second points
  // swapped counts as different.
  return compareDimensions(a, b, &T::xLine1Point, &T::xLine2Point, &T::dimLinePoint, &T::oblique,
                           &T::rotation);
}

QvDifference compare(const KyDbAlignedDimension& a, const KyDbAlignedDimension& b) {
  using T = KyDbAlignedDimension;
  return compareDimensions(a, b, &T::xLine1Point, &T::xLine2Point, &T::dimLinePoint, &T::oblique);
}

QvDifference compare(const KyDbRadialDimension& a, const KyDbRadialDimension& b) {
  using T = KyDbRadialDimension;
  return compareDimensions(a, b, &T::leaderLength, &T::center, &T::chordPoint);
}

QvDifference compare(const KyDbDiametricDimension& a, const KyDbDiametricDimension& b) {
  using T = KyDbDiametricDimension;
  return compareDimensions(a, b, &T::leaderLength, &T::chordPoint, &T::farChordPoint);
}

QvDifference compare(const KyDb2LineAngularDimension& a, const KyDb2LineAngularDimension& b) {
  using T = KyDb2LineAngularDimension;
  // The four ends are matched one by one: swapping the two lines, or the ends of one, makes a
  // difference.
  return compareDimensions(a, b, &T::arcPoint, &T::xLine1Start, &T::xLine1End, &T::xLine2Start,
                           &T::xLine2End);
}

// A row of the table. The class is held as a function that is called during the search, so that
// the table can be a constant without the class objects being known at compile time.
struct Kind {
  KyRxClass* (*itsClass)();
  QvDifference (*compare)(const KyDbEntity&, const KyDbEntity&);
};
// Makes the row for `T`. The casts rely on `compareKinds`, which calls a row only when both
// entities are exactly of its class. A new kind needs its `compare` above this point and a row
// below.
template <class T>
constexpr Kind kind{&T::desc, [](const KyDbEntity& a, const KyDbEntity& b) {
                      return compare(static_cast<const T&>(a), static_cast<const T&>(b));
                    }};

// Exactly these classes count, not those derived from them.
constexpr Kind kKinds[] = {
    kind<KyDbLine>,                   //
    kind<KyDbPolyline>,               //
    kind<KyDbEllipse>,                //
    kind<KyDbSpline>,                 //
    kind<KyDbArc>,                    //
    kind<KyDbCircle>,                 //
    kind<KyDbBlockReference>,         //
    kind<KyDbPoint>,                  //
    kind<KyDbText>,                   //
    kind<KyDbMText>,                  //
    kind<KyDbHatch>,                  //
    kind<KyDbRotatedDimension>,       //
    kind<KyDbAlignedDimension>,       //
    kind<KyDbRadialDimension>,        //
    kind<KyDbDiametricDimension>,     //
    kind<KyDb2LineAngularDimension>,  //
};

QvDifference compareKinds(const KyDbEntity& a, const KyDbEntity& b) {
  // This check covers both entities, so the search below needs to look at the class of `a` only.
  if (a.isA() != b.isA()) return kOtherClass;
  for (const Kind& row : kKinds) {
    if (a.isA() == row.itsClass()) return row.compare(a, b);
  }
  // Kept apart from `kNoDifference`, as the caller treats the two differently once a property
  // differs.
  return kNotCompared;
}

// Gives the first difference in the order colour, layer, linetype, normal; later ones go
// unreported. Another normal counts as another shape.
QvDifference compareProperties(const KyDbEntity& a, const KyDbEntity& b) {
  if (a.colorIndex() != b.colorIndex()) return kOtherColor;
  if (nameOf(a.layerId()) != nameOf(b.layerId())) return kOtherLayer;
  if (nameOf(a.linetypeId()) != nameOf(b.linetypeId())) return kOtherLinetype;
  return same(a.normal(), b.normal()) ? kNoDifference : kOtherShape;
}

// An entity that is open for writing is treated as if there were none, so the comparison then ends
// with `kNoEntity`.
const KyDbEntity* readable(KyDbObjectId id) {
  const auto* entity = peekLive<KyDbEntity>(id);
  return entity && !entity->isWriteEnabled() ? entity : nullptr;
}

}  // namespace

QvDifference compareEntitiesById(KyDbObjectId first, KyDbObjectId second) {
  const KyDbEntity *a = readable(first), *b = readable(second);
  // Must come before the check for null: a viewport as the first entity gives no difference even
  // when the second is missing or of another class. A viewport as the second has no such
  // exception.
  if (a && a->isA() == KyDbViewport::desc()) return kNoDifference;
  if (!a || !b) return kNoEntity;
  const QvDifference ofProperties = compareProperties(*a, *b), ofKind = compareKinds(*a, *b);
  // A property is named only when the kind finds no difference. A line in another colour gives
  // `kOtherColor`; if it was moved too, `kOtherShape`. A class without a row gives `kOtherShape`
  // here as well, since `kNotCompared` isn't `kNoDifference`.
  if (ofProperties != kNoDifference) return ofKind == kNoDifference ? ofProperties : kOtherShape;
  // With equal properties the kind's own answer stands, such as `kOtherText` or `kOtherClass`. Two
  // entities of a class without a row count as equal.
  return ofKind == kNotCompared ? kNoDifference : ofKind;
}
