#pragma once

#include <cfloat>
#include <optional>

#include "display/appearance/display_parameters.h"
#include "display/units/vertex_containers.h"

// One primitive in a display: where it lies, whose it is, and what it shows. The units of an entity form a
// chain, in the order of their making. Also known as `SpaceData::stuGraphUnit`.
struct QvGraphUnit {
  enum Flag : uint32_t {
    kFillsBox = 0x1,          // what it shows reaches all four sides
    kCutToGrid = 0x20,        // a segment that leaves the logic square, and was cut to it if it meets it
    kVirtual = 0x40,          // shown as highlighted
    kKindBits = 0xFF00,       // 0 for a unit that has no data yet, or was removed
    kSelectionOnly = 0x2800,  // is found, but never shown
    kDrawn = 0x2900,
    kDataKindBits = 0x30000,  // 0 for a chain of containers
    kPooledLine = 0x10000,
    kStatic = 0x80000,       // lies outside the logic square, or in a space that is built in three dimensions
    kArea = 0x200000,        // images, fills, hatches
    kNeverSmall = 0x400000,  // lines without ends
  };

  uint32_t kind() const { return flags & kKindBits; }
  uint32_t dataKind() const { return flags & kDataKindBits; }
  bool has(Flag flag) const { return (flags & flag) != 0; }
  bool isHidden() const { return *layerOn == 0; }
  // The entity that a selection answers with when it finds this unit: the outermost block reference around
  // it, or else its owner.
  KyDbObjectId entityId() const { return path ? path->outermost : owner; }

  // In logic coordinates. A line without ends has no box: its rectangle holds everything.
  QvRect box() const { return {x, y, x + width, y + height}; }
  bool hasBox() const { return x > -DBL_MAX; }
  // The box that is kept holds the given one, whatever rounding does to its size.
  void setBox(const QvRect& box);

  // Null for units of other kinds.
  QvVBOObject* containers() const {
    return kind() == kDrawn && dataKind() == 0 ? static_cast<QvVBOObject*>(data) : nullptr;
  }
  QvVBO::Range* pooledLine() const {
    return kind() == kDrawn && dataKind() == kPooledLine ? static_cast<QvVBO::Range*>(data) : nullptr;
  }

  // Ordered so that what a query reads stands together.
  double x = 0, y = 0;
  float width = 0, height = 0;
  uint32_t flags = 0;
  uint32_t stamp = 0;  // in the first unit of a chain: the last query that has decided on the entity
  QvGraphUnit* first = this;
  const int32_t* layerOn = &kLayerAlwaysOn;
  KyDbObjectId owner;  // the innermost entity
  QvShared<QvSubEntityPath> path;
  QvGraphUnit *previous = nullptr, *next = nullptr;
  void* data = nullptr;  // by the data kind; a selection-only unit may name the instance of a block here
  QvShared<QvClipPoints> clip;
};

// The line of a unit that has two vertices and no container; nothing for any other unit.
std::optional<QvGraphUnitBaseSimplify_Line> createSimplifiedLine(const QvGraphUnit& unit);

void releaseGraphUnitData(QvGraphUnit& unit);
void updateGraphUnitDrawLists(const QvGraphUnit& unit, bool onlyIfChanged, QvVBO::Pass pass, uint32_t clipId);
// Marks the pools with the unit's vertices as changed, since a virtual unit is drawn in another pass.
void setGraphUnitDataVirtual(const QvGraphUnit& unit);

// A rectangle, made ready for tests of the vertices of drawn units, hidden or not. It is given in logic
// coordinates, or in those to which the matrix leads from there.
class QvVertexRect {
 public:
  QvVertexRect(const QvViewData& view, const QvRect& given, const KyGeMatrix2d* toGiven);
  bool isCrossedBy(const QvGraphUnit& unit) const;
  bool holds(const QvGraphUnit& unit) const;

 private:
  QvRect rect_;
  std::optional<KyGeMatrix2d> matrix_;
};

inline bool GraphUnitCrossingTest(const QvViewData& view, const QvGraphUnit& unit, const QvRect& rect,
                                  const KyGeMatrix2d* matrix = nullptr) {
  return QvVertexRect(view, rect, matrix).isCrossedBy(unit);
}
inline bool GraphUnitWindowTest(const QvViewData& view, const QvGraphUnit& unit, const QvRect& rect,
                                const KyGeMatrix2d* matrix = nullptr) {
  return QvVertexRect(view, rect, matrix).holds(unit);
}
// Whether a drawn unit meets an open fence. That is given in small coordinates, or in those to which the
// matrix leads from there.
bool GraphUnitPolygonTest(const QvGraphUnit& unit, std::span<const KyGePoint2d> fence,
                          const KyGeMatrix2d* matrix = nullptr);
