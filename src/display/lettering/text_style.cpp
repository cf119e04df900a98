/*
 * Keeps the settings of a text style and measures strings with some of them. The shape fonts are
 * held by name and looked up at each measurement, so a changed name counts from the next one on.
 * The typeface with its charset and pitch is stored and handed back, but has no part in measuring.
 */
#include "display/lettering/text_style.h"

#include "text/fonts/shx_registry.h"

KyGiImpTextStyle::KyGiImpTextStyle()
    : fileName_(QvShxFilesManage::GetDefTxtShx()), bigFontFileName_(QvShxFilesManage::GetDefBigTxtShx()) {}

// The x scale passes through usableXScale, so 0 or -2 becomes 1, while the other numbers are kept
// as given. The last argument is ignored.
KyGiImpTextStyle::KyGiImpTextStyle(const char* fileName, const char* bigFontFileName, double textSize,
                                   double xScale, double obliquingAngle, double trackingPercent,
                                   bool backward, bool upsideDown, bool vertical, bool overlined,
                                   bool underlined, const char*)
    : fileName_(fileName),
      bigFontFileName_(bigFontFileName),
      textSize_(textSize),
      xScale_(usableXScale(xScale)),
      obliquingAngle_(obliquingAngle),
      trackingPercent_(trackingPercent),
      isBackward_(backward),
      isUpsideDown_(upsideDown),
      isVertical_(vertical),
      isOverlined_(overlined),
      isUnderlined_(underlined) {}

Kyad::ErrorStatus KyGiImpTextStyle::font(const char*& typeface, bool& bold, bool& italic, int32_t& charset,
                                         int32_t& pitchAndFamily) const {
  typeface = typeface_.c_str();
  bold = isBold_, italic = isItalic_;
  charset = charset_, pitchAndFamily = pitchAndFamily_;
  return Kyad::eOk;
}

Kyad::ErrorStatus KyGiImpTextStyle::setFont(const char* typeface, bool bold, bool italic, int32_t charset,
                                            int32_t pitchAndFamily) {
  typeface_ = typeface;
  isBold_ = bold, isItalic_ = italic;
  charset_ = charset, pitchAndFamily_ = pitchAndFamily;
  return Kyad::eOk;
}

// The result depends on the two shape fonts, the text size and the x scale; slant, tracking and
// the vertical flag don't change it.
KyGePoint2d KyGiImpTextStyle::extents(const char* string, bool, int, bool, KyGiWorldDraw*) const {
  QvShxFilesManage& fonts = Qv::ShxFilesManager();
  const QvShxFontId font = fonts.findOrLoad(fileName_, false, false);
  const QvShxFontId bigFont = fonts.findOrLoad(bigFontFileName_, true, false);
  const QvStringA text = QvShxFilesManage::ProcUnicode(string);
  return {fonts.ComputeShxTextWidth(text.c_str(), font, bigFont, textSize_, xScale_, true), textSize_};
}
