#include "database/objects/descent.h"

#include <algorithm>

namespace {

const KyDbObject* path[QvDescent::kDeepest];
size_t depth = 0;

}  // namespace

QvDescent::QvDescent(const KyDbObject& into) {
  const bool isInside = std::find(path, path + depth, &into) != path + depth;
  state_ = isInside ? kInCircle : depth == kDeepest ? kTooDeep : kEntered;
  if (state_ == kEntered) path[depth++] = &into;
}

QvDescent::~QvDescent() {
  if (state_ == kEntered) --depth;
}
