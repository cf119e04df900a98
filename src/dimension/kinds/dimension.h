#pragma once

#include <initializer_list>
#include <memory>
#include <optional>
#include <vector>

#include "database/objects/entity.h"
#include "database/objects/with_fields.h"
#include "database/tables/dimension_variables.h"
#include "entities/texts/mtext.h"

class KyDbDimension;
class KyGiSubEntityTraitsImp;

namespace QvDim {

// The style that a dimension is laid out by. For the style of another drawing, `mapping` tells which blocks
// stand for its arrowheads here.
struct StyleInUse {
  KyDbObjectId id;
  const KyDbCloneIdMapping* mapping = nullptr;
};

}  // namespace QvDim

// What all kinds of dimension keep. Most numbers have single precision.
class KyDbDimensionImp : public KyDbEntityImp {
 public:
  using Points = std::vector<KyGePoint3d>;

  KyDbDimensionImp();
  ~KyDbDimensionImp() override;

  // Holds the block while the dimension is in no drawing.
  std::unique_ptr<KyDbDatabase> privateDatabase;
  // Where the text was put. Most dimensions leave that to their layout. The origin counts only with
  // `useSetTextPosition`, since it is also what `textPosition` answers for none.
  std::optional<KyGePoint3d> textPlace;
  KyGePoint3d dimBlockPosition;
  KyGeVector3dFloat dimBlockScale{1};
  float elevation = 0, textRotation = 0, textLineSpacingFactor = 1, horizontalRotation = 0;
  float dimBlockRotation = 0;
  QvStringA dimensionText;
  // Null for most dimensions. Only its texts count: names of arrowheads that had no block yet, and texts that
  // getters have lent out.
  std::unique_ptr<QvDimensionVariables> texts;
  QvKeptId dimensionStyle, dimBlockId;
  // The block that was made for this dimension, or that it was the first to name in a file.
  QvKeptId ownBlock;
  // Clones in no drawing show the same block, and share this with the original: whether that has refilled it.
  std::shared_ptr<bool> isRefilled;
  // The objects whose handles stand in its overrides. A handle alone leads to nothing while the dimension is
  // in no drawing.
  std::vector<QvKeptId> overridingRecords;
  int8_t textAttachment = KyDbMText::kBottomCenter, textLineSpacingStyle = KyDb::kAtLeast;
  bool usesDefaultTextPosition = true;
  // The block no longer shows what the dimension is. Not filed.
  bool isPending;
  // Set only for a block that was made because someone looked at the dimension: the number of edits of styles
  // that it has seen. Any further edit, and any change of the dimension, leaves it out of date.
  std::optional<uint32_t> stylesSeen;
  // A block that was made for a look shows a chord point that the dimension is yet to take over.
  bool hasNewChordPoint = false;

  // Whether the kind can make its own picture.
  virtual bool hasLayout() const { return false; }
  // Its defining points, in the order in which they are filed.
  virtual std::vector<KyGePoint3d*> points() { return {}; }
  // Sets the first of the defining points to these values.
  void setPoints(std::initializer_list<KyGePoint3d> values);
  virtual void kindFields(QvFields& f);
  // What else of the kind follows a transform, before its points do.
  virtual void turnWith(const KyGeMatrix3d&) {}
  KyGePoint3d textPosition() const { return textPlace.value_or(KyGePoint3d()); }
  bool hasTextPlace() const;
  // Whether the layout goes by the text position.
  virtual bool isTextPlaced() const { return textPlace && !usesDefaultTextPosition; }

  // What the end-point mode snaps to. A kind that offers none can't be snapped to at all.
  virtual Points snapPoints() const { return {}; }
  virtual Points grips() const { return snapPoints(); }
  // An index that is no grip's does nothing.
  virtual void moveGrip(int32_t, const KyGeVector3d&) {}
  // See `KyDbDimension::IsMoveText`.
  bool IsMoveText() const;

  // The picture: see dimension_picture.cpp.

