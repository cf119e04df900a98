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
  void modified(const KyDbObject* object) override;

  // Drawing text, valid until it changes.
  virtual const char* sourceFileName() const { return data().sourceFileName.c_str(); }
  virtual Kyad::ErrorStatus setSourceFileName(const char* name) { return store(data().sourceFileName, name); }
  // The carried picture, as "data:image/png;base64,..."; false without one. An empty text removes it.
  bool getBase64String(QvStringA& text) const;
  bool setBase64String(const QvStringA& text);
  bool carriesPicture() const;

  void OnObjectCloseEvent() override;

 protected:
  void fields(QvFields& f) override;

 private:
  KyDbRasterImageDefImp& data() const { return *static_cast<KyDbRasterImageDefImp*>(imp()); }
};

// Where a drawing keeps its image definitions. Null when it has no such dictionary and none is to be made.
KyDbObjectId qvImageDictionary(const KyDbDatabase& drawing, bool create);

// The image definitions of a drawing. Keys are made from file names and identify nothing, so pictures are
// told apart by what they are.
class QvImageDefinitions {
 public:
  // Those of the drawing that was asked for last are kept until anybody else changes one, so that adding
  // many, each by itself, doesn't read all of them every time. Good until the next call.
  static QvImageDefinitions& of(const KyDbDatabase& drawing);

  // One that names the same file and, if `wanted` carries a picture, carries the same. It is brought back if
  // it was erased. Null when there is none.
  KyDbObjectId find(const KyDbRasterImageDef& wanted);
  // Under a generated key when this one is empty or taken.
  KyDbObjectId add(const QvStringA& key, std::unique_ptr<KyDbRasterImageDef> definition);
  KyDbObjectId findOrAdd(const QvStringA& key, std::unique_ptr<KyDbRasterImageDef> definition);

 private:
  struct Known {
    QvStringA key;
    KyDbObjectId id;
    std::optional<size_t> pictureHash = {};
  };
  // What grows when the definitions change without this class.
  struct State {
    QvKeptId dictionary;
    uint64_t entries = 0, definitions = 0;
    friend bool operator==(const State&, const State&) = default;
  };
  static State stateOf(KyDbObjectId dictionary);
  void readAll(KyDbObjectId dictionary);
  bool isSame(Known& known, const QvStringA& picture, size_t pictureHash) const;

  State state_;
  std::unordered_map<QvStringA, std::vector<Known>> byFile_;
  int32_t nextNumber_ = 1;
};
