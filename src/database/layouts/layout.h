#pragma once

#include <memory>

#include "database/drawing/seams.h"
#include "database/layouts/plot_settings.h"
#include "database/layouts/viewport_component.h"
#include "geometry/basics/array.h"

struct KyDbLayoutImp : KyDbPlotSettingsImp {
  QvStringA name;
  KyDbObjectId blockTableRecordId;
  KyGePoint2d limMin, limMax;
  KyGePoint3d extMin, extMax, insBase;
  int32_t tabOrder = 0;
  bool tabSelected = false, annoAllVisible = false, limCheck = false, psLtScale = false;

  // Copies have the plot settings alone; files keep the link to the block apart.
  void fields(QvFields& f) override;

  // In any letter case.
  bool IsModelSpace() const { return equalDrawingNames(name, "Model"); }
  KyDbObjectId GeLayoutId() const { return objectId(); }
  KyDbObjectId activeViewportId() { return GetActiveViewportId(objectId(), true); }
  KyArray<KyDbObjectId> getViewportArray() const { return KyArray<KyDbObjectId>(); }  // always empty

  // How the layout is shown. It is made when someone first asks with `create`. Null without a drawing, for an
  // id that is no layout, and while one is being made.
  QvLayoutViewportComponent* GetViewprotComponent(bool create);
  static QvLayoutViewportComponent* GetViewprotComponent(KyDbObjectId layout, bool create);
  static KyDbObjectId GetActiveViewportId(KyDbObjectId layout, bool create);
  // Makes it anew, with a viewport record and two backgrounds that stand in no table and in no file.
  QvLayoutViewportComponent* CreateDefOneViewport();

 private:
  std::unique_ptr<QvLayoutViewportComponent> component_;
};

// One space of a drawing, model or paper: the block that holds its entities, its limits, and how it is put on
// paper. Setters check no value.
class KyDbLayout : public KyDbPlotSettings {
 public:
  KY_RUNTIME_CLASS(KyDbLayout)
  KyDbLayout();

  Kyad::ErrorStatus getLayoutName(QvStringA& name) const;
  // The entry in the drawing's layout dictionary keeps its key.
  virtual Kyad::ErrorStatus setLayoutName(const QvStringA& name) { return store(getLayoutImp()->name, name); }
  bool IsModelSpace() const { return getLayoutImp()->IsModelSpace(); }
  KyDbObjectId getBlockTableRecordId() const { return getLayoutImp()->blockTableRecordId; }
  virtual Kyad::ErrorStatus setBlockTableRecordId(KyDbObjectId id) {
    return store(getLayoutImp()->blockTableRecordId, id);
  }
  KyDbObjectId activeViewportId() const { return getLayoutImp()->activeViewportId(); }
  KyArray<KyDbObjectId> getViewportArray() const { return getLayoutImp()->getViewportArray(); }

  int32_t getTabOrder() const { return getLayoutImp()->tabOrder; }
  Kyad::ErrorStatus setTabOrder(int32_t order) { return store(getLayoutImp()->tabOrder, order); }
  KyGePoint2d getLIMMAX() const { return getLayoutImp()->limMax; }
  Kyad::ErrorStatus setLIMMAX(const KyGePoint2d& point) { return store(getLayoutImp()->limMax, point); }
  KyGePoint3d getEXTMIN() const { return getLayoutImp()->extMin; }
  Kyad::ErrorStatus setEXTMIN(const KyGePoint3d& point) { return store(getLayoutImp()->extMin, point); }
  KyGePoint3d getEXTMAX() const { return getLayoutImp()->extMax; }
  Kyad::ErrorStatus setEXTMAX(const KyGePoint3d& point) { return store(getLayoutImp()->extMax, point); }
  KyGePoint3d getINSBASE() const { return getLayoutImp()->insBase; }
  Kyad::ErrorStatus setINSBASE(const KyGePoint3d& point) { return store(getLayoutImp()->insBase, point); }
  bool getLIMCHECK() const { return getLayoutImp()->limCheck; }
  Kyad::ErrorStatus setLIMCHECK(bool check) { return store(getLayoutImp()->limCheck, check); }
  bool getPSLTSCALE() const { return getLayoutImp()->psLtScale; }
  Kyad::ErrorStatus setPSLTSCALE(bool scale) { return store(getLayoutImp()->psLtScale, scale); }
  // These three work without an open for write, and undo doesn't know them.
  KyGePoint2d getLIMMIN() const { return getLayoutImp()->limMin; }
  void setLIMMIN(const KyGePoint2d& point) { getLayoutImp()->limMin = point; }
  bool getTabSelected() const { return getLayoutImp()->tabSelected; }
  void setTabSelected(bool selected) { getLayoutImp()->tabSelected = selected; }
  bool annoAllVisible() const { return getLayoutImp()->annoAllVisible; }
  Kyad::ErrorStatus setAnnoAllVisible(bool visible) {
    getLayoutImp()->annoAllVisible = visible;
    return Kyad::eOk;
  }

  // Adds the layout to a drawing, under its name. eAlreadyInDatabase when it stands in one, eInvalidInput
  // without a name or a layout dictionary.
  virtual Kyad::ErrorStatus addToLayoutDict(KyDbDatabase* database, KyDbObjectId blockTableRecordId);

  KyDbLayoutImp* getLayoutImp() const { return static_cast<KyDbLayoutImp*>(imp()); }
};

struct KyDbLayoutManagerImp {
  KyDbDatabase* database;
};

// Switches between the layouts of one drawing.
class KyDbLayoutManager : public KyRxObject {
 public:
  explicit KyDbLayoutManager(KyDbDatabase* database = nullptr) : imp_{database} {}
  void setDatabase(KyDbDatabase* database) { imp_.database = database; }

  KyDbObjectId currentLayoutId() const;
  // eUnsupported without a layout dictionary, eInvalidInput for a name that it lacks.
  Kyad::ErrorStatus setCurrentLayout(const QvStringA& name);
  // Shows the layout where there is a window, and draws it anew with `regen`. eInvalidInput without a
  // drawing, and while the drawing is being built, which keeps the layout all the same.
  Kyad::ErrorStatus setCurrentLayoutId(KyDbObjectId layout, bool regen);

 private:
  KyDbLayoutManagerImp imp_;
};
