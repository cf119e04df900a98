/*
 * Reads the block drawn for a dimension into plain lists of lines, arrows, arcs, references and
 * text, so that tests can compare geometry. The fixture gives its test a drawing; a test adds
 * entities to it, changes the style or an object, and calls shown(), which rebuilds the block
 * before it is read. The pointers in a picture lead to entities of that drawing, so a picture must
 * not outlive it.
 */
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include "database/drawing/guards.h"
#include "database/tables/dimension_style.h"
#include "dimension/kinds/angular.h"
#include "dimension/kinds/arc_length.h"
#include "dimension/kinds/linear.h"
#include "dimension/kinds/ordinate.h"
#include "dimension/kinds/radial.h"
#include "dimension/layout/plane_geometry.h"
#include "entities/blocks/block_reference.h"
#include "entities/figures/point.h"
#include "entities/figures/solid.h"
#include "files/drawings.h"
#include "files/facade/engine.h"
#include "foundation/scoped.h"
#include "services/undo/undo.h"

// What a dimension's block holds, oldest first.
struct Picture {
  struct Arrow {
    KyGePoint3d tip, base;
  };
  std::vector<QvDim::Segment> lines;
  // Block references are listed here as well as in references, so arrow tests need not care which
  // kind the style chose.
  std::vector<Arrow> arrows;  // the filled ones, and references
  std::vector<const KyDbArc*> arcs;
  std::vector<const KyDbBlockReference*> references;
  const KyDbMText* text = nullptr;
  // Of all entities, in their order.
  std::vector<KyGePoint3d> points;

  // A dimension without a block leaves the picture empty. The entities are walked backwards
  // because their list begins with the newest.
  explicit Picture(const KyDbDimension& dimension) {
    const auto* block = peekAs<KyDbBlockTableRecord>(dimension.dimBlockId());
    if (!block) return;
    const std::vector<KyDbEntity*> entities = entitiesOf(*block->database(), block->objectId());
    for (auto each = entities.rbegin(); each != entities.rend(); ++each) take(**each);
  }

  std::string contents() const { return text ? text->contents() : ""; }
  // The direction of a line does not matter: a line drawn from b to a matches too.
  bool hasLine(const KyGePoint3d& a, const KyGePoint3d& b) const {
    const KyGeTol near(1e-6);
    return std::ranges::any_of(lines, [&](const QvDim::Segment& line) {
      return (line.start.isEqualTo(a, near) && line.end.isEqualTo(b, near)) ||
             (line.start.isEqualTo(b, near) && line.end.isEqualTo(a, near));
    });
  }

 private:
  void take(const KyDbEntity& entity) {
    if (const auto* line = KyDbLine::cast(&entity)) {
      lines.push_back({line->startPoint(), line->endPoint()});
      points.insert(points.end(), {line->startPoint(), line->endPoint()});
    } else if (const auto* arc = KyDbArc::cast(&entity)) {
      arcs.push_back(arc);
      arc->getStartPoint(points.emplace_back());
      arc->getEndPoint(points.emplace_back());
    } else if (const auto* solid = KyDbSolid::cast(&entity)) {
      KyGePoint3d corners[3];
      for (uint16_t i = 0; i < 3; ++i) solid->getPointAt(i, corners[i]);
      // The first corner is the tip; the base is the middle of the edge opposite it.
      arrows.push_back({corners[0], QvDim::Segment{corners[1], corners[2]}.middle()});
      points.insert(points.end(), corners, corners + 3);
    } else if (const auto* reference = KyDbBlockReference::cast(&entity)) {
      references.push_back(reference);
      // The base is where the block's point (-1, 0, 0) lands, so the turn and size of the
      // reference show in it.
      arrows.push_back({reference->position(), reference->blockTransform(false) * KyGePoint3d(-1, 0, 0)});
      points.push_back(reference->position());
    } else if (const auto* point = KyDbPoint::cast(&entity)) {
      points.push_back(point->position());
    } else {
      // What reaches this branch must be an MText. With several, the last one stays as text, while
      // each leaves its location in points.
      text = KyDbMText::cast(&entity);
      points.push_back(text->location());
    }
  }
};

// A failed open ends only this function; the calling test goes on. The object stays open for
// writing until change has returned.
template <class T = KyDbDimension, class Change>
void edit(KyDbObjectId id, Change change) {
  const KyDbObjectPointer<T> object(id, KyDb::kForWrite, true);
  ASSERT_TRUE(object);
  change(*object);
}

// A drawing that records undo, in a running engine.
class DimensionTest : public testing::Test {
 protected:
  static void SetUpTestSuite() { initDrawEngine(); }
  static void TearDownTestSuite() { uninitDrawEngine(); }
  // Both guards stand while the database is constructed.
  static std::unique_ptr<KyDbDatabase> newDrawing() {
    const Scoped undo(getArxData().enableUndo, true);
    const CSetEnableRecordUndo recorded;
    return std::make_unique<KyDbDatabase>();
  }

  KyDbObjectId add(KyDbEntity* entity, KyDbObjectId block = {}) { return addEntity(*drawing, entity, block); }
  KyDbObjectId addAligned(double length = 10) {
    return add(new KyDbAlignedDimension({0, 0, 0}, {length, 0, 0}, {5, 2, 0}));
  }
  static KyDbDimension& dimension(KyDbObjectId id) { return *peekAs<KyDbDimension>(id); }
  // As drawing it would leave it.
  static Picture shown(KyDbObjectId id) {
    dimension(id).getKyDbDimensionImp()->updateDimBlock(dimension(id).database(), &dimension(id), false);
    return Picture(dimension(id));
  }
  // Returned by reference: a change here alters the drawing's current style itself.
  QvDimensionVariables& style() const {
    return peekAs<KyDbDimStyleTableRecord>(drawing->dimstyle())->getDimStyleTableRecordImp()->variables;
  }

  std::unique_ptr<KyDbDatabase> drawing = newDrawing();
};
