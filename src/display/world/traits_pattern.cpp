/*
 * Turns the current linetype, or a bare list of lengths, into the dashes or elements kept in
 * `parameters_`. The linetype is first resolved through layer and block, then scaled; a plain
 * pattern becomes dashes, another one becomes elements, and both send their lengths through
 * `shownLength`. Linetype and scale of the last build are remembered, so that an update that
 * changes neither leaves the pattern alone. A build has to begin with `clearPattern`, because the
 * later steps append and take maxima.
 */
#include <algorithm>
#include <cmath>

#include "database/drawing/database.h"
#include "database/tables/layer_record.h"
#include "database/tables/linetype_record.h"
#include "database/tables/text_style_record.h"
#include "display/appearance/build_limits.h"
#include "display/appearance/linetype_glyphs.h"
#include "display/world/traits.h"

// How the traits turn a linetype into the pattern that is laid.

namespace {

const KyDbLinetypeTableRecordImp* linetypeOf(KyDbObjectId id) {
  const auto* record = peekAs<KyDbLinetypeTableRecord>(id);
  return record ? record->getLinetypeTableRecordImp() : nullptr;
}

}  // namespace

void KyGiSubEntityTraitsImp::updateLinetypePattern() {
  const KyDbObjectId id = resolvedLinetype();
  if (id.isNull()) return clearPattern();
  const double drawingScale = viewportLinetypeScale_ > 0 ? viewportLinetypeScale_
                              : database_                ? database_->ltscale()
                                                         : 1;
  // With no viewport scale, an ltscale of 2, an entity scale of 0.5 and a factor of 3, this is 0.5
  // * 2 * 3 = 3.
  const double scale = linetypeScale_ * drawingScale * linetypeScaleFactor_;
  // Noted before the early return, so that the read is recorded for a reused pattern too.
  noteRead(id);
  if (id == patternLinetype_ && scale == patternScale_) return;
  clearPattern();
  // Set after `clearPattern`, which nulls the linetype, and before the checks below, so that a
  // linetype without a pattern is remembered as well.
  patternLinetype_ = id;
  patternScale_ = scale;

  const KyDbLinetypeTableRecordImp* linetype = linetypeOf(id);
  const QvLinetypePattern* pattern = linetype ? linetype->GetDisplayPattern() : nullptr;
  // `setDashes` reads the first dash, so an empty list must not reach it.
  if (!pattern || pattern->dashes.empty() || !std::isfinite(scale)) return;
  if (pattern->isPlain()) {
    std::vector<double> lengths;
    for (const QvLinetypeDash& dash : pattern->dashes) lengths.push_back(scale * dash.length);
    setDashes(lengths, true);
  } else {
    setElements(*pattern, scale);
  }
  // This waits until the build is done, since both gaps are maxima gathered dash by dash.
  if (isRegenBlockInstance()) {
    parameters_.longestGap *= getDispersionFactor();
    parameters_.shapeGap *= getDispersionFactor();
  }
}

// `clearPattern` forgets the linetype, so the next update with a linetype builds its pattern anew
// instead of keeping these dashes.
void KyGiSubEntityTraitsImp::setDashPattern(const std::vector<double>& lengths) {
  clearPattern();
  if (!lengths.empty()) setDashes(lengths, false);
}

// On layer "0" inside a block, "by layer" means that of the outermost reference.
KyDbObjectId KyGiSubEntityTraitsImp::resolvedLinetype() {
  if (linetype_.isNull()) return {};
  noteRead(linetype_);
  const KyDbLinetypeTableRecordImp* own = linetypeOf(linetype_);
  // A linetype that can't be read stands for itself here; the update then finds no pattern for it.
  if (!own || own->kind != KyDbLinetypeTableRecordImp::kByLayer) return linetype_;
  if (context_ && isOnLayerZero()) return context_->topLinetypeId;
  return layer_ ? layer_->linetypeObjectId() : KyDbObjectId();
}

void KyGiSubEntityTraitsImp::clearPattern() {
  patternLinetype_.setNull();
  parameters_.dashes.clear();
  parameters_.elements.clear();
  parameters_.longestGap = parameters_.shapeGap = 0;
  parameters_.hasTinyDashes = false;
}

