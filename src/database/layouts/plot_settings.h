#pragma once

#include "database/objects/object.h"

// All plot settings that are a single value or a text:
//
//   VALUE(type, getter, setter, first value)
//   TEXT(field, getter, setter)
#define KY_PLOT_VALUES(VALUE, TEXT)                                      \
  VALUE(PlotPaperUnits, plotPaperUnits, setPlotPaperUnits, kMillimetres) \
  VALUE(PlotType, plotType, setPlotType, {})                             \
  VALUE(PlotRotation, plotRotation, setPlotRotation, kUpright)           \
  VALUE(StdScaleType, stdScaleType, setStdScaleType, {})                 \
  VALUE(ShadePlotType, shadePlot, setShadePlot, {})                      \
  VALUE(ShadePlotResLevel, shadePlotResLevel, setShadePlotResLevel, {})  \
  VALUE(int16_t, shadePlotCustomDPI, setShadePlotCustomDPI, 0)           \
  VALUE(bool, useStandardScale, setUseStandardScale, true)               \
  VALUE(bool, plotHidden, setPlotHidden, false)                          \
  VALUE(bool, plotViewportBorders, setPlotViewportBorders, false)        \
  VALUE(bool, plotPlotStyles, setPlotPlotStyles, false)                  \
  VALUE(bool, showPlotStyles, setShowPlotStyles, false)                  \
  VALUE(bool, printLineweights, setPrintLineweights, false)              \
  VALUE(bool, scaleLineweights, setScaleLineweights, false)              \
  VALUE(bool, drawViewportsFirst, setDrawViewportsFirst, false)          \
  VALUE(bool, modelType, setModelType, false)                            \
  TEXT(plotCfgName, getPlotCfgName, setPlotCfgName)                      \
  TEXT(canonicalMediaName, getCanonicalMediaName, setCanonicalMediaName) \
  TEXT(plotViewName, getPlotViewName, setPlotViewName)                   \
  TEXT(currentStyleSheet, getCurrentStyleSheet, setCurrentStyleSheet)

struct KyDbPlotSettingsImp : KyDbObjectImp {
  enum PlotPaperUnits : int32_t { kInches = 0, kMillimetres = 1 };
  // The plot is turned by so many quarter turns.
  enum PlotRotation : int32_t { kUpright = 0, kQuarter = 1, kHalf = 2, kThreeQuarters = 3 };
  // These are only stored, whatever the numbers mean to other programs.
  enum PlotType : int32_t {};
  enum StdScaleType : int32_t {};
  enum ShadePlotType : int32_t {};
  enum ShadePlotResLevel : int32_t {};

#define KY_PLOT_VALUE(Type, getter, setter, first) Type getter = first;
#define KY_PLOT_TEXT(field, getter, setter) QvStringA field;
  KY_PLOT_VALUES(KY_PLOT_VALUE, KY_PLOT_TEXT)
#undef KY_PLOT_VALUE
#undef KY_PLOT_TEXT
  QvStringA unnamedText;  // drawings have it, but nothing uses it
  // Two corners of a window, or four margins: left and bottom in `first`, right and top in `second`.
  struct Corners {
    KyGePoint2d first, second;
  };
  Corners plotPaperMargins, plotWindowArea{{}, {100, 100}};
  KyGePoint2d plotPaperSize{500, 400}, plotOrigin;
  KyGePoint2d customPrintScale;  // numerator and denominator
  double stdScale = 1;
  bool plotCentered = false;

  virtual void fields(QvFields& f);
};

// How a layout is plotted: on which device and paper, which part of it, at which scale, in which style. The
// engine only stores these settings. It checks no value, and none changes another.
class KyDbPlotSettings : public KyDbObject {
 public:
  KY_RUNTIME_CLASS(KyDbPlotSettings)
  using PlotPaperUnits = KyDbPlotSettingsImp::PlotPaperUnits;
  using PlotRotation = KyDbPlotSettingsImp::PlotRotation;
  using PlotType = KyDbPlotSettingsImp::PlotType;
  using StdScaleType = KyDbPlotSettingsImp::StdScaleType;
  using ShadePlotType = KyDbPlotSettingsImp::ShadePlotType;
  using ShadePlotResLevel = KyDbPlotSettingsImp::ShadePlotResLevel;
  KyDbPlotSettings();

