/*
 * Places a picture by an origin and two edge vectors, u and v, while a separate definition object
 * names its file. Extents, grips and the dragging frame come from those vectors, and the clip,
 * kept in pixels, is carried into the drawing by `getPixelToModelTransform`. Moving or reshaping
 * therefore changes the origin and vectors but leaves the clip alone. The entity's methods check
 * and store, and hand the geometry and drawing to `KyDbRasterImageImp`.
 */
#include "entities/pictures/raster_image.h"

#include <limits>
#include <optional>

#include "database/objects/image_definition.h"
#include "database/objects/writable.h"
#include "database/tables/box_sources.h"
#include "database/values/filed_list.h"
#include "display/builders/unit_options.h"
#include "display/world/traits.h"
#include "display/world/world_geometry.h"
#include "foundation/file_type.h"

using Kyad::ErrorStatus;

namespace {

// Below this version the size isn't filed, and reading leaves the present one.
constexpr KyDb::KyDbQvEntityFileVersion kFirstVersionWithSize = 10;

// The order of `corners()`. Grips are handed out in it too, so these values double as grip
// indices.
enum Corner { kLowerLeft, kLowerRight, kUpperRight, kUpperLeft };

}  // namespace

KyDbRasterImage::KyDbRasterImage() : QvWithFields(std::make_unique<KyDbRasterImageImp>()) {}

KyDbRasterImageImp* KyDbRasterImage::getKyDbRasterImageImp() const {
  // The cast holds because the constructor creates the implementation as this class.
  return static_cast<KyDbRasterImageImp*>(imp());
}

KyDbObjectId KyDbRasterImage::imageDefId() const { return data().definition_; }
ErrorStatus KyDbRasterImage::setImageDefId(KyDbObjectId definition) {
  return store(data().definition_, definition);
}
KyGeVector2d KyDbRasterImage::getImageSize() const { return data().size_; }
ErrorStatus KyDbRasterImage::setImageSize(const KyGeVector2d& size) { return store(data().size_, size); }
int32_t KyDbRasterImage::brightness() const { return data().brightness_; }
ErrorStatus KyDbRasterImage::setBrightness(int32_t value) { return store(data().brightness_, value); }
int32_t KyDbRasterImage::contrast() const { return data().contrast_; }
ErrorStatus KyDbRasterImage::setContrast(int32_t value) { return store(data().contrast_, value); }
int32_t KyDbRasterImage::fade() const { return data().fade_; }
ErrorStatus KyDbRasterImage::setFade(int32_t value) { return store(data().fade_, value); }
const KyArray<KyGePoint2d>& KyDbRasterImage::clipBoundary() const { return data().clip_; }
KyDbRasterImage::ClipBoundaryType KyDbRasterImage::clipBoundaryType() const { return data().clipType_; }
ErrorStatus KyDbRasterImage::setClipBoundaryType(ClipBoundaryType type) {
  return store(data().clipType_, type);
}
void KyDbRasterImage::getVertices(KyArray<KyGePoint3d>& vertices) const { vertices = data().vertices_; }
ErrorStatus KyDbRasterImage::setVertices(const KyArray<KyGePoint3d>& vertices) {
  return store(data().vertices_, vertices);
}
bool KyDbRasterImage::isSetDisplayOpt(ImageDisplayOpt option) const { return data().options_ & option; }

void KyDbRasterImage::setDisplayOpt(ImageDisplayOpt option, bool on) {
  store(data().options_, on ? data().options_ | option : data().options_ & ~option);
}

void KyDbRasterImage::getOrientation(KyGePoint3d& origin, KyGeVector3d& u, KyGeVector3d& v) const {
  origin = data().origin_;
  u = data().u_;
  v = data().v_;
}

// Asserts writing once, before the three values change together. `transformBy` relies on that too.
bool KyDbRasterImage::setOrientation(const KyGePoint3d& origin, const KyGeVector3d& u,
                                     const KyGeVector3d& v) {
  assertWriteEnabled();
  data().origin_ = origin;
  data().u_ = u;
  data().v_ = v;
  return true;
}

// With `convert`, the points come in the plane of the drawing and are turned into pixels. Without
// it they are taken as pixels already. The conversion uses the present origin, vectors and size,
// so those must be set first.
ErrorStatus KyDbRasterImage::setClipBoundary(ClipBoundaryType type, const KyArray<KyGePoint2d>& points,
                                             bool convert) {
  setClipBoundaryType(type);
  data().clip_ = points;
  if (!convert) return Kyad::eOk;
  // The third axis is as long as a pixel's area, so small pixels would count as none.
  KyGeMatrix3d toPixels;
  // A pixel 0.001 wide and high has a third axis of 0.000001, which makes the determinant about
  // 1e-12 in size. The smallest normal double as tolerance still lets that be inverted.
  data().getPixelToModelTransform().inverse(toPixels, std::numeric_limits<double>::min());
  for (KyGePoint2d& point : data().clip_) point.transformBy(toPixels.convertToLocalXYPlane());
  return Kyad::eOk;
}

