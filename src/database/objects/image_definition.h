#pragma once

#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "database/objects/with_fields.h"

struct KyDbRasterImageDefImp : KyDbObjectImp {
  QvStringA sourceFileName;
};

// One picture, for any number of images. It names a file, and may carry the picture itself.
class KyDbRasterImageDef : public QvWithFields<KyDbObject> {
 public:
  KY_RUNTIME_CLASS(KyDbRasterImageDef)
  KyDbRasterImageDef() : QvWithFields(std::make_unique<KyDbRasterImageDefImp>()) {}

  // Drawing text, valid until it changes.
  virtual const char* sourceFileName() const { return data().sourceFileName.c_str(); }
  virtual Kyad::ErrorStatus setSourceFileName(const char* name) { return store(data().sourceFileName, name); }
  // The carried picture, as "data:image/png;base64,..."; false without one. An empty text removes it.
  bool getBase64String(QvStringA& text) const;
  bool setBase64String(const QvStringA& text);
  bool carriesPicture() const;

  void OnObjectCloseEvent() override;

 protected:
  void fields(QvFields& f) override { f.String(data().sourceFileName); }

 private:
  KyDbRasterImageDefImp& data() const { return *static_cast<KyDbRasterImageDefImp*>(imp()); }
};

// Where a drawing keeps its image definitions. Null when it has no such dictionary and none is to be made.
KyDbObjectId qvImageDictionary(const KyDbDatabase& drawing, bool create);

// The image definitions of a drawing, for the length of one operation that adds some. Keys are made from file
// names and identify nothing, so pictures are told apart by what they are.
class QvImageDefinitions {
 public:
  explicit QvImageDefinitions(const KyDbDatabase& drawing);

  // One that names the same file and, if `wanted` carries a picture, carries the same. It is brought back if
  // it was erased. Null when there is none.
  KyDbObjectId find(const KyDbRasterImageDef& wanted);
  // Under a generated key when this one is empty or taken.
  KyDbObjectId add(const QvStringA& key, std::unique_ptr<KyDbRasterImageDef> definition);
  KyDbObjectId findOrAdd(const QvStringA& key, std::unique_ptr<KyDbRasterImageDef> definition);

 private:
  struct Known {
    KyDbObjectId id;
    std::optional<size_t> pictureHash = {};
  };
  KyDbObjectId dictionary_;
  std::unordered_map<QvStringA, std::vector<Known>> byFile_;  // the live ones first
  int32_t nextNumber_ = 1;
};
