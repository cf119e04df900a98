#pragma once

#include <cstdint>
#include <deque>
#include <vector>

#include "database/ids/object_id.h"
#include "display/appearance/clip_record.h"
#include "foundation/drawing_text.h"

struct QvLayerDisplay;

// The block references that something is drawn in. Paths share their outer parts.
struct QvSubEntityPath final : QvCounted {
  QvSubEntityPath(KyDbObjectId id, QvShared<QvSubEntityPath> outer)
      : innermost(id), outermost(outer ? outer->outermost : id), outer(std::move(outer)) {}
  // Innermost first.
  std::vector<KyDbObjectId> ids() const;

  const KyDbObjectId innermost, outermost;
  const QvShared<QvSubEntityPath> outer;
};

// Units point at these words of a layer, so that its changes show without drawing anew. Colours are
// 0xAARRGGBB.
const uint32_t* displayColorOf(const QvLayerDisplay& layer);
// The on flag where no layer is known.
extern const int32_t kLayerAlwaysOn;

// The bucket of a lineweight in hundredths of a millimetre. Each of the 24 standard ones has its own; any
// other below 211 has bucket 0.
uint8_t lineWeightIndexOf(int32_t lineWeight);

namespace Qv {

// Colour, lineweight and visibility of what is drawn, and the words where each is read.
struct stuLineGraphProperty {
  stuLineGraphProperty() = default;
  // A source that points at a field of the other record points at the copy's own field afterwards.
  stuLineGraphProperty(const stuLineGraphProperty& other) { *this = other; }
  stuLineGraphProperty& operator=(const stuLineGraphProperty& other);

  uint32_t color = 0;
  int32_t lineWeight = 0;
  KyDbObjectId layerId;
  bool colorFollowsLayer = false, lineWeightFollowsLayer = false;
  const uint32_t* colorSource = &color;
  const int32_t* lineWeightSource = &lineWeight;
  const int32_t* layerOn = &kLayerAlwaysOn;
  bool isVisible = true;
};

}  // namespace Qv

// One step of a linetype with texts or shapes. Lengths are those of the drawing.
struct LinetypePatternElement {
  enum Kind : uint32_t { kPlain = 0, kSpacer = 1, kText = 2, kShape = 3 };
  static constexpr uint32_t kSpacerShapeNumber = 0xFFFFFFFF;

  Kind kind = kPlain;
  double length = 0;  // negative for a gap
  QvStringA text;
  uint32_t shapeNumber = 0;
  uint64_t font = 0, bigFont = 0;  // of display/appearance/linetype_glyphs.h; 0 for the default ones
  double scale = 1;
  bool isRelative = false;  // the rotation counts from the line's direction
  double rotation = 0;
  KyGeVector2d offset;  // along the line, and to its left

  bool isEmbedded() const { return kind == kText || kind == kShape; }
};

// What an entity may fill in the depth of a display: from `order` up to the next one, which is `room` above.
struct QvDepths {
  double order = 0, room = 1;

  // A part that is given in fractions of the whole.
  QvDepths within(const QvDepths& part) const { return {order + room * part.order, room * part.room}; }
  // One of several equal parts, of which the first is the lowest.
  QvDepths part(size_t index, size_t count) const {
    const double share = 1 / static_cast<double>(count);
    return within({share * static_cast<double>(index), share});
  }
};

// How the next primitive is to be shown: what the traits have resolved.
struct CDisplayParam {
  enum ColorType : uint8_t {
    kInsertingLayerColor = 0,  // in a block that is drawn once: that of the layer of each instance
    kReferenceColor = 1,       // in a block that is drawn once: that of each instance
    kLayerColor = 2,
    kExplicitColor = 3,
  };

  bool hasPattern() const { return !dashes.empty() || !elements.empty(); }

  double drawOrder = 0;
  Qv::stuLineGraphProperty* record = nullptr;  // the one in force; null until the first resolution
  Qv::stuLineGraphProperty ownRecord;          // what a copy can still rely on later

  // The linetype's pattern: `elements` when it has texts or shapes, else `dashes`. Gaps are negative.
  std::vector<double> dashes;
  std::vector<LinetypePatternElement> elements;
  double longestGap = 0, shapeGap = 0;
  bool hasTinyDashes = false;

  std::deque<KyDbObjectId> subEntityIds;  // the references being drawn, outermost first
  QvShared<QvSubEntityPath> subEntityPath;
  QvShared<QvClipPoints> clip;

  KyDbObjectId colorLayerId;
  const uint32_t* colorLayerColor = nullptr;
  ColorType colorType = kInsertingLayerColor;
  uint8_t lineWeightIndex = 0;
  bool isVirtual = false;

  // The layer of the outermost entity, which decides for what lies on layer "0" inside it.
  const int32_t* topLayerOn = nullptr;
  const uint32_t* topLayerColor = nullptr;
  bool isTopVisible = true;
  KyDbObjectId topLayerId, topLinetypeId;
  double room = 1;  // how far above its draw order an entity may reach
  QvDepths depths() const { return {drawOrder, room}; }
};