  // Whether `updateDimBlock` has something to do without being forced. The drawing may be null.
  bool needsBlock(const KyDbDatabase* database) const;
  // Makes a picture that stays until the dimension changes, in the dimension's own block or in a new one;
  // others' blocks are left alone, and so is that of a kind without a layout. Nothing of it is recorded for
  // undo, and no display hears of it. eUnsupported, with nothing changed, while that block or the block table
  // is open for write, or is being filled. eInvalidInput leaves an empty block.
  Kyad::ErrorStatus updateDimBlock(KyDbDatabase* database, KyDbDimension* dimension, bool forceUpdate);
  // Makes the picture for someone who looks at the dimension, unless there is one that is up to date. Nothing
  // else of the dimension changes.
  void updateForLook(KyDbDatabase* database, KyDbDimension& dimension);

 protected:
  // The angle of a direction after the transform; the same number when it still points that way.
  static double turned(double angle, const KyGeMatrix3d& transform);
  static void singleField(QvFields& f, float& value);
  // Adds a grip for the text if that may move by itself, and one at `linePoint` unless the text's grip lies
  // there.
  Points withTextAndLine(Points grips, const KyGePoint3d& linePoint) const;
  friend class KyDbDimension;

 private:
  bool isOutdated(const KyDbDatabase* database) const;
  // By the dimension's own style, or by the given one.
  Kyad::ErrorStatus fillBlock(KyDbDatabase* database, KyDbDimension& dimension, bool isForLook,
                              QvDim::StyleInUse style = {});
};

// A measurement with its lines, arrowheads and text. These stand in an anonymous block, through which the
// dimension is drawn, measured and exploded. Every change leaves the block out of date; it is built anew when
// the dimension is drawn or saved.
class KyDbDimension : public QvWithFields<KyDbEntity> {
 public:
  KY_RUNTIME_CLASS(KyDbDimension)
  KyDbDimension() : KyDbDimension(std::make_unique<KyDbDimensionImp>()) {}

  KyGePoint3d textPosition() const { return data().textPosition(); }
  // The origin stands for no position, as it does in other formats. `putTextAt` takes it as it is.
  Kyad::ErrorStatus setTextPosition(const KyGePoint3d& point);
  Kyad::ErrorStatus putTextAt(const KyGePoint3d& point) { return store(data().textPlace, point); }
  bool isUsingDefaultTextPosition() const { return data().usesDefaultTextPosition; }
  Kyad::ErrorStatus useDefaultTextPosition() { return store(data().usesDefaultTextPosition, true); }
  Kyad::ErrorStatus useSetTextPosition() { return store(data().usesDefaultTextPosition, false); }
  // "<>" in it stands for the measurement, and so does an empty one.
  const char* dimensionText() const { return data().dimensionText.c_str(); }
  Kyad::ErrorStatus setDimensionText(const QvStringA& text) { return store(data().dimensionText, text); }
  // A new dimension without a style takes the drawing's current one when it is added.
  KyDbObjectId dimensionStyle() const { return data().dimensionStyle.id(); }
  Kyad::ErrorStatus setDimensionStyle(KyDbObjectId style) {
    return store(data().dimensionStyle, QvKeptId(style));
  }
  KY_PLAIN_FIELD(double, elevation, setElevation)
  KY_PLAIN_FIELD(double, textRotation, setTextRotation)
  KY_PLAIN_FIELD(double, horizontalRotation, setHorizontalRotation)
  KY_PLAIN_FIELD(double, textLineSpacingFactor, setTextLineSpacingFactor)
  KyDbMText::AttachmentPoint textAttachment() const {
    return KyDbMText::AttachmentPoint{data().textAttachment};
  }
  Kyad::ErrorStatus setTextAttachment(KyDbMText::AttachmentPoint point) {
    return store(data().textAttachment, static_cast<int8_t>(point));
  }
  KyDb::LineSpacingStyle textLineSpacingStyle() const {
    return KyDb::LineSpacingStyle{data().textLineSpacingStyle};
  }
  Kyad::ErrorStatus setTextLineSpacingStyle(KyDb::LineSpacingStyle style) {
    return store(data().textLineSpacingStyle, static_cast<int8_t>(style));
  }
  // Whether the style, whatever the dimension overrides, lets the text move without the line.
  bool IsMoveText() const { return data().IsMoveText(); }

