#pragma once

#include <vector>

#include "database/objects/tessellated_data.h"
#include "display/frames/extents.h"

class KyDbMTextImp;
class QvTextAxes;
struct KyDbTextStyleTableRecordImp;

namespace KyDb {

enum LineSpacingStyle : int32_t { kAtLeast = 1, kExactly = 2 };

}  // namespace KyDb

// A run of characters in one format, as the layout has placed it.
struct KyDbMTextFragment {
  // The last two mean nothing here; files carry them.
  enum Flag : uint8_t { kUnderlined = 1, kOverlined = 2, kBold = 4, kItalic = 8, kKept1 = 16, kKept2 = 32 };

  // Start and end of the underline, then of the overline; empty without both.
  std::vector<KyGePoint3d> linePoints;
  KyGePoint3d position;  // where its base line starts
  QvStringA text, fontFileName, bigFontFileName, typeface;
  KyGeVector3dFloat direction{1, 0, 0};  // relative to the text's own
  float height = 1, widthFactor = 1, obliquingAngle = 0;
  KyCmColor color;
  uint8_t flags = 0;

  bool is(Flag flag) const { return (flags & flag) != 0; }
  void fields(QvFields& f);
};

// Paragraphs of formatted text. The contents, with their format codes, are laid out into fragments when
// somebody needs those; every change makes them stale. All numbers but the location keep single precision.
class KyDbMText : public KyDbEntity {
 public:
  KY_RUNTIME_CLASS(KyDbMText)
  // Which point of the block lies at the location.
  enum AttachmentPoint : int32_t {
    kTopLeft = 1,
    kTopCenter,
    kTopRight,
    kMiddleLeft,
    kMiddleCenter,
    kMiddleRight,
    kBottomLeft,
    kBottomCenter,
    kBottomRight,
  };
  enum FlowDirection : int32_t { kLeftToRight = 1, kRightToLeft, kTopToBottom, kBottomToTop, kByStyle };

  KyDbMText();

  // The pointer is valid until the contents change.
  const char* contents() const;
  // Always 1.
  int setContents(const QvStringA& contents);
  KyGePoint3d location() const;
  Kyad::ErrorStatus setLocation(const KyGePoint3d& point);
  // The direction follows the rotation alone. One that is set is only kept for files.
  KyGeVector3d direction() const;
  Kyad::ErrorStatus setDirection(const KyGeVector3d& direction);
  double rotation() const;
  Kyad::ErrorStatus setRotation(double angle);
  // Lines are broken at this width; 0 breaks none.
  double width() const;
  Kyad::ErrorStatus setWidth(double width);
  double textHeight() const;
  Kyad::ErrorStatus setTextHeight(double height);
  double lineSpacingFactor() const;
  Kyad::ErrorStatus setLineSpacingFactor(double factor);
  AttachmentPoint attachment() const;
  Kyad::ErrorStatus setAttachment(AttachmentPoint attachment);
  FlowDirection flowDirection() const;
  Kyad::ErrorStatus setFlowDirection(FlowDirection flow);
  KyDb::LineSpacingStyle lineSpacingStyle() const;
  Kyad::ErrorStatus setLineSpacingStyle(KyDb::LineSpacingStyle style);

  // Lays the text out now.
  Kyad::ErrorStatus reCompute(bool keepTrailingSpaces = false);
  // The text of each fragment.
  bool getAllText(std::vector<QvStringA>& texts) const;

  bool worldDraw(KyGiWorldDraw* draw) override;
  // The quick extents are only a square around the location.
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool quick = true) const override;
  // Gives a single-line text for each fragment.
  Kyad::ErrorStatus explode(QvNewEntities& entities) const override;
  Kyad::ErrorStatus transformBy(const KyGeMatrix3d& transform) override;
  // The text stays readable.
  Kyad::ErrorStatus Mirror(const KyGePoint3d& first, const KyGePoint3d& second) override;
  Kyad::ErrorStatus getGripPoints(QvPointArray& points, QvIntegerArray& osnapModes,
                                  QvIntegerArray& geomIds) const override;
  Kyad::ErrorStatus moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) override;
  Kyad::ErrorStatus getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                   const KyGePoint3d& last, const KyGeMatrix3d& view, QvPointArray& points,
                                   QvIntegerArray& geometryIds) const override;

  // After a read the text is fresh exactly when fragments came with it.
  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) override;
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const override;
  Kyad::ErrorStatus deepClone(KyDbObject*& clone, KyDbCloneIdMapping& mapping) const override;
  void finishCopy(const KyDbEntity& source, const KyDbCloneIdMapping* mapping) override;
  void objectClose(const KyDbObject* object) override;
  void modified(const KyDbObject* object) override;
  size_t heldMemory() const override;

  KyDbMTextImp* getKyDbMTextImp() const;

 protected:
  KgeBox2d boxOfShape(const KyGeMatrix2d& toPlane) const override;

 private:
  template <class T, class Value>
  Kyad::ErrorStatus change(T KyDbMTextImp::*field, const Value& value);
};

