#pragma once

#include <array>
#include <optional>

#include "database/ids/object_id.h"
#include "dimension/layout/plane_geometry.h"
#include "foundation/drawing_text.h"

namespace QvDim {

// The room that a dimension's text takes, with the gap on all sides.
struct TextSize {
  double width = 0, height = 0;

  // How far it reaches along a line that the text is turned against by this angle.
  double widthAt(double angle) const;
};

// Measures a text in the format codes of multiline text, without a width to break its lines at.
TextSize measureText(const QvStringA& contents, double height, KyDbObjectId style, double gap);

// The room of a dimension's text where the text stands: turned by `angle` about its middle.
struct TextBox {
  TextSize size;
  KyGePoint3d center;
  double angle = 0;

  // The corners as a solid orders them: upper left, upper right, lower left, lower right.
  std::array<KyGePoint3d, 4> corners() const;
  bool contains(const KyGePoint3d& point) const;
};

// The part of the endless line that lies in the box, in the line's own direction.
std::optional<Segment> lineCrossesTextBox(const TextBox& box, const Segment& line);
// The part of the segment that lies in the box. Nothing for a segment that only touches it.
std::optional<Segment> partInTextBox(const TextBox& box, const Segment& segment);
// The part of the segment that lies in the box, but nothing unless the segment both enters and leaves the
// box.
std::optional<Segment> segmentCrossesTextBox(const TextBox& box, const Segment& segment);

}  // namespace QvDim
