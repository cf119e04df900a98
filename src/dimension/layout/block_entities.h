#pragma once

#include <array>
#include <span>

#include "database/tables/block_record.h"
#include "dimension/layout/crossings.h"

namespace QvDim {

// The color and the lineweight of an entity.
struct Look {
  uint16_t colorIndex = 0;
  KyDb::LineWeight lineWeight = KyDb::kWeightByBlock;
};

// Four corners in the order that a solid has: along one side, then along the opposite one in the same
// direction.
using Corners = std::array<KyGePoint3d, 4>;

struct PolylineVertex {
  KyGePoint2d point;
  double bulge, startWidth, endWidth;
};

// Makes the entities of a dimension's block or of an arrowhead's, all on one layer. The block stands in a
// drawing and isn't opened, so write checks have to be off. An entity with a coordinate that isn't finite is
// left out.
class BlockWriter {
 public:
  BlockWriter(KyDbBlockTableRecord& block, KyDbObjectId layer);

  KyDbBlockTableRecord& block() const { return block_; }
  KyDbDatabase& database() const { return *block_.database(); }
  KyDbObjectId layer() const { return layer_; }
  KyDb::LineWeight currentLineWeight() const { return database().celweight(); }
  // Whether the drawing took all that it was given.
  bool isComplete() const { return isComplete_; }

  // A line shorter than 1e-6 is left out.
  void addLineToBlock(Look look, const Segment& line);
  void addArcToBlock(Look look, const Arc& arc);
  // Circles and polylines have the linetype ByBlock, all other entities ByLayer.
  void addCircleToBlock(Look look, const KyGePoint3d& center, double radius);
  void addPolylineToBlock(Look look, std::span<const PolylineVertex> vertices, bool isClosed);
  void addSolidToBlock(Look look, const Corners& corners);
  void addQuadOutlineToBlock(Look look, const Corners& corners);
  void addPointToBlock(Look look, const KyGePoint3d& position);
  // The location is the middle of the text, which has no width to break its lines at.
  void addMTextToBlock(Look look, const KyGePoint3d& location, double height, const QvStringA& contents,
                       double rotation, KyDbObjectId style);
  void addBlockRefToBlock(Look look, const KyGePoint3d& position, double scale, double rotation,
                          KyDbObjectId block);

 private:
  KyDbObjectId linetype(const char* name) const;
  void add(Look look, KyDbEntity* entity, KyDbObjectId linetype);

  KyDbBlockTableRecord& block_;
  const KyDbObjectId layer_;
  // Entities don't take the drawing's current linetype: a block is built whenever someone asks for it, and
  // must not look otherwise for that.
  const KyDbObjectId byLayer_;
  bool isComplete_ = true;
};

}  // namespace QvDim
