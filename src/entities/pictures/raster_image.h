#pragma once

#include <array>
#include <memory>
#include <vector>

#include "database/objects/entity.h"
#include "database/objects/with_fields.h"

class KyDbRasterImageImp;

// Shows the picture of an image definition in a parallelogram: from the lower left corner, u is the whole
// bottom edge and v the whole left one. The centre of the upper left pixel is (0, 0), and rows go downwards.
class KyDbRasterImage : public QvWithFields<KyDbEntity> {
 public:
  KY_RUNTIME_CLASS(KyDbRasterImage)
  KyDbRasterImage();

  // Only kClip does anything.
  enum ImageDisplayOpt : int32_t { kShow = 1, kShowUnAligned = 2, kClip = 4, kTransparent = 8 };
  // A rectangle is given by two opposite corners.
  enum ClipBoundaryType : int32_t { kInvalid = 0, kRect = 1, kPoly = 2 };

  // All are stored as they are given.
  KyDbObjectId imageDefId() const;
  Kyad::ErrorStatus setImageDefId(KyDbObjectId definition);
  void getOrientation(KyGePoint3d& origin, KyGeVector3d& u, KyGeVector3d& v) const;
  bool setOrientation(const KyGePoint3d& origin, const KyGeVector3d& u, const KyGeVector3d& v);
  // The size of the picture in pixels.
  KyGeVector2d getImageSize() const;
  Kyad::ErrorStatus setImageSize(const KyGeVector2d& size);
  int32_t brightness() const;
  Kyad::ErrorStatus setBrightness(int32_t value);
  int32_t contrast() const;
  Kyad::ErrorStatus setContrast(int32_t value);
  int32_t fade() const;
  Kyad::ErrorStatus setFade(int32_t value);
  bool isSetDisplayOpt(ImageDisplayOpt option) const;
  void setDisplayOpt(ImageDisplayOpt option, bool on);

  // The clip's boundary in pixels. With `convert` the points are given in the coordinates of the drawing.
  virtual const KyArray<KyGePoint2d>& clipBoundary() const;
  virtual Kyad::ErrorStatus setClipBoundary(ClipBoundaryType type, const KyArray<KyGePoint2d>& points,
                                            bool convert = false);
  virtual ClipBoundaryType clipBoundaryType() const;
  Kyad::ErrorStatus setClipBoundaryType(ClipBoundaryType type);
  bool isClipped() const { return clipBoundaryType() != kInvalid; }
  // The outline of a wipeout. Replaces what the array holds.
  void getVertices(KyArray<KyGePoint3d>& vertices) const;
  Kyad::ErrorStatus setVertices(const KyArray<KyGePoint3d>& vertices);

  bool worldDraw(KyGiWorldDraw* draw) override;
  // eInvalidInput unless the file of its picture exists.
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache = true) const override;
  Kyad::ErrorStatus transformBy(const KyGeMatrix3d& transform) override;
  // The corners, counter-clockwise from the lower left. In that order they move the image, set its width,
  // scale it and set its height.
  Kyad::ErrorStatus getGripPoints(QvPointArray& points, QvIntegerArray& osnapModes,
                                  QvIntegerArray& geomIds) const override;
  Kyad::ErrorStatus moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) override;
  Kyad::ErrorStatus getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                   const KyGePoint3d& last, const KyGeMatrix3d& view, QvPointArray& points,
                                   QvIntegerArray& geometryIds) const override;

  KyDbRasterImageImp* getKyDbRasterImageImp() const;

 protected:
  void fields(QvFields& f) override;
  // The box of the whole parallelogram, since an image is drawn without its file too.
  KgeBox2d boxOfShape(const KyGeMatrix2d& toPlane) const override;
  KyDbRasterImageImp& data() const { return *getKyDbRasterImageImp(); }
};

class KyDbRasterImageImp : public KyDbEntityImp {
 public:
  KyArray<KyGePoint3d>& vertices() { return vertices_; }
  KyGeMatrix3d getPixelToModelTransform() const;
  // Only asks whether the file exists, and not even that for one on the network.
  bool isHaveImage() const;
  bool worldDraw(KyGiWorldDraw* draw, KyDbRasterImage* owner) const;
  // The lower left corner, as the insertion point.
  virtual Kyad::ErrorStatus getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                           const KyGePoint3d& last, const KyGeMatrix3d& view,
                                           QvPointArray& points, QvIntegerArray& geometryIds) const;

 private:
  friend class KyDbRasterImage;
  std::array<KyGePoint3d, 4> corners() const {
    return {origin_, origin_ + u_, origin_ + u_ + v_, origin_ + v_};
  }
  // The corners of the clip in the drawing; none when it is off.
  std::vector<KyGePoint2d> clipLoop(const KyGeMatrix3d& placement) const;
  void moveCorner(int32_t corner, const KyGeVector3d& offset);

  KyGePoint3d origin_;
  KyGeVector3d u_, v_;
  KyArray<KyGePoint2d> clip_;
  KyArray<KyGePoint3d> vertices_;
  KyGeVector2d size_{1, 1};
  KyDbObjectId definition_;
  int32_t options_ = KyDbRasterImage::kShow, brightness_ = 50, contrast_ = 50, fade_ = 0;
  KyDbRasterImage::ClipBoundaryType clipType_ = KyDbRasterImage::kInvalid;
};
