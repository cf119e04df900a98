#include "display/lettering/text_style.h"

#include "text/shx_registry.h"

KyGiTextStyle::KyGiTextStyle()
    : imp_{QvShxFilesManage::GetDefTxtShx(), QvShxFilesManage::GetDefBigTxtShx()} {}

KyGiTextStyle::KyGiTextStyle(const char* fileName, const char* bigFontFileName, double textSize,
                             double xScale, double obliquingAngle, double trackingPercent, bool backward,
                             bool upsideDown, bool vertical, bool overlined, bool underlined, const char*)
    : imp_{fileName,       bigFontFileName, textSize,  usableXScale(xScale),
           obliquingAngle, trackingPercent, backward,  upsideDown,
           vertical,       overlined,       underlined} {}

Kyad::ErrorStatus KyGiTextStyle::font(const char*& typeface, bool& bold, bool& italic, int32_t& charset,
                                      int32_t& pitchAndFamily) const {
  typeface = imp_.typeface.c_str();
  bold = imp_.isBold, italic = imp_.isItalic;
  charset = imp_.charset, pitchAndFamily = imp_.pitchAndFamily;
  return Kyad::eOk;
}

Kyad::ErrorStatus KyGiTextStyle::setFont(const char* typeface, bool bold, bool italic, int32_t charset,
                                         int32_t pitchAndFamily) {
  imp_.typeface = typeface;
  imp_.isBold = bold, imp_.isItalic = italic;
  imp_.charset = charset, imp_.pitchAndFamily = pitchAndFamily;
  return Kyad::eOk;
}

KyGePoint2d KyGiTextStyle::extents(const char* string, bool, int, bool, KyGiWorldDraw*) const {
  QvShxFilesManage& fonts = Qv::ShxFilesManager();
  const QvShxFontId font = fonts.findOrLoad(imp_.fileName, false, false);
  const QvShxFontId bigFont = fonts.findOrLoad(imp_.bigFontFileName, true, false);
  const QvStringA text = QvShxFilesManage::ProcUnicode(string);
  return {fonts.ComputeShxTextWidth(text.c_str(), font, bigFont, imp_.textSize, imp_.xScale, true),
          imp_.textSize};
}
