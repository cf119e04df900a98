#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "display/appearance/display_parameters.h"
#include "display/displays/display_sources.h"
#include "display/world/world_draw.h"
#include "foundation/scoped.h"

class KyDbLayerTableRecord;
class QvFilter;
struct QvDisplayHandle;
struct QvLayerDisplay;
struct QvLinetypePattern;

// The traits of one pass of drawing. Entities set what they want to look like; before each primitive that is
// resolved, against layers and enclosing block references, into display parameters. What an entity leaves
// here stays for the next one.
class KyGiSubEntityTraitsImp : public KyGiSubEntityTraits {
 public:
  // Drawing and textures may be null.
  KyGiSubEntityTraitsImp(KyDbDatabase* database, QvDisplayHandle* display, double linetypeScaleFactor, bool,
                         QvDrawTextureManager* textures, GraphUnitOpt* options);

  void setColorIndex(uint16_t index) override;
  void setColor(const KyCmColor& color) override;
  void setLayer(KyDbObjectId layer) override;
  void setLinetype(KyDbObjectId linetype) override;
  void setLineWeight(KyDb::LineWeight weight) override { change(lineWeight_, weight); }
  void setLinetypeScale(double scale) override { linetypeScale_ = scale; }
  void setVisibility(KyDb::Visibility visibility) override { change(visibility_, visibility); }
  KyCmColor color() const override { return color_; }
  KyDbObjectId layerId() const override { return layerId_; }
  KyDbObjectId linetypeId() const override { return linetype_; }
  KyDb::LineWeight lineWeight() const override { return lineWeight_; }
  double linetypeScale() const override { return linetypeScale_; }
  KyDb::Visibility visibility() const override { return visibility_; }
  // Inside a block each entity counts as a line of the build, whatever it draws.
  void setFromEntity(const KyDbEntity* entity) override { setFromEntity(entity, true, true); }
  void setFromEntity(const KyDbEntity* entity, bool withPattern, bool withDrawOrder);
  void updateLinetypePattern() override;
  void setDashPattern(const std::vector<double>& lengths) override;
  bool isVirtual() const override { return isVirtual_; }
  void setVirtual(bool isVirtual) override { change(isVirtual_, isVirtual); }

  // The layer that was set last: null and the empty text without one.
  const QvLayerDisplay* currentLayerDisplayData() const;
  QvStringA getLayerName() const;

  // Of the drawing and its display.
  KyDbDatabase* database() const override { return database_; }
  int32_t codePage() const override { return codePage_; }
  int32_t getPdmode() const override { return pdmode_; }
  void setPdmode(int32_t mode) { pdmode_ = mode; }
  double getPdsize() const override { return pdsize_; }
  int32_t getXclipframe() const override { return xclipframe_; }
  int32_t getFillmode() const { return fillmode_; }
  KyGeMatrix3d getMatDToL() const override;
  KyGeMatrix3d getDocToSmallCoordinates() const override;
  virtual double getMinLinetypeLen() const;
  // Nearly the background.
  const KyCmColor& wipeoutColor() const { return wipeoutColor_; }
  QvDrawTextureManager* textures() const { return textures_; }

  // Whoever draws by another object of the drawing, a style for instance, says so here: the display is then
  // drawn anew when that changes. The traits do it for layers, linetypes and the entities' text styles.
  void noteRead(KyDbObjectId id) {
    if (sources_) sources_->note(id);
  }
  // Where such notes go; null for nowhere.
  void setSources(QvDisplaySources* sources) { sources_ = sources; }
  // False for what is no layer.
  bool isLayerFrozen(KyDbObjectId layer);

  // Who overrules the entities. The first colour holds until null ends it.
  virtual void setColorOverride(const KyCmColor* color);
  bool hasColorOverride() const { return colorOverride_.has_value(); }
  // Decides in place of their layers whether units are shown; null for none. Answers the old one.
  const QvLayerDisplay* setLayerDisplayOverride(const QvLayerDisplay* layer);
  void setColorCallback(ColorCallback callback) override { colorCallback_ = callback; }
  ColorCallback colorCallback() const override { return colorCallback_; }
  void setLineWeightCallback(LineWeightCallback callback) override { lineWeightCallback_ = callback; }
  LineWeightCallback lineWeightCallback() const override { return lineWeightCallback_; }
  // What the colour callback is told; the null id stands for the owner of the units.
  void setCallbackId(KyDbObjectId id) { callbackId_ = id; }
  void setBackground(bool isBackground) { isBackground_ = isBackground; }

