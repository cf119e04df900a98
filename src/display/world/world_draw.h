#pragma once

#include <cstdint>
#include <vector>

#include "database/ids/object_id.h"
#include "database/runtime/runtime_class.h"
#include "database/runtime/status.h"
#include "database/values/color.h"
#include "geometry/basics/array.h"
#include "geometry/basics/values.h"

class GraphUnitOpt;
class KyDbDatabase;
class KyDbEntity;
class KyDbPoint;
class KyDbPolyline;
class KyGiSubEntityTraitsImp;
class KyGiTextData;
class KyGiTextStyle;
class KyGiWorldDraw;

// What an entity draws itself through. `worldDraw` of an entity is given a `KyGiWorldDraw`. That has traits,
// by which the entity says how what follows will look, and a geometry, which takes its shapes. By themselves
// these classes draw nothing and remember nothing; the engine's own are in world_geometry.h, traits.h and
// entity_drawing.h.

enum KyGiRegenType : int32_t { kForDisplay = 1, kForDragging = 4 };

// Entities that know best how they become graph units. Their implementation objects have one of these, and
// the geometry calls back. `ecs` leads from a block's coordinates to the drawing's; null outside blocks.
class QvDrawnPoint {
 public:
  virtual bool drawPointSymbol(KyGiWorldDraw* draw, GraphUnitOpt* options, const KyGeMatrix3d* ecs) const = 0;

 protected:
  ~QvDrawnPoint() = default;
};

class QvDrawnPolyline {
 public:
  virtual void drawPline(KyGiWorldDraw* draw, GraphUnitOpt* options, bool, const KyGeMatrix3d* ecs,
                         bool arcsStayArcs, double widthScale) const = 0;

 protected:
  ~QvDrawnPolyline() = default;
};

class QvDrawnSpline {
 public:
  virtual bool drawSpline(KyGiWorldDraw* draw, GraphUnitOpt* options, const KyGeMatrix3d* ecs) const = 0;

 protected:
  ~QvDrawnSpline() = default;
};

class QvDrawnHatch {
 public:
  virtual bool drawHatch(GraphUnitOpt* options, const KyGeMatrix3d* ecs) = 0;

 protected:
  ~QvDrawnHatch() = default;
};

// The shapes that can be drawn. Each operation answers whether anybody took notice of it.
class KyGiGeometry : public KyRxObject {
 public:
  KY_ABSTRACT_CLASS(KyGiGeometry)

  virtual bool line(const KyGePoint2d& /*start*/, const KyGePoint2d& /*end*/) { return false; }
  virtual bool line(const KyGePoint3d& /*start*/, const KyGePoint3d& /*end*/) { return false; }
  virtual bool circle(const KyGePoint3d& /*center*/, double /*radius*/, const KyGeVector3d& /*normal*/) {
    return false;
  }
  // In the XY plane, counter-clockwise, by angles from the X axis.
  virtual bool Arc(const KyGePoint3d& /*center*/, double /*radius*/, double /*startAngle*/,
                   double /*endAngle*/) {
    return false;
  }
  // From `startVector`, counter-clockwise about the normal.
  virtual bool circularArc(const KyGePoint3d& /*center*/, double /*radius*/, const KyGeVector3d& /*normal*/,
                           const KyGeVector3d& /*startVector*/, double /*sweepAngle*/) {
    return false;
  }
  virtual bool lines3d(const KyArray<KyGePoint3d>& /*points*/) { return false; }
  // The symbol of a point entity. Defined in entities/figures/point.cpp.
  bool point(const KyDbPoint& entity);
  virtual bool point(const QvDrawnPoint& /*entity*/) { return false; }
  // A mere dot.
  virtual bool point(const KyGePoint3d& /*position*/) { return false; }
  // How far the chords of an arc of that radius may lie from it.
  virtual double getCalcDisperseApproxEps(double /*radius*/) { return 0; }
  // In the XY plane. The angles are those of the end points, seen from the center, from the major axis on.
  virtual void Ellipse(const KyGePoint3d& /*center*/, double /*majorRadius*/, double /*minorRadius*/,
                       double /*rotation*/, double /*startAngle*/, double /*endAngle*/) {}
  // The whole polyline, whatever the numbers say. Defined in entities/polylines/polyline_drawing.cpp.
  bool pline(const KyDbPolyline& entity, uint32_t first = 0, uint32_t count = 0, bool flag = false);
  virtual bool pline(const QvDrawnPolyline& /*entity*/, uint32_t /*first*/ = 0, uint32_t /*count*/ = 0,
                     bool = false) {
    return false;
  }
  // A line without ends, or a ray that starts at `base`.
  virtual bool xline(const KyGePoint3d& /*base*/, const KyGeVector3d& /*direction*/, bool /*isRay*/) {
    return false;
  }
  virtual bool polyline(uint32_t /*count*/, const KyGePoint3d* /*points*/,
                        const KyGeVector3d* /*normal*/ = nullptr, int64_t /*marker*/ = -1) {
    return false;
  }
  // One line of drawing text in the XY plane, in a style or in the default font. The modes say which of its
  // points lies at the position. Length, `raw` and the last number make no difference.
  virtual bool text(const KyGePoint3d& /*position*/, const KyGeVector3d& /*normal*/, double /*rotation*/,
                    const char* /*string*/, int32_t /*length*/, bool /*raw*/, const KyGiTextStyle&,
                    KyDb::TextHorzMode, KyDb::TextVertMode, double) {
    return false;
  }
  virtual bool text(const KyGePoint3d& /*position*/, const KyGeVector3d& /*normal*/, double /*rotation*/,
                    double /*height*/, double /*widthFactor*/, double /*obliquingAngle*/,
                    const char* /*string*/, KyDb::TextHorzMode, KyDb::TextVertMode, double) {
    return false;
  }
  bool text(const KyGePoint3d& position, const KyGeVector3d& normal, const KyGeVector3d& direction,
            double height, double /*unused*/, double obliquingAngle, const char* string, double size) {
    return text(position, normal, direction.angleOnPlane(KyGePlane::kXYPlane), height, 1, obliquingAngle,
                string, KyDb::kTextLeft, KyDb::kTextBottom, size);
  }
  // No geometry draws this form.
  virtual bool text(const KyGiTextData&, const KyGiTextStyle&) { return false; }
  // No geometry draws anything for these three.
  virtual bool BlockReference(KyGeMatrix3d, uint64_t, uint64_t, bool, double, double, double, double, double,
                              double, double, KyArray<KyGePoint3d>*, uint64_t) {
    return true;
  }
  virtual bool Owner3D(KyDbEntity*) { return true; }
  virtual bool ViewProt(const KyGePoint3d&, const KyGePoint3d&, const KyArray<KyGePoint3d>&, void*, double) {
    return true;
  }
  virtual double getSamplePointsApproxPrecision(double radius) { return getCalcDisperseApproxEps(radius); }
  // A side of a clip's frame, in the drawing's coordinates even inside a block.
  virtual bool lineXCLIPFRAME(const KyGePoint2d& /*start*/, const KyGePoint2d& /*end*/) { return false; }
  // What the blocks that are being drawn do to lengths and to points.
  virtual double getScaleValue() const { return 1; }
  virtual const KyGeMatrix3d& getTransformMatrix() const { return KyGeMatrix3d::kIdentity; }
};