  // PlotType plotType() const, Kyad::ErrorStatus setPlotType(PlotType), and so on. A text that is given by
  // its address, as in getPlotCfgName(const char*&), is valid until it changes.
#define KY_PLOT_VALUE(Type, getter, setter, first)             \
  Type getter() const { return getPlotSettingsImp()->getter; } \
  Kyad::ErrorStatus setter(Type value) { return store(getPlotSettingsImp()->getter, value); }
#define KY_PLOT_TEXT(field, getter, setter)           \
  Kyad::ErrorStatus getter(const char*& text) const { \
    text = getPlotSettingsImp()->field.c_str();       \
    return Kyad::eOk;                                 \
  }                                                   \
  Kyad::ErrorStatus setter(const QvStringA& text) { return store(getPlotSettingsImp()->field, text); }
  KY_PLOT_VALUES(KY_PLOT_VALUE, KY_PLOT_TEXT)
#undef KY_PLOT_VALUE
#undef KY_PLOT_TEXT

  bool plotCentered() const { return getPlotSettingsImp()->plotCentered; }
  bool setPlotCentered(bool centered) {
    return store(getPlotSettingsImp()->plotCentered, centered) == Kyad::eOk;
  }
  Kyad::ErrorStatus getPlotPaperMargins(double& left, double& bottom, double& right, double& top) const {
    return split(getPlotSettingsImp()->plotPaperMargins, left, bottom, right, top);
  }
  Kyad::ErrorStatus setPlotPaperMargins(double left, double bottom, double right, double top) {
    return store(getPlotSettingsImp()->plotPaperMargins, {{left, bottom}, {right, top}});
  }
  Kyad::ErrorStatus getPlotWindowArea(double& minX, double& minY, double& maxX, double& maxY) const {
    return split(getPlotSettingsImp()->plotWindowArea, minX, minY, maxX, maxY);
  }
  Kyad::ErrorStatus setPlotWindowArea(double minX, double minY, double maxX, double maxY) {
    return store(getPlotSettingsImp()->plotWindowArea, {{minX, minY}, {maxX, maxY}});
  }
  Kyad::ErrorStatus getPlotPaperSize(double& width, double& height) const {
    return split(getPlotSettingsImp()->plotPaperSize, width, height);
  }
  Kyad::ErrorStatus setPlotPaperSize(double width, double height) {
    return store(getPlotSettingsImp()->plotPaperSize, {width, height});
  }
  Kyad::ErrorStatus getPlotOrigin(double& x, double& y) const {
    return split(getPlotSettingsImp()->plotOrigin, x, y);
  }
  Kyad::ErrorStatus setPlotOrigin(double x, double y) {
    return store(getPlotSettingsImp()->plotOrigin, {x, y});
  }
  Kyad::ErrorStatus getCustomPrintScale(double& numerator, double& denominator) const {
    return split(getPlotSettingsImp()->customPrintScale, numerator, denominator);
  }
  Kyad::ErrorStatus setCustomPrintScale(double numerator, double denominator) {
    return store(getPlotSettingsImp()->customPrintScale, {numerator, denominator});
  }
  Kyad::ErrorStatus getStdScale(double& scale) const {
    scale = getPlotSettingsImp()->stdScale;
    return Kyad::eOk;
  }
  Kyad::ErrorStatus setStdScale(double scale) { return store(getPlotSettingsImp()->stdScale, scale); }

  KyDbPlotSettingsImp* getPlotSettingsImp() const { return static_cast<KyDbPlotSettingsImp*>(imp()); }

 protected:
  explicit KyDbPlotSettings(std::unique_ptr<KyDbPlotSettingsImp> imp);
  void familyFields(QvFields& f) override;

 private:
  static Kyad::ErrorStatus split(const KyGePoint2d& point, double& x, double& y) {
    x = point.x;
    y = point.y;
    return Kyad::eOk;
  }
  static Kyad::ErrorStatus split(const KyDbPlotSettingsImp::Corners& corners, double& x1, double& y1,
                                 double& x2, double& y2) {
    split(corners.first, x1, y1);
    return split(corners.second, x2, y2);
  }
};
