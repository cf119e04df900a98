#include "text/layout/text_style.h"

namespace QvMText {

bool QvFont::loadFontFile() {
  IQvTextCall* call = IQvTextCall::getCall();
  if (!call) return false;
  if (isShx_) {
    shapeFont_ = call->getFont(fileName_, isBigText_);
  } else {
    trueTypeFont_ = call->getTtfFont(fileName_);
  }
  return object() != nullptr;
}

void QvTextStyle::setFileName(const QvString& name) {
  fileName_ = name;
  font_.setFileName(name);
  font_.setShxFont(true);
}

void QvTextStyle::setFont(const QvString& typeface, bool bold, bool italic, int32_t charSet,
                          int32_t pitchAndFamily) {
  descriptor_.setTypeface(typeface);
  descriptor_.setBold(bold);
  descriptor_.setItalic(italic);
  descriptor_.setCharSet(charSet);
  descriptor_.setPitchAndFamily(pitchAndFamily);
  font_.setFileName(typeface);
  font_.setShxFont(false);
  font_.setFlags(QvFont::kByTypeface);
}

void QvTextStyle::font(QvString& typeface, bool& bold, bool& italic, int32_t& charSet,
                       int32_t& pitchAndFamily) const {
  typeface = descriptor_.typeface();
  bold = descriptor_.isBold();
  italic = descriptor_.isItalic();
  charSet = descriptor_.charSet();
  pitchAndFamily = descriptor_.pitchAndFamily();
}

void QvTextStyle::setBigFont(const QvFont* font) {
  if (!font) return;
  bigFont_ = *font;
  bigFont_.setBigText(true);
}

void QvTextStyle::setBigFontFileName(const QvString& name) {
  bigFontFileName_ = name;
  bigFont_.setFileName(name);
}

void QvTextStyle::loadStyleRec() {
  font_.loadFontFile();
  bigFont_.loadFontFile();
}

}  // namespace QvMText
