/*
 * Shows the geometry of blocks once for each instance in sight. `DrawInstanceSpaces` leads a
 * frame: the query empties the draw sets of all spaces and sorts the instances it finds into them,
 * by whether their layer is on and by size. Then a space that has instances and geometry refills
 * its draw lists if they are dirty, and its two sets turn their instances into records, upload
 * these and draw the block's pools with them. The query has to come first, as the sets keep
 * pointers from the frame before until it resets them.
 */
#include "view/instances/instance_drawing.h"

#include "view/document.h"
#include "view/instances/block_spaces.h"

using namespace QvVBO;
using DrawSet = QvBlockInstanceDrawSet;
using Instance = QvDisplayBlockReocrdInstance;

namespace {

// Packs as `instanceColourWord` does: red 255, green 128, blue 0 and alpha 255 give 0xFF0080FF.
uint32_t colorWordOf(const QvLayerDisplay& layer) {
  return layer.red | layer.green << 8 | layer.blue << 16 | uint32_t{layer.alpha} << 24;
}

// Black on black, and white on white, become the other.
std::array<float, 4> shownColor(uint32_t word, uint32_t backgroundMode) {
  // The alpha is left out of the comparison, so a black of any opacity is replaced, and by an
  // opaque colour.
  const uint32_t rgb = word & 0xFFFFFF;
  if (backgroundMode == Frame::kDark && rgb == 0) word = 0xFFFFFFFF;
  if (backgroundMode == Frame::kLight && rgb == 0xFFFFFF) word = 0xFF000000;
  const auto share = [word](int byte) { return static_cast<float>(word >> 8 * byte & 0xFF) / 255; };
  return {share(0), share(1), share(2), share(3)};
}

// Counts distinct clips, since the map has one group for each: 200 stay as they are, and with 201
// all records move to the unclipped ones.
void limitClips(DrawSet::Buffers& buffers) {
  constexpr size_t kMostClips = 200;
  if (buffers.clipped.size() <= kMostClips) return;
  std::vector<QvInstanceRecord>& all = buffers.unclipped.records;
  for (const auto& [clip, group] : buffers.clipped)
    all.insert(all.end(), group.records.begin(), group.records.end());
  buffers.clipped.clear();
}

template <class Visit>
void eachBuffer(DrawSet::Buffers& buffers, Visit visit) {
  visit(buffers.unclipped);
  for (auto& [clip, group] : buffers.clipped) visit(group);
}

}  // namespace

void DrawSet::Reset() {
  visible.clear();
  small.clear();
  visibleRecords = smallRecords = virtualRecords = {};
}

// Has to run before `PackSmall`: it empties `virtualRecords`, and `PackSmall` then only adds to
// them.
void DrawSet::PackVisible(const QvViewData& view, uint32_t backgroundMode) {
  virtualRecords = {};
  pack(visible, visibleRecords, view, backgroundMode);
}

void DrawSet::PackSmall(const QvViewData& view, uint32_t backgroundMode) {
  pack(small, smallRecords, view, backgroundMode);
}

void DrawSet::pack(const Instances& instances, Buffers& buffers, const QvViewData& view,
                   uint32_t backgroundMode) {
  buffers = {};
  const KyGeMatrix3d toSmall = view.getDocToSmallCoordinates();
  for (const Instance* instance : instances)
    AddInstanceRecord(toSmall, *instance, instance->isVirtual ? virtualRecords : buffers, backgroundMode);
  limitClips(buffers);
  limitClips(virtualRecords);
}

// Read the matrix product from the right: from the block's small coordinates to the block's own,
// by the instance into the drawing, and on to the small coordinates of the view. It becomes float
// only at the end, so that large offsets can cancel out before digits are lost. `layer` must not
// be null, nor `inheritedLayer` where the colour is "by layer".
void DrawSet::AddInstanceRecord(const KyGeMatrix3d& toSmall, const Instance& instance, Buffers& buffers,
                                uint32_t backgroundMode) const {
  const uint32_t color = instance.colorWord == kInstanceColourByLayer ? colorWordOf(*instance.inheritedLayer)
                                                                      : instance.colorWord;
  QvInstanceBuffer& buffer = instance.clip ? buffers.clipped[instance.clip] : buffers.unclipped;
  buffer.clip = instance.clip;
  buffer.records.push_back({shownColor(color, backgroundMode),
                            shownColor(colorWordOf(*instance.layer), backgroundMode),
                            matrixToFloat(kgeMatrixProduct3d(
                                toSmall, kgeMatrixProduct3d(instance.transform, space_.smallToDocument))),
                            instance.depth});
}

