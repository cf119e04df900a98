#include "database/drawing/guards.h"
#include "database/objects/writable.h"
#include "dimension/kinds/dimension.h"
#include "dimension/kinds/radial.h"
#include "dimension/layout/block_builder.h"
#include "dimension/layout/block_ownership.h"
#include "foundation/log.h"
#include "services/undo/undo.h"

// When a dimension's block is filled. `updateForLook` does it because someone draws, measures or explodes the
// dimension. Such a block is provisional: the dimension learns nothing from the layout, and `stylesSeen`
// notes up to which edit of a style the block is right. `updateDimBlock` fills the block for good, for a save
// or because somebody asks for it. Then the dimension takes over what the layout has settled, and the block
// stays until the dimension changes, whatever happens to the styles.

namespace {

bool hasLiveBlockIn(const KyDbDimensionImp& dimension, const KyDbDatabase* database) {
  const auto* block = peekLive<KyDbBlockTableRecord>(dimension.dimBlockId.id());
  return block && (!database || block->database() == database);
}

// The dimension's own block if it stands in the drawing, else a new one. Null while that block, or the table
// for a new one, is open for write.
KyDbBlockTableRecord* takeBlock(KyDbDimensionImp& dimension, KyDbDatabase& database) {
  KyDbBlockTableRecord* block = QvDim::ownedBlock(dimension);
  if (block && block->database() == &database) {
    if (block->isWriteEnabled()) return nullptr;
    if (const auto isRefilled = std::exchange(dimension.isRefilled, nullptr)) *isRefilled = true;
    return block;
  }
  const CDisableAssertWrite unchecked;
  block = QvDim::addBlock(database);
  if (!block) return nullptr;
  dimension.isRefilled.reset();
  dimension.dimBlockId = QvKeptId(block->objectId());
  QvDim::claimBlock(dimension);
  return block;
}

void logUnusable(const KyDbDimensionImp& dimension) {
  const std::string name =
      dimension.handle().isNull() ? "in no drawing" : dimension.handle().getString().bytes();
  Qv::writeLog("The dimension " + name + " has a point, an angle or a variable that is no usable number",
               Qv::kLogError);
}

}  // namespace

bool KyDbDimensionImp::isOutdated(const KyDbDatabase* database) const {
  const bool hasSeenStyles =
      !stylesSeen || (database && *stylesSeen == database->GetInteriorData()->styleEdits());
  return isPending || !hasSeenStyles || (isRefilled && *isRefilled) || (database && privateDatabase) ||
         (hasLayout() && !hasLiveBlockIn(*this, database));
}

bool KyDbDimensionImp::needsBlock(const KyDbDatabase* database) const {
  return stylesSeen || isOutdated(database);
}

void KyDbDimensionImp::updateForLook(KyDbDatabase* database, KyDbDimension& dimension) {
  if (!hasLayout() || QvDim::isSeenUnfinished(dimBlockId.id())) return;
  if (isOutdated(database)) fillBlock(database, dimension, true);
}

Kyad::ErrorStatus KyDbDimensionImp::updateDimBlock(KyDbDatabase* database, KyDbDimension* dimension,
                                                   bool forceUpdate) {
  if (!forceUpdate && !needsBlock(database)) return Kyad::eOk;
  if (database && dimensionStyle.id().isNull()) dimensionStyle = QvKeptId(database->dimstyle());
  const bool isMade = hasLayout() ? !forceUpdate && database && !isOutdated(database) && !hasNewChordPoint
                                  : hasLiveBlockIn(*this, database);
  if (isMade) {
    dimension->SetUpDimBlock(false);
    return Kyad::eOk;
  }
  return fillBlock(database, *dimension, false);
}

Kyad::ErrorStatus KyDbDimensionImp::fillBlock(KyDbDatabase* database, KyDbDimension& dimension,
                                              bool isForLook, QvDim::StyleInUse style) {
  if (QvDim::isBeingFilled(dimBlockId.id())) return Kyad::eUnsupported;
  if (!database && !privateDatabase) privateDatabase = std::make_unique<KyDbDatabase>();
  KyDbDatabase& drawing = database ? *database : *privateDatabase;
  const CNoRecordUndoManager unrecorded(drawing.undoController());
  const CDisableCloseOption unannounced;
  KyDbBlockTableRecord* block = takeBlock(*this, drawing);
  if (!block) return Kyad::eUnsupported;

  const QvDim::Filling filling(*block, dimension);
  if (database) privateDatabase.reset();
  isPending = false;
  stylesSeen.reset();
  if (isForLook) stylesSeen = drawing.GetInteriorData()->styleEdits();
  dimBlockPosition = {};
  // The picture is made in the drawing's coordinates. The plane of a dimension that is seen from below would
  // mirror it, and this scale takes that back.
  dimBlockScale = normal().z < 0 ? KyGeScale3d(-1, 1, -1) : KyGeScale3d();
  dimBlockRotation = 0;
  // Blocks that hold the dimension keep their boxes, and have to measure anew.
  drawing.GetInteriorData()->noteEdit(objectId());
  // Collaborators get the new block. With the dimension they learn whose it is.
  if (ChangeShare& share = drawing.GetInteriorData()->share(); share.enabled()) share.edited(objectId());
  if (!hasLayout()) return Kyad::eOk;

  const CDisableAssertWrite unchecked;
  if (style.id.isNull()) style.id = dimensionStyle.id().isNull() ? drawing.dimstyle() : dimensionStyle.id();
  QvDim::MakeDimensions maker(dimension, style, *block);
  const Kyad::ErrorStatus status = maker.makeDimensionBlock(!isForLook);
  const auto* radial = KyDbRadialDimension::cast(&dimension);
  hasNewChordPoint = radial && maker.data.point3.distanceTo(radial->chordPoint()) > 0;
  if (status != Kyad::eOk) logUnusable(*this);
  return status;
}
