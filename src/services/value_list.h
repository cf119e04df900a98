#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "database/values/result_buffer.h"
#include "geometry/basics/array.h"

// A list of values that scripts fill and read by index, with a group code for each. A code that holds another
// type of value than the one that is added is replaced by the type's usual code.
class QvResbuf {
 public:
  static constexpr int32_t kNoCode = -10;

  void AddDouble(double value, int32_t code = kNoCode);
  void AddLong(int32_t value, int32_t code = kNoCode);
  void AddString(const char* text, int32_t code = kNoCode);
  void AddPoint(const KyGePoint3d& point, int32_t code = kNoCode);
  void AddObjectId(KyDbObjectId id, int32_t code = kNoCode);
  // Takes the object over.
  void AddObject(KyRxObject*& object);
  // The beginning of an application's extended data: two items.
  void AddAppName(const char* name);

  int32_t GetCount() const { return static_cast<int32_t>(items_.size()); }
  // Zero, empty or null when there is no such item or it is of another type; `ok`, which may be null, tells.
  double AtDouble(int32_t index, bool* ok = nullptr) const;
  int32_t AtLong(int32_t index, bool* ok = nullptr) const;
  QvStringA AtString(int32_t index, bool* ok = nullptr) const;
  KyGePoint3d AtPoint(int32_t index, bool* ok = nullptr) const;
  KyDbObjectId AtObjectId(int32_t index, bool* ok = nullptr) const;
  // Stays the list's.
  KyRxObject* AtObject(int32_t index, bool* ok = nullptr) const;
  // The group code and the type of value that it stands for; RTERROR when there is no such item.
  int32_t ItemDataDxf(int32_t index) const;
  int32_t ItemDataType(int32_t index) const;
  // All values of the type, in place of what the array held.
  void getDoubleArray(KyArray<double>& values) const;
  void getPoint3dArray(KyArray<KyGePoint3d>& points) const;

  void Remove(int32_t index);
  void RemoveAll() { items_.clear(); }
  void Clear() { RemoveAll(); }

  // A chain of copies that the caller releases. Items that can't be copied, such as objects, are left out.
  resbuf* GetResbuf() const;
  // Takes the chain over in place of what the list held.
  void Init(resbuf*& chain);
  // To the debug output.
  void PrintData() const;

  // An array of objects with "type", "dxf" and "val". Objects can't be read back.
  bool getJson(std::string& json) const;
  // False, and the list empty, when the text is no array. Elements that are no values are passed over.
  bool setJson(std::string_view json);

 private:
  void add(resbuf value, int32_t code);
  const resbuf* at(int32_t index) const;
  template <class T>
  T read(int32_t index, bool* ok) const;
  template <class T>
  void readAll(KyArray<T>& values) const;

  std::vector<QvResbufChain> items_;  // single nodes
};
