#pragma once

#include "database/tables/symbol_table.h"

// What the display reads of a layer each time it draws. So a change of the layer is seen at once, although
// its entities aren't drawn anew.
struct QvLayerDisplay {
  uint8_t blue = 255, green = 255, red = 255, alpha = 255;
  int32_t lineWeight = 0;  // 0 for the three named values of `KyDb::LineWeight`
  int32_t isOn = 1;        // frozen layers can be on
};

class KyDbLayerTableRecordImp : public KyDbSymbolTableRecordImp {
 public:
  bool isFrozen() const { return isFrozen_; }
  void setIsFrozen(bool isFrozen) { isFrozen_ = isFrozen; }
  bool isOff() const { return !display_.isOn; }
  void setIsOff(bool isOff) { display_.isOn = !isOff; }
  bool isLocked() const { return isLocked_; }
  void setIsLocked(bool isLocked) { isLocked_ = isLocked; }
  bool isPlottable() const { return isPlottable_; }
  void setIsPlottable(bool isPlottable) { isPlottable_ = isPlottable; }
  const KyCmColor& color() const { return color_; }
  void setColor(const KyCmColor& color);
  KyDb::LineWeight lineWeight() const { return lineWeight_; }
  void setLineWeight(KyDb::LineWeight weight);
  KyDbObjectId linetypeObjectId() const { return linetype_; }
  void setLinetypeObjectId(KyDbObjectId linetype) { linetype_ = linetype; }

  // Graph units keep these addresses. They are valid as long as the record exists.
  const QvLayerDisplay* displayColorData() const { return &display_; }
  const int32_t* displayLineWeightData() const { return &display_.lineWeight; }
  const int32_t* displayOnFlag() const { return &display_.isOn; }

  void fields(QvFields& f) override;

 protected:
  void renamed(const QvStringA& before) override;

 private:
  QvLayerDisplay display_;
  KyDbObjectId linetype_;
  QvStringA description_;
  KyDb::LineWeight lineWeight_{};
  KyCmColor color_{255, 255, 255};
  bool isFrozen_ = false, isLocked_ = false, isPlottable_ = true;
};

// What entities inherit from their layer or obey: colour, linetype, lineweight, and whether they are shown,
// may be changed and are plotted.
class KyDbLayerTableRecord : public KyDbSymbolTableRecord {
 public:
  KY_RUNTIME_CLASS(KyDbLayerTableRecord)
  using Table = KyDbLayerTable;
  KyDbLayerTableRecord();

  bool isFrozen() const { return getLayerTableRecordImp()->isFrozen(); }
  Kyad::ErrorStatus setIsFrozen(bool isFrozen);
  bool isOff() const { return getLayerTableRecordImp()->isOff(); }
  void setIsOff(bool isOff);
  bool isLocked() const { return getLayerTableRecordImp()->isLocked(); }
  void setIsLocked(bool isLocked);
  bool isPlottable() const { return getLayerTableRecordImp()->isPlottable(); }
  Kyad::ErrorStatus setIsPlottable(bool isPlottable);
  const KyCmColor& color() const { return getLayerTableRecordImp()->color(); }
  // A colour by layer or by block becomes white, index 7.
  void setColor(const KyCmColor& color);
  KyDb::LineWeight lineWeight() const { return getLayerTableRecordImp()->lineWeight(); }
  Kyad::ErrorStatus setLineWeight(KyDb::LineWeight weight);
  // A layer without one gets "Continuous" when it is added to a table.
  KyDbObjectId linetypeObjectId() const { return getLayerTableRecordImp()->linetypeObjectId(); }
  void setLinetypeObjectId(KyDbObjectId linetype);

  void OnObjectCloseEvent() override;

  KyDbLayerTableRecordImp* getLayerTableRecordImp() const {
    return static_cast<KyDbLayerTableRecordImp*>(imp());
  }
};

class KyDbLayerTable : public KyDbSymbolTable {
 public:
  KY_RUNTIME_CLASS(KyDbLayerTable)
  void OnObjectCloseEvent() override;

 private:
  void fillDefaults(KyDbSymbolTableRecord& record) const override;
};
using KyDbLayerTableIterator = KyDbSymbolTableIterator;

namespace Qv {

// The name of a colour by its index: "Red" for 1, "Bylayer" for 256. Empty for an index without a name.
QvStringA CadColorIndex2Info(int32_t index);
// What to show people for a colour: `name` becomes its name, its index or its components, and `rgb` its value
// as 0x00BBGGRR. For a colour by layer that is the value of `layer`.
bool GetColorInformation(const KyCmColor& color, QvStringA& name, uint32_t& rgb, KyDbObjectId layer);
inline bool kyedGetColorInformation(const KyCmColor& color, QvStringA& name, uint32_t& rgb) {
  return GetColorInformation(color, name, rgb, {});
}
// 1 when the entity's layer is locked, else 0.
int32_t GetEntityLayerLockValue(KyDbObjectId entity);

}  // namespace Qv
