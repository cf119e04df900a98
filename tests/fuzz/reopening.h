#pragma once

#include <cstdlib>
#include <string>
#include <string_view>
#include <vector>

#include "dimension/dimensioned_drawing.h"
#include "dimension/layout/block_ownership.h"
#include "entities/blocks/block_reference.h"
#include "files/drawings.h"
#include "files/facade/engine.h"
#include "files/records/index.h"
#include "files/single/drawing_reader.h"
#include "hatch/types.h"
#include "services/selection/selection_set.h"
#include "services/zoom.h"

// How the input of the fuzzer for bodies begins: what its harness says in head and index.
struct FuzzedHead {
  uint8_t formatRevision = 6, entityFileVersion = KyDb::kCurrentEntityFileVersion;
  uint8_t realsAsFloat = 0, pointsAs2d = 0;
  uint32_t indexedLength = 0;
  uint64_t indexedWord = 0;
};
static_assert(sizeof(FuzzedHead) == 16);

inline Kyad::ErrorStatus readAround(std::string_view body, const FuzzedHead& fuzzed, KyDbDatabase& drawing) {
  QvFileHead head;
  head.formatRevision = fuzzed.formatRevision;
  head.entityFileVersion = fuzzed.entityFileVersion;
  head.maxHandle = 300;
  QvFileWriteStreamMemory file;
  file.realsAsFloat = fuzzed.realsAsFloat & 1;
  file.pointsAs2d = fuzzed.pointsAs2d & 1;
  head.write(file);
  file.write(body.data(), static_cast<uint32_t>(body.size()));
  QvFileEnd::write(file, {{.length = fuzzed.indexedLength, .word = fuzzed.indexedWord}});
  QvFileReadStream stream;
  stream.attach(file.bytes());
  return QvFileOpt::readFile(stream, "input", &drawing);
}

// The active document, for the length of one input.
class FuzzedDocument {
 public:
  FuzzedDocument() {
    [[maybe_unused]] static const bool isStarted = initDrawEngine();
    QvCodeHatch::HatchBudget::standard() = {
        {2e4}, {2e5}, {1e4}, {1e6}};  // floods at full size are the bench's
    control_ = createDrawView(1700, 1200);
  }
  ~FuzzedDocument() { removeDrawView(control_); }
  KyDbDatabase& drawing() const { return control_->database(); }

 private:
  QvOcxObject* control_;
};

// Draws all of it, on every layout.
inline void selectAcross() {
  const auto select = [] { KrxDbgSelSet().crossingSelect({0.5, 0.25, 0}, {3, 4, 0}); };
  select();
  KyDbDatabase& drawing = *Qv::kydbCurDwg();
  const KyDbObjectId first = drawing.currentLayoutId();
  const auto* layouts = peekAs<KyDbDictionary>(drawing.layoutDictionaryId());
  if (!layouts) return;
  KyDbLayoutManager manager(&drawing);
  for (KyDbDictionaryIterator each(*layouts); !each.done(); each.next()) {
    if (each.objectId() != first && manager.setCurrentLayoutId(each.objectId(), false) == Kyad::eOk) select();
  }
  manager.setCurrentLayoutId(first, false);
}

// Takes every entity of model space apart, and lets a line cross it.
inline void explodeAndIntersect(const KyDbDatabase& drawing) {
  const KyDbLine line({-5, -3, 0}, {25, 21, 0});
  for (const KyDbEntity* entity : entitiesOf(drawing)) {
    KyDbExtents box;
    QvPointArray points;
    QvNewEntities pieces;
    entity->getGeomExtents(box, false);
    entity->intersectWith(&line, KyDb::kExtendNeither, points);
    entity->intersectWith(&line, KyDb::kExtendOther, points);
    entity->explode(pieces);
    for (void* piece : pieces) delete static_cast<KyDbEntity*>(piece);
  }
}

// Whatever a drawing was read from, once it is saved it can be opened.
inline void saveAndReopen(KyDbDatabase& drawing) {
  const QvDim::ReadyForSaving dimensions(drawing);
  const std::string body = bodyOf(drawing, QvFileWords::kSlots);
  KyDbDatabase reopened;
  if (!body.empty() && readAround(body, {}, reopened) != Kyad::eOk) std::abort();
}

// What scripts do with a drawing that they have opened. What it was inserted into outlives it.
inline void useUp(KyDbDatabase& drawing) {
  Qv::GetKyDbDatabaseBound(&drawing);
  explodeAndIntersect(drawing);
  rebuildDimensions(drawing);
  saveAndReopen(drawing);
  KyDbDatabase other;
  KyDbObjectId block;
  if (other.insert(block, "part", &drawing) != Kyad::eOk) return;
  drawing.ReInit();
  const KyDbObjectPointer<KyDbBlockReference> reference(
      addEntity(other, new KyDbBlockReference({1, 2, 0}, block)), KyDb::kForWrite);
  reference->setScaleFactors({-2, 2, 1});
  reference->createAttribute();
  explodeAndIntersect(other);
  KyArray<KyDbObjectId> pieces;
  reference->addExplode(pieces);
  saveAndReopen(other);
}
