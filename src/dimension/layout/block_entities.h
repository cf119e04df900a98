#pragma once

#include <array>
#include <span>

#include "database/tables/block_record.h"
#include "dimension/layout/crossings.h"

namespace QvDim {

struct Look {
  uint16_t colorIndex = 0;
  KyDb::LineWeight lineWeight = KyDb::kLnWtByBlock;
};

// In the order of a solid's.
using Corners = std::array<KyGePoint3d, 4>;

struct PolylineVertex {
  KyGePoint2d point;
  double bulge, startWidth, endWidth;
};

// Makes the entities of a dimension's block or of an arrowhead's, all on one layer. The block stands in a
// drawing and isn't opened, so write checks have to be off. What has a coordinate that isn't finite is left
// out.
class BlockWriter {
 public:
  BlockWriter(KyDbBlockTableRecord& block, KyDbObjectId layer);

  KyDbBlockTableRecord& block() const { return block_; }
  KyDbDatabase& database() const { return *block_.database(); }
  KyDbObjectId layer() const { return layer_; }
  KyDb::LineWeight currentLineWeight() const { return database().celweight(); }
  // Whether the drawing took all that it was given.
  bool isComplete() const { return isComplete_; }

  // Unless it is shorter than 1e-6.
  void addLineToBlock(Look look, const Segment& line);
  void addArcToBlock(Look look, const Arc& arc);
  // These two have the linetype of the block's reference.
  void addCircleToBlock(Look look, const KyGePoint3d& center, double radius);
  void addPolylineToBlock(Look look, std::span<const PolylineVertex> vertices, bool isClosed);
  void addSolidToBlock(Look look, const Corners& corners);
  void addQuadOutlineToBlock(Look look, const Corners& corners);
  void addPointToBlock(Look look, const KyGePoint3d& position);
  // Around its location, without a width.
  void addMTextToBlock(Look look, const KyGePoint3d& location, double height, const QvStringA& contents,
                       double rotation, KyDbObjectId style);
  void addBlockRefToBlock(Look look, const KyGePoint3d& position, double scale, double rotation,
                          KyDbObjectId block);

 private:
  KyDbObjectId linetype(const char* name) const;
  void add(Look look, KyDbEntity* entity, KyDbObjectId linetype);

  KyDbBlockTableRecord& block_;
  const KyDbObjectId layer_;
  // Not the current one: when a block is built depends on who asks for it.
  const KyDbObjectId byLayer_;
  bool isComplete_ = true;
};

}  // namespace QvDim
