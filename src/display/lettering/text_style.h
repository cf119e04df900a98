#pragma once

#include <array>

#include "database/runtime/runtime_class.h"
#include "database/runtime/status.h"
#include "geometry/basics/values.h"

class KyGiWorldDraw;

// What a text is drawn with. Null names count as empty; names given out are valid until they change.
class KyGiImpTextStyle {
 public:
  // A style with the default fonts.
  KyGiImpTextStyle();
  KyGiImpTextStyle(const char* fileName, const char* bigFontFileName, double textSize, double xScale,
                   double obliquingAngle, double trackingPercent, bool backward, bool upsideDown,
                   bool vertical, bool overlined, bool underlined, const char* name = nullptr);
  virtual ~KyGiImpTextStyle() = default;

  virtual double textSize() const { return textSize_; }
  virtual void setTextSize(double size) { textSize_ = size; }
  virtual double xScale() const { return xScale_; }
  // A scale that isn't positive counts as 1.
  virtual void setXScale(double scale) { xScale_ = usableXScale(scale); }
  static double usableXScale(double scale) { return scale <= 1e-8 ? 1 : scale; }
  virtual double obliquingAngle() const { return obliquingAngle_; }
  virtual void setObliquingAngle(double angle) { obliquingAngle_ = angle; }
  virtual double trackingPercent() const { return trackingPercent_; }
  virtual void setTrackingPercent(double percent) { trackingPercent_ = percent; }
  virtual bool isBackward() const { return isBackward_; }
  virtual void setBackward(bool on) { isBackward_ = on; }
  virtual bool isUpsideDown() const { return isUpsideDown_; }
  virtual void setUpsideDown(bool on) { isUpsideDown_ = on; }
  virtual bool isVertical() const { return isVertical_; }
  virtual void setVertical(bool on) { isVertical_ = on; }
  virtual bool isUnderlined() const { return isUnderlined_; }
  virtual void setUnderlined(bool on) { isUnderlined_ = on; }
  virtual bool isOverlined() const { return isOverlined_; }
  virtual void setOverlined(bool on) { isOverlined_ = on; }
  virtual const char* fileName() const { return fileName_.c_str(); }
  virtual void setFileName(const char* name) { fileName_ = name; }
  virtual const char* bigFontFileName() const { return bigFontFileName_.c_str(); }
  virtual void setBigFontFileName(const char* name) { bigFontFileName_ = name; }
  const QvStringA& getBigFontFileName() const { return bigFontFileName_; }
  virtual Kyad::ErrorStatus font(const char*& typeface, bool& bold, bool& italic, int32_t& charset,
                                 int32_t& pitchAndFamily) const;
  virtual Kyad::ErrorStatus setFont(const char* typeface, bool bold, bool italic, int32_t charset,
                                    int32_t pitchAndFamily);

  // x is the width of the text in the shape fonts, without the gap after the last letter; y is the text
  // size.
  virtual KyGePoint2d extents(const char* string, bool = false, int = 0, bool = false,
                              KyGiWorldDraw* = nullptr) const;

 private:
  QvStringA fileName_, bigFontFileName_, typeface_;
  double textSize_ = 1, xScale_ = 1, obliquingAngle_ = 0, trackingPercent_ = 1;
  bool isBackward_ = false, isUpsideDown_ = false, isVertical_ = false, isOverlined_ = false,
       isUnderlined_ = false;
  bool isBold_ = false, isItalic_ = false;
  int32_t charset_ = 0, pitchAndFamily_ = 0;
};

// A text style as the world geometry takes it: an object of a runtime class.
class KyGiTextStyle : public KyRxObject, public KyGiImpTextStyle {
 public:
  KY_RUNTIME_CLASS(KyGiTextStyle)
  using KyGiImpTextStyle::KyGiImpTextStyle;
};

// For other modules to carry; nothing here reads it.
struct KyGiTextDataImp {
  std::array<void*, 8> pointers{};
  std::array<int32_t, 4> numbers{0, 0, 0, 1};
  int64_t word = 0;
};
class KyGiTextData {
 public:
  KyGiTextDataImp imp;
};
