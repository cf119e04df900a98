#pragma once

#include "dimension/kinds/dimension.h"

// What all dimensions of circles and arcs keep. The chord point may lie on the part of the circle between the
// two angles, counter-clockwise; equal angles mean all of it.
struct QvCircleDimensionImp : KyDbDimensionImp {
  KyGePoint3d chordPoint;
  float extArcStartAngle = 0, extArcEndAngle = 0;

  void turnWith(const KyGeMatrix3d& transform) override;

 protected:
  void circleFields(QvFields& f, float& ownValue);
};

// What radial and diametric dimensions share: these two kinds have a layout.
struct QvLeaderDimensionImp : QvCircleDimensionImp {
  float leaderLength = 1;  // only kept

  bool hasLayout() const override { return true; }
  bool isTextPlaced() const override { return hasTextPlace(); }
  void kindFields(QvFields& f) override { circleFields(f, leaderLength); }

 protected:
  // Moves one of the first two grips, which are the chord point and `other`. The text keeps its distance from
  // the chord point, and comes to lie in line with the two.
  void moveInLine(int32_t grip, const KyGeVector3d& offset, const KyGePoint3d& other);
};

struct KyDbRadialDimensionImp : QvLeaderDimensionImp {
  KyGePoint3d center;

  std::vector<KyGePoint3d*> points() override { return {&center, &chordPoint}; }
  Points snapPoints() const override { return {center, chordPoint}; }
  void moveGrip(int32_t grip, const KyGeVector3d& offset) override { moveInLine(grip, offset, center); }
};

struct KyDbDiametricDimensionImp : QvLeaderDimensionImp {
  KyGePoint3d farChordPoint;

  std::vector<KyGePoint3d*> points() override { return {&chordPoint, &farChordPoint}; }
  Points snapPoints() const override { return {chordPoint, farChordPoint, textPosition()}; }
  void moveGrip(int32_t grip, const KyGeVector3d& offset) override;
};

struct KyDbRadialDimensionLargeImp : QvCircleDimensionImp {
  KyGePoint3d center, overrideCenter, jogPoint;
  float jogAngle = 0;

  std::vector<KyGePoint3d*> points() override { return {&center, &chordPoint, &overrideCenter, &jogPoint}; }
  void kindFields(QvFields& f) override { circleFields(f, jogAngle); }
};

// The radius of a circle or an arc. With DIMTMOVE 0 a rebuild turns the chord point towards the text. Without
// a text position, a text that has room there stands halfway between center and chord point.
class KyDbRadialDimension : public KyDbDimension {
 public:
  KY_RUNTIME_CLASS(KyDbRadialDimension)
  KyDbRadialDimension() : KyDbDimension(std::make_unique<KyDbRadialDimensionImp>()) {}
  KyDbRadialDimension(const KyGePoint3d& center, const KyGePoint3d& chordPoint, double leaderLength,
                      const char* dimText = nullptr, KyDbObjectId dimStyle = {});

  KY_PLAIN_FIELD(KyGePoint3d, center, setCenter)
  KY_PLAIN_FIELD(KyGePoint3d, chordPoint, setChordPoint)
  KY_PLAIN_FIELD(double, leaderLength, setLeaderLength)
  KY_PLAIN_FIELD(double, extArcStartAngle, setExtArcStartAngle)
  KY_PLAIN_FIELD(double, extArcEndAngle, setExtArcEndAngle)

 private:
  KyDbRadialDimensionImp& data() const { return static_cast<KyDbRadialDimensionImp&>(*imp()); }
};

// The diameter between two opposite points. Its picture turns towards the text; the points stay.
class KyDbDiametricDimension : public KyDbDimension {
 public:
  KY_RUNTIME_CLASS(KyDbDiametricDimension)
  KyDbDiametricDimension() : KyDbDimension(std::make_unique<KyDbDiametricDimensionImp>()) {}
  KyDbDiametricDimension(const KyGePoint3d& chordPoint, const KyGePoint3d& farChordPoint, double leaderLength,
                         const char* dimText = nullptr, KyDbObjectId dimStyle = {});

  KY_PLAIN_FIELD(KyGePoint3d, chordPoint, setChordPoint)
  KY_PLAIN_FIELD(KyGePoint3d, farChordPoint, setFarChordPoint)
  KY_PLAIN_FIELD(double, leaderLength, setLeaderLength)
  KY_PLAIN_FIELD(double, extArcStartAngle, setExtArcStartAngle)
  KY_PLAIN_FIELD(double, extArcEndAngle, setExtArcEndAngle)

 private:
  KyDbDiametricDimensionImp& data() const { return static_cast<KyDbDiametricDimensionImp&>(*imp()); }
};

// The radius of a large arc, on a line with a jog. It has no layout, and shows the block that it was given.
class KyDbRadialDimensionLarge : public KyDbDimension {
 public:
  KY_RUNTIME_CLASS(KyDbRadialDimensionLarge)
  KyDbRadialDimensionLarge() : KyDbDimension(std::make_unique<KyDbRadialDimensionLargeImp>()) {}
  KyDbRadialDimensionLarge(const KyGePoint3d& center, const KyGePoint3d& chordPoint,
                           const KyGePoint3d& overrideCenter, const KyGePoint3d& jogPoint, double jogAngle,
                           const char* dimText = nullptr, KyDbObjectId dimStyle = {});

  KY_PLAIN_FIELD(KyGePoint3d, center, setCenter)
  KY_PLAIN_FIELD(KyGePoint3d, chordPoint, setChordPoint)
  KY_PLAIN_FIELD(KyGePoint3d, overrideCenter, setOverrideCenter)
  KY_PLAIN_FIELD(KyGePoint3d, jogPoint, setJogPoint)
  KY_PLAIN_FIELD(double, jogAngle, setJogAngle)
  KY_PLAIN_FIELD(double, extArcStartAngle, setExtArcStartAngle)
  KY_PLAIN_FIELD(double, extArcEndAngle, setExtArcEndAngle)

  // Setters that would move the other points along. They change nothing, and answer eNotImplemented.
  Kyad::ErrorStatus setJogPointPP(const KyGePoint3d&) { return refuse(); }
  Kyad::ErrorStatus setOverrideCenterPP(const KyGePoint3d&) { return refuse(); }
  Kyad::ErrorStatus setTextPositionPP(const KyGePoint3d&) { return refuse(); }

 private:
  KyDbRadialDimensionLargeImp& data() const { return static_cast<KyDbRadialDimensionLargeImp&>(*imp()); }
  Kyad::ErrorStatus refuse();
};

namespace KrxDbgUtils {

// Makes a dimension that of an arc or a circle, with its text at the picked point, or a little outside when
// that lies on the curve. False, and nothing changed, for any other entity.
bool calculationRadialDimension(KyDbRadialDimension* dimension, KyDbEntity* curve, KyGePoint3d pick);
bool calculationDiametricDimension(KyDbDiametricDimension* dimension, KyDbEntity* curve, KyGePoint3d pick);

}  // namespace KrxDbgUtils
