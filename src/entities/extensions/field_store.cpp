/*
 * Keeps named values as resbuf chains in a map, either the filer's own or one lent through setMap,
 * and files them. Getters look at the first node and leave the caller's variable alone when key or
 * type doesn't fit; setters hand a chain to the map, which then owns it. On file stands the number
 * of entries, then key, type and value of each, and reading puts the values back through the
 * setters.
 */
#include "entities/extensions/field_store.h"

#include <utility>

using Kyad::ErrorStatus;

namespace {

KyGePoint3d pointOf(const resbuf& node) {
  return {node.value.point[0], node.value.point[1], node.value.point[2]};
}

ErrorStatus writeValue(KyDbDwgFiler& filer, const resbuf* node) {
  // An entry without a node is filed as kNoValue, so that every key is followed by a type. Of a
  // longer chain only the first node goes out.
  const ErrorStatus status = filer.writeLong(node ? node->type : int32_t{kNoValue});
  if (status != Kyad::eOk || !node) return status;
  switch (node->type) {
    case kRealValue:
      return filer.writeDouble(node->value.real);
    case kLongValue:
      return filer.writeLong(node->value.longValue);
    case kIdValue:
      // An id goes out as its 32-bit word; readValue stores it as a plain long.
      return filer.writeLong(static_cast<int32_t>(node->value.id.word));
    case kTextValue:
      return filer.writeString(node->value.string);
    case kPointValue:
      return filer.writePoint3d(pointOf(*node));
    // Other types leave only their code on file, which fits readValue: it reads no value after
    // them.
    default:
      return Kyad::eOk;
  }
}

}  // namespace

void KyDbCustomEntityDwgFiler::setMap(QvFieldMap* map) {
  // The filer's own values go in either case, also when another map takes over. Null leads back to
  // the own map, now empty.
  own_.clear();
  map_ = map ? map : &own_;
}

resbuf* KyDbCustomEntityDwgFiler::GetValue(const QvStringA& key) const {
  const auto found = map_->find(key);
  return found == map_->end() ? nullptr : found->second.get();
}

// Takes the chain over and sets the caller's pointer to null, so that the map is left as the one
// owner.
void KyDbCustomEntityDwgFiler::SetValue(const QvStringA& key, resbuf*& chain) {
  set(key, std::exchange(chain, nullptr));
}

const resbuf* KyDbCustomEntityDwgFiler::find(const QvStringA& key, int type) const {
  const resbuf* node = GetValue(key);
  // The type passes through DXFToType before it is compared. readPoint and writePoint compare it
  // as it stands.
  return node && Qv::DXFToType(node->type) == type ? node : nullptr;
}

bool KyDbCustomEntityDwgFiler::set(const QvStringA& key, resbuf* chain) {
  // Makes an empty entry when the key is new.
  QvResbufChain& value = (*map_)[key];
  // writePoint may hand back the very node the entry holds; resetting the entry to it could free
  // it.
  if (value.get() != chain) value.reset(chain);
  return true;
}

bool KyDbCustomEntityDwgFiler::GetDouble(const QvStringA& key, double& value) const {
  const resbuf* node = find(key, kRealValue);
  if (node) value = node->value.real;
  return node;
}

bool KyDbCustomEntityDwgFiler::GetLong(const QvStringA& key, int32_t& value) const {
  const resbuf* node = find(key, kLongValue);
  if (node) value = node->value.longValue;
  return node;
}

bool KyDbCustomEntityDwgFiler::GetPoint(const QvStringA& key, KyGePoint3d& value) const {
  const resbuf* node = find(key, kPointValue);
  if (node) value = pointOf(*node);
  return node;
}

bool KyDbCustomEntityDwgFiler::GetString(const QvStringA& key, QvStringA& value) const {
  const resbuf* node = find(key, kTextValue);
  if (node) value = node->value.string;
  return node;
}

bool KyDbCustomEntityDwgFiler::SetDouble(const QvStringA& key, double value) {
  return set(key, Qv::kyutBuildList(kRealValue, value, 0));
}

bool KyDbCustomEntityDwgFiler::SetLong(const QvStringA& key, int32_t value) {
  return set(key, Qv::kyutBuildList(kLongValue, value, 0));
}

bool KyDbCustomEntityDwgFiler::SetString(const QvStringA& key, const QvStringA& value) {
  return set(key, Qv::kyutBuildList(kTextValue, value.c_str(), 0));
}

bool KyDbCustomEntityDwgFiler::readPoint(const char* key, double& x, double& y, double& z) const {
  const resbuf* node = GetValue(key);
  if (!node || node->type != kPointValue) return false;
  x = node->value.point[0];
  y = node->value.point[1];
  z = node->value.point[2];
  return true;
}

bool KyDbCustomEntityDwgFiler::writePoint(const char* key, double x, double y, double z) {
  resbuf* node = GetValue(key);
  // A point that is already there is changed in place. Anything else gives way to a new node, and
  // `set` then replaces the old chain.
  if (!node || node->type != kPointValue) node = Qv::kyutNewRb(kPointValue);
  node->value.point[0] = x;
  node->value.point[1] = y;
  node->value.point[2] = z;
  return set(key, node);
}

ErrorStatus KyDbCustomEntityDwgFiler::dwgOutFields(KyDbDwgFiler* filer) const {
  ErrorStatus status = filer->writeLong(static_cast<int32_t>(map_->size()));
  for (const auto& [key, value] : *map_) {
    // After the first failure nothing more is written, and that status is the one returned.
    if (status == Kyad::eOk) status = filer->writeString(key);
    if (status == Kyad::eOk) status = writeValue(*filer, value.get());
  }
  return status;
}

ErrorStatus KyDbCustomEntityDwgFiler::dwgInFields(KyDbDwgFiler* filer) {
  clearEmptyMap();
  QvFields f(*filer, QvFields::kRead);
  int32_t count = 0;
  // Each entry begins with its key, so anything but a string ends the loop, even if the count
  // promises more. With a count of 5 but a number after the second entry, two are read. A negative
  // count reads none.
  for (f.Long(count); count > 0 && f.status() == Kyad::eOk && filer->nextIs(KyDbDwgFiler::Value::kString);
       --count) {
    QvStringA key;
    int32_t type = kNoValue;
    f.String(key);
    f.Long(type);
    readValue(f, key, type);
  }
  return f.status();
}

void KyDbCustomEntityDwgFiler::readValue(QvFields& f, const QvStringA& key, int32_t type) {
  // T follows from the field method passed in, so this one lambda reads doubles, longs, strings
  // and points.
  const auto read = [&f]<class T>(void (QvFields::*field)(T&)) {
    T value{};
    (f.*field)(value);
    return value;
  };
  // A type without a branch here, such as kNoValue, takes nothing more from the file and adds no
  // entry.
  if (type == kRealValue) SetDouble(key, read(&QvFields::Double));
  if (type == kLongValue || type == kIdValue) SetLong(key, read(&QvFields::Long));
  if (type == kTextValue) SetString(key, read(&QvFields::String));
  if (type == kPointValue) SetPoint(key, read(&QvFields::Point3d));
}