void DrawSet::Draw(QvInstanceRenderer& renderer, const QvViewData& view, uint32_t backgroundMode,
                   KyDbObjectId layerZero) {
  PackVisible(view, backgroundMode);
  PackSmall(view, backgroundMode);
  const std::array all{&visibleRecords, &smallRecords, &virtualRecords};
  for (Buffers* buffers : all) {
    eachBuffer(*buffers, [&](QvInstanceBuffer& buffer) {
      // The handle stays 0 for an empty buffer, or when the renderer takes no records, and such a
      // buffer is passed over below.
      if (!buffer.records.empty()) buffer.handle = renderer.upload(buffer.records);
    });
  }
  if (!space_.display) return;
  for (const auto& pools : space_.display->index.pools().sets()) {
    // In this set the layers of the references are off, and what lies on layer "0" in the block
    // goes with them. Pools have the id of their layer as key.
    if (mode_ == kOffLayer && pools->GetKey() == static_cast<uint64_t>(layerZero.asOldId())) continue;
    for (Buffers* buffers : all) {
      // Highlighted instances get the normal pass even when they are small, as they are no longer
      // in `smallRecords`.
      const Pass pass = buffers == &smallRecords ? kOneIndexPass : kNormalPass;
      eachBuffer(*buffers, [&](const QvInstanceBuffer& buffer) {
        if (buffer.handle) renderer.drawInstances(*pools, pass, buffer, buffers == &virtualRecords);
      });
    }
  }
}

void QvDisplayBlockReocrdInstanceSearchSpace::QueryVisibleInstances(const KyGePoint3d& min,
                                                                    const KyGePoint3d& max,
                                                                    const QvViewData& view,
                                                                    QvDisplayBlockReocrdSpaces& spaces) {
  constexpr double kSmallPixels = 6;
  constexpr size_t kSmallOnesInFull = 100;
  // Spaces without a hit are reset too, or they would show the instances of the last frame again.
  for (auto& [id, space] : spaces.spaces()) {
    space.onLayer.Reset();
    space.offLayer.Reset();
  }
  SpaceData::Units units, none;
  QvDisplay::GetDisplayDataAndVirtual(min, max, units, none, display.get());
  size_t smallOnes = 0;
  for (const QvGraphUnit* unit : units) {
    const auto* instance = static_cast<const Instance*>(unit->data);
    if (!instance) continue;
    // The count goes up only for instances below six pixels, over all blocks together. Of 150
    // such, the first 100 are still drawn in full and the other 50 go to `small`.
    const bool isSmall = instance->size < view.VlongToDlong(kSmallPixels) && ++smallOnes > kSmallOnesInFull;
    DrawSet& set = instance->layer->isOn ? instance->space->onLayer : instance->space->offLayer;
    (isSmall ? set.small : set.visible).push_back(instance);
  }
}

void QvDisplayBlockReocrdSpace::RebuildBuffers(const int32_t* layerZeroOn) {
  areBuffersDirty = false;
  if (!display) return;
  SpaceData& index = display->index;
  index.writePendingVertices();
  index.ReleasePoolsMemory(false);
  SpaceData::Units units;
  index.GetAllDrawnUnits(units);
  for (const QvGraphUnit* unit : units) {
    // Compares the addresses of the flags, not their values. A hidden unit on layer "0" is kept,
    // because the draw sets decide about that layer for each instance; units hidden for another
    // reason, or with a clip of their own, stay out.
    if (unit->clip || (unit->isHidden() && unit->layerOn != layerZeroOn)) continue;
    // A unit goes into the lists of both passes, since one frame can show the block in full and
    // small.
    updateGraphUnitDrawLists(*unit, false, kNormalPass, 0);
    updateGraphUnitDrawLists(*unit, false, kOneIndexPass, 0);
  }
  index.SetPoolsDrawState(false, true);
}

void QvDisplayBlockReocrdSpaces::SetBuffersDirty(bool isDirty) {
  if (!isReady_) return;
  for (auto& [id, space] : spaces_) space.areBuffersDirty = isDirty;
}

void QvDisplayBlockReocrdSpaces::ReleaseInstanceBuffers() {
  if (!isReady_) return;
  for (auto& [id, space] : spaces_) {
    if (!space.hasGeometry) continue;
    space.display->index.ClearPools();
    // The pools are empty now, so the next frame that shows the block has to fill them again.
    space.areBuffersDirty = true;
  }
  for (const auto& clip : clips_) clip->ClearPoints();
}

void QvDisplayBlockReocrdSpaces::DrawInstanceSpaces(QvInstanceRenderer& renderer, const QvViewData& view,
                                                    const uint32_t& backgroundMode) {
  if (!isReady_) return;
  KyGePoint3d min, max;
  view.GetVisibleDocOrthRect(min.x, min.y, max.x, max.y, true);
  search_.QueryVisibleInstances(min, max, view, *this);
  const KyDbObjectId layerZero = document_.DataBase()->zeroLayerId();
  const auto* layer = peekAs<KyDbLayerTableRecord>(layerZero);
  const int32_t* layerZeroOn = layer ? &layer->getLayerTableRecordImp()->displayColorData()->isOn : nullptr;
  for (auto& [id, space] : spaces_) {
    // A space that is passed over here keeps its dirty mark until a frame needs it.
    if (space.instances.empty() || !space.hasGeometry) continue;
    if (space.areBuffersDirty) space.RebuildBuffers(layerZeroOn);
    space.onLayer.Draw(renderer, view, backgroundMode, layerZero);
    space.offLayer.Draw(renderer, view, backgroundMode, layerZero);
  }
}
