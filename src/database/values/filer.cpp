#include "database/values/filer.h"

#include <utility>

Kyad::ErrorStatus KyDbDwgFiler::readString(const char*& text) {
  if (!nextIs(Value::kString)) return Kyad::eOk;
  QvStringA read;
  const Kyad::ErrorStatus status = readString(read);
  if (status == Kyad::eOk) text = lent_.emplace_front(std::move(read)).c_str();
  return status;
}

Kyad::ErrorStatus KyDbDwgFiler::readString(char** text) {
  QvStringA read;
  const Kyad::ErrorStatus status = readString(read);
  Qv::kyutNewString(read.c_str(), *text);
  return status;
}

Kyad::ErrorStatus KyDbDwgFiler::readReal_p(float* value) {
  double read = 0;
  const Kyad::ErrorStatus status = readReal(&read);
  *value = static_cast<float>(read);
  return status;
}

Kyad::ErrorStatus KyDbDwgFiler::readVector3d_p(KyGeVector3dFloat* value) {
  KyGeVector3d read;
  const Kyad::ErrorStatus status = readVector3d(&read);
  *value = read;
  return status;
}

Kyad::ErrorStatus KyDbDwgFiler::writeVector3d_p(const KyGeVector3dFloat& value) {
  return writeVector3d(value);
}
