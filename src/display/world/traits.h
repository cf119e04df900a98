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

// The traits of one pass of drawing. Entities set what they want to look like. Before each primitive that is
// resolved, against layers and enclosing block references, into display parameters, which the builders read.
// What an entity leaves here stays for the next one.
//
// A block reference leaves its own parameters here, as the block context, while its entities are drawn. From
// there they take a colour or lineweight "by block", and on layer "0" also whether they are shown, a colour
// "by layer" and the layer's linetype.
class KyGiSubEntityTraitsImp : public KyGiSubEntityTraits {
 public:
  // `database` and `textures` may be null.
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

  // The layer that was set last. Null, and an empty name, when there is none.
  const QvLayerDisplay* currentLayerDisplayData() const;
  QvStringA getLayerName() const;

  // Settings of the drawing, and mappings of its display.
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
  // The colour that covers: one step off the background, which itself would be taken for no colour.
  const KyCmColor& wipeoutColor() const { return wipeoutColor_; }
  QvDrawTextureManager* textures() const { return textures_; }

  // Whoever draws by another object of the drawing, a style for instance, says so here: the display is then
  // drawn anew when that changes. The traits do it for layers, linetypes and the entities' text styles.
  void noteRead(KyDbObjectId id) {
    if (sources_) sources_->note(id, reader_);
  }
  // Where such notes go; null for nowhere.
  void setSources(QvDisplaySources* sources) { sources_ = sources; }
  // For a scope, what is read concerns only this entity, if it is one of the space that is drawn.
  Scoped<KyDbObjectId> readingFor(const KyDbEntity& entity);
  // False also for an id that is no layer's.
  bool isLayerFrozen(KyDbObjectId layer);

  // What overrules the entities.

  // The first colour that is set holds until null ends it.
  virtual void setColorOverride(const KyCmColor* color);
  bool hasColorOverride() const { return colorOverride_.has_value(); }
  void setColorCallback(ColorCallback callback) override { colorCallback_ = callback; }
  ColorCallback colorCallback() const override { return colorCallback_; }
  void setLineWeightCallback(LineWeightCallback callback) override { lineWeightCallback_ = callback; }
  LineWeightCallback lineWeightCallback() const override { return lineWeightCallback_; }
  void setBackground(bool isBackground) { isBackground_ = isBackground; }

  // The settings of a build.
  void setDrawOrderMode(int32_t mode) override { tracksDrawOrder_ = mode == 1; }
  void setBlockInstanceMode(bool on) { change(isBlockInstance_, on); }
  // Whether viewports scale linetypes: the PSLTSCALE of the layout, 0 or 1, and -1 in model space.
  void setViewScale(double scale) { viewScale_ = scale; }
  double viewScale() const { return viewScale_; }
  // Multiplies every linetype scale. Answers the old factor.
  double setLinetypeScaleFactor(double factor) { return std::exchange(linetypeScaleFactor_, factor); }

  void ApplyPendingTraits() {
    if (isDirty_) resolve();
  }
  CDisplayParam* getDisplayParam() {
    ApplyPendingTraits();
    return &parameters_;
  }

  // The parameters of the block reference whose entities are being drawn, or null. Answers the old context.
  CDisplayParam* SetBlockContext(CDisplayParam* context);
  CDisplayParam* GetBlockContext() const { return context_; }

  void setDrawOrder(double order);
  // Changes nothing inside a block, where entities get their depths from the block reference.
  void setBlockDrawOrder(double order);
  double largestDrawOrder() const { return largestOrder_; }
  // What the entity at hand may fill, of which its parts get theirs.
  void setDepths(const QvDepths& depths);
  QvDepths depths() const { return parameters_.depths(); }
  static constexpr double kNoDrawOrder = -999999999;

