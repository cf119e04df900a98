/*
 * Keeps typed values as a row of single result-buffer nodes and carries them between scripts, node
 * chains and JSON. The typed Add methods wrap their argument in a temporary node and pass it to
 * `add`, which settles the group code and stores a copy. Most typed At methods share `read`, which
 * looks the item up with `at` and leaves a default value when it can't be read. `usualCode` joins
 * the two ends: it is the fallback code when adding and, for most items, the "type" in JSON.
 * Indices shift after `Remove`, and `Init` and `setJson` empty the list before they fill it.
 */
#include "services/value_list.h"

#include <rapidjson/document.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "database/tables/object_names.h"
#include "database/values/result_text.h"
#include "database/values/variable_value.h"
#include "foundation/text.h"

namespace {

using Json = rapidjson::Value;
using JsonWriter = rapidjson::Writer<rapidjson::StringBuffer>;

// The group code that a value gets when none is given. It also says the type of a value in JSON. 0 for types
// that have none.
int32_t usualCode(QvNodeValue value) {
  // Shorts and longs share one code, so a short leaves with the type of a long; its own code
  // survives in "dxf".
  switch (value) {
    case QvNodeValue::kReal:
      return kRealCode;
    case QvNodeValue::kPoint:
      return kPointCode;
    case QvNodeValue::kShort:
    case QvNodeValue::kLong:
      return kLongCode;
    case QvNodeValue::kString:
      return kTextCode;
    case QvNodeValue::kId:
      return kIdValue;
    case QvNodeValue::kObject:
      return kObjectValue;
    default:
      return 0;
  }
}

// JSON has no infinity or NaN, and the writer would write nothing for them, which would leave a
// key without a value. The null is read back as 0.
void writeReal(JsonWriter& json, double value) { std::isfinite(value) ? json.Double(value) : json.Null(); }

// Each branch must write exactly one JSON value, because `getJson` has just written the key "val".
void writeValue(JsonWriter& json, const resbuf& item) {
  switch (qvNodeValue(item.type)) {
    case QvNodeValue::kReal:
      writeReal(json, item.value.real);
      break;
    case QvNodeValue::kPoint: {
      const double* coordinate = item.value.point;
      json.StartObject();
      for (const char* axis : {"x", "y", "z"}) {
        json.Key(axis);
        writeReal(json, *coordinate++);
      }
      json.EndObject();
      break;
    }
    case QvNodeValue::kString: {
      const std::string text = ansiToUtf8(item.value.string);
      json.String(text.data(), static_cast<rapidjson::SizeType>(text.size()));
      break;
    }
    case QvNodeValue::kId: {
      KyDbObjectId id;
      qvReadVariable(item, id);
      // An id goes out as its index, which `setJson` turns back into an id with `IdIndexToObjId`.
      json.Int(KrxDbgUtils::objIdToIdIndex(id));
      break;
    }
    default: {
      int32_t number = 0;  // stays 0 for objects, whose addresses mean nothing outside
      qvReadVariable(item, number);
      json.Int(number);
    }
  }
}

// Whether "type" names a type of value. That may be one of the codes that `getJson` writes, or any other code
// of a text, a real, a point or an integer.
bool isJsonType(int32_t type) {
  const auto isAmong = [](int32_t value, std::initializer_list<int32_t> all) {
    return std::ranges::count(all, value) > 0;
  };
  return isAmong(type, {usualCode(QvNodeValue::kPoint), kTypeNameValue, kIdValue, kObjectValue,
                        kExtendedDataMark}) ||
         isAmong(Qv::DXFToType(type), {kTextValue, kRealValue, kPoint2dValue, kLongValue, kShortValue});
}

// A member of a JSON object. Null when there is none, or `object` is no object.
const Json& member(const Json& object, const char* name) {
  // One shared null value makes the reference outlive the call and lets lookups be nested: the "x"
  // of a missing "val" is simply null again, and reads as 0.
  static const Json none;
  if (!object.IsObject()) return none;
  const auto found = object.FindMember(name);
  return found != object.MemberEnd() ? found->value : none;
}
double readReal(const Json& value) { return value.IsNumber() ? value.GetDouble() : 0; }
// A number written as 2.0 is no integer to the parser and gives 0. An integer beyond 32 bits keeps
// its low 32 bits, so 4294967297 reads as 1.
int32_t readLong(const Json& value) { return value.IsInt64() ? static_cast<int32_t>(value.GetInt64()) : 0; }
QvStringA readText(const Json& value) {
  return value.IsString() ? utf8ToAnsi({value.GetString(), value.GetStringLength()}) : QvStringA();
}

}  // namespace

