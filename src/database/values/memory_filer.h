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

// The values that a filer in memory holds, packed into a single block of bytes. Each has its type in 16 bits
// in front. Undo keeps many of these, and the snapshot of a simple entity takes only about 120 bytes.
class QvFiledValues {
 public:
  bool isEmpty() const { return bytes_.empty(); }

 private:
  friend class KyDbDwgFilerImplement;
  std::vector<uint8_t, platform::ObjectAllocator<uint8_t>> bytes_;
};

// Files into memory. A read never fails: when another type of value comes next, it gives zero, a null id or
// an empty text, and the next read finds the same value again. Of a number written with `writeInt` only 16
// bits are kept.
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
  // Takes other values. Reading starts at the first one.
  void setValues(QvFiledValues values);

  // Hand over and take all values as a chain of nodes.
  resbuf* ReleaseData();
  void SetData(resbuf*& chain);
  // All values, and the next value, as nodes for looking only. They are copies that the filer owns.
  const resbuf* GetData();
  const resbuf* readResbuf();  // the next value, null at the end

  // Goes to another value. `offset` counts values, from the start (`whence` 0), from here (1) or from the end
  // (2).
  Kyad::ErrorStatus seek(int32_t offset, int32_t whence);
  // The number of all values, wherever the filer stands.
  int32_t tell() const;

  // Replaces all ids by those of the array, in their order. 64-bit numbers count as ids too. True when the
  // array holds as many as there are.
  bool replaceId(const KyArray<KyDbObjectId>& ids);
  // Replace ids of copied objects by those of their copies. An id of the source drawing that has no copy
  // becomes null when the copies are in another drawing. False when nothing changed.
  bool replaceId(const KyDbCloneIdMapping& mapping);
  bool replaceId(const KyDbIdMapping& mapping);

  // Walk the ids, wherever reading stands: all of them, where 64-bit numbers count too, or only those of
  // owned objects. False after the last one. Both go on from the same place.
  bool getNextDeepCloneObject(KyDbObjectId& id);
  bool getNextOwnedObject(KyDbObjectId& id);

  // A pointer to an object that somebody else owns. Null when none comes next.
  Kyad::ErrorStatus readTempObject(KyRxObject*& object);
  Kyad::ErrorStatus writeTempObject(KyRxObject* object);

  bool nextIs(Value kind) override;
  Kyad::ErrorStatus readXdata(QvExtendedData& data) override;
  Kyad::ErrorStatus writeXdata(const QvExtendedData& data) override;

 protected:
  Kyad::ErrorStatus read(Value kind, void* value) override;
  Kyad::ErrorStatus write(Value kind, const void* value) override;
  // The next value if it is of that type. Otherwise null, and the filer stays where it is.
  const resbuf* readResbuf(int type);
  // Writes the value of a node, and releases the node.
  void writeResbuf(resbuf* node);

 private:
  // A place is the offset of a value in the block of bytes.
  size_t after(size_t place) const;
  bool isType(size_t place, int16_t type) const;
  std::string_view valueAt(size_t place) const;
  int32_t countTo(size_t place) const;

  // Makes room for a value where the filer stands, writes its type, and answers where its bytes go.
  uint8_t* insert(int16_t type, size_t length);
  template <class Bare>
  void put(int16_t type, const Bare& bare);
  template <class Bare>
  bool take(int16_t type, Bare& bare);

  // A node whose texts and bytes are those in the block itself.
  resbuf nodeAt(size_t place) const;
  void putNode(const resbuf& node);
  resbuf* copyData() const;

  // The bytes of the next id whose type is in the range, and `place` moves after it. Null after the last
  // one. The types of ids count downwards.
  uint8_t* nextId(size_t& place, int16_t firstType = kIdValue, int16_t lastType = kSoftPointerValue);
  template <class Translate>
  bool translateIds(Translate translate);

  QvFiledValues values_;
  size_t end_ = 0;   // the end of the last value; the block may be larger
  size_t next_ = 0;  // the value that a read takes, and in front of which a write puts its own
  size_t scan_ = 0;  // where `getNextDeepCloneObject` goes on
  std::forward_list<QvResbufChain> shown_;  // the copies that were given out for looking only
};

// Carries the fields of an object to another one: for clones and `copyFrom`.
class KyDbDwgCopyFiler : public KyDbDwgFilerImplement {
 public:
  KY_ABSTRACT_CLASS(KyDbDwgCopyFiler)
  KyDbDwgCopyFiler() : KyDbDwgFilerImplement(KyDb::kCopyFiler) {}
};

// A snapshot for undo: an object as it was before a change.
class KyDbUndoFiler : public KyDbDwgFilerImplement {
 public:
  KY_ABSTRACT_CLASS(KyDbUndoFiler)
  KyDbUndoFiler() : KyDbDwgFilerImplement(KyDb::kUndoFiler) {}
  // Takes the values of the chain and releases it.
  explicit KyDbUndoFiler(resbuf*& chain) : KyDbUndoFiler() { SetData(chain); }
  explicit KyDbUndoFiler(QvFiledValues values) : KyDbUndoFiler() { setValues(std::move(values)); }
};

// Carries the fields of an object to its deep clone. It also tells which ids the object holds, so that what
// they name can be copied too.
class KyDbDeepCloneFiler : public KyDbDwgFilerImplement {
 public:
  KY_ABSTRACT_CLASS(KyDbDeepCloneFiler)
  KyDbDeepCloneFiler() : KyDbDwgFilerImplement(KyDb::kReferencesFiler) {}
};

// Gives an object that was read from a file its references, when all objects of the file exist. The object is
// filed out, its ids are replaced, and it is filed in again.
class QvFileRelpaceIdFilter : public KyDbDwgFilerImplement {
 public:
  KY_ABSTRACT_CLASS(QvFileRelpaceIdFilter)
  explicit QvFileRelpaceIdFilter(KyDb::KyDbQvEntityFileVersion version)
      : KyDbDwgFilerImplement(KyDb::kFileFiler, version) {}
};
