#pragma once

#include <vector>

#include "text/layout/fragment.h"

namespace QvMText {

// Lays multiline text out. `base` has the properties that its contents begin with, fonts loaded. The
// fragments are appended in reading order, and the sizes are written to `data` and `columns`. An
// `IQvTextCall` has to be installed.
//
// The way of a text:
//
//     tokeniser.h      cuts the contents at format codes and blanks into fragments (`TextProps`)
//     line_breaking.h  measures the fragments, joins them to words (`MTextWord`), and fills the lines
//                      (`MTextLine`) of each paragraph (`MTextParagraph`) with words
//     line_spacing.h   gives each line its height
//     emission.h       places what each line holds, as new fragments (`MTextFragmentData`)
//
// All that happens as if the text ran along the X axis. In the end the fragments are turned into its plane.
class MTextRenderer {
 public:
  // Lays the text out by one of the three operations below. `base` gets the text's height and flow.
  static void explodeFragments(MTextRendererData& data, ColumnsData& columns, TextProps* base,
                               std::vector<MTextFragmentData>* out);

  // One column of level lines.
  static void drawHMText(MTextRendererData& data, TextProps* base, std::vector<MTextFragmentData>* out);
  // Columns of level lines, from left to right.
  static void drawMultiColumnsHMText(MTextRendererData& data, ColumnsData& columns, TextProps* base,
                                     std::vector<MTextFragmentData>* out);
  // Lines run downwards and follow each other to the right.
  static void drawVMText(MTextRendererData& data, TextProps* base, std::vector<MTextFragmentData>* out);

  // The left edge, the middle or the right edge of the first column, as the attachment says.
  static GePoint3d getFirstColumnPos(const MTextRendererData& data, const ColumnsData& columns);
  // Moves a point from the height of the attachment to the column's top.
  static void addjustColumn(GePoint3d& point, double columnHeight, int attachment);
};

// The contents with a no-break space for each two backslashes and a tilde.
QvString prepareContents(const QvString& contents);
void getTextAxes(const MTextRendererData& data, GeVector3d& xAxis, GeVector3d& yAxis, GeVector3d& zAxis);

}  // namespace QvMText
