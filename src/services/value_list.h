#pragma once

#include <deque>
#include <string>
#include <string_view>

#include "database/values/result_buffer.h"
#include "geometry/basics/array.h"

// A list of values that scripts fill and read by index. Each value has a group code. When a value is added
// with a code that stands for another type, it gets the usual code of its own type instead.
class QvResbuf {
 public:
  static constexpr int32_t kNoCode = -10;

  void AddDouble(double value, int32_t code = kNoCode);
  void AddLong(int32_t value, int32_t code = kNoCode);
  void AddString(const char* text, int32_t code = kNoCode);
  void AddPoint(const KyGePoint3d& point, int32_t code = kNoCode);
  void AddObjectId(KyDbObjectId id, int32_t code = kNoCode);
  // The list owns the object from then on, and `object` becomes null.
  void AddObject(KyRxObject*& object);
  // Adds two items with which an application's extended data begins.
  void AddAppName(const char* name);

  int32_t GetCount() const { return static_cast<int32_t>(items_.size()); }
  // Answer zero, an empty text or null when there is no such item or it is of another type. `ok` tells
  // whether there was one; it may be null.
  double AtDouble(int32_t index, bool* ok = nullptr) const;
  int32_t AtLong(int32_t index, bool* ok = nullptr) const;
  QvStringA AtString(int32_t index, bool* ok = nullptr) const;
  KyGePoint3d AtPoint(int32_t index, bool* ok = nullptr) const;
  KyDbObjectId AtObjectId(int32_t index, bool* ok = nullptr) const;
  // The object stays the list's.
  KyRxObject* AtObject(int32_t index, bool* ok = nullptr) const;
  // The group code of an item, and the basic type of its value. kBufferError when there is no such item.
  int32_t ItemDataDxf(int32_t index) const;
  int32_t ItemDataType(int32_t index) const;
  // Replace what the array holds by all values of that type.
  void getDoubleArray(KyArray<double>& values) const;
  void getPoint3dArray(KyArray<KyGePoint3d>& points) const;

  void Remove(int32_t index);
  void RemoveAll() { items_.clear(); }
  void Clear() { RemoveAll(); }

  // A chain of copies that the caller releases. Items that can't be copied, such as objects, are left out.
  resbuf* GetResbuf() const;
  // Replaces what the list holds by the nodes of the chain, which the list owns from then on.
  void Init(resbuf*& chain);
  // Writes the items to the debug output.
  void PrintData() const;

  // The list as a JSON array, whose elements have "type", "dxf" and "val". Items that are objects can't be
  // read back.
  bool getJson(std::string& json) const;
  // Replaces what the list holds by the elements of such an array. Elements that are no values are skipped.
  // False, and the list empty, when the text is no JSON array.
  bool setJson(std::string_view json);

 private:
  void add(resbuf value, int32_t code);
  const resbuf* at(int32_t index) const;
  template <class T>
  T read(int32_t index, bool* ok) const;
  template <class T>
  void readAll(KyArray<T>& values) const;

  std::deque<QvResbufChain> items_;  // single nodes; scripts also remove the first until none is left
};
