#pragma once

#include <cstdint>

#include "text/layout/text_call.h"

// The properties of characters, as the layout engine has them.
namespace QvMText {

struct TextColor {
  enum Method : int32_t {
    kByLayer = 1,
    kByBlock = 2,
    kByComponents = 3,
    kByIndex = 4,
    kForeground = 6,
    kNotSet = 9
  };

  int32_t method = kByComponents;
  uint8_t red = 0, green = 0, blue = 0;
  uint16_t index = 7;

  bool operator==(const TextColor&) const = default;
};

class QvTtfDescriptor {
 public:
  const QvString& typeface() const { return typeface_; }
  void setTypeface(const QvString& typeface) { typeface_ = typeface; }
  void addTypeface(char16_t unit) { typeface_ += unit; }
  const QvString& fileName() const { return fileName_; }
  void setFileName(const QvString& name) { fileName_ = name; }
  bool isBold() const { return isBold_; }
  void setBold(bool on) { isBold_ = on; }
  bool isItalic() const { return isItalic_; }
  void setItalic(bool on) { isItalic_ = on; }
  int32_t charSet() const { return charSet_; }
  void setCharSet(int32_t charSet) { charSet_ = charSet; }
  int32_t pitchAndFamily() const { return pitchAndFamily_; }
  void setPitchAndFamily(int32_t value) { pitchAndFamily_ = value; }

 private:
  QvString typeface_, fileName_;
  int32_t charSet_ = 0, pitchAndFamily_ = 0;
  bool isBold_ = false, isItalic_ = false;
};

// A shape font or a TrueType font: a name, and after `loadFontFile` its object, which isn't owned.
class QvFont {
 public:
  // Where the font has its special symbols: at the old codes from 127 on, or at their own.
  enum Flag : uint32_t { kOldSymbols = 1, kUnicode = 2, kByTypeface = 4 };

  explicit QvFont(bool bigText = false) : isBigText_(bigText) {}

  bool isShxFont() const { return isShx_; }
  void setShxFont(bool on) { isShx_ = on; }
  uint32_t getFlags() const { return flags_; }
  void setFlags(uint32_t flags) { flags_ = flags; }
  const QvString& fileName() const { return fileName_; }
  void setFileName(const QvString& name) { fileName_ = name; }
  void setBigText(bool on) { isBigText_ = on; }

  // Replaces the object of the font's present kind; false when there is none afterwards.
  bool loadFontFile();
  IQvFontFile* getFontFile() const { return shapeFont_; }
  IQvTtfFontFile* getTifFontFile() const { return trueTypeFont_; }

  double getHeight() const { return object() ? object()->getHeight() : 1; }
  double getAbove() const { return object() ? object()->getAbove() : 1; }
  double getBelow() const { return object() ? object()->getBelow() : 0; }
  bool hasCharacter(uint16_t code) const { return !object() || object()->hasCharacter(code); }
  static double getUnderlinePos(double height) { return -0.2 * height; }
  static double getOverlinePos(double height) { return 1.2 * height; }
  bool isEqual(const QvFont* other) const {
    return other && object() == other->object() && isShx_ == other->isShx_ && flags_ == other->flags_ &&
           isBigText_ == other->isBigText_;
  }

 private:
  IQvFontObject* object() const { return isShx_ ? static_cast<IQvFontObject*>(shapeFont_) : trueTypeFont_; }

  QvString fileName_;
  IQvFontFile* shapeFont_ = nullptr;
  IQvTtfFontFile* trueTypeFont_ = nullptr;
  uint32_t flags_ = kOldSymbols;
  bool isShx_ = true, isBigText_;
};

class QvTextStyle {
 public:
  bool isVertical() const { return isVertical_; }
  void setVertical(bool on) { isVertical_ = on; }
  bool isUpsideDown() const { return isUpsideDown_; }
  void setUpsideDown(bool on) { isUpsideDown_ = on; }
  bool isBackward() const { return isBackward_; }
  void setBackward(bool on) { isBackward_ = on; }
  bool isUnderlined() const { return isUnderlined_; }
  void setUnderlined(bool on) { isUnderlined_ = on; }
  bool isOverlined() const { return isOverlined_; }
  void setOverlined(bool on) { isOverlined_ = on; }
  bool isStriked() const { return isStriked_; }
  void setStriked(bool on) { isStriked_ = on; }
  bool isDecorated() const { return isUnderlined_ || isOverlined_ || isStriked_; }
  // These two make no difference.
  void setTxtPriority(bool) {}
  void setIsShape(bool) {}
  int32_t getCodePage() const { return codePage_; }
  void setCodePage(int32_t codePage) { codePage_ = codePage; }
  const QvString& styleName() const { return styleName_; }
  void setStyleName(const QvString& name) { styleName_ = name; }

  double textSize() const { return textSize_; }
  void setTextSize(double size) { textSize_ = size; }
  double xScale() const { return xScale_; }
  void setXScale(double scale) { xScale_ = scale; }
  double obliquingAngle() const { return obliquingAngle_; }
  void setObliquingAngle(double radians) { obliquingAngle_ = radians; }
  double trackingPercent() const { return trackingPercent_; }
  void setTrackingPercent(double percent) { trackingPercent_ = percent; }

  QvFont* getFont() { return &font_; }
  const QvFont* getFont() const { return &font_; }
  bool isShxFont() const { return font_.isShxFont(); }
  bool isTtfFont() const { return !isShxFont(); }
  const QvString& fileName() const { return fileName_; }
  // Makes the font a shape font, of this file.
  void setFileName(const QvString& name);
  // Makes the font a TrueType font, whose file the typeface names. The style keeps its file name.
  void setFont(const QvString& typeface, bool bold, bool italic, int32_t charSet, int32_t pitchAndFamily);
  void font(QvString& typeface, bool& bold, bool& italic, int32_t& charSet, int32_t& pitchAndFamily) const;
  QvTtfDescriptor& ttfdescriptor() { return descriptor_; }
  const QvTtfDescriptor& ttfdescriptor() const { return descriptor_; }
  void getDescriptor(QvTtfDescriptor& descriptor) const { descriptor = descriptor_; }

  // Null while the big font has no name.
  QvFont* getBigFont() { return bigFontFileName_.isEmpty() ? nullptr : &bigFont_; }
  const QvFont* getBigFont() const { return bigFontFileName_.isEmpty() ? nullptr : &bigFont_; }
  void setBigFont(const QvFont* font);
  const QvString& bigFontFileName() const { return bigFontFileName_; }
  void setBigFontFileName(const QvString& name);

  // Gives the font and the big font their objects.
  void loadStyleRec();

 private:
  QvFont font_, bigFont_{true};
  QvTtfDescriptor descriptor_;
  QvString bigFontFileName_, fileName_, styleName_;
  double textSize_ = 1, xScale_ = 1, obliquingAngle_ = 0, trackingPercent_ = 1;
  int32_t codePage_ = 0;
  bool isVertical_ = false, isUpsideDown_ = false, isBackward_ = false, isUnderlined_ = false;
  bool isOverlined_ = false, isStriked_ = false;
};

}  // namespace QvMText
