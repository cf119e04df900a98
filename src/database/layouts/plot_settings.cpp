/*
 * Files the plot settings in one fixed sequence, for reading as well as writing. The filing enters
 * through familyFields and goes on to the virtual `fields` of the implementation object, so a
 * layout's own version runs and can add its fields after these.
 */
#include "database/layouts/plot_settings.h"

void KyDbPlotSettingsImp::fields(QvFields& f) {
  // Nothing uses this text, but it holds the first place: without it every later value would be
  // read from the wrong position.
  f.String(unnamedText);
  f.String(plotCfgName);
  f.Real(plotPaperMargins.first.x);
  f.Real(plotPaperMargins.first.y);
  f.Real(plotPaperMargins.second.x);
  f.Real(plotPaperMargins.second.y);
  f.Real(plotPaperSize.x);
  f.Real(plotPaperSize.y);
  f.String(canonicalMediaName);
  f.Point2d(plotOrigin);
  f.OrZero<&QvFields::UInt16>(plotPaperUnits);
  f.Boolean(plotViewportBorders);
  f.Boolean(plotPlotStyles);
  f.Boolean(showPlotStyles);
  f.OrZero<&QvFields::UInt16>(plotRotation);
  f.Boolean(plotCentered);
  f.Boolean(plotHidden);
  f.OrZero<&QvFields::UInt16>(shadePlot);
  f.OrZero<&QvFields::UInt16>(shadePlotResLevel);
  f.Int16(shadePlotCustomDPI);
  f.OrZero<&QvFields::UInt16>(plotType);
  f.Point2d(plotWindowArea.first);
  f.Point2d(plotWindowArea.second);
  f.String(plotViewName);
  f.Boolean(useStandardScale);
  f.Real(customPrintScale.x);
  f.Real(customPrintScale.y);
  f.String(currentStyleSheet);
  f.OrZero<&QvFields::UInt16>(stdScaleType);
  f.Real(stdScale);
  f.Boolean(scaleLineweights);
  f.Boolean(printLineweights);
  f.Boolean(drawViewportsFirst);
  f.Boolean(modelType);
}

KyDbPlotSettings::KyDbPlotSettings() : KyDbPlotSettings(std::make_unique<KyDbPlotSettingsImp>()) {}
// Derived classes pass their own larger implementation object here, which their downcasts of imp()
// rely on.
KyDbPlotSettings::KyDbPlotSettings(std::unique_ptr<KyDbPlotSettingsImp> imp) : KyDbObject(std::move(imp)) {}

void KyDbPlotSettings::familyFields(QvFields& f) { getPlotSettingsImp()->fields(f); }
