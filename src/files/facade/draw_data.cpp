#include "files/facade/draw_data.h"

#include <algorithm>

#include "files/bytes/container.h"
#include "files/parts/part_set.h"
#include "files/single/drawing_reader.h"
#include "foundation/kernel_data.h"

namespace {

class QvFileImp final : public IQvFile {
 public:
  Kyad::ErrorStatus Read(KyDbDatabase* database, const char* path, const char*, void* param) override {
    return QvFileOpt::readFile(path, database, param);
  }
  Kyad::ErrorStatus saveAs(KyDbDatabase* database, const char* path, const char*, int32_t rabinHash,
                           const KyDbExtents* extents, bool flag, void* data,
                           const sutWriteFileParam* param) override {
    return QvFileOpt::saveAs(database, path, nullptr, 1, false, static_cast<uint32_t>(rabinHash), extents,
                             flag, data, param);
  }
  Kyad::ErrorStatus writeQvCoFile(const char* path, KyDbDatabase* database,
                                  const sutWriteFileParam* param) override {
    return QvCoFileOpt::saveAs(database, path, param);
  }
  Kyad::ErrorStatus readQvCoFile(const char* path, KyDbDatabase* database, void* param) override {
    return QvCoFileOpt::readFile(path, database, param);
  }
  bool decode_encode_bin_data(const char* data, uint32_t size, char*& out, uint32_t& outSize,
                              int mode) override {
    return QvFileOpt::decode_encode_bin_data(data, size, out, outSize, mode);
  }
};

}  // namespace

QvOcxObject* QvOcxObjectObjectAlloc::create() {
  return controls_.emplace_back(std::make_unique<QvOcxObject>()).get();
}

int QvOcxObjectObjectAlloc::remove(QvOcxObject* control) {
  const auto found = std::find_if(controls_.begin(), controls_.end(),
                                  [control](const auto& each) { return each.get() == control; });
  if (found == controls_.end()) return 0;
  // Taken out of the list first: while the control is being deleted, others hear of it and may ask for the
  // controls that are left.
  const std::unique_ptr<QvOcxObject> ending = std::move(*found);
  controls_.erase(found);
  return 1;
}

void QvOcxObjectObjectAlloc::releaseAll() {
  while (!controls_.empty()) remove(controls_.front().get());
}

void QvDrawData::initialize() {
  if (file) return;
  file = std::make_unique<QvFileImp>();
  IQvFile::Init(file.get());
}

void QvDrawData::release() {
  controls.releaseAll();
  IQvFile::Init(nullptr);
  file.reset();
  setDrawImplementation(nullptr);
  program.reset();
}

QvDrawData& getDrawData() {
  static auto& data = *new QvDrawData;
  return data;
}
