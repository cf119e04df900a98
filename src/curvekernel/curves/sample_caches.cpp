/*
 * Stores the samples that a curve hands over one by one, in the caller's arrays or in a block of
 * memory.
 */
#include "curvekernel/curves/sample_caches.h"

#include <utility>

#include "curvekernel/curves/base_curve.h"

int QvBaseGeoCacheObject::addRayEnd(const KyGePoint3d& base, const KyGeVector3d& direction) {
  constexpr double kLow = -32768, kHigh = 32767;
  const auto stepsToBorder = [](double from, double step) {
    return std::abs(step) <= QvBase::kTiny ? kHigh : ((step < 0 ? kLow : kHigh) - from) / step;
  };
  // The border met first decides: from (0,0) along (1,2) that is min(32767, 16383.5) steps.
  const double steps = std::min(stepsToBorder(base.x, direction.x), stepsToBorder(base.y, direction.y));
  return addPoint(base + direction * steps, 0);
}

int CQvCache::addPoint(const KyGePoint3d& p, double param) {
  points_->append(p);
  params_->append(param);
  return kQvOk;
}

int qvBaseSamplePointsToBlock(const QvBaseCurve* curve, double tolerance, int* count, KyGePoint3d** block) {
  QvBasePointsGeoCache cache;
  int status = curve && count && block ? curve->sample(tolerance, nullptr, &cache) : kQvBadArgument;
  if (!status) {
    *count = cache.points.count();
    *block = static_cast<KyGePoint3d*>(std::calloc(std::max(*count, 1), sizeof(KyGePoint3d)));
    // At least one element was requested, since `calloc` may answer null for none, which would
    // look like a lack of memory.
    if (*block) {
      std::ranges::copy(cache.points, *block);
      return kQvOk;
    }
    status = kQvNoMemory;
  }
  if (block) std::free(std::exchange(*block, nullptr));
  if (count) *count = 0;
  return status;
}
