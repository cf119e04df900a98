#pragma once

#include <functional>
#include <memory>

#include "database/tables/live_entities.h"
#include "display/shapes/clip_filter.h"
#include "entities/blocks/block_reference.h"

// Makes the pieces of one reference: copies of what its block holds, in no drawing, carried to where the
// reference shows them and in the colour that they have there. Attributes become plain texts. Exploding a
// reference hands these pieces out; `block_crossings.cpp` uses the same walk over the block to find where a
// reference meets other entities.
class KyDbBlockReference::Pieces {
 public:
  using Piece = std::unique_ptr<KyDbEntity>;
  using Wanted = std::function<bool(const KyDbEntity& source)>;
  // The source is null for the text of an attribute. False ends the walk.
  using Take = std::function<bool(Piece piece, const KyDbEntity* source)>;

  // With `applyClip`, `walk` leaves out what the clip hides.
  explicit Pieces(const KyDbBlockReference& reference, bool applyClip = false);

  static bool isCurveOrReference(const KyDbEntity& entity);

  // Visits the entities of a reference's block that become pieces, until `visit` answers false. What the clip
  // hides, which may be null, is left out. The placement leads from the block to the coordinates of the clip.
  static void eachShown(const KyDbBlockReference& reference, const KyGeMatrix3d& placement,
                        const QvFilter* clip, const Wanted& isWanted, const Wanted& visit);
  // Makes the pieces one by one.
  void walk(const Wanted& isWanted, bool withAttributes, const Take& take) const;

  // Carries a copy of an entity of the block into the world. Null when it can't go there.
  Piece place(Piece copy) const;

 private:
  static bool becomesPiece(const KyDbEntity& source);
  // Gives the reference's colour to a piece that left its own to the block, and to the parts that show it.
  void passColorOn(KyDbEntity& piece) const;

  const KyDbBlockReference& reference_;
  const QvBlockWalk stays_{reference_};  // keeps the reference, whatever code the copying calls
  const KyGeMatrix3d transform_;
  const std::unique_ptr<QvFilter> clip_;
};
