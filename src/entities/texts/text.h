#pragma once

#include <forward_list>
#include <memory>

#include "database/objects/tessellated_data.h"

class KyDbTextImp;
class QvTextAxes;
struct KyDbTextStyleTableRecordImp;

// One line of text in the XY plane. Left on the base line it stands at its position; with any other modes it
// stands at its alignment point, and the position follows when the text is closed. Height, width factor and
// angles keep single precision.
class KyDbText : public KyDbEntity {
 public:
  KY_RUNTIME_CLASS(KyDbText)
  KyDbText();
  KyDbText(const KyGePoint3d& position, const char* text, KyDbObjectId style = {}, double height = 1,
           double rotation = 0);

  KyGePoint3d position() const;
  Kyad::ErrorStatus setPosition(const KyGePoint3d& point);
  KyGePoint3d alignmentPoint() const;
  Kyad::ErrorStatus setAlignmentPoint(const KyGePoint3d& point);
  double height() const;
  Kyad::ErrorStatus setHeight(double height);
  double widthFactor() const;
  Kyad::ErrorStatus setWidthFactor(double factor);
  double rotation() const;
  Kyad::ErrorStatus setRotation(double angle);
  double oblique() const;
  Kyad::ErrorStatus setOblique(double angle);
  KyDb::TextHorzMode horizontalMode() const;
  Kyad::ErrorStatus setHorizontalMode(KyDb::TextHorzMode mode);
  KyDb::TextVertMode verticalMode() const;
  Kyad::ErrorStatus setVerticalMode(KyDb::TextVertMode mode);
  // A text that is mirrored in X runs backward, one that is mirrored in Y stands upside down.
  bool isMirroredInX() const;
  Kyad::ErrorStatus mirrorInX(bool mirrored);
  bool isMirroredInY() const;
  Kyad::ErrorStatus mirrorInY(bool mirrored);

  // A copy, which the caller frees with `Qv::kyutDelString`.
  char* textString() const;
  // The pointer is valid until the text changes.
  const char* textStringConst() const;
  Kyad::ErrorStatus setTextString(const QvStringA& text);

  // Asks for a realignment at the next close, or takes the request back.
  void recordGraphicsModified(bool modified = true);
  // Realigns now. A text without a style takes the drawing's current one; eInvalidInput without both.
  virtual Kyad::ErrorStatus adjustAlignment(const KyDbDatabase* database = nullptr);

  bool worldDraw(KyGiWorldDraw* draw) override;
  // The quick extents are only a square around the anchor. eUnsupported for a blank text, and without a
  // height or a style.
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool quick = true) const override;
  // Takes over what the matrix does to the X axis; `placeBy` takes over all of it.
  Kyad::ErrorStatus transformBy(const KyGeMatrix3d& transform) override;
  Kyad::ErrorStatus placeBy(const KyGeMatrix3d& transform) override;
  // The text stays readable.
  Kyad::ErrorStatus Mirror(const KyGePoint3d& first, const KyGePoint3d& second) override;
  Kyad::ErrorStatus getGripPoints(QvPointArray& points, QvIntegerArray& osnapModes,
                                  QvIntegerArray& geomIds) const override;
  Kyad::ErrorStatus moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) override;
  Kyad::ErrorStatus getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                   const KyGePoint3d& last, const KyGeMatrix3d& view, QvPointArray& points,
                                   QvIntegerArray& geometryIds) const override;

  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) override;
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const override;
  // File the text without its ready-made drawing data, which derived classes file after their own fields.
  Kyad::ErrorStatus subDwgInFields(KyDbDwgFiler* filer);
  Kyad::ErrorStatus subDwgOutFields(KyDbDwgFiler* filer) const;
  void OnObjectCloseEvent() override;
  void objectClose(const KyDbObject* object) override;

  KyDbTextImp* getKyDbTextImp() const;

 protected:
  static constexpr int32_t kFirstVersionWithDrawingData = 3;

  explicit KyDbText(std::unique_ptr<KyDbTextImp> imp);
  // Draws other words in the place and the style of this text.
  bool worldDrawString(KyGiWorldDraw* draw, const QvStringA& words) const;
  KgeBox2d boxOfShape(const KyGeMatrix2d& toPlane) const override;

 private:
  KyDbTextImp& changeAndRealign();
  Kyad::ErrorStatus realign(const KyDbDatabase* database);
  void realignIfAsked();
};

class KyDbTextImp : public KyDbEntityImpODDrawing {
 public:
  enum TextFlag : uint8_t { kBackward = 1, kUpsideDown = 2, kRealign = 4 };
  // What `calcTextBox` makes of a blank text. Only the first leaves out the gap after the last letter.
  enum BoxMode : int32_t { kBlankFails = 0, kBlankIsPoint = 1, kBlankIsMeasured = 2 };

  KyGePoint3d position, alignmentPoint;
  QvStringA text;
  float oblique = 0, rotation = 0, height = 1, widthFactor = 1;
  KyDbObjectId style;
  uint8_t horizontalMode = KyDb::kTextLeft, verticalMode = KyDb::kTextBottom;
  uint8_t textFlags = 0;
  // Points that a script has told hold for the modes to come, until it tells something once more. Not filed.
  enum Told : uint8_t { kPosition = 1, kAlignmentPoint = 2, kHorizontalMode = 4, kVerticalMode = 8 };
  struct ToldPoint {
    Told what;
    int toldSince;  // of `Told`, with the point itself
    KyGePoint3d point;
  };
  std::forward_list<ToldPoint> toldPoints;

  bool is(TextFlag flag) const { return (textFlags & flag) != 0; }
  void mark(TextFlag flag, bool on) {
    textFlags = static_cast<uint8_t>(on ? textFlags | flag : textFlags & ~flag);
  }
  bool standsAtPosition() const {
    return horizontalMode == KyDb::kTextLeft && verticalMode == KyDb::kTextBaseline;
  }
  // Whether it runs from its position to its alignment point.
  bool isFitted() const {
    return (horizontalMode == KyDb::kTextAligned || horizontalMode == KyDb::kTextFitted) &&
           verticalMode == KyDb::kTextBaseline;
  }

  KyDbObjectId textStyle() const override { return style; }
  Kyad::ErrorStatus setTextStyle(KyDbObjectId id) override;
  void textFields(QvFields& f);

  // Takes over all that a matrix does, but for the place. Letters lean along the base line by `lean`.
  void takeShape(const QvTextAxes& axes, double lean, bool backwardByStyle);
  // `trim`, unless it is -1, decides whether the gap after the last letter is left out.
  Kyad::ErrorStatus calcTextBox(KyDbExtents& box, KyDbObjectId styleId, int32_t mode,
                                int32_t trim = -1) const;
  // Computes the position from the alignment point; for aligned and fit texts the rotation and the height or
  // the width factor from both.
  void layoutText(KyDbObjectId styleId, const KyDbDatabase* database = nullptr);
};

inline KyDbTextImp* KyDbText::getKyDbTextImp() const { return static_cast<KyDbTextImp*>(imp()); }

// What single-line and multiline texts both need.

// The text style of an id, for looking only; null unless it is a live one.
const KyDbTextStyleTableRecordImp* textStyleOf(KyDbObjectId id);
// Whether a text is empty, or has only spaces.
inline bool isBlankText(const QvStringA& text) {
  return text.bytes().find_first_not_of(' ') == std::string::npos;
}
// The quick extents of a text: a square around its anchor. eUnsupported unless they are finite.
Kyad::ErrorStatus squareAround(const KyGePoint2d& anchor, double height, KyDbExtents& extents);