void QvResbuf::add(resbuf value, int32_t code) {
  // A refused code leads to the usual one. The second call still reads `value.type`, so the
  // refusal must have left it unchanged.
  if (!qvSetCode(value, code)) qvSetCode(value, usualCode(qvNodeValue(value.type)));
  items_.emplace_back(qvCopyNode(value));
}

void QvResbuf::AddDouble(double value, int32_t code) { add(qvVariableNode(value), code); }
void QvResbuf::AddLong(int32_t value, int32_t code) { add(qvVariableNode(value), code); }
void QvResbuf::AddString(const char* text, int32_t code) { add(qvVariableNode(text), code); }
void QvResbuf::AddPoint(const KyGePoint3d& point, int32_t code) { add(qvVariableNode(point), code); }

void QvResbuf::AddObjectId(KyDbObjectId id, int32_t code) {
  resbuf value = qvVariableNode(id);
  if (const QvIdRecord* record = id.record()) value.value.id.serial = record->serial;
  add(value, code);
}

// Goes past `add`, because that stores a copy, while here the node takes the very object. Clearing
// the caller's pointer leaves the list as the only owner.
void QvResbuf::AddObject(KyRxObject*& object) {
  items_.emplace_back(Qv::kyutNewRb(kObjectValue));
  items_.back()->value.object = std::exchange(object, nullptr);
}

void QvResbuf::AddAppName(const char* name) {
  // The mark comes first and the name follows as an item of its own, so each takes an index and
  // must be removed separately.
  items_.emplace_back(Qv::kyutNewRb(kExtendedDataMark));
  AddString(name, kApplicationCode);
}

const resbuf* QvResbuf::at(int32_t index) const {
  // The range is checked before the access, since a deque doesn't check it. The methods that take
  // an index rely on this for negative and too large ones.
  return 0 <= index && index < GetCount() ? items_[index].get() : nullptr;
}

template <class T>
T QvResbuf::read(int32_t index, bool* ok) const {
  T value{};
  const resbuf* item = at(index);
  const bool isRead = item && qvReadVariable(*item, value);
  if (ok) *ok = isRead;
  return value;
}

double QvResbuf::AtDouble(int32_t index, bool* ok) const { return read<double>(index, ok); }
int32_t QvResbuf::AtLong(int32_t index, bool* ok) const { return read<int32_t>(index, ok); }
QvStringA QvResbuf::AtString(int32_t index, bool* ok) const { return read<QvStringA>(index, ok); }
KyGePoint3d QvResbuf::AtPoint(int32_t index, bool* ok) const { return read<KyGePoint3d>(index, ok); }
KyDbObjectId QvResbuf::AtObjectId(int32_t index, bool* ok) const { return read<KyDbObjectId>(index, ok); }

KyRxObject* QvResbuf::AtObject(int32_t index, bool* ok) const {
  const resbuf* item = at(index);
  // Compares the code itself, so an object is found only under `kObjectValue`.
  const bool isObject = item && item->type == kObjectValue;
  if (ok) *ok = isObject;
  return isObject ? item->value.object : nullptr;
}

int32_t QvResbuf::ItemDataDxf(int32_t index) const {
  const resbuf* item = at(index);
  return item ? int32_t{item->type} : kBufferError;
}

int32_t QvResbuf::ItemDataType(int32_t index) const {
  const resbuf* item = at(index);
  return item ? Qv::DXFToType(item->type) : kBufferError;
}

template <class T>
void QvResbuf::readAll(KyArray<T>& values) const {
  values.setLogicalLength(0);
  T value;
  // Items of other types are passed over, so positions in the array needn't match those in the
  // list: real, text, real gives two elements, and the item at index 2 lands at 1.
  for (const QvResbufChain& item : items_) {
    if (qvReadVariable(*item, value)) values.append(value);
  }
}

void QvResbuf::getDoubleArray(KyArray<double>& values) const { readAll(values); }
void QvResbuf::getPoint3dArray(KyArray<KyGePoint3d>& points) const { readAll(points); }