// A dash that nobody would see gets the length of a pixel, unless it stands for a dot. Gaps are noted.
double KyGiSubEntityTraitsImp::shownLength(double length, bool notesTiny) {
  constexpr double kDot = 1e-5, kSmallestPartOfPixel = 0.001;
  // Gaps are negative: -3 raises the maximum to 3, while a dash of 5 gives -5 and changes nothing.
  parameters_.longestGap = std::max(parameters_.longestGap, -length);
  if (length <= 0) return length;
  // Has to come before the pixel test, which would lengthen the dot. With a minimum of 0.5 that
  // test starts at 0.0005: a dash of 0.0003 becomes 0.5, one of 0.002 stays.
  if (notesTiny && length < kDot) {
    parameters_.hasTinyDashes = true;
    return length;
  }
  return length < getMinLinetypeLen() * kSmallestPartOfPixel ? getMinLinetypeLen() : length;
}

// A gap at the beginning goes to the end.
void KyGiSubEntityTraitsImp::setDashes(const std::vector<double>& lengths, bool notesTiny) {
  constexpr double kNoGap = 1e-7;
  std::vector<double>& dashes = parameters_.dashes;
  for (double length : lengths) dashes.push_back(shownLength(length, notesTiny));
  if (!(dashes.front() < 0)) return;
  // -2, 5, -1 becomes 5, -1, -2. A first gap of practically no length is dropped instead of kept
  // at the end.
  std::rotate(dashes.begin(), dashes.begin() + 1, dashes.end());
  if (dashes.back() >= -kNoGap) dashes.pop_back();
}

void KyGiSubEntityTraitsImp::setElements(const QvLinetypePattern& pattern, double scale) {
  using Element = LinetypePatternElement;
  double longestDash = 0;
  for (const QvLinetypeDash& dash : pattern.dashes) {
    Element element;
    // The cast needs both enumerations to number their kinds alike.
    element.kind = dash.isDecorated() ? static_cast<Element::Kind>(dash.kind) : Element::kPlain;
    element.length = shownLength(scale * dash.length, true);
    element.text = dash.text;
    element.shapeNumber = static_cast<uint16_t>(dash.shapeNumber);
    element.scale = scale * dash.scale;
    element.isRelative = dash.isRelative;
    element.rotation = dash.rotation;
    element.offset = dash.offset * scale;
    longestDash = std::max(longestDash, scale * dash.length);

    // A text or shape stands at the end of its length. Records keep a length of 0 as a tiny one.
    if (dash.isDecorated() && takeFonts(dash.style, element) && !QvT::IsZero(dash.length, KyGe::kNoLength)) {
      Element spacer;
      spacer.kind = Element::kSpacer;
      // The length moves to the spacer, so the sum stays the same: a shape with -4 becomes a
      // spacer of -4 and a shape of 0.
      spacer.length = std::exchange(element.length, 0);
      spacer.shapeNumber = Element::kSpacerShapeNumber;
      spacer.isRelative = true;
      parameters_.shapeGap = std::max(parameters_.shapeGap, -spacer.length);
      parameters_.elements.push_back(std::move(spacer));
    }
    parameters_.elements.push_back(std::move(element));
  }
  // A pattern without gaps, say 3 and 5, reports its longest dash, 5.
  if (parameters_.longestGap == 0) parameters_.longestGap = longestDash;
}

// False when there is no such style.
bool KyGiSubEntityTraitsImp::takeFonts(KyDbObjectId id, LinetypePatternElement& element) {
  // The next entities may take over the pattern, and then don't come here.
  if (sources_) sources_->note(id, {});
  const auto* style = peekAs<KyDbTextStyleTableRecord>(id);
  if (!style) return false;
  const auto [entry, isNew] = fontsOfStyles_.try_emplace(id);
  // File names are asked once for each style; later elements take the stored pair.
  if (isNew) {
    const char *font = nullptr, *bigFont = nullptr;
    style->fileName(font);
    style->bigFontFileName(bigFont);
    entry->second = {linetypeFontId(font, false), linetypeFontId(bigFont, true)};
  }
  std::tie(element.font, element.bigFont) = entry->second;
  // Replaced in the element and not in the stored pair, which shapes of the same style use too.
  if (element.kind == LinetypePatternElement::kText && !element.bigFont)
    element.bigFont = linetypeSampleFontId();
  return true;
}
