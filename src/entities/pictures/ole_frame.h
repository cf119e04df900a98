#pragma once

#include <memory>
#include <vector>

#include "database/objects/entity.h"
#include "database/objects/with_fields.h"

struct KyRectangle3d {
  KyGePoint3d upLeft, upRight, lowLeft, lowRight;
};

// Enumerations of the application that made the document; any value is kept.
struct KyDbOle2FrameValues {
  enum Type : int32_t {};
  enum PlotQuality : int32_t {};
  enum DvAspect : int32_t {};
};

struct KyDbOle2FrameImp : KyDbEntityImp, KyDbOle2FrameValues {
  kds_binary document;
  QvStringA userType, linkName, linkPath;
  KyRectangle3d position;
  Type getType{0};
  PlotQuality outputQuality{0};
  DvAspect adviseType{1}, drawAspect{1};
  uint32_t itemId = 0;
  int32_t unknown0 = 0;
  uint16_t himetricWidth = 100, himetricHeight = 100;
  uint8_t unknown1 = 0, unknown2 = 0;
  bool monikerAssigned = false;
};

// Keeps a document of another application, or a link to one, as it came with a drawing. It is never drawn.
class KyDbOle2Frame : public QvWithFields<KyDbEntity>, public KyDbOle2FrameValues {
 public:
  KY_RUNTIME_CLASS(KyDbOle2Frame)
  KyDbOle2Frame() : QvWithFields(std::make_unique<KyDbOle2FrameImp>()) {}

  // A copy of the document, which the caller frees; null and 0 when there is none.
  void getCompoundDocument(uint8_t** bytes, int32_t* length) const;
  Kyad::ErrorStatus setCompoundDocument(const uint8_t* bytes, int32_t length);
  std::vector<kds_binary> GetInnerAryBinData() const override;
  // Takes the first of the documents.
  void SetInnerAryBinData(std::vector<kds_binary> documents) override;

  // Texts are valid until they change.
  const char* getUserType() const { return data().userType.c_str(); }
  Kyad::ErrorStatus setUserType(const char* text) { return store(data().userType, text); }
  const char* getLinkName() const { return data().linkName.c_str(); }
  Kyad::ErrorStatus setLinkName(const char* text) { return store(data().linkName, text); }
  const char* getLinkPath() const { return data().linkPath.c_str(); }
  Kyad::ErrorStatus setLinkPath(const char* text) { return store(data().linkPath, text); }
  void position(KyRectangle3d& corners) const { corners = data().position; }
  Kyad::ErrorStatus setPosition(const KyRectangle3d& corners) { return store(data().position, corners); }
  KY_PLAIN_FIELD(Type, getType, setType)
  KY_PLAIN_FIELD(PlotQuality, outputQuality, setOutputQuality)
  KY_PLAIN_FIELD(DvAspect, adviseType, setAdviseType)
  KY_PLAIN_FIELD(DvAspect, drawAspect, setDrawAspect)
  KY_PLAIN_FIELD(bool, monikerAssigned, setMonikerAssigned)
  KY_PLAIN_FIELD(uint32_t, itemId, setItemId)

  uint16_t unhandled_himetricWidth() const { return data().himetricWidth; }
  uint16_t unhandled_himetricHeight() const { return data().himetricHeight; }
  void unhandled_setHimetricSize(uint16_t width, uint16_t height);
  int32_t unhandled_unknown0() const { return data().unknown0; }
  uint8_t unhandled_unknown1() const { return data().unknown1; }
  uint8_t unhandled_unknown2() const { return data().unknown2; }
  void unhandled_setUnknown(int32_t value0, uint8_t value1, uint8_t value2);

 protected:
  void fields(QvFields& f) override;

 private:
  KyDbOle2FrameImp& data() const { return *static_cast<KyDbOle2FrameImp*>(imp()); }
};
