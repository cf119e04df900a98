#pragma once

#include <utility>

#include "foundation/kernel_data.h"

// How much a display may hold.

// Goes on counting, for a scope, from what a display holds already.
class QvTmpGraphUnitCount {
 public:
  explicit QvTmpGraphUnitCount(GraphUnitCounts& held) : held_(held) {
    getKernelData().graphUnits = held;
    getKernelData().graphUnits.counting = true;
  }
  ~QvTmpGraphUnitCount() { held_ = std::exchange(getKernelData().graphUnits, {}); }
  QvTmpGraphUnitCount(const QvTmpGraphUnitCount&) = delete;
  QvTmpGraphUnitCount& operator=(const QvTmpGraphUnitCount&) = delete;

 private:
  GraphUnitCounts& held_;
};

// Outside that scope nothing is counted, and there is room for everything.

// Texts and shapes of linetypes.
void countGraphUnit();
bool canAddGraphUnit();
// The dashes of wide segments, and the wide segments.
void addPolylineLinetypeCount(uint64_t count);
bool canAddPolylineLinetypeSegments();
void addPolylineLinetypeCount2(uint64_t count);
bool canAddPolylineLinetypeSegments2();
void countTextUnit();
bool canAddTextUnit();
// What is drawn inside block references. The builders add what an entity draws beyond its first few vertices.
void addLineCount(uint64_t count);
bool canAddLine();
// Without room for the strokes of a text in a block its box is drawn.
void addStrokeCount(uint64_t count);
bool canAddStrokes();
// Without room for them patterns are drawn solid.
void addDashCount(uint64_t count);
bool canAddDashes();

// While the geometry of a block is drawn once for all its instances: coarser, by a factor.
class QvTempSetRegneBlockInstance {
 public:
  explicit QvTempSetRegneBlockInstance(double dispersionFactor);
  ~QvTempSetRegneBlockInstance();
  QvTempSetRegneBlockInstance(const QvTempSetRegneBlockInstance&) = delete;
  QvTempSetRegneBlockInstance& operator=(const QvTempSetRegneBlockInstance&) = delete;

 private:
  const bool wasOn_;
  const double factorBefore_;
};

inline bool isRegenBlockInstance() { return getKernelData().regeneratingBlockInstance; }
inline double getDispersionFactor() { return getKernelData().dispersionFactor; }

// Where new units go. A space that is built in three dimensions has static objects only, and their vertices
// keep their heights in place of the draw order.
enum class QvUnitInsertion : uint32_t { kByPlace = 1, kStaticOnly = 2 };
extern QvUnitInsertion unitInsertionMode;