  // The block, and where the dimension shows it: turned first, then scaled. A rebuild takes position, turn
  // and scale back, since it makes the block's entities where they are to be seen.
  KyDbObjectId dimBlockId() const { return data().dimBlockId.id(); }
  void setDimBlockId(const KyDbObjectId& block);
  KyGePoint3d dimBlockPosition() const { return data().dimBlockPosition; }
  void setDimBlockPosition(const KyGePoint3d& point) { store(data().dimBlockPosition, point); }
  double dimBlockRotation() const { return data().dimBlockRotation; }
  void setDimBlockRotation(double angle) { store(data().dimBlockRotation, static_cast<float>(angle)); }
  KyGeScale3d dimBlockScale() const { return data().dimBlockScale; }
  void setDimBlockScale(const KyGeScale3d& factors) { store(data().dimBlockScale, factors); }
  KyGeMatrix3d blockTransform(bool = false) const override;

  // Sets whether the block is out of date. One that isn't stays until the dimension changes.
  void SetUpDimBlock(bool isPending);
  // Rebuilds the block now, see `updateDimBlock`. With `cloneBlock` the dimension gets a copy of its block
  // instead, or eInvalidInput.
  Kyad::ErrorStatus recomputeDimBlock(bool forceUpdate = true, bool cloneBlock = false);

  // The variables: double dimasz() const, Kyad::ErrorStatus setDimasz(double), and so on. Setters make an
  // override, and getters go by the style where there is none. Texts are valid until they are asked for
  // again. An arrowhead whose name has no block yet is kept by that name, which getDimblk() gives.
#define KY_VARIABLE(name, code, Type, initial, fromDrawing)                           \
  auto dim##name() const { return variable(code, &QvDimensionVariables::dim##name); } \
  Kyad::ErrorStatus setDim##name(Type value) { return setVariable(code, value); }
#define KY_BLOCK_NAME(name)                                                                              \
  const char* getDim##name() const { return data().texts ? data().texts->dim##name##Name.c_str() : ""; } \
  Kyad::ErrorStatus setDim##name(const QvStringA& block) {                                               \
    const KyDbObjectId id = findArrowBlock(block, &QvDimensionVariables::dim##name##Name);               \
    return id.isNull() ? Kyad::eOk : setDim##name(id);                                                   \
  }
  KY_DIMENSION_VARIABLES(KY_VARIABLE, KY_BLOCK_NAME)
#undef KY_VARIABLE
#undef KY_BLOCK_NAME

  // The variables by their group codes. A code needn't be that of a variable. Whole numbers keep 16 bits. Ids
  // are kept as handles, so only those of the dimension's own drawing come back.
  double GetDimVarDouble(int code) const;
  int32_t GetDimVarInt(int code) const;
  KyDbObjectId GetDimVarObjectId(int code) const;
  QvStringA GetDimVarString(int code) const;
  void SetDimVarDouble(int code, double value);
  void SetDimVarInt(int code, int32_t value);
  void SetDimVarObjectId(int code, KyDbObjectId value);
  void SetDimVarString(int code, const QvStringA& value);

  // These three are defined in dimension/layout/placement.cpp.

