#pragma once

#include <map>
#include <memory>
#include <optional>
#include <set>

#include "database/drawing/database.h"
#include "database/objects/entity.h"

// Shows the model spaces of other drawings behind a layout. They can't be selected, and none of it is filed.
// Changes need no open, and make the displays stale. Operations on a drawing that isn't held do nothing, and
// answer false or null.
class KyDbDwgBackground : public KyDbEntity {
 public:
  KY_RUNTIME_CLASS(KyDbDwgBackground)
  struct stuDwgData {
    std::unique_ptr<KyDbDatabase> database;
    std::optional<KyGeMatrix3d> transform;
    std::optional<KyCmColor> replaceColor;
    bool isShown = true;
    std::unique_ptr<std::set<KyDbObjectId>> visibleEntities;  // null for all
  };
  ~KyDbDwgBackground() override { clearAll(); }

  // Reads the file that the path stands for, see `getFileNameMaps`; false when it can't. A path that is held
  // already stays as it is. The transform may be null.
  bool addDwg(const QvStringA& path, const KyGeMatrix3d* transform);
  bool clearDwg(const QvStringA& path);
  bool clearAll();
  bool isEmpty() const { return drawings_.empty(); }

  // Whoever changes something through `getDatabase` or `getData` regenerates afterwards.
  KyDbDatabase* getDatabase(const QvStringA& path) const;
  stuDwgData* getData(const KyDbDatabase* database);

  bool isShow(const QvStringA& path) const;
  void setShow(const QvStringA& path, bool isShown);
  // Null gives the drawing its own colours back.
  bool setDwgReplaceColor(const QvStringA& path, const KyCmColor* color) {
    return setDwgReplaceColor(getDatabase(path), color);
  }
  bool setDwgReplaceColor(const KyDbDatabase* database, const KyCmColor* color);
  // Takes the set over in every case. Null shows all entities.
  bool setVisibilityEntitys(const KyDbDatabase* database, std::set<KyDbObjectId>* entities);

  // Draws the drawings in the order of their paths.
  bool worldDraw(KyGiWorldDraw* draw) override;

 private:
  stuDwgData* toChange(const KyDbDatabase* database);
  void outdateDisplays() const;

  std::map<QvStringA, stuDwgData> drawings_;
};
