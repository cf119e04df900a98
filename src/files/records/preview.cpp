#include "files/records/preview.h"

#include "database/drawing/database.h"
#include "database/tables/linetype_record.h"
#include "foundation/allowance.h"
#include "foundation/log.h"

namespace {

using Piece = std::unique_ptr<KyDbEntity>;

class PreviewMaker {
 public:
  explicit PreviewMaker(const KyDbEntity& entity)
      : zeroLayer_(entity.database() ? entity.database()->zeroLayerId() : KyDbObjectId()) {}

  // A class may explode into itself without end, so pieces beyond a depth are left out.
  void takeApart(const KyDbEntity& whole, int depth = 0) {
    constexpr int kDeepest = 16;
    if (depth > kDeepest || !explosions_.spend()) return;
    for (Piece& piece : piecesOf(whole)) {
      if (!piece || pieces.size() == kMost) continue;
      passLookOn(whole, *piece);
      const KyRxClass* itsClass = piece->isA();
      if (itsClass && itsClass->IsSystemEntity()) {
        pieces.push_back(std::move(piece));
      } else {
        takeApart(*piece, depth + 1);
      }
    }
  }

  std::vector<Piece> pieces;

 private:
  static constexpr size_t kMost = UINT16_MAX;  // files have 16 bits for the number

  // The picture is the least part of a drawing: a module that fails here must not keep it from being saved.
  // It isn't asked again.
  std::vector<Piece> piecesOf(const KyDbEntity& whole) {
    QvNewEntities exploded;
    try {
      whole.explode(exploded);
    } catch (...) {
      Qv::writeCaughtException("An entity can't be shown without its module");
      explosions_ = {0};
    }
    std::vector<Piece> pieces;
    for (void* piece : exploded) pieces.emplace_back(static_cast<KyDbEntity*>(piece));
    return pieces;
  }

  // Gives a piece what it has not of its own. As in a block, the layer 0 stands for that of the whole.
  void passLookOn(const KyDbEntity& whole, KyDbEntity& piece) const {
    const bool hasLayer = !piece.layerId().isNull() && piece.layerId() != zeroLayer_;
    const KyCmColor color = piece.color();
    const bool hasColor =
        color.colorMethod() != KyCmColor::kNotSet && !color.isByBlock() && (hasLayer || !color.isByLayer());
    const KyDb::LineWeight weight = piece.lineWeight();
    if (!hasLayer) piece.setLayer(whole.layerId());
    if (!hasColor) piece.setColor(whole.color());
    if (!hasLinetype(piece) && !whole.linetypeId().isNull()) piece.setLinetype(whole.linetypeId());
    if (piece.linetypeScale() == 1) piece.setLinetypeScale(whole.linetypeScale());
    if (weight == KyDb::kDefaultWeight || weight == KyDb::kWeightByBlock)
      piece.setLineWeight(whole.lineWeight());
    if (whole.visibility() == KyDb::kInvisible) piece.setVisibility(KyDb::kInvisible);
  }

  static bool hasLinetype(const KyDbEntity& piece) {
    const auto* linetype = peekAs<KyDbLinetypeTableRecord>(piece.linetypeId());
    return linetype && linetype->getLinetypeTableRecordImp()->kind != KyDbLinetypeTableRecordImp::kByBlock;
  }

  const KyDbObjectId zeroLayer_;
  QvAllowance explosions_{kMost};
};

}  // namespace

std::vector<Piece> previewOf(const KyDbEntity& entity) {
  PreviewMaker maker(entity);
  maker.takeApart(entity);
  return std::move(maker.pieces);
}
