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

  // Only undo and files know these fields: a copy of a layout has the plot settings alone. Files store the
  // link to the block apart from the fields.
  void fields(QvFields& f) override;

  // Whether the name is "Model", in any letter case.
  bool IsModelSpace() const { return equalDrawingNames(name, "Model"); }
  KyDbObjectId GeLayoutId() const { return objectId(); }
  KyDbObjectId activeViewportId() { return GetActiveViewportId(objectId(), true); }
  KyArray<KyDbObjectId> getViewportArray() const { return KyArray<KyDbObjectId>(); }  // always empty

  // How the layout is shown. The component is made when someone first asks with `create` set. Null for a
  // layout that isn't in a drawing, for an id that is no layout, and while a component is being made.
  QvLayoutViewportComponent* GetViewprotComponent(bool create);
  static QvLayoutViewportComponent* GetViewprotComponent(KyDbObjectId layout, bool create);
  static KyDbObjectId GetActiveViewportId(KyDbObjectId layout, bool create);
  // Makes the component anew, with a viewport record and two backgrounds, which are in no table and in no
  // file.
  QvLayoutViewportComponent* CreateDefOneViewport();

 private:
  std::unique_ptr<QvLayoutViewportComponent> component_;
};

// A layout: one space of a drawing, either model space or a sheet of paper. It names the block that holds the
// entities of the space, and says how the space is plotted. Setters check no value.
class KyDbLayout : public KyDbPlotSettings {
 public:
  KY_RUNTIME_CLASS(KyDbLayout)
  KyDbLayout();

  Kyad::ErrorStatus getLayoutName(QvStringA& name) const;
  // Doesn't change the key under which the drawing's dictionary has the layout.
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
  // The setters of these three work without an open for write, and can't be undone.
  KyGePoint2d getLIMMIN() const { return getLayoutImp()->limMin; }
  void setLIMMIN(const KyGePoint2d& point) { getLayoutImp()->limMin = point; }
  bool getTabSelected() const { return getLayoutImp()->tabSelected; }
  void setTabSelected(bool selected) { getLayoutImp()->tabSelected = selected; }
  bool annoAllVisible() const { return getLayoutImp()->annoAllVisible; }
  Kyad::ErrorStatus setAnnoAllVisible(bool visible) {
    getLayoutImp()->annoAllVisible = visible;
    return Kyad::eOk;
  }

  // Adds the layout to a drawing, under its name. eAlreadyInDatabase when it is in a drawing, eInvalidInput
  // when it has no name or the drawing no dictionary of layouts.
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
  // Makes a layout the current one. If there is a window, it shows the layout, and with `regen` draws it
  // anew. eInvalidInput without a drawing. While the drawing is being built, the answer is eInvalidInput too,
  // but the layout becomes the current one.
  Kyad::ErrorStatus setCurrentLayoutId(KyDbObjectId layout, bool regen);

 private:
  KyDbLayoutManagerImp imp_;
};