  // The block moves along as it is, so after a scaling it shows the old number until the next change. A
  // mirrored dimension is laid out anew if its kind can be.
  Kyad::ErrorStatus transformBy(const KyGeMatrix3d& transform) override;
  // Transforms a dimension that leaves an exploded block, where it goes on showing what it showed in the
  // block.
  Kyad::ErrorStatus transformByExplode(const KyGeMatrix3d& transform);
  Kyad::ErrorStatus placeBy(const KyGeMatrix3d& transform) override;
  // Three-point angular, arc, large radial and ordinate dimensions have no grips, and answer eInvalidInput
  // when they are snapped to. Of several grips only the first moves.
  Kyad::ErrorStatus getGripPoints(QvPointArray& points, QvIntegerArray& osnapModes,
                                  QvIntegerArray& geomIds) const override;
  Kyad::ErrorStatus moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) override;
  Kyad::ErrorStatus getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                   const KyGePoint3d& last, const KyGeMatrix3d& view, QvPointArray& points,
                                   QvIntegerArray& geometryIds) const override;

  bool worldDraw(KyGiWorldDraw* draw) override;
  // Brings the block up to date, as drawing does. Whoever looks into it calls this first.
  void updatePicture() const;
  // A dimension without a block explodes into nothing, and answers eInvalidInput when it is asked for its
  // box.
  Kyad::ErrorStatus explode(QvNewEntities& entities) const override;
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache = true) const override;

  // The copy shows the same block until one of the two changes.
  KyDbObject* clone() const override;
  Kyad::ErrorStatus deepClone(KyDbObject*& clone, KyDbCloneIdMapping& mapping) const override;
  void finishCopy(const KyDbEntity& source, const KyDbCloneIdMapping* mapping) override;
  // Where somebody has set up the original's size or its style, the copy gets a picture by that style, and
  // keeps it until its next change. Any other follows the style of its drawing.
  void keepLooks(const KyDbEntity& source, const KyDbCloneIdMapping& mapping) override;
  // The text style and the arrowheads that `keepLooks` may need.
  std::vector<KyDbObjectId> furtherReferences() const override;
  // The ids of the block and of the style.
  std::vector<KyDbObjectId> GetInnerFileListId() const override { return {dimBlockId(), dimensionStyle()}; }
  void SetInnerFileListId(std::vector<KyDbObjectId> ids) override;
  void joinedDrawing() override;
  // The dimension's own block goes and comes back with it.
  void erased(const KyDbObject* object, bool erasing) override;
  void objectClose(const KyDbObject* object) override;
  void modified(const KyDbObject*) override;

  KyDbDimensionImp* getKyDbDimensionImp() const { return static_cast<KyDbDimensionImp*>(imp()); }

 protected:
  explicit KyDbDimension(std::unique_ptr<KyDbDimensionImp> imp) : QvWithFields(std::move(imp)) {}
  void fields(QvFields& f) override;
  KgeBox2d boxOfShape(const KyGeMatrix2d& toPlane) const override;

  // The last step of the kinds' constructors.
  void setTextAndStyle(const char* text, KyDbObjectId style);

 private:
  KyDbDimensionImp& data() const { return *getKyDbDimensionImp(); }
  QvDimensionVariables& texts() const;

  // Read the variable with this code. The member only says of which type it is.
  template <class T>
  T variable(int code, T QvDimensionVariables::*) const {
    return static_cast<T>(GetDimVarInt(code));
  }
  bool variable(int code, bool QvDimensionVariables::*) const { return GetDimVarInt(code) == 1; }
  double variable(int code, double QvDimensionVariables::*) const { return GetDimVarDouble(code); }
  KyDbObjectId variable(int code, KyDbObjectId QvDimensionVariables::*) const {
    return GetDimVarObjectId(code);
  }
  KyCmColor variable(int code, KyCmColor QvDimensionVariables::*) const;
  const char* variable(int code, QvStringA QvDimensionVariables::*lent) const;

  template <class T>
  Kyad::ErrorStatus setVariable(int code, const T& value) {
    if constexpr (std::is_same_v<T, double>) {
      SetDimVarDouble(code, value);
    } else if constexpr (std::is_same_v<T, KyDbObjectId>) {
      SetDimVarObjectId(code, value);
    } else if constexpr (std::is_same_v<T, QvStringA>) {
      SetDimVarString(code, value);
    } else if constexpr (std::is_same_v<T, KyCmColor>) {
      SetDimVarInt(code, value.colorIndex());
    } else {
      SetDimVarInt(code, static_cast<int32_t>(value));
    }
    return Kyad::eOk;
  }
  // Null, with the name kept in `pending`, when the drawing has no such block.
  KyDbObjectId findArrowBlock(QvStringA name, QvStringA QvDimensionVariables::*pending);
  void resolvePendingNames();

  // Its own style or, without one, the current one of its drawing.
  KyDbObjectId styleInUse() const;
  void noteStyles(KyGiSubEntityTraitsImp& traits) const;
  void blockField(QvFields& f);
  void overridingRecordFields(QvFields& f);
  KyDbObjectId overridingRecord(const QvStringA& handle) const;
  void movePlacement(const KyGeMatrix3d& transform);
  void turnAndScaleBlock(const KyGeMatrix2d& wanted);
  Kyad::ErrorStatus takeCopyOfBlock();
};