  // The settings of a build.
  void setDrawOrderMode(int32_t mode) override { tracksDrawOrder_ = mode == 1; }
  void setBlockInstanceMode(bool on) { change(isBlockInstance_, on); }
  // Of a paper space: 0 or 1, as its layout scales linetypes; -1 in model space.
  void setViewScale(double scale) { viewScale_ = scale; }
  double viewScale() const { return viewScale_; }
  // On every linetype scale. Answers the old one.
  double setLinetypeScaleFactor(double factor) { return std::exchange(linetypeScaleFactor_, factor); }
  void setBlackWhiteDisplay(bool on) { isBlackWhite_ = on; }
  bool isBlackWhiteDisplay() const { return isBlackWhite_; }

  void ApplyPendingTraits() {
    if (isDirty_) resolve();
  }
  CDisplayParam* getDisplayParam() {
    ApplyPendingTraits();
    return &parameters_;
  }

  // The parameters of the block reference whose entities are being drawn, or null. Answers the old one.
  CDisplayParam* SetBlockContext(CDisplayParam* context);
  CDisplayParam* GetBlockContext() const { return context_; }

  void setDrawOrder(double order);
  // Counted from the block reference's own, inside one.
  void setBlockDrawOrder(double order);
  double largestDrawOrder() const { return largestOrder_; }
  // Inside blocks, since it was reset to the current one.
  double largestBlockDrawOrder() const { return largestBlockOrder_; }
  void resetLargestBlockDrawOrder() { largestBlockOrder_ = parameters_.drawOrder; }
  static constexpr double kNoDrawOrder = -999999999;

  // The clips of the enclosing block references; null for one without.
  void PushFilter(const QvFilter* filter) { filters_.push_back(filter); }
  void PopFilter() { filters_.pop_back(); }
  // Whether the entity, placed by the matrix, may show through all of them.
  bool RunFilters(const KyDbEntity* entity, const KyGeMatrix3d& matrix) const;
  // Null while nothing is clipped.
  QvClipPoints* currentClipPoints() const { return parameters_.clip.get(); }
  // A copy of it without the loops, whose extents went through the matrix.
  QvShared<QvClipPoints> CloneClipPoints(const KyGeMatrix3d& matrix) const;
  // False when the entity's box shows that the clip, which may be null, hides all of it.
  static bool clipTestEntityExtents(const QvClipPoints* clip, const KyDbEntity* entity, bool& needsClip);

  // The ids of the references that are being drawn, outermost first.
  const std::deque<KyDbObjectId>& subEntityIds() const { return parameters_.subEntityIds; }
  // True the first time in a pass.
  bool isFirstOverflow() { return !std::exchange(hasOverflowed_, true); }

 private:
  friend class QvSubEntityIdPush;
  friend class QvSetClipPoints;
  friend class QvSetSubEntitys;
  friend class QvSetViewPortLinetypeSclae;
  friend class KyGiSubEntityTraitsImpNoTratisDatabase;
  using Record = Qv::stuLineGraphProperty;

  template <class T>
  void change(T& place, const T& value) {
    if (place == value) return;
    place = value;
    isDirty_ = true;
  }
  bool isOnLayerZero() const { return layer_ && layerId_ == layerZero_; }

  void resolve();
  void resolveLayer(Record& record);
  void resolveColor(Record& record);
  void takeColorOfBlock(Record& record);
  void resolveLineWeight(Record& record) const;
  void resolveTopLayer(const Record& record);

  KyDbObjectId resolvedLinetype();
  void clearPattern();
  double shownLength(double length, bool notesTiny);
  void setDashes(const std::vector<double>& lengths, bool notesTiny);
  void setElements(const QvLinetypePattern& pattern, double scale);
  bool takeFonts(KyDbObjectId style, LinetypePatternElement& element);

