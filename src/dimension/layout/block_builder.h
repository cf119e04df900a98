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
  // The variables come from `style`, and from what the dimension overrides. The style may be one of another
  // drawing, whose settings the text then goes by.
  MakeDimensions(KyDbDimension& dimension, StyleInUse style, KyDbBlockTableRecord& block);

  // Lays the dimension out and fills the block. eInvalidInput, and nothing added, when a point, an angle or a
  // variable is no usable number. With `teaches` the dimension takes over what the layout has settled: a
  // radial one its chord point; a linear or angular one only while it stands in no drawing, its text position
  // and, if it is linear, its line.
  Kyad::ErrorStatus makeDimensionBlock(bool teaches);

  const EffectiveVariables variables;
  DimDrawData data;

  // Formats the text of the dimension, which `addText` adds later, and measures it.
  TextSize makeText(double measurement, Measured what);

  void addDimensionLine(const Segment& line) { block_.addLineToBlock(dimensionLook_, line); }
  void addDimensionArc(const Arc& arc) { block_.addArcToBlock(dimensionLook_, arc); }
  void addExtensionLine(const Segment& line) { block_.addLineToBlock(extensionLook_, line); }
  void addDefinitionPoint(const KyGePoint3d& point);
  // Adds the first arrowhead for 0, the second for 1. Its tip points in `direction`.
  void addArrowhead(int end, const KyGePoint3d& tip, double direction);
  // Adds the text with its middle at `data.textPosition`.
  void addText(double angle);
  // Adds a frame around the text when DIMGAP is negative, which asks for one.
  void addTextFrame(double angle);

 private:
  bool readDimensionGeometry();
  bool layOut();
  void writeBack() const;

  KyDbDimension& dimension_;
  KyDbDatabase& database_;
  const KyDbDatabase* const settings_;
  BlockWriter block_;
  const Look dimensionLook_, extensionLook_;
  const KyDbObjectId textStyle_;
  std::optional<std::array<Arrowhead, 2>> arrowheads_;
  QvStringA text_;
  TextSize textSize_;
};

}  // namespace QvDim
