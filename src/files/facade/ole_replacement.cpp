/*
 * Puts raster images in the place of OLE frames for which there are pictures. For each such frame
 * it finds or adds an image definition, adds an image with the frame's position, layer, visibility
 * and draw order to the same block, and only then erases the frame. A step that fails leaves the
 * frame as it was.
 */
#include "files/facade/ole_replacement.h"

#include <vector>

#include "database/objects/image_definition.h"
#include "database/objects/writable.h"
#include "database/tables/block_record.h"
#include "database/tables/live_records.h"
#include "entities/pictures/ole_frame.h"
#include "entities/pictures/raster_image.h"
#include "foundation/base64.h"
#include "foundation/configuration.h"
#include "foundation/file_type.h"
#include "services/undo/undo.h"

namespace {

// All OLE frames of the drawing. Those of the current space come first.
std::vector<KyDbOle2Frame*> framesOf(const KyDbDatabase& database) {
  // Collected before anything changes, since the caller adds images to these same blocks and
  // erases frames while it goes through the list.
  std::vector<KyDbOle2Frame*> frames;
  const auto addFrom = [&frames](const KyDbBlockTableRecord& block) {
    for (const KyDbObjectId entity : block.blockImp()->entityIds()) {
      if (auto* frame = peekAs<KyDbOle2Frame>(entity)) frames.push_back(frame);
    }
  };
  const auto* current = peekLive<KyDbBlockTableRecord>(database.currentSpaceId());
  if (current) addFrom(*current);
  for (const auto& block : QvLiveRecords<KyDbBlockTableRecord>(database.blockTableId())) {
    // The current space was done above; taking it again would list its frames twice and give each
    // a second image.
    if (&block != current) addFrom(block);
  }
  return frames;
}

KyDbObjectId define(const KyDbDatabase& database, const std::string& path) {
  const std::string file = qvNamedFile(utf8ToAnsi(path)), key = QvT::getFileNameFromPath(file, false);
  // The null id tells `replaceOleFrames` to leave the frame alone.
  if (key.empty()) return {};
  auto definition = std::make_unique<KyDbRasterImageDef>();
  definition->setSourceFileName(utf8ToAnsi(file).c_str());
  if (QvInIData::Instance()->ole_base64) {
    definition->setBase64String(QvStringA::fromBytes(readFileAsDataUrlPng(path)));
  }
  return QvImageDefinitions::of(database).findOrAdd(utf8ToAnsi(key), std::move(definition));
}

// Adds an image to the block of the frame, at the same place. False when the block doesn't take it.
bool createOleRasterImage(const KyDbOle2Frame& frame, KyDbObjectId definition) {
  KyRectangle3d at;
  frame.position(at);
  const KyDbObjectPointerBase<KyDbRasterImage> image(new KyDbRasterImage);
  // Takes a corner and the two edges from it. A frame with `lowLeft` (2, 1), `lowRight` (6, 1) and
  // `upLeft` (2, 4) gives the edges (4, 0) and (0, 3).
  image->setOrientation(at.lowLeft, at.lowRight - at.lowLeft, at.upLeft - at.lowLeft);
  image->setImageDefId(definition);
  image->setDisplayOpt(KyDbRasterImage::kShowUnAligned, true);
  image->setDisplayOpt(KyDbRasterImage::kClip, true);
  image->setLayer(frame.layerId());
  image->setVisibility(frame.visibility());
  // Keeps the image at the frame's depth among overlapping entities, rather than on top as the
  // newest one.
  image->entityImp()->SetDrawOrderDouble(frame.entityImp()->DrawOrderDouble());
  const QvWritable<KyDbBlockTableRecord> block(frame.ownerId());
  return block && block->appendAcDbEntity(image.object()) == Kyad::eOk;
}

}  // namespace

void replaceOleFrames(KyDbDatabase& database, const std::map<uint64_t, std::string>& pictures) {
  // Holds until the function returns, so it covers the new definitions and images as well as the
  // erasing.
  const CNoRecordUndoManager unrecorded(database.undoController(), true);
  for (const KyDbOle2Frame* frame : framesOf(database)) {
    const auto picture = pictures.find(frame->objectId().asOldId());
    if (picture == pictures.end() || picture->second.empty()) continue;
    const KyDbObjectId definition = define(database, picture->second);
    if (!definition.isNull() && createOleRasterImage(*frame, definition)) {
      QvWritable<KyDbObject>(frame->objectId())->erase();
    }
  }
}
