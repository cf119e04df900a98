#include "database/objects/extended_data_values.h"
#include "database/objects/object.h"

namespace {

constexpr int32_t kMostValues = 100'000;

}  // namespace

QvValuePlaces::QvValuePlaces(resbuf* chain) {
  for (resbuf* node = chain; node; node = node->next) {
    byCode[node->type].push_back(node);
    ++count;
    last = node;
  }
}

void QvValuePlaces::append(const resbuf& value) {
  last = last->next = qvCopyNode(value);
  byCode[last->type].push_back(last);
  ++count;
}

resbuf* QvEntityxData::find(const char* application, int16_t code, int32_t index, int32_t& count) const {
  const QvExtendedData* data = object_.GetInnerExData();
  if (!data) return nullptr;
  const bool isOne = application && *application;
  for (auto each = isOne ? data->find(foldDrawingText(application)) : data->begin(); each != data->end();) {
    const auto places = object_.imp()->valuePlaces(each->first);
    const std::vector<resbuf*>& values = places->byCode[code];
    if (static_cast<size_t>(index - count) < values.size()) return values[index - count];
    count += static_cast<int32_t>(values.size());
    each = isOne ? data->end() : std::next(each);
  }
  return nullptr;
}

bool QvEntityxData::SetxData(const char* application, const resbuf& value, int16_t code, int32_t index) {
  resbuf source = value;
  if (!qvSetCode(source, code) || !qvIsCopied(code) || index < 0 || index >= kMostValues) return false;
  object_.assertWriteEnabled();
  int32_t count = 0;
  if (resbuf* held = find(application, code, index, count)) return Qv::CopyResBufNode(&source, held);

  // Without an application's name, the data of the last one is the end of the list.
  const QvExtendedData* data = object_.GetInnerExData();
  const bool isOne = application && *application;
  if (!isOne && !data) return false;
  const QvStringA name = isOne ? foldDrawingText(application) : std::prev(data->end())->first;
  if (!data || !data->contains(name)) {
    object_.imp()->setExtendedData(name, QvResbufChain(Qv::kyutBuildList(kApplicationCode, application, 0)));
  }
  const auto places = object_.imp()->valuePlaces(name);
  resbuf zero{};
  zero.type = code;
  for (; count < index; ++count) places->append(zero);
  places->append(source);
  return true;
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