void QvResbuf::Remove(int32_t index) {
  if (at(index)) items_.erase(items_.begin() + index);
}

resbuf* QvResbuf::GetResbuf() const {
  KrxDbgRbList chain;
  for (const QvResbufChain& item : items_) {
    // Each node is copied by itself, and a null copy is skipped. `orphanData` then gives the
    // finished chain up, so that it outlives the local `chain`.
    if (resbuf* copy = Qv::DuplicateResBufNode(item.get())) chain.addTail(copy);
  }
  return chain.orphanData();
}

void QvResbuf::Init(resbuf*& chain) {
  RemoveAll();
  while (chain) {
    items_.emplace_back(chain);
    // Cuts the node just stored from its successor. Otherwise an item would still lead to the rest
    // of the chain, and calls that follow a chain, as in `PrintData`, would run through later
    // items again. At the end the caller's pointer is null.
    chain = std::exchange(chain->next, nullptr);
  }
}

void QvResbuf::PrintData() const {
  for (const QvResbufChain& item : items_) Qv::PrintResbufChain(item.get());
}

bool QvResbuf::getJson(std::string& result) const {
  rapidjson::StringBuffer text;
  JsonWriter json(text);
  json.StartArray();
  for (const QvResbufChain& item : items_) {
    // These two codes are written as their own type instead of the usual one, which lets `setJson`
    // recognise a type name.
    const bool namesItself = item->type == kTypeNameValue || item->type == kApplicationCode;
    const int32_t type = namesItself ? item->type : usualCode(qvNodeValue(item->type));
    // Skipped before its JSON object is begun, so the array can be shorter than the list.
    if (type == 0) continue;
    json.StartObject();
    json.Key("type");
    json.Int(type);
    json.Key("dxf");
    json.Int(item->type);
    json.Key("val");
    writeValue(json, *item);
    json.EndObject();
  }
  json.EndArray();
  result = {text.GetString(), text.GetSize()};
  return true;
}

bool QvResbuf::setJson(std::string_view json) {
  RemoveAll();
  rapidjson::Document list;
  // The iterative parser doesn't recurse, so deeply nested text can't use up the call stack. The
  // size is passed because a string view needn't end in a zero.
  list.Parse<rapidjson::kParseIterativeFlag>(json.data(), json.size());
  if (list.HasParseError() || !list.IsArray()) return false;
  for (const Json& element : list.GetArray()) {
    if (!element.IsObject()) continue;
    const int32_t type = readLong(member(element, "type")), dxf = readLong(member(element, "dxf"));
    if (!isJsonType(type)) continue;
    // "type" chooses how "val" is read, "dxf" the group code. With the type of a real, "dxf" 40
    // and "val" 2.5, the list gets the real 2.5 under code 40; without "dxf" the type serves as
    // the code. A type name keeps its type as code whatever "dxf" says.
    const int32_t code = dxf != 0 && type != kTypeNameValue ? dxf : type;
    const Json& value = member(element, "val");
    switch (qvNodeValue(type)) {
      case QvNodeValue::kReal:
        AddDouble(readReal(value), code);
        break;
      case QvNodeValue::kPoint:
        // A missing coordinate counts as 0, so {"x": 1, "y": 2} becomes the point (1, 2, 0).
        AddPoint({readReal(member(value, "x")), readReal(member(value, "y")), readReal(member(value, "z"))},
                 code);
        break;
      case QvNodeValue::kShort:
      case QvNodeValue::kLong:
        AddLong(readLong(value), code);
        break;
      case QvNodeValue::kString:
        AddString(readText(value).c_str(), code);
        break;
      case QvNodeValue::kId:
        AddObjectId(KrxDbgUtils::IdIndexToObjId(readLong(value)), code);
        break;
      case QvNodeValue::kObject:
        // Adds nothing: the JSON of an object holds only 0, from which it can't be restored. The
        // elements after it are still read.
        QvT::Bug("qv:not support kEntity type data");
        break;
      default:
        // `add` copies the node, and the temporary `QvResbufChain` holds the new one just until
        // that is done.
        if (type == kExtendedDataMark) add(*QvResbufChain(Qv::kyutNewRb(kExtendedDataMark)), code);
    }
  }
  return true;
}
