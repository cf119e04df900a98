#pragma once

#include <vector>

#include "text/layout/fragment.h"

namespace QvMText {

// Lays multiline text out. `base` has the properties that its contents begin with, fonts loaded. The
// fragments are appended in reading order, and the sizes are written to `data` and `columns`. An
// `IQvTextCall` has to be installed.
class MTextRenderer {
 public:
  // By one of the three below. `base` gets the text's height and flow.
  static void explodeFragments(MTextRendererData& data, ColumnsData& columns, TextProps* base,
                               std::vector<MTextFragmentData>* out);

  static void drawHMText(MTextRendererData& data, TextProps* base, std::vector<MTextFragmentData>* out);
  static void drawMultiColumnsHMText(MTextRendererData& data, ColumnsData& columns, TextProps* base,
                                     std::vector<MTextFragmentData>* out);
  // Lines run downwards and follow each other to the right.
  static void drawVMText(MTextRendererData& data, TextProps* base, std::vector<MTextFragmentData>* out);

  // The left edge, the middle or the right edge of the first column, as the attachment says.
  static GePoint3d getFirstColumnPos(const MTextRendererData& data, const ColumnsData& columns);
  // From the attachment's height to the column's top.
  static void addjustColumn(GePoint3d& point, double columnHeight, int attachment);
};

// Two backslashes and a tilde become a no-break space.
QvString prepareContents(const QvString& contents);
void getTextAxes(const MTextRendererData& data, GeVector3d& xAxis, GeVector3d& yAxis, GeVector3d& zAxis);

}  // namespace QvMText