  KyDbDatabase* const database_;
  QvDisplayHandle& display_;
  QvDrawTextureManager* const textures_;
  GraphUnitOpt* const options_;
  QvDisplaySources* sources_ = nullptr;
  double linetypeScaleFactor_;
  KyDbObjectId layerZero_;
  KyCmColor wipeoutColor_;
  int32_t codePage_, pdmode_ = 0, xclipframe_ = 0, fillmode_ = 1;
  double pdsize_ = 0, viewScale_ = -1, viewportLinetypeScale_ = -1;
  bool usesDatabase_ = true, isBlockInstance_ = false, tracksDrawOrder_ = true, isBackground_ = false,
       isBlackWhite_ = false, hasOverflowed_ = false;

  // What is pending.
  KyDbObjectId layerId_, linetype_;
  const KyDbLayerTableRecord* layer_ = nullptr;
  KyCmColor color_;
  KyDb::LineWeight lineWeight_{};
  KyDb::Visibility visibility_ = KyDb::kVisible;
  double linetypeScale_ = 1;
  bool isVirtual_ = false, isColorFromCallback_ = false, isDirty_ = true;

  std::optional<KyCmColor> colorOverride_;
  const QvLayerDisplay* layerOverride_ = nullptr;
  ColorCallback colorCallback_ = nullptr;
  LineWeightCallback lineWeightCallback_ = nullptr;
  KyDbObjectId callbackId_;

  CDisplayParam* context_ = nullptr;
  std::vector<const QvFilter*> filters_;
  double largestOrder_ = kNoDrawOrder, largestBlockOrder_ = kNoDrawOrder;

  CDisplayParam parameters_;
  // What its pattern was made from; null for no linetype's.
  KyDbObjectId patternLinetype_;
  double patternScale_ = 0;
  std::unordered_map<KyDbObjectId, std::pair<uint64_t, uint64_t>> fontsOfStyles_;
};

// Each of these changes the traits for the length of a block.

// What is drawn meanwhile lies inside this reference too.
class QvSubEntityIdPush {
 public:
  QvSubEntityIdPush(KyGiSubEntityTraitsImp* traits, KyDbObjectId id)
      : ids_(traits->parameters_.subEntityIds) {
    ids_.push_back(id);
  }
  ~QvSubEntityIdPush() { ids_.pop_back(); }
  QvSubEntityIdPush(const QvSubEntityIdPush&) = delete;
  QvSubEntityIdPush& operator=(const QvSubEntityIdPush&) = delete;

 private:
  std::deque<KyDbObjectId>& ids_;
};

// The record of those references that units get.
class QvSetSubEntitys : Scoped<QvShared<QvSubEntityPath>> {
 public:
  QvSetSubEntitys(KyGiSubEntityTraitsImp* traits, QvShared<QvSubEntityPath> path)
      : Scoped(traits->parameters_.subEntityPath, std::move(path)) {}
};

// Null for no clip.
class QvSetClipPoints : Scoped<QvShared<QvClipPoints>> {
 public:
  QvSetClipPoints(KyGiSubEntityTraitsImp* traits, QvShared<QvClipPoints> clip)
      : Scoped(traits->parameters_.clip, std::move(clip)) {}
};

// In place of LTSCALE, if positive. There is none afterwards, whatever there was before.
class QvSetViewPortLinetypeSclae {
 public:
  QvSetViewPortLinetypeSclae(KyGiSubEntityTraitsImp* traits, double scale)
      : scale_(traits->viewportLinetypeScale_) {
    scale_ = scale;
  }
  ~QvSetViewPortLinetypeSclae() { scale_ = -1; }
  QvSetViewPortLinetypeSclae(const QvSetViewPortLinetypeSclae&) = delete;
  QvSetViewPortLinetypeSclae& operator=(const QvSetViewPortLinetypeSclae&) = delete;

 private:
  double& scale_;
};

// Layer and linetype stay as they are.
class KyGiSubEntityTraitsImpNoTratisDatabase : Scoped<bool> {
 public:
  explicit KyGiSubEntityTraitsImpNoTratisDatabase(KyGiSubEntityTraitsImp* traits)
      : Scoped(traits->usesDatabase_, false) {}
};