class KyDbMTextImp : public KyDbEntityImpODDrawing {
 public:
  KyDbMTextImp() { SetIsUpTextFragment(true); }

  std::vector<KyDbMTextFragment> fragments;
  KyGePoint3d location;
  KyGeVector3dFloat direction{1, 0, 0};
  float rotation = 0, width = 0, lineSpacingFactor = 1, textHeight = 1;
  KyDbObjectId style;
  QvStringA contents;
  uint8_t attachment = KyDbMText::kTopLeft, flowDirection = KyDbMText::kLeftToRight;
  uint8_t lineSpacingStyle = KyDb::kAtLeast;

  KyDbObjectId textStyle() const override { return style; }
  Kyad::ErrorStatus setTextStyle(KyDbObjectId id) override;

  void AddTextFragment(KyDbMTextFragment fragment) { fragments.push_back(std::move(fragment)); }
  std::vector<KyDbMTextFragment> getTextFragments() const { return fragments; }
  bool isEmptyTextFragment() const { return fragments.empty(); }
  // Whether the fragments are stale. A change of the style makes them so too.
  bool isUpTextFragment() const { return has(kUpdateFragments) || styleRevision_ != styleRevision(); }
  void SetIsUpTextFragment(bool isStale) { seUpTextFragment(isStale); }
  // The place of the first fragment; the text's location when there is none.
  KyGePoint3d getOCSPostion() const { return fragments.empty() ? location : fragments.front().position; }

  // Moves the fragments too, so that they need no new layout. A text that the matrix mirrors stays readable,
  // in the box that it would cover.
  void InnerTransformBy(const KyGeMatrix3d& transform, KyDbMText* text);
  // Changes the colour of the text, and of the fragments that have none of their own, without a new layout.
  void recolor(const KyCmColor& color);
  // File the fields of the text, without those of every entity.
  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) { return fields({*filer, QvFields::kRead}); }
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) { return fields({*filer, QvFields::kWrite}); }
  // Takes the colour codes out of contents; true when there were any. Empty contents leave `out` alone.
  static bool ModifyMtextColor(const QvStringA& in, QvStringA& out);

  // Lay the text out. Code page 0 is the drawing's. Without a style no fragment is left. The second form
  // leaves the text stale, and answers false.
  void RecomputeMText(const KyDbMText* text, int32_t codePage, bool keepTrailingSpaces);
  bool RecomputeMTextUseQvCode(const KyDbMText* text, int32_t codePage, bool keepTrailingSpaces);

  // Questions about the fragments, up to `getGeomExtents`. They first lay out a stale text that stands in a
  // drawing, also an invisible one; any other text answers from its fragments as they stand.
  bool getAllText(std::vector<QvStringA>& texts);
  // True when the two say something different, spaces around their fragments aside.
  bool compareContent(const KyDbMText* other);
  // `trim`: other than 0 leaves out the gap after each fragment's last letter. `blankMode` is a
  // `KyDbTextImp::BoxMode`. Fonts are asked in the default code page, or in the drawing's.
  Kyad::ErrorStatus getGeomExtentsImp(KyDbExtents& extents, KyDbObjectId styleId, int32_t trim,
                                      int32_t blankMode, bool drawingCodePage);
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, KyDbObjectId styleId, int32_t trim,
                                   bool pointWhenBlank, bool drawingCodePage) {
    return getGeomExtentsImp(extents, styleId, trim, pointWhenBlank, drawingCodePage);
  }
  // Whether a question about the fragments would first lay the text out.
  bool awaitsLayout() const { return isUpTextFragment() && database(); }
  void layOutIfStale();

  Kyad::ErrorStatus explode(QvNewEntities& entities, KyDbObjectId styleId, const KyDbMText* text);
  bool worldDraw(KyGiWorldDraw* draw, KyDbObjectId styleId, const KyDbMText* text);
  // The box of all fragments, moved by the matrix from where they stand. Not valid when there are none.
  QvExtents boxOfFragments(const KyDbTextStyleTableRecordImp& style, const KyGeMatrix2d& matrix, bool trims,
                           bool drawingCodePage) const;

 protected:
  void seUpTextFragment(bool isStale);

 private:
  uint32_t styleRevision() const;
  Kyad::ErrorStatus fields(QvFields f);
  void fragmentFields(QvFields& f);
  KyGePoint2d middleOfFragments(const KyDbTextStyleTableRecordImp& record) const;
  template <class Change>
  void changePlaces(Change change);
  void takeShape(const QvTextAxes& axes);
  void alignAcross(const KyDbTextStyleTableRecordImp& record, KyDbMText* text);
  int32_t ownCodePage() const;

  uint32_t styleRevision_ = 0;  // the revision of the style that the fragments were made with
};

inline KyDbMTextImp* KyDbMText::getKyDbMTextImp() const { return static_cast<KyDbMTextImp*>(imp()); }
