#pragma once

#include <array>
#include <optional>

#include "dimension/layout/arrowheads.h"
#include "dimension/layout/block_entities.h"
#include "dimension/layout/draw_data.h"
#include "dimension/text/dimension_text.h"
#include "dimension/text/text_box.h"

namespace QvDim {

// One filling of a dimension's block. The layouts read from it, and put their pieces into the block through
// it, which gives each the look that the variables ask for.
class MakeDimensions {
 public:
  // `style` stands in for the dimension's own.
  MakeDimensions(KyDbDimension& dimension, KyDbObjectId style, KyDbBlockTableRecord& block);

  // eInvalidInput, and nothing added, when a point, an angle or a variable is no usable number. With
  // `teaches` a dimension in no drawing learns what the layout has settled; one in a drawing only its chord
  // point.
  Kyad::ErrorStatus makeDimensionBlock(bool teaches);

  const EffectiveVariables variables;
  DimDrawData data;

  // Settles the text that `addText` adds.
  TextSize makeText(double measurement, Measured what);

  void addDimensionLine(const Segment& line) { block_.addLineToBlock(dimensionLook_, line); }
  void addDimensionArc(const Arc& arc) { block_.addArcToBlock(dimensionLook_, arc); }
  void addExtensionLine(const Segment& line) { block_.addLineToBlock(extensionLook_, line); }
  void addDefinitionPoint(const KyGePoint3d& point);
  // The first or the second one, 0 or 1. `direction` is that in which its tip points.
  void addArrowhead(int end, const KyGePoint3d& tip, double direction);
  // Around `data.textPosition`.
  void addText(double angle);
  // Only a negative gap asks for one.
  void addTextFrame(double angle);

 private:
  bool readDimensionGeometry();
  bool layOut();
  void writeBack() const;

  KyDbDimension& dimension_;
  KyDbDatabase& database_;
  BlockWriter block_;
  const Look dimensionLook_, extensionLook_;
  const KyDbObjectId textStyle_;
  std::optional<std::array<Arrowhead, 2>> arrowheads_;
  QvStringA text_;
  TextSize textSize_;
};

}  // namespace QvDim
