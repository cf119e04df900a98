/*
 * Holds the plot settings of a layout in an `Imp` and gives access to them through a `KyDbObject`.
 * The list `KY_PLOT_VALUES` is expanded twice, first into the fields of the `Imp` and then into
 * the getters and setters of the class, so one row adds a setting to both. Values that belong
 * together, such as margins or the plot window, stand outside the list and have methods that take
 * them in one call. Filing a new field is a separate step, as the list doesn't generate `fields`.
 */
#pragma once

#include "database/object.h"

// VALUE(type, getter, setter, first value)
// TEXT(field, getter, setter)
#define KY_PLOT_VALUES(VALUE, TEXT)                                      \
  VALUE(PlotPaperUnits, plotPaperUnits, setPlotPaperUnits, kMillimetres) \
  VALUE(PlotType, plotType, setPlotType, {})                             \
  VALUE(PlotRotation, plotRotation, setPlotRotation, kUpright)           \
  VALUE(StdScaleType, stdScaleType, setStdScaleType, {})                 \
  VALUE(ShadePlotType, shadePlot, setShadePlot, {})                      \
  VALUE(ShadePlotResLevel, shadePlotResLevel, setShadePlotResLevel, {})  \
  VALUE(int16_t, shadePlotCustomDPI, setShadePlotCustomDPI, 0)           \
  VALUE(bool, useStandardScale, setUseStandardScale, true)               \
  VALUE(bool, plotCentered, setPlotCentered, false)                      \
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

// The state behind `KyDbPlotSettings`. The enums stand before the expansion of the list, because
// its rows use their names as field types.
struct KyDbPlotSettingsImp : KyDbObjectImp {
  // The fixed base type lets the enum hold any `int32_t`, also one that has no name here, so a
  // `switch` over it needs a default.
  enum PlotPaperUnits : int32_t { kInches = 0, kMillimetres = 1 };
  // In quarter turns.
  enum PlotRotation : int32_t { kUpright = 0, kQuarter = 1, kHalf = 2, kThreeQuarters = 3 };
  // Kept as they are given.
  enum PlotType : int32_t {};
  enum StdScaleType : int32_t {};
  // An enum without names still holds every `int32_t`. As a type of its own it can't be passed
  // where another of these enums is expected.
  enum ShadePlotType : int32_t {};
  enum ShadePlotResLevel : int32_t {};

// The getter's name serves as the field's name too: the row of `shadePlotCustomDPI` becomes
// `int16_t shadePlotCustomDPI = 0;`. A first value of {} makes an enum 0.
#define KY_PLOT_VALUE(Type, getter, setter, first) Type getter = first;
#define KY_PLOT_TEXT(field, getter, setter) QvStringA field;
  KY_PLOT_VALUES(KY_PLOT_VALUE, KY_PLOT_TEXT)
#undef KY_PLOT_VALUE
#undef KY_PLOT_TEXT
  QvStringA unnamedText;  // drawings carry it, nobody uses it
  // The order is left, bottom, right, top, as in the methods for the margins. All are doubles, so
  // the compiler doesn't notice when two are swapped.
  double leftMargin = 0, bottomMargin = 0, rightMargin = 0, topMargin = 0;
  double paperWidth = 500, paperHeight = 400;
  // Both start at 0, so whoever divides one by the other has to look at the denominator first.
  double scaleNumerator = 0, scaleDenominator = 0;
  double stdScale = 1;
  // The 100, 100 belongs to `windowMax` alone; the other two points are default constructed.
  KyGePoint2d plotOrigin, windowMin, windowMax{100, 100};

  // What a filer lacks stays as it is.
  virtual void fields(QvFields& f);
};

// How a layout is put on paper: device, paper, what is plotted, its scale and style. No value is checked, and
// none changes another.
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

  // PlotType plotType() const, Kyad::ErrorStatus setPlotType(PlotType), and so on. Texts are lent out by
  // address, valid until they change: getPlotCfgName(const char*&).
#define KY_PLOT_VALUE(Type, getter, setter, first)             \
  Type getter() const { return getPlotSettingsImp()->getter; } \
  Kyad::ErrorStatus setter(Type value) { return store(getPlotSettingsImp()->getter, value); }
// A text has a field name apart from its getter's, unlike a value, because the getter fills a
// parameter and is called `getPlotCfgName` where the field is `plotCfgName`.
#define KY_PLOT_TEXT(field, getter, setter)           \
  Kyad::ErrorStatus getter(const char*& text) const { \
    text = getPlotSettingsImp()->field.c_str();       \
    return Kyad::eOk;                                 \
  }                                                   \
  Kyad::ErrorStatus setter(const QvStringA& text) { return store(getPlotSettingsImp()->field, text); }
  // The type names in the rows now mean the aliases above, which therefore have to stand before
  // this line. The first values are ignored here.
  KY_PLOT_VALUES(KY_PLOT_VALUE, KY_PLOT_TEXT)
#undef KY_PLOT_VALUE
#undef KY_PLOT_TEXT

  Kyad::ErrorStatus getPlotPaperMargins(double& left, double& bottom, double& right, double& top) const;
  Kyad::ErrorStatus setPlotPaperMargins(double left, double bottom, double right, double top);
  Kyad::ErrorStatus getPlotPaperSize(double& width, double& height) const;
  Kyad::ErrorStatus setPlotPaperSize(double width, double height);
  Kyad::ErrorStatus getPlotOrigin(double& x, double& y) const;
  Kyad::ErrorStatus setPlotOrigin(double x, double y);
  Kyad::ErrorStatus getPlotWindowArea(double& minX, double& minY, double& maxX, double& maxY) const;
  Kyad::ErrorStatus setPlotWindowArea(double minX, double minY, double maxX, double maxY);
  Kyad::ErrorStatus getCustomPrintScale(double& numerator, double& denominator) const;
  Kyad::ErrorStatus setCustomPrintScale(double numerator, double denominator);
  Kyad::ErrorStatus getStdScale(double& scale) const;
  Kyad::ErrorStatus setStdScale(double scale) { return store(getPlotSettingsImp()->stdScale, scale); }

  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) override;
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const override;

  // The cast is unchecked. It holds because the protected constructor takes no other kind of
  // `Imp`.
  KyDbPlotSettingsImp* getPlotSettingsImp() const { return static_cast<KyDbPlotSettingsImp*>(imp()); }

 protected:
  // For derived classes with more state: they pass an `Imp` derived from `KyDbPlotSettingsImp`,
  // which can override `fields` to file its additions.
  explicit KyDbPlotSettings(std::unique_ptr<KyDbPlotSettingsImp> imp);
};
