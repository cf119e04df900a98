#include "database/objects/extended_data_values.h"
#include "database/objects/object.h"

namespace {

constexpr int32_t kMostValues = 100'000;

}  // namespace

QvResbufChain QvEntityxData::dataOf(const char* application) const {
  return QvResbufChain(object_.xData(application));
}

bool QvEntityxData::SetxData(const char* application, const resbuf& value, int16_t code, int32_t index) {
  resbuf source = value;
  if (!qvSetCode(source, code) || index < 0 || index >= kMostValues) return false;

  KrxDbgRbList data(object_.xData(application));
  if (data.isEmpty()) data.adoptData(Qv::kyutBuildList(kApplicationCode, application, 0));
  resbuf* target = nullptr;
  int32_t count = 0;
  for (resbuf* node = data; node && count <= index; node = node->next) {
    if (node->type != code) continue;
    target = node;
    ++count;
  }
  for (; count <= index; ++count) data.addTail(target = Qv::kyutNewRb(code));
  return Qv::CopyResBufNode(&source, target) && object_.setXData(data) == Kyad::eOk;
}

bool QvEntityxData::DeleteXData(const char* application, std::vector<QvStringA>& removed) {
  removed.clear();
  std::vector<QvStringA> names;
  GetAllAppName(names);
  KrxDbgRbList bareNames;  // which remove the data of their applications
  for (const QvStringA& name : names) {
    if (application && *application && !equalDrawingNames(name, application)) continue;
    removed.push_back(name);
    bareNames.addTail(Qv::kyutBuildList(kApplicationCode, name.c_str(), 0));
  }
  object_.setXData(bareNames);
  return true;
}

int QvEntityxData::GetAllAppName(std::vector<QvStringA>& names) const {
  names.clear();
  const QvResbufChain data(object_.xData());
  for (const resbuf* node = data.get(); node; node = node->next) {
    if (node->type == kApplicationCode) names.push_back(node->value.string);
  }
  return static_cast<int>(names.size());
}

namespace Qv {

void copEntityxData(const KyDbObject* source, KyArray<void*>& targets) {
  const QvResbufChain data(source->xData());
  if (!data) return;
  for (void* target : targets) {
    if (target) static_cast<KyDbObject*>(target)->setXData(data.get());
  }
}

}  // namespace Qv