bool KyDbRasterImage::worldDraw(KyGiWorldDraw* draw) { return data().worldDraw(draw, this); }

ErrorStatus KyDbRasterImage::getGeomExtents(KyDbExtents& extents, bool) const {
  // Noted before the check, so the definition is on record even when there is no picture to
  // measure yet.
  QvBoxSources::noteRead(data().definition_);
  if (!data().isHaveImage()) return Kyad::eInvalidInput;
  // Starts the box afresh at the origin, so nothing of the caller's earlier extents remains. The
  // clip doesn't narrow it.
  extents.set(data().origin_, data().origin_);
  for (const KyGePoint3d& corner : data().corners()) extents.addPoint(corner);
  return Kyad::eOk;
}

KgeBox2d KyDbRasterImage::boxOfShape(const KyGeMatrix2d& toPlane) const {
  KgeBox2d box;
  // Height is dropped before the matrix applies. As with the extents, the whole picture counts and
  // not just its clipped part.
  for (const KyGePoint3d& corner : data().corners()) box.add(toPlane * corner.convertXYPlanar2d());
  return box;
}

// The clip is in pixels, and follows by itself.
ErrorStatus KyDbRasterImage::transformBy(const KyGeMatrix3d& transform) {
  // The origin is moved as a point, u and v as vectors, which a translation leaves unchanged.
  setOrientation(transform * data().origin_, transform * data().u_, transform * data().v_);
  for (KyGePoint3d& vertex : data().vertices_) vertex.transformBy(transform);
  return Kyad::eOk;
}

ErrorStatus KyDbRasterImage::getGripPoints(QvPointArray& points, QvIntegerArray&, QvIntegerArray&) const {
  points.appendAll(data().corners());
  return Kyad::eOk;
}

// Only the first index counts; with none, nothing moves and the answer is still eOk. The lower
// left grip carries the whole picture along, since u and v stay, while the other three reshape it.
ErrorStatus KyDbRasterImage::moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) {
  assertWriteEnabled();
  const int32_t grip = indices.isEmpty() ? -1 : indices[0];
  if (grip == kLowerLeft) data().origin_ += offset;
  if (grip > kLowerLeft && grip <= kUpperLeft) data().moveCorner(grip, offset);
  return Kyad::eOk;
}

ErrorStatus KyDbRasterImage::getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                            const KyGePoint3d& last, const KyGeMatrix3d& view,
                                            QvPointArray& points, QvIntegerArray& geometryIds) const {
  return data().getOsnapPoints(mode, marker, pick, last, view, points, geometryIds);
}

// The order of these calls is the layout of the record for reading and writing alike. The size
// comes last, so records of older versions simply end before it.
void KyDbRasterImage::fields(QvFields& f) {
  KyDbRasterImageImp& image = data();
  f.Point3d(image.origin_);
  f.Vector3d(image.u_);
  f.Vector3d(image.v_);
  f.HardPointerId(image.definition_);
  f.As<&QvFields::Long>(image.clipType_);
  fileList(f, image.clip_);
  fileList(f, image.vertices_);
  for (int32_t* value : {&image.options_, &image.brightness_, &image.contrast_, &image.fade_}) f.Long(*value);
  if (f.filer().getEntityFileVersion() >= kFirstVersionWithSize) f.Vector2d(image.size_);
}

// Pixel rows run downwards from the top, so the second axis is minus `up`, and whole numbers are
// the centres of pixels. For a picture of 100 by 50 pixels at (0, 0), 10 wide and 5 high, pixel
// (0, 0) lands on (0.05, 4.95), and (-0.5, -0.5) on the corner (0, 5). The size is a divisor, so
// neither part of it may be zero.
KyGeMatrix3d KyDbRasterImageImp::getPixelToModelTransform() const {
  const KyGeVector3d right = u_ / size_.x, up = v_ / size_.y;
  return {right, -up, right.crossProduct(up), origin_ + right * 0.5 + up * (size_.y - 0.5)};
}

// False both when the definition can't be reached and when it has no file.
bool KyDbRasterImageImp::isHaveImage() const {
  const auto* definition = peekLive<KyDbRasterImageDef>(definition_);
  return definition && definition->hasFile();
}

bool KyDbRasterImageImp::worldDraw(KyGiWorldDraw* draw, KyDbRasterImage*) const {
  auto* geometry = KyGiWorldGeometryImp::cast(&draw->geometry());
  KyGiSubEntityTraitsImp* traits = draw->getSubEntityTraitsImp();
  if (!geometry || !traits) return true;
  // While dragging, an outline replaces the picture, without looking at the definition or the
  // clip. The origin is repeated at the end to close it.
  if (draw->regenType() == kForDragging) {
    const KyGePoint3d frame[] = {origin_, origin_ + v_, origin_ + u_ + v_, origin_ + u_, origin_};
    geometry->polyline(std::size(frame), frame);
    return true;
  }
  // Noted before the lookup, so that a definition which isn't there is on record as well.
  traits->noteRead(definition_);
  const auto* definition = peekLive<KyDbRasterImageDef>(definition_);
  if (!definition) return true;

  const std::vector<KyGePoint2d> loop = clipLoop(geometry->getTransformMatrix());
  // Declared outside the `if` so that the clip lasts until `DrawImageEx` has returned.
  std::optional<QvSetClipPoints> clipped;
  if (QvShared<QvClipPoints> clip = loop.empty() ? nullptr : geometry->GetGraphUnitOpt()->NewClipPoints()) {
    clip->pushDrawInstanceLevel(loop, false);
    // The boundaries of a clip already current go into the new one before it is set, so they
    // aren't lost for this picture.
    if (const QvClipPoints* outer = traits->currentClipPoints()) clip->copyClipBoundaries(*outer);
    clipped.emplace(traits, std::move(clip));
  }
  return geometry->DrawImageEx(origin_, u_, v_, utf8ToAnsi(qvNamedFile(definition->sourceFileName())));
}

