/*
 * Gives the display tests a small display with builders and queries that speak in plain entity
 * numbers. A test calls next(), draws through the returned builder, and then looks at the units or
 * asks one of the select helpers. The number of the last entity is in count.
 */
#pragma once

#include <gtest/gtest.h>

#include <numbers>
#include <set>

#include "display/builders/unit_options.h"
#include "support/shown_units.h"

inline constexpr double kPi = std::numbers::pi, kDegree = kPi / 180;

inline KyDbObjectId idNumbered(uint64_t number) {
  KyDbObjectId id;
  id.setFromOldId(number);
  return id;
}

// A display that is drawn into directly, without entities. A pixel spans 20 units, a unit 4,295 logic ones.
struct DrawnUnits {
  DrawnUnits() {
    param.record = &display.record;
    param.colorType = CDisplayParam::kExplicitColor;
  }

  // Begins the next entity.
  GraphUnitOpt& next() {
    // Raising count first makes the numbers start at 1. Clearing lastUnit keeps the new entity's
    // units off the previous chain.
    options.ownerId = options.entityId = idNumbered(++count);
    options.lastUnit = nullptr;
    options.displayParam = &param;
    return options;
  }
  std::vector<ShownUnit> shown() { return shownUnits(display, options.ownerId); }
  // The one unit of the last entity.
  ShownUnit only() {
    const std::vector<ShownUnit> units = shown();
    // Throws instead of failing an expectation, so a caller can use the result directly.
    if (units.size() != 1) throw std::logic_error(std::to_string(units.size()) + " units");
    return units[0];
  }

  using Numbers = std::multiset<uint64_t>;
  // A query that found nothing may return null, which becomes an empty set. Repeated entities stay
  // visible because it is a multiset.
  static Numbers numbersOf(const std::unique_ptr<SpaceDataForGet>& found) {
    Numbers numbers;
    for (size_t i = 0; found && i < found->units.size(); ++i)
      numbers.insert(found->units[i]->entityId().asOldId());
    return numbers;
  }
  Numbers select(SpaceData::GetFlag kind, const QvRect& r, double angle = 0, uint32_t filter = 0) {
    return numbersOf(
        QvDisplay::GetFastSelectData(r.x0, r.y0, r.x1, r.y1, &display, kind, false, filter, angle));
  }
  Numbers crossing(const QvRect& rect) { return select(SpaceData::kCrossing, rect); }
  Numbers window(const QvRect& rect) { return select(SpaceData::kWindow, rect); }
  Numbers fence(const std::vector<KyGePoint2d>& points) {
    return numbersOf(QvDisplay::GetFenceSelectData(points, &display));
  }

  // Has to stand before options, which is built from it.
  QvDisplayHandle display{{1700, 1200, 0}};
  CDisplayParam param;
  GraphUnitOptForSearchSpace options{display};
  uint64_t count = 0;
};

using Points = std::vector<KyGePoint2d>;
