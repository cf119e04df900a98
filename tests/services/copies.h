/*
 * Puts a drawing into shared use, moves the bytes that carry its state out and in, and supplies
 * sample entities of many classes. The sharing helpers all reach the drawing's coordinate control
 * through controlOf: share sets it up, takeBlob copies out what it has to hand over, and applyBlob
 * passes such a string to the control of a drawing. The table of makers stands apart from them: a
 * caller gives a maker a point and gets back a new entity placed by it, where its class takes a
 * place.
 */
#pragma once

#include <cstdlib>
#include <string>
#include <vector>

#include "database/ids/handle_table.h"
#include "dimension/kinds/angular.h"
#include "dimension/kinds/arc_length.h"
#include "dimension/kinds/linear.h"
#include "dimension/kinds/ordinate.h"
#include "dimension/kinds/radial.h"
#include "entities/curves/ellipse.h"
#include "entities/curves/ray.h"
#include "entities/curves/spline.h"
#include "entities/curves/xline.h"
#include "entities/hatches.h"
#include "entities/sheets/drawing_background.h"
#include "entities/sheets/layout_background.h"
#include "entities/texts/mtext.h"
#include "files/mixed_drawing.h"
#include "services/sharing/collaboration.h"
#include "support/sheets.h"

// What a host does with the copies of a drawing.

inline QvCoordinateControl& controlOf(const KyDbDatabase& drawing) {
  return *drawing.GetInteriorData()->CoordinateControl();
}

// The user number goes into the top byte of the 64-bit handle from which large handles are set to
// start, so that users get separate ranges: user 2 starts at 0x0200000000000000. Only the low
// eight bits survive the shift, so 257 would share the range of 1.
inline void share(KyDbDatabase& drawing, uint64_t user) {
  Qv::reInitCurLargeAllocHandle(&drawing, user << 56);
  controlOf(drawing).setWrokId(7);
  controlOf(drawing).setUserId(user);
  controlOf(drawing).setEnable(true);
}

// Empty when there is none.
inline std::string takeBlob(KyDbDatabase& drawing) {
  void* data = nullptr;
  unsigned size = 0;
  if (!controlOf(drawing).getBinData(data, size)) return {};
  std::string blob(static_cast<char*>(data), size);
  // The string above holds its own copy, zero bytes included, so the buffer can go here. It is
  // released with free, not delete.
  std::free(data);
  return blob;
}

inline int applyBlob(KyDbDatabase& drawing, std::string_view blob, QvOnTimerInfo* info = nullptr) {
  return controlOf(drawing).setBinData(blob.data(), static_cast<unsigned>(blob.size()), info);
}

// The fill function gets the entity by reference before anyone else sees it. The pointer comes
// back raw, so the caller has to add the entity to a drawing or delete it.
template <class T, class Fill>
KyDbEntity* newFilled(Fill fill) {
  auto* entity = new T;
  fill(*entity);
  return entity;
}

// An entity of each class, near a point.
#define NEAR(x, y) (at + KyGeVector3d(x, y, 0))
// The lambda captures nothing, which lets it turn into the plain function pointer that the table
// holds. Casting the point to void keeps makers that ignore it free of warnings, and the variadic
// part lets commas within braces through.
#define MAKE(...) [](const KyGePoint3d& at) -> KyDbEntity* { return (void)at, __VA_ARGS__; }
// The setters are joined by commas into one expression and run from left to right. The inner
// lambda may capture the point, since it is called at once and the outer one still captures
// nothing.
#define FILL(Class, ...) MAKE(newFilled<Class>([&](Class& made) { __VA_ARGS__; }))
inline const std::vector<KyDbEntity* (*)(const KyGePoint3d&)> kEntityMakers = {
    MAKE(new KyDbLine(at, NEAR(3, 1))),
    MAKE(new KyDbCircle(at.convertXYPlanar2d(), 2)),
    MAKE(new KyDbArc(at, 2, 0.5, 2)),
    MAKE(new KyDbEllipse(at, KyGeVector3d::kZAxis, {3, 1, 0}, 0.5, 1, 4)),
    MAKE(new KyDbPoint(at)),
    MAKE(new KyDbSolid(at, NEAR(1, 0), NEAR(0, 1))),
    MAKE(new KyDbTrace(at, NEAR(1, 0), NEAR(0, 1), NEAR(1, 1))),
    MAKE(new KyDbText(at, "text")),
    MAKE(new KyDbBlockReference(at, {})),
    MAKE(new KyDbProxyEntity),
    MAKE(new KyDbRasterImage),
    MAKE(newViewport(at.convertXYPlanar2d(), 4, {1, 1}, 0.5)),
    MAKE(new KyDbLayoutBackground),
    MAKE(new KyDbDwgBackground),
    MAKE(fullHatch().release()),
    MAKE(new KyDbAlignedDimension(at, NEAR(4, 1), NEAR(2, 3))),
    MAKE(new KyDbRotatedDimension(0.5, at, NEAR(4, 1), NEAR(2, 3))),
    MAKE(new KyDb2LineAngularDimension(at, NEAR(4, 0), at, NEAR(3, 3), NEAR(3, 1))),
    MAKE(new KyDb3PointAngularDimension(at, NEAR(4, 0), NEAR(3, 3), NEAR(3, 1))),
    MAKE(new KyDbRadialDimension(at, NEAR(3, 1), 1)),
    MAKE(new KyDbDiametricDimension(at, NEAR(3, 1), 1)),
    MAKE(new KyDbRadialDimensionLarge(at, NEAR(4, 0), NEAR(1, 1), NEAR(2, 1), 0.7)),
    MAKE(new KyDbOrdinateDimension(true, at, NEAR(0, 3))),
    MAKE(new KyDbArcDimension(at, NEAR(3, 0), NEAR(0, 3), NEAR(3, 3))),
    FILL(KyDbPolyline, made.addVertexAt(at, 0.5, 0.25, 0.5), made.addVertexAt(NEAR(3, 0)),
         made.addVertexAt(NEAR(3, 2))),
    FILL(KyDbSpline, made.setFitData({at, NEAR(1, 2), NEAR(3, 1)}, 3, 1e-4, {}, {})),
    FILL(KyDbRay, made.setBasePoint(at), made.setUnitDir({0, 1, 0})),
    FILL(KyDbXline, made.setBasePoint(at)),
    FILL(KyDbMText, made.setLocation(at), made.setTextHeight(1), made.setContents("two\\P{\\C1;lines}")),
    FILL(KyDbAttributeDefinition, made.setPosition(at), made.setTag("NO")),
    FILL(KyDbMline, made.appendSeg(at), made.setParametersAt(0, {{{1, 2}, {3}}})),
    FILL(KyDbWipeout, made.setVertices({at, NEAR(2, 0), NEAR(0, 2)})),
    FILL(KyDbQvRegion, made.addContour({at, NEAR(2, 0), NEAR(0, 2)})),
    FILL(KyDbOle2Frame, made.setCompoundDocument(reinterpret_cast<const uint8_t*>("abc"), 3)),
    FILL(KyDbCustomEntity, made.setTypeName("valve"),
         KyDbCustomEntityDwgFiler(made.getMap()).SetPoint("at", at)),
};
#undef FILL
#undef MAKE
#undef NEAR