// Insertion is the one mode that gives a point; the others leave `points` as it was and also
// answer eOk.
ErrorStatus KyDbRasterImageImp::getOsnapPoints(int32_t mode, int64_t, const KyGePoint3d&, const KyGePoint3d&,
                                               const KyGeMatrix3d&, QvPointArray& points,
                                               QvIntegerArray&) const {
  if (mode == KyDb::kSnapInsertion) points.append(origin_);
  return Kyad::eOk;
}

// An empty loop means the picture is drawn without a clip of its own: the option is off, the type
// is neither of the two, or there are fewer than two points.
std::vector<KyGePoint2d> KyDbRasterImageImp::clipLoop(const KyGeMatrix3d& placement) const {
  const bool isRectangle = clipType_ == KyDbRasterImage::kRect;
  const bool isOn =
      (options_ & KyDbRasterImage::kClip) && (isRectangle || clipType_ == KyDbRasterImage::kPoly);
  if (!isOn || clip_.length() < 2) return {};
  std::vector<KyGePoint2d> loop(clip_.begin(), clip_.end());
  // A rectangle is stored as two opposite corners. It has to be filled out to four before the
  // transform, since in a turned picture its sides no longer follow the axes: (0, 0) and (8, 6)
  // become (0, 0), (0, 6), (8, 6), (8, 0).
  if (isRectangle) loop = {clip_[0], {clip_[0].x, clip_[1].y}, clip_[1], {clip_[1].x, clip_[0].y}};
  // Pixels go to the model first and from there through the placement, then height is dropped.
  const KyGeMatrix2d toDrawing =
      kgeMatrixProduct3d(placement, getPixelToModelTransform()).convertToLocalXYPlane();
  for (KyGePoint2d& point : loop) point.transformBy(toDrawing);
  return loop;
}

// Worked out in the frame in which u points along X; the picture comes out as a rectangle there.
void KyDbRasterImageImp::moveCorner(int32_t corner, const KyGeVector3d& offset) {
  // The angle of u, counted counterclockwise from X. Both matrices turn about the present origin
  // and must be made before `origin_` changes below.
  const double angle = u_.angleTo(KyGeVector3d::kXAxis, -KyGeVector3d::kZAxis);
  const KyGeMatrix3d toFrame = KyGeMatrix3d::rotation(-angle, KyGeVector3d::kZAxis, origin_);
  const KyGeMatrix3d toWorld = KyGeMatrix3d::rotation(angle, KyGeVector3d::kZAxis, origin_);
  std::array<KyGePoint3d, 4> at = corners();
  // Has to come before the loop below, which turns the corners into the frame; the offset is still
  // in world directions.
  KyGePoint3d moved = toFrame * (at[corner] + offset);
  for (KyGePoint3d& point : at) point.transformBy(toFrame);

  if (corner == kUpperRight) {
    // The upper right corner slides along the diagonal, so the proportions stay. With u = (4, 0)
    // and v = (0, 3), an offset of (1, 0) gives (5, 3), which projects to (4.64, 3.48), the new
    // width and height. A picture without a diagonal has no direction to follow and is left as it
    // is.
    const KyGeVector3d diagonal = (at[kUpperRight] - origin_).normal();
    if (diagonal.isZeroLength()) return;
    moved = origin_ + diagonal * (moved - origin_).dotProduct(diagonal);
    at[kLowerRight] = {moved.x, origin_.y, 0};
    at[kUpperLeft] = {origin_.x, moved.y, 0};
  } else {
    // The other two corners change one side each. Moving the lower right by (1, 2) takes u from
    // (4, 0) to (5, 0) and leaves v, as the 2 is ignored. This corner differs from the origin when
    // u and v aren't at right angles, so the origin is set from it.
    const KyGePoint3d lowerLeft(at[kUpperLeft].x, at[kLowerRight].y, 0);
    at[corner] = corner == kLowerRight ? KyGePoint3d(moved.x, lowerLeft.y, moved.z)
                                       : KyGePoint3d(lowerLeft.x, moved.y, moved.z);
    origin_ = toWorld * lowerLeft;
  }
  // Measured from the origin as it is now, so this has to follow the branches above.
  u_ = toWorld * at[kLowerRight] - origin_;
  v_ = toWorld * at[kUpperLeft] - origin_;
}
