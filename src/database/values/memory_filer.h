#pragma once

#include <cstdint>
#include <forward_list>
#include <string_view>
#include <utility>
#include <vector>

#include "database/values/filer.h"
#include "geometry/basics/array.h"
#include "platform/object_memory.h"

class KyDbCloneIdMapping;
class KyDbDatabase;
class KyDbIdMapping;

// The values that a filer in memory holds, one behind the other in a single block: each its 16-bit type, then
// the bare value. A snapshot of a simple entity takes some 120 bytes. Only filers look inside.
class QvFiledValues {
 public:
  bool isEmpty() const { return bytes_.empty(); }

 private:
  friend class KyDbDwgFilerImplement;
  std::vector<uint8_t, platform::ObjectAllocator<uint8_t>> bytes_;
};

// Files into memory. Nothing fails here: a read that finds another type of value next consumes nothing and
// gives zero, a null id or an empty text. Whole numbers written with `writeInt` keep 16 bits.
class KyDbDwgFilerImplement : public KyDbDwgFiler {
 public:
  KY_ABSTRACT_CLASS(KyDbDwgFilerImplement)
  explicit KyDbDwgFilerImplement(KyDb::FilerType type,
                                 KyDb::KyDbQvEntityFileVersion version = KyDb::kCurrentEntityFileVersion)
      : KyDbDwgFiler(type, version) {}

  void setEntityFileVersion(KyDb::KyDbQvEntityFileVersion version) { fileVersion_ = version; }
  Kyad::ErrorStatus filerStatus() const { return Kyad::eOk; }

  bool IsHaveData() const { return end_ > 0; }
  // Hands the values over and leaves the filer empty.
  QvFiledValues releaseValues();
  // Reading starts at the first of them.
  void setValues(QvFiledValues values);

  // The same as chains of nodes, for those who want to look at single values.
  resbuf* ReleaseData();
  void SetData(resbuf*& chain);
  // These two stay the filer's, and are copies: what is changed in them changes no value.
  const resbuf* GetData();
  const resbuf* readResbuf();  // the next value, null at the end

  // Positions count values; `whence` is 0 for the start, 1 for here, 2 for the end.
  Kyad::ErrorStatus seek(int32_t offset, int32_t whence);
  // The position of the end.
  int32_t tell() const;

  // Replace every id in turn, 64-bit numbers included. True when there are as many as `ids` holds.
  bool replaceId(const KyArray<KyDbObjectId>& ids);
  // Turn ids of copied objects into those of their copies. An id of the source drawing that has no copy
  // becomes null when the copies stand in another drawing. False when nothing changed.
  bool replaceId(const KyDbCloneIdMapping& mapping);
  bool replaceId(const KyDbIdMapping& mapping);

  // The next id, 64-bit numbers included, whatever has been read; then only ids of owned objects.
  bool getNextDeepCloneObject(KyDbObjectId& id);
  bool getNextOwnedObject(KyDbObjectId& id);

  // A pointer that is only passed on; null when none comes next.
  Kyad::ErrorStatus readTempObject(KyRxObject*& object);
  Kyad::ErrorStatus writeTempObject(KyRxObject* object);

  bool nextIs(Value kind) override;
  Kyad::ErrorStatus readXdata(QvExtendedData& data) override;
  Kyad::ErrorStatus writeXdata(const QvExtendedData& data) override;

 protected:
  Kyad::ErrorStatus read(Value kind, void* value) override;
  Kyad::ErrorStatus write(Value kind, const void* value) override;
  // The next value if it is of that type; else null, and nothing is consumed.
  const resbuf* readResbuf(int type);
  // Takes the node over.
  void writeResbuf(resbuf* node);

 private:
  // Places are offsets of values in the block.
  size_t after(size_t place) const;
  bool isType(size_t place, int16_t type) const;
  std::string_view valueAt(size_t place) const;
  int32_t countTo(size_t place) const;

  // Makes room for a value where the filer stands, and answers where its bytes go.
  uint8_t* insert(int16_t type, size_t length);
  template <class Bare>
  void put(int16_t type, const Bare& bare);
  template <class Bare>
  bool take(int16_t type, Bare& bare);

  // A node that looks at the value in place.
  resbuf nodeAt(size_t place) const;
  void putNode(const resbuf& node);
  resbuf* copyData() const;

  // The next id of a type in the range, with `place` moved behind it; null at the end.
  uint8_t* nextId(size_t& place, int16_t firstType = RTOBJECTID, int16_t lastType = RTSOFTPOINTER);
  template <class Translate>
  bool translateIds(Translate translate);

  QvFiledValues values_;
  size_t end_ = 0;   // behind it the block has room
  size_t next_ = 0;  // what a read takes; a write comes before it
  size_t scan_ = 0;
  std::forward_list<QvResbufChain> shown_;
};

// Carries an object's fields to another object.
class KyDbDwgCopyFiler : public KyDbDwgFilerImplement {
 public:
  KY_ABSTRACT_CLASS(KyDbDwgCopyFiler)
  KyDbDwgCopyFiler() : KyDbDwgFilerImplement(KyDb::kCopyFiler) {}
};

// An object as it was before its first change.
class KyDbUndoFiler : public KyDbDwgFilerImplement {
 public:
  KY_ABSTRACT_CLASS(KyDbUndoFiler)
  KyDbUndoFiler() : KyDbDwgFilerImplement(KyDb::kUndoFiler) {}
  // Takes the chain over.
  explicit KyDbUndoFiler(resbuf*& chain) : KyDbUndoFiler() { SetData(chain); }
  explicit KyDbUndoFiler(QvFiledValues values) : KyDbUndoFiler() { setValues(std::move(values)); }
};

// Carries an object into its deep clone.
class KyDbDeepCloneFiler : public KyDbDwgFilerImplement {
 public:
  KY_ABSTRACT_CLASS(KyDbDeepCloneFiler)
  KyDbDeepCloneFiler() : KyDbDwgFilerImplement(KyDb::kDeepCloneFiler) {}
};

// Gives an object read from a file its references, once all objects of the file exist.
class QvFileRelpaceIdFilter : public KyDbDwgFilerImplement {
 public:
  KY_ABSTRACT_CLASS(QvFileRelpaceIdFilter)
  explicit QvFileRelpaceIdFilter(KyDb::KyDbQvEntityFileVersion version)
      : KyDbDwgFilerImplement(KyDb::kFileFiler, version) {}
};