  // The clips of the enclosing block references. A reference without a clip pushes null.
  void PushFilter(const QvFilter* filter) { filters_.push_back(filter); }
  void PopFilter() { filters_.pop_back(); }
  // Whether the entity, placed by the matrix, may show through the clips of all enclosing references.
  bool RunFilters(const KyDbEntity* entity, const KyGeMatrix3d& matrix) const;
  // The clip record of what is drawn now; null while nothing is clipped.
  QvClipPoints* currentClipPoints() const { return parameters_.clip.get(); }
  // A copy of that record without its loops. Its extents are the box of its rectangle under the matrix.
  QvShared<QvClipPoints> CloneClipPoints(const KyGeMatrix3d& matrix) const;
  // False when the entity's box shows that the clip, which may be null, hides all of it. `needsClip` becomes
  // false when nothing of it is hidden by an inverted clip.
  static bool clipTestEntityExtents(const QvClipPoints* clip, const KyDbEntity* entity, bool& needsClip);

  // The ids of the references that are being drawn, outermost first.
  const std::deque<KyDbObjectId>& subEntityIds() const { return parameters_.subEntityIds; }
  // For a message that there is too much to be drawn: true only the first time in a pass.
  bool isFirstOverflow() { return !std::exchange(hasOverflowed_, true); }

 private:
  friend class QvSubEntityIdPush;
  friend class QvSetClipPoints;
  friend class QvSetSubEntitys;
  friend class QvSetViewPortLinetypeSclae;
  friend class QvPointsAsDots;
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
  KyDbObjectId reader_;
  double linetypeScaleFactor_;
  KyDbObjectId layerZero_;
  KyCmColor wipeoutColor_;
  int32_t codePage_, pdmode_ = 0, xclipframe_ = 0, fillmode_ = 1;
  double pdsize_ = 0, viewScale_ = -1, viewportLinetypeScale_ = -1;
  bool usesDatabase_ = true, isBlockInstance_ = false, tracksDrawOrder_ = true, isBackground_ = false,
       hasOverflowed_ = false;

  // What was set last, and is resolved before the next primitive.
  KyDbObjectId layerId_, linetype_;
  const KyDbLayerTableRecord* layer_ = nullptr;
  KyCmColor color_;
  KyDb::LineWeight lineWeight_{};
  KyDb::Visibility visibility_ = KyDb::kVisible;
  double linetypeScale_ = 1;
  bool isVirtual_ = false, isColorFromCallback_ = false, isDirty_ = true;

  std::optional<KyCmColor> colorOverride_;
  ColorCallback colorCallback_ = nullptr;
  LineWeightCallback lineWeightCallback_ = nullptr;

  CDisplayParam* context_ = nullptr;
  std::vector<const QvFilter*> filters_;
  double largestOrder_ = kNoDrawOrder;

  CDisplayParam parameters_;
  // The linetype and scale that the present pattern was made from. Null when it is no linetype's.
  KyDbObjectId patternLinetype_;
  double patternScale_ = 0;
  std::unordered_map<KyDbObjectId, std::pair<uint64_t, uint64_t>> fontsOfStyles_;
};

// Each of the following classes changes the traits for a scope.

// Adds a block reference to those inside which things are drawn.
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

// Sets the path of references that new units get.
class QvSetSubEntitys : Scoped<QvShared<QvSubEntityPath>> {
 public:
  QvSetSubEntitys(KyGiSubEntityTraitsImp* traits, QvShared<QvSubEntityPath> path)
      : Scoped(traits->parameters_.subEntityPath, std::move(path)) {}
};

// Sets the clip record that new units get; null for none.
class QvSetClipPoints : Scoped<QvShared<QvClipPoints>> {
 public:
  QvSetClipPoints(KyGiSubEntityTraitsImp* traits, QvShared<QvClipPoints> clip)
      : Scoped(traits->parameters_.clip, std::move(clip)) {}
};

// Sets a linetype scale that counts in place of LTSCALE, if positive. There is none afterwards, whatever
// there was before.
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

// Lets points be dots, whatever PDMODE says.
class QvPointsAsDots : Scoped<int32_t> {
 public:
  explicit QvPointsAsDots(KyGiSubEntityTraitsImp* traits) : Scoped(traits->pdmode_, 0) {}
};

// Keeps layer and linetype as they are, whatever entities set.
class KyGiSubEntityTraitsImpNoTratisDatabase : Scoped<bool> {
 public:
  explicit KyGiSubEntityTraitsImpNoTratisDatabase(KyGiSubEntityTraitsImp* traits)
      : Scoped(traits->usesDatabase_, false) {}
};
