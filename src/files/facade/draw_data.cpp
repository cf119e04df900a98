#include "files/facade/draw_data.h"

#include <algorithm>

#include "files/facade/own_format.h"
#include "foundation/kernel_data.h"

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
  file = makeOwnFormat();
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
