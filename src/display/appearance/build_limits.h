#pragma once

#include <utility>

#include "foundation/kernel_data.h"

// How much a display may hold. What draws counts what it adds, and asks first whether there is room for more.
// Without this a small drawing whose blocks repeat each other could fill all memory.

// Counts, for a scope, on from what a display holds already. Outside such a scope nothing is counted, and
// there is room for everything.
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

// Texts and shapes of linetypes.
void countGraphUnit();
bool canAddGraphUnit();
// The dashes of wide polyline segments.
void addPolylineLinetypeCount(uint64_t count);
bool canAddPolylineLinetypeSegments();
// Wide polyline segments.
void addPolylineLinetypeCount2(uint64_t count);
bool canAddPolylineLinetypeSegments2();
// Texts inside block references and viewports.
void countTextUnit();
bool canAddTextUnit();
// What is drawn inside block references. The builders add what an entity draws beyond its first few vertices.
void addLineCount(uint64_t count);
bool canAddLine();
// The strokes of texts in blocks. Without room for them the box of a text is drawn.
void addStrokeCount(uint64_t count);
bool canAddStrokes();
// The dashes of linetypes. Without room for them lines are drawn solid.
void addDashCount(uint64_t count);
bool canAddDashes();

// For the scope in which a block is drawn once for all its instances. Curves and linetypes are then as fine
// as if everything were `dispersionFactor` times as large.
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
