#pragma once

#include <optional>
#include <vector>

#include "database/objects/tessellated_data.h"
#include "display/world/world_draw.h"

class KyApDocument;
class KyGiWorldDrawImp;
class QvShxFile;

// The engine's geometry: each shape becomes graph units, with the traits of the moment. Inside a block, or in
// the plane of an entity, another one stands in its place, which first moves the shapes by a matrix.
class KyGiWorldGeometryImp : public KyGiWorldGeometry {
 public:
  KY_ABSTRACT_CLASS(KyGiWorldGeometryImp)
  // Draws nothing before it has its world draw.
  explicit KyGiWorldGeometryImp(GraphUnitOpt* options) : options_(options) {}
  void SetWordDraw(KyGiWorldDrawImp* draw);
  GraphUnitOpt* GetGraphUnitOpt() const { return options_; }

  using KyGiWorldGeometry::pline, KyGiWorldGeometry::point, KyGiWorldGeometry::text;
  bool line(const KyGePoint2d& start, const KyGePoint2d& end) override;
  bool line(const KyGePoint3d& start, const KyGePoint3d& end) override;
  bool circle(const KyGePoint3d& center, double radius, const KyGeVector3d& normal) override;
  bool Arc(const KyGePoint3d& center, double radius, double startAngle, double endAngle) override;
  bool circularArc(const KyGePoint3d& center, double radius, const KyGeVector3d& normal,
                   const KyGeVector3d& startVector, double sweepAngle) override;
  bool lines3d(const KyArray<KyGePoint3d>& points) override;
  bool point(const QvDrawnPoint& entity) override;
  bool point(const KyGePoint3d& position) override;
  double getCalcDisperseApproxEps(double radius) override;
  void Ellipse(const KyGePoint3d& center, double majorRadius, double minorRadius, double rotation,
               double startAngle, double endAngle) override;
  bool pline(const QvDrawnPolyline& entity, uint32_t first = 0, uint32_t count = 0, bool = false) override;
  bool xline(const KyGePoint3d& base, const KyGeVector3d& direction, bool isRay) override;
  bool polyline(uint32_t count, const KyGePoint3d* points, const KyGeVector3d* normal = nullptr,
                int64_t marker = -1) override;
  bool lineXCLIPFRAME(const KyGePoint2d& start, const KyGePoint2d& end) override;
  double getScaleValue() const override { return scale_; }
  const KyGeMatrix3d& getTransformMatrix() const override { return ecs_ ? *ecs_ : KyGeMatrix3d::kIdentity; }

  bool text(const KyGePoint3d& position, const KyGeVector3d& normal, double rotation, const char* string,
            int32_t length, bool raw, const KyGiTextStyle& style, KyDb::TextHorzMode horizontalMode,
            KyDb::TextVertMode verticalMode, double size) override;
  bool text(const KyGePoint3d& position, const KyGeVector3d& normal, double rotation, double height,
            double widthFactor, double obliquingAngle, const char* string, KyDb::TextHorzMode horizontalMode,
            KyDb::TextVertMode verticalMode, double size) override;
  // A fragment of a multiline text. The matrix, which may be null, is applied before the geometry's own
  // coordinate system.
  virtual bool MText(const KyGePoint3d& position, const KyGeVector3d& normal, double rotation,
                     const char* string, int32_t length, bool raw, const KyGiTextStyle& style,
                     KyDb::TextHorzMode horizontalMode, KyDb::TextVertMode verticalMode,
                     const KyGeMatrix2d* matrix, double size);
  // The last two steps of every text: first its style is resolved, then `TextImp` draws it. Here the
  // geometry's own coordinate system doesn't count, only the matrix, which may be null. `target`, if there is
  // one, draws in place of this geometry. A text with a typeface is drawn with its shape fonts.
  bool TextUseStyleImp(const KyGePoint3d& position, const KyGeVector3d& normal, double rotation,
                       const char* string, int32_t length, bool raw, const KyGiTextStyle& style,
                       KyDb::TextHorzMode horizontalMode, KyDb::TextVertMode verticalMode,
                       const KyGeMatrix2d* matrix, KyGiWorldGeometryImp* target, double size);
  virtual bool TextImp(const KyGePoint3d& position, const KyGeVector3d& normal, double rotation,
                       double height, double widthFactor, double obliquingAngle, const char* string,
                       bool upsideDown, bool backward, bool vertical, KyDb::TextHorzMode horizontalMode,
                       KyDb::TextVertMode verticalMode, QvShxFile* font, QvShxFile* bigFont,
                       const KyGeMatrix2d* matrix, const char* typeface, bool bold, bool italic,
                       int32_t charset, int32_t pitchAndFamily, double size);

  // A run of lines. Two or more dashes take the place of the linetype.
  virtual bool lines(const std::vector<KyGePoint2d>& points, const std::vector<double>* dashes = nullptr);
  virtual bool Hatch(QvDrawnHatch* entity);
  virtual bool Spline(const QvDrawnSpline* entity);
  // A filled area with four corners, in the order of its outline.
  virtual bool Solid(KyGePoint2d a, KyGePoint2d b, KyGePoint2d c, KyGePoint2d d);
  // An area that covers what lies behind it with the colour of the background.
  virtual bool Wiepout(const KyArray<KyGePoint3d>& outline, bool withFrame);
  virtual bool IsNewBrownerMode() { return true; }
  virtual bool PermanentGrid(const KyGePoint3d&, uint32_t, int32_t) { return true; }
  // An image, from its lower left corner.
  virtual bool DrawImage(const KyGePoint2d& position, double width, double height, double rotation,
                         const QvStringA& name);
  virtual bool DrawImageEx(const KyGePoint3d& origin, const KyGeVector3d& u, const KyGeVector3d& v,
                           const QvStringA& name);
  // Ready-made drawing data. `mode` says which pieces show their own colours, as in the container builders;
  // none do while a host chooses colours. `deviation` is the width of the strokes of triangles.
  virtual bool drawExDrawingEntity(const QvTessellatedData::Pieces& data, int32_t mode, double deviation);
  virtual bool drawExDrawingEntity_SimplifyData2d(const QvTessellatedData::SimplePieces& data, int32_t mode,
                                                  double deviation);
  // A line that can be selected, but is never shown.
  virtual bool SelectLine(const KyGePoint3d& start, const KyGePoint3d& end);

