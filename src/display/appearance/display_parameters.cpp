/*
 * Helpers that resolve how an entity is shown: the references around it, the layer colour it
 * points at, its lineweight bucket and the copying of its properties.
 */
#include "display/appearance/display_parameters.h"

#include <algorithm>

#include "database/tables/layer_record.h"

std::vector<KyDbObjectId> QvSubEntityPath::ids() const {
  std::vector<KyDbObjectId> all;
  for (const QvSubEntityPath* path = this; path; path = path->outer.get()) all.push_back(path->innermost);
  return all;
}

const uint32_t* displayColorOf(const QvLayerDisplay& layer) {
  // The colour is read as one word over the layer's four bytes, so blue must come first and alpha
  // last.
  static_assert(offsetof(QvLayerDisplay, blue) == 0 && offsetof(QvLayerDisplay, alpha) == 3);
  return reinterpret_cast<const uint32_t*>(&layer);
}

const int32_t kLayerAlwaysOn = 1;

uint8_t lineWeightIndexOf(int32_t lineWeight) {
  // Built at compile time; weights not listed keep 0. Thus 25 gives 7, and 27 gives 0.
  static constexpr auto kIndices = [] {
    std::array<uint8_t, 212> indices{};
    uint8_t index = 0;
    for (const int weight :
         {0, 5, 9, 13, 15, 18, 20, 25, 30, 35, 40, 50, 53, 60, 70, 80, 90, 100, 106, 120, 140, 158, 200, 211})
      indices[weight] = index++;
    return indices;
  }();
  // Negative weights land in bucket 0, and those above 211 in the last, 23.
  return kIndices[std::clamp(lineWeight, 0, 211)];
}

Qv::stuLineGraphProperty& Qv::stuLineGraphProperty::operator=(const stuLineGraphProperty& other) {
  color = other.color;
  lineWeight = other.lineWeight;
  layerId = other.layerId;
  colorFollowsLayer = other.colorFollowsLayer;
  lineWeightFollowsLayer = other.lineWeightFollowsLayer;
  // Copying the pointer as it is would tie the copy to the other record's field, even after that
  // record is gone.
  colorSource = other.colorSource == &other.color ? &color : other.colorSource;
  lineWeightSource = other.lineWeightSource == &other.lineWeight ? &lineWeight : other.lineWeightSource;
  layerOn = other.layerOn;
  isVisible = other.isVisible;
  return *this;
}
