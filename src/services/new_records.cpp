/*
 * Puts layers, blocks, image definitions and images into a drawing. For all but images it first
 * looks for what is there under the same name. The functions that take a name settle the drawing
 * with `orWorking()` and refuse an empty name, so their later steps can rely on both. New objects
 * get their properties before they are added, and their ids are asked for afterwards.
 * `drawImage()` builds on `addImageDefine()` and adds to the current space.
 */
#include "services/new_records.h"

#include <algorithm>
#include <cmath>

#include "database/drawing/drawing_copy.h"
#include "database/objects/dictionary_entry.h"
#include "database/objects/image_definition.h"
#include "database/tables/layer_record.h"
#include "database/tables/object_names.h"
#include "entities/pictures/raster_image.h"
#include "foundation/file_type.h"
#include "services/current_space.h"

namespace {

KyDbDatabase* orWorking(KyDbDatabase* database) { return database ? database : Qv::kydbCurDwg(); }

// A null and an empty `name` both mean that the path gives the name.
QvStringA nameOrStem(const char* name, const QvStringA& path) {
  return name && *name ? name : utf8ToAnsi(QvT::getFileNameFromPath(qvNamedFile(path), false));
}

}  // namespace

KyDbObjectId KrxDbgUtils::addLayer(const QvStringA& name, KyDbObjectId linetype, const KyCmColor* color,
                                   KyDbDatabase* database) {
  database = orWorking(database);
  if (!database || name.empty()) return {};
  const KyDbObjectId found = getSymbolTableRecordId(database->layerTableId(), name);
  if (!found.isNull()) return found;
  const KyDbObjectPointerBase<KyDbLayerTableRecord> layer(new KyDbLayerTableRecord);
  layer->setName(name);
  if (color) layer->setColor(*color);
  if (!linetype.isNull()) layer->setLinetypeObjectId(linetype);
  const KyDbSymbolTablePointer<KyDbLayerTable> table(database, KyDb::kForWrite);
  // If the table can't be opened, the layer stays outside the drawing and the id answered below is
  // null.
  if (table) table->add(layer.object());
  return layer->objectId();
}

KyDbObjectId KrxDbgUtils::addBlockRecord(const QvStringA& path, const char* name, KyDbDatabase* database,
                                         const char* password, int32_t content) {
  constexpr int32_t kModeOfBlocks = 32;
  database = orWorking(database);
  const QvStringA blockName = nameOrStem(name, path);
  if (!database || blockName.empty()) return {};
  KyDbObjectId block = getSymbolTableRecordId(database->blockTableId(), blockName);
  // A block that takes no content is answered before the file is touched. Otherwise `block` goes
  // on as the lookup left it, null for a new name, and after a failed read just that is answered.
  if (!qvTakesContent(block)) return block;

  const std::string file = ansiToUtf8(path);
  const Qv::FileType type = QvT::GetFileType(file);
  const bool isForModule = type == Qv::FileType::dwg || type == Qv::FileType::dxf;
  KyDbDatabase source;
  const Kyad::ErrorStatus status = isForModule
                                       ? source.readDwgFile(file, kModeOfBlocks, false, password, content)
                                       : source.readFile(file, content);
  if (status == Kyad::eOk && !file.empty()) database->insert(block, blockName.c_str(), &source);
  return block;
}

KyDbObjectId KrxDbgUtils::getImageDict(KyDbDatabase* database, bool create) {
  database = orWorking(database);
  return database ? qvImageDictionary(*database, create) : KyDbObjectId();
}

KyDbObjectId KrxDbgUtils::addImageDefine(const QvStringA& path, const char* name, KyDbDatabase* database) {
  database = orWorking(database);
  const QvStringA key = nameOrStem(name, path);
  if (!database || key.empty()) return {};
  auto definition = std::make_unique<KyDbRasterImageDef>();
  definition->setSourceFileName(path.c_str());
  if (!name || !*name) return QvImageDefinitions::of(*database).findOrAdd(key, std::move(definition));

  const KyDbObjectId dictionary = qvImageDictionary(*database, true), found = qvFindEntry(dictionary, key);
  if (found.isNull()) return qvAddEntry(dictionary, key, std::move(definition));
  // An entry of another kind under this key gives null. When a definition is found, the one made
  // above is dropped with its `unique_ptr`, so the path of the old one stays.
  return peekAs<KyDbRasterImageDef>(found) ? qvRevive(found) : KyDbObjectId();
}

KyDbObjectId KrxDbgUtils::drawImage(const char* path, const KyGePoint3d& corner, const KyGePoint3d& opposite,
                                    double angle) {
  const KyDbObjectId definition = addImageDefine(path);
  if (definition.isNull()) return {};
  const KyGeMatrix3d turn = KyGeMatrix3d::rotation(angle, KyGeVector3d::kZAxis);
  const KyDbObjectPointerBase<KyDbRasterImage> image(new KyDbRasterImage);
  // The sides are turned but the origin isn't, which is why the image turns about its lower left
  // corner. Corners (5, 1) and (2, 3) give the origin (2, 1), a width of 3 and a height of 2.
  // After a quarter turn the sides are (0, 3) and (-2, 0). The heights of the corners are dropped.
  image->setOrientation({std::min(corner.x, opposite.x), std::min(corner.y, opposite.y), 0},
                        turn * KyGeVector3d(std::abs(opposite.x - corner.x), 0, 0),
                        turn * KyGeVector3d(0, std::abs(opposite.y - corner.y), 0));
  image->setImageDefId(definition);
  addToCurrentSpace(image.object());
  return image->objectId();
}
