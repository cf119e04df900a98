#include <utility>

#include "database/objects/object.h"

namespace {

constexpr size_t kLongestPiece = 250;

// Takes the data of one application off the chain. `chain` then begins at the next application's name.
QvResbufChain takeGroup(resbuf*& chain) {
  QvResbufChain group(chain);
  resbuf* last = chain;
  while (last->next && last->next->type != kApplicationCode) last = last->next;
  chain = std::exchange(last->next, nullptr);
  return group;
}

// Where the piece of a long text that begins at `start` ends: never within a character.
size_t endOfPiece(std::string_view bytes, size_t start) {
  size_t end = start;
  while (end < bytes.size()) {
    const size_t next = end + drawingCharacterLength(bytes, end);
    if (next - start > kLongestPiece) break;
    end = next;
  }
  return end;
}

}  // namespace

const QvExtendedData* KyDbObjectImp::extendedData() const {
  return has(kExtendedData) ? &extras_->data : nullptr;
}

KyDbObjectImp::Extras& KyDbObjectImp::extras() {
  if (!extras_) extras_ = std::make_unique<Extras>();
  return *extras_;
}

void KyDbObjectImp::setMapExData(QvExtendedData data) {
  if (data.empty() && !has(kExtendedData)) return;
  set(kExtendedData, !data.empty());
  extras().data = std::move(data);
  extras().places.clear();
}

void KyDbObjectImp::setExtendedData(const QvStringA& application, QvResbufChain chain) {
  if (!chain && !has(kExtendedData)) return;
  QvExtendedData& data = extras().data;
  extras().places.erase(application);
  if (chain) {
    data[application] = std::move(chain);
  } else {
    data.erase(application);
  }
  set(kExtendedData, !data.empty());
}

std::shared_ptr<QvValuePlaces> KyDbObjectImp::valuePlaces(const QvStringA& application) {
  constexpr size_t kFewValues = 50;
  const auto kept = extras_->places.find(application);
  if (kept != extras_->places.end()) return kept->second;
  auto places = std::make_shared<QvValuePlaces>(extras_->data.at(application).get());
  if (places->count > kFewValues) extras_->places.emplace(application, places);
  return places;
}

KyDbObjectId KyDbObjectImp::extensionDictionary() const {
  return has(kExtensionDictionary) ? extras_->dictionary : KyDbObjectId();
}

void KyDbObjectImp::setExtensionDictionary(KyDbObjectId dictionary) {
  if (dictionary == extensionDictionary()) return;
  set(kExtensionDictionary, !dictionary.isNull());
  extras().dictionary = dictionary;
}

Kyad::ErrorStatus KyDbObject::setXData(const resbuf* chain) {
  assertWriteEnabled();
  const auto isNamed = [](const resbuf* node) {
    return node->type == kApplicationCode && node->value.string && *node->value.string;
  };
  if (!chain || !isNamed(chain)) return Kyad::eInvalidInput;

  resbuf* rest = Qv::DuplicateResBuf(chain);
  while (rest) {
    QvResbufChain group = takeGroup(rest);
    if (!isNamed(group.get())) continue;
    const QvStringA application = foldDrawingText(group->value.string);
    imp_->setExtendedData(application, group->next ? std::move(group) : nullptr);
  }
  return Kyad::eOk;
}

resbuf* KyDbObject::xData(const char* application) const {
  if (application && *application) return Qv::DuplicateResBuf(getConstXData(application));
  const QvExtendedData* data = imp_->extendedData();
  if (!data) return nullptr;
  KrxDbgRbList all;
  for (const auto& [name, chain] : *data) {
    // Long texts are stored without the application's name. In the common chain they need it, or they would
    // count as data of the application before.
    if (chain->type != kApplicationCode) all.addTail(Qv::kyutBuildList(kApplicationCode, name.c_str(), 0));
    KrxDbgRbList copy(Qv::DuplicateResBuf(chain.get()));
    all.append(copy);
  }
  return all.orphanData();
}

const resbuf* KyDbObject::getConstXData(const char* application) const {
  const QvExtendedData* data = imp_->extendedData();
  if (!data) return nullptr;
  const auto found = data->find(foldDrawingText(application));
  return found != data->end() ? found->second.get() : nullptr;
}

bool KyDbObject::isHaveExData(const char* application) const { return getConstXData(application) != nullptr; }

Kyad::ErrorStatus KyDbObject::delXData(const QvStringA& application) {
  assertWriteEnabled();
  if (application.empty()) {
    imp_->FreeXdata();
  } else {
    imp_->setExtendedData(foldDrawingText(application), nullptr);
  }
  return Kyad::eOk;
}

const QvExtendedData* KyDbObject::GetInnerExData() const { return imp_->extendedData(); }
void KyDbObject::SetInnerExData(QvExtendedData data) { imp_->setMapExData(std::move(data)); }

bool KyDbObject::SegmentedWritingStringxData(const QvStringA& application, const QvStringA& text) {
  if (application.empty()) return false;
  const std::string& bytes = text.bytes();
  KrxDbgRbList pieces;
  for (size_t start = 0; start < bytes.size();) {
    const size_t end = endOfPiece(bytes, start);
    pieces.addTail(Qv::kyutBuildList(kTextCode, bytes.substr(start, end - start).c_str(), 0));
    start = end;
  }
  imp_->setExtendedData(foldDrawingText(application), QvResbufChain(pieces.orphanData()));
  return true;
}

bool KyDbObject::SegmentedReadStringxData(const QvStringA& application, QvStringA& text) const {
  text.clear();
  for (const resbuf* node = getConstXData(application.c_str()); node; node = node->next) {
    if (node->type == kTextCode) text += node->value.string;
  }
  return !text.empty();
}

bool KyDbObject::isAnnotativeByXdata() const {
  const resbuf* node = getConstXData("AcadAnnotative");
  if (!node) node = getConstXData("AcadAnnotativeDecomposition");
  for (int skipped = 0; node && skipped < 3; ++skipped) node = node->next;
  return node && node->type == kShortCode && node->value.shortValue == 1;
}
