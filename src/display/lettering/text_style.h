#pragma once

#include <array>

#include "database/runtime/runtime_class.h"
#include "database/runtime/status.h"
#include "geometry/basics/values.h"

class KyGiWorldDraw;

struct KyGiImpTextStyle {
  QvStringA fileName, bigFontFileName;
  double textSize = 1, xScale = 1, obliquingAngle = 0, trackingPercent = 1;
  bool isBackward = false, isUpsideDown = false, isVertical = false, isOverlined = false,
       isUnderlined = false;
  QvStringA typeface = {};
  bool isBold = false, isItalic = false;
  int32_t charset = 0, pitchAndFamily = 0;
};

// What a text is drawn with. Null names count as empty; names given out are valid until they change.
class KyGiTextStyle : public KyRxObject {
 public:
  KY_RUNTIME_CLASS(KyGiTextStyle)
  // With the default fonts.
  KyGiTextStyle();
  KyGiTextStyle(const char* fileName, const char* bigFontFileName, double textSize, double xScale,
                double obliquingAngle, double trackingPercent, bool backward, bool upsideDown, bool vertical,
                bool overlined, bool underlined, const char* name = nullptr);

  virtual double textSize() const { return imp_.textSize; }
  virtual void setTextSize(double size) { imp_.textSize = size; }
  virtual double xScale() const { return imp_.xScale; }
  // One that isn't positive counts as 1.
  virtual void setXScale(double scale) { imp_.xScale = usableXScale(scale); }
  static double usableXScale(double scale) { return scale <= 1e-8 ? 1 : scale; }
  virtual double obliquingAngle() const { return imp_.obliquingAngle; }
  virtual void setObliquingAngle(double angle) { imp_.obliquingAngle = angle; }
  virtual double trackingPercent() const { return imp_.trackingPercent; }
  virtual void setTrackingPercent(double percent) { imp_.trackingPercent = percent; }
  virtual bool isBackward() const { return imp_.isBackward; }
  virtual void setBackward(bool on) { imp_.isBackward = on; }
  virtual bool isUpsideDown() const { return imp_.isUpsideDown; }
  virtual void setUpsideDown(bool on) { imp_.isUpsideDown = on; }
  virtual bool isVertical() const { return imp_.isVertical; }
  virtual void setVertical(bool on) { imp_.isVertical = on; }
  virtual bool isUnderlined() const { return imp_.isUnderlined; }
  virtual void setUnderlined(bool on) { imp_.isUnderlined = on; }
  virtual bool isOverlined() const { return imp_.isOverlined; }
  virtual void setOverlined(bool on) { imp_.isOverlined = on; }
  virtual const char* fileName() const { return imp_.fileName.c_str(); }
  virtual void setFileName(const char* name) { imp_.fileName = name; }
  virtual const char* bigFontFileName() const { return imp_.bigFontFileName.c_str(); }
  virtual void setBigFontFileName(const char* name) { imp_.bigFontFileName = name; }
  const QvStringA& getBigFontFileName() const { return imp_.bigFontFileName; }
  virtual Kyad::ErrorStatus font(const char*& typeface, bool& bold, bool& italic, int32_t& charset,
                                 int32_t& pitchAndFamily) const;
  virtual Kyad::ErrorStatus setFont(const char* typeface, bool bold, bool italic, int32_t charset,
                                    int32_t pitchAndFamily);

  // The width of the text in the shape fonts, without the gap behind it, and the text size.
  virtual KyGePoint2d extents(const char* string, bool = false, int = 0, bool = false,
                              KyGiWorldDraw* = nullptr) const;

 private:
  KyGiImpTextStyle imp_;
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
