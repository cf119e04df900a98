#pragma once

#include <functional>
#include <memory>

#include "database/tables/live_entities.h"
#include "display/shapes/clip_filter.h"
#include "entities/blocks/block_reference.h"

// Makes the pieces of one reference: copies of what its block holds, carried to where the reference shows
// them.
class KyDbBlockReference::Pieces {
 public:
  using Piece = std::unique_ptr<KyDbEntity>;
  using Wanted = std::function<bool(const KyDbEntity& source)>;
  // The source is null for the text of an attribute. False ends the walk.
  using Take = std::function<bool(Piece piece, const KyDbEntity* source)>;

  // With `applyClip`, `walk` leaves out what the clip hides.
  explicit Pieces(const KyDbBlockReference& reference, bool applyClip = false);

  static bool isCurveOrReference(const KyDbEntity& entity);

  // What of a reference's block shows in pieces, until `visit` answers false. The placement leads from the
  // block to where the clip is, which may be null.
  static void eachShown(const KyDbBlockReference& reference, const KyGeMatrix3d& placement,
                        const QvFilter* clip, const Wanted& isWanted, const Wanted& visit);
  void walk(const Wanted& isWanted, bool withAttributes, const Take& take) const;

  // Carries a copy of an entity of the block into the world. Null when it can't go there.
  Piece place(Piece copy, const KyDbEntity& source) const;

 private:
  static bool becomesPiece(const KyDbEntity& source);
  bool takesColorOfReference(const KyDbEntity& source) const;

  const KyDbBlockReference& reference_;
  const QvBlockWalk stays_{reference_};  // whatever the class of a copy does
  const KyGeMatrix3d transform_;
  const std::unique_ptr<QvFilter> clip_;
};