  // Draw an arc for a caller that has resolved the traits already. The matrix may be null; `scale` is what it
  // does to lengths. `remainingLength` is the length of the path from the start of the arc on, or 0.
  static void ImpArc(const KyGePoint2d& center, double radius, double startAngle, double endAngle,
                     GraphUnitOpt* options, const KyGeMatrix3d* matrix, bool keepsCircles, double scale,
                     double remainingLength);
  static void ImpEllipseArc(const KyGePoint3d& center, double majorRadius, double minorRadius,
                            double rotation, double startAngle, double endAngle, GraphUnitOpt* options,
                            const KyGeMatrix2d* matrix, double scale);

 protected:
  // Puts this geometry into a coordinate system inside the one that it has.
  void enter(const KyGeMatrix3d& matrix, bool keepsCircles, double scale);
  // The options, with the traits of the moment. Every operation asks for them before it adds a primitive.
  GraphUnitOpt& resolved();
  const KyGeMatrix3d* ecs() const { return ecs_ ? &*ecs_ : nullptr; }
  KyGePoint3d placed(const KyGePoint3d& point) const;
  KyGePoint2d placed(const KyGePoint2d& point) const;

 private:
  std::vector<KyGePoint2d> placedInPlane(const KyArray<KyGePoint3d>& points) const;
  KyGeMatrix2d planeEcsAt(double height) const;

  KyGiWorldDrawImp* draw_ = nullptr;
  GraphUnitOpt* options_;
  KyGiSubEntityTraitsImp* traits_ = nullptr;
  std::optional<KyGeMatrix3d> ecs_;
  KyGeMatrix2d planeEcs_;
  double scale_ = 1;
  bool keepsCircles_ = true;
};

// The engine's geometry inside a coordinate system, which may itself lie inside the parent's.
class KyGiWorldGeometryImpWithEcs : public KyGiWorldGeometryImp {
 public:
  KY_ABSTRACT_CLASS(KyGiWorldGeometryImpWithEcs)
  // `keepsCircles` says that the matrix turns circles into circles, `scale` what it does to lengths.
  KyGiWorldGeometryImpWithEcs(const KyGiWorldGeometryImp& parent, const KyGeMatrix3d& matrix,
                              bool keepsCircles, double scale)
      : KyGiWorldGeometryImp(parent) {
    enter(matrix, keepsCircles, scale);
  }
};

// The engine's world draw. It owns nothing.
class KyGiWorldDrawImp : public KyGiWorldDraw {
 public:
  KY_ABSTRACT_CLASS(KyGiWorldDrawImp)
  KyGiWorldDrawImp(KyGiWorldGeometryImp* geometry, KyGiSubEntityTraitsImp* traits, KyApDocument* document,
                   KyGiRegenType regenType, uint16_t flags);

  KyGiSubEntityTraits& subEntityTraits() const override;
  KyGiSubEntityTraitsImp* getSubEntityTraitsImp() const override { return traits_; }
  KyGiSubEntityTraitsImp* subEntityTraitsImp() const { return traits_; }
  KyGiRegenType regenType() const override { return regenType_; }
  KyGiWorldGeometry& geometry() const override { return *geometry_; }
  uint16_t flag() const override { return flags_; }
  void setCurrentPostion(double x, double y) override { position_ = {x, y, 0}; }
  const KyGePoint3d& getCurrentPostion() const override { return position_; }
  virtual KyApDocument* getKyApDocument() const { return document_; }

  KyGiWorldGeometryImp* GetGeometry() const { return geometry_; }
  // Whoever sets another geometry puts the old one back, as `QvWorldDrawInEcs` does.
  void SetGeometry(KyGiWorldGeometryImp* geometry) { geometry_ = geometry; }

 private:
  KyGiWorldGeometryImp* geometry_;
  KyGiSubEntityTraitsImp* traits_;
  KyApDocument* document_;
  KyGiRegenType regenType_;
  uint16_t flags_;
  KyGePoint3d position_;
};

// Has the engine's world draw work in another coordinate system for a scope. Does nothing to any other.
class QvWorldDrawInEcs {
 public:
  QvWorldDrawInEcs(KyGiWorldDraw* draw, const KyGeMatrix3d& matrix, bool keepsCircles = true,
                   double scale = 1);
  ~QvWorldDrawInEcs();
  QvWorldDrawInEcs(const QvWorldDrawInEcs&) = delete;
  QvWorldDrawInEcs& operator=(const QvWorldDrawInEcs&) = delete;

 private:
  KyGiWorldDrawImp* draw_;
  KyGiWorldGeometryImp* outer_ = nullptr;
  std::optional<KyGiWorldGeometryImpWithEcs> inner_;
};

// Has a world draw work in the plane of an entity for a scope. The plane is turned about the base point. An
// upright normal changes nothing.
class QvWorldDrawInitOCS {
 public:
  QvWorldDrawInitOCS(const KyGeVector3d& normal, KyGiWorldDraw* draw, const KyGePoint3d& base);

 private:
  std::optional<QvWorldDrawInEcs> inPlane_;
};
