#pragma once

#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "database/objects/with_fields.h"

struct KyDbRasterImageDefImp : KyDbObjectImp {
  QvStringA sourceFileName;
};

// A picture that any number of images can show. It names a file, and may also carry the picture itself.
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
  // Whether the named file is there. One on the network isn't looked for, and counts as missing.
  bool hasFile() const;

  void OnObjectCloseEvent() override;

 protected:
  void fields(QvFields& f) override;

 private:
  KyDbRasterImageDefImp& data() const { return *static_cast<KyDbRasterImageDefImp*>(imp()); }
};

// The dictionary in which a drawing keeps its image definitions. If it has none, one is made when `create` is
// set, else the answer is null.
KyDbObjectId qvImageDictionary(const KyDbDatabase& drawing, bool create);

// Finds the image definitions of a drawing by file name and picture. Their keys in the dictionary don't tell
// which picture it is, since they are only made from file names.
class QvImageDefinitions {
 public:
  // The definitions of a drawing, valid until the next call. They aren't read again when the last call was
  // for the same drawing and nobody else has changed them since, so that adding many one by one is fast.
  static QvImageDefinitions& of(const KyDbDatabase& drawing);

  // A definition that names the same file as `wanted` and, if that carries a picture, carries the same one.
  // It is brought back if it was erased. Null when there is none.
  KyDbObjectId find(const KyDbRasterImageDef& wanted);
  // Adds a definition to the drawing, under a generated key when `key` is empty or taken.
  KyDbObjectId add(const QvStringA& key, std::unique_ptr<KyDbRasterImageDef> definition);
  KyDbObjectId findOrAdd(const QvStringA& key, std::unique_ptr<KyDbRasterImageDef> definition);

 private:
  struct Known {
    QvStringA key;
    KyDbObjectId id;
    std::optional<size_t> pictureHash = {};
  };
  // Tells whether somebody else has changed the definitions: the numbers of changes that `byFile_` knows.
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