class KyGiWorldGeometry : public KyGiGeometry {
 public:
  KY_ABSTRACT_CLASS(KyGiWorldGeometry)
};

// What an entity says about how the shapes that follow will look.
class KyGiSubEntityTraits : public KyRxObject {
 public:
  KY_ABSTRACT_CLASS(KyGiSubEntityTraits)
  // A host may choose the colour of each entity, and answers something else than 0 when it has. It is told
  // the id of the entity in the space that this one belongs to, and whether a background is being drawn.
  using ColorCallback = int (*)(const KyDbEntity* entity, KyCmColor* color, int64_t owner, bool background);
  // A host may choose the lineweight of each entity, and answers 1 when it has. It is told the same owner.
  using LineWeightCallback = int (*)(const KyDbEntity* entity, KyDb::LineWeight* weight, int64_t owner);

  virtual void setColorIndex(uint16_t) {}
  virtual void setColor(const KyCmColor&) {}
  virtual void setLayer(KyDbObjectId) {}
  // Linetype and scale take effect with `updateLinetypePattern`.
  virtual void setLinetype(KyDbObjectId) {}
  virtual void setLineWeight(KyDb::LineWeight) {}
  virtual void setLinetypeScale(double) {}
  virtual void setVisibility(KyDb::Visibility) {}
  virtual uint16_t colorIndex() const { return color().colorIndex(); }
  virtual KyCmColor color() const { return {}; }
  virtual KyDbObjectId layerId() const { return {}; }
  virtual KyDbObjectId linetypeId() const { return {}; }
  virtual KyDb::LineWeight lineWeight() const { return {}; }
  virtual double linetypeScale() const { return 1; }
  virtual KyDb::Visibility visibility() const { return KyDb::kVisible; }
  // Takes all of the above from an entity, with the pattern of its linetype and its draw order.
  virtual void setFromEntity(const KyDbEntity*) {}
  virtual void updateLinetypePattern() {}

  virtual KyGeMatrix3d getMatDToL() const { return {}; }
  virtual KyGeMatrix3d getDocToSmallCoordinates() const { return {}; }
  virtual int32_t getPdmode() const { return 0; }
  virtual int32_t getXclipframe() const { return 0; }
  // A pattern in place of the linetype's, in units of the drawing; gaps are negative.
  virtual void setDashPattern(const std::vector<double>&) {}
  // Draw orders count in mode 1 only.
  virtual void setDrawOrderMode(int32_t) {}
  virtual KyDbDatabase* database() const { return nullptr; }
  virtual int32_t codePage() const { return 0; }
  virtual double getPdsize() const { return 0; }
  // Virtual is how highlighted entities look.
  virtual bool isVirtual() const { return false; }
  virtual void setVirtual(bool) {}
  virtual void setColorCallback(ColorCallback) {}
  virtual ColorCallback colorCallback() const { return nullptr; }
  virtual void setLineWeightCallback(LineWeightCallback) {}
  virtual LineWeightCallback lineWeightCallback() const { return nullptr; }
};

class KyGiCommonDraw : public KyRxObject {
 public:
  KY_ABSTRACT_CLASS(KyGiCommonDraw)
  virtual KyGiSubEntityTraits& subEntityTraits() const;
  // The traits as the engine's own class; null where they are of another.
  virtual KyGiSubEntityTraitsImp* getSubEntityTraitsImp() const { return nullptr; }
  virtual KyGiRegenType regenType() const { return kForDisplay; }
};

// What `worldDraw` of an entity is given.
class KyGiWorldDraw : public KyGiCommonDraw {
 public:
  KY_ABSTRACT_CLASS(KyGiWorldDraw)
  // Where to draw now: a block reference puts its own in place while its entities are drawn.
  virtual KyGiWorldGeometry& geometry() const = 0;
  virtual uint16_t flag() const { return 0; }
  virtual void setCurrentPostion(double /*x*/, double /*y*/) {}
  virtual const KyGePoint3d& getCurrentPostion() const { return KyGePoint3d::kOrigin; }
};
