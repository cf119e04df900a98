/*
 * Keeps a paragraph's alignment, spacing and tab stops, finds the stop that comes after the pen,
 * and splits the attachment number into its column and row.
 */
#include "text/layout/layout_types.h"

namespace QvMText {

void TextIndent::setAlignment(Alignment alignment) {
  isAligned_ = alignment != kNoAlignment;
  if (isAligned_) alignment_ = alignment;
}

void TextIndent::setLineSpacing(LineSpacing type, double value) {
  spacingType_ = type;
  if (type != kNoSpacing) spacing_ = value;
}

void TextIndent::addTabulation(const Tabulation& stop) {
  // With no stops yet the count is 0, and above 1 another paragraph shares them. Both lead to an
  // own copy, so a new stop doesn't show up in that other paragraph.
  if (tabs_.use_count() != 1) tabs_ = std::make_shared<Tabs>(tabs_ ? *tabs_ : Tabs());
  tabs_->farthest.push_back(tabs_->stops.empty() ? stop.position
                                                 : std::max(tabs_->farthest.back(), stop.position));
  tabs_->stops.push_back(stop);
}

const std::vector<Tabulation>& TextIndent::getTabulations() const {
  static const std::vector<Tabulation> none;
  return tabs_ ? tabs_->stops : none;
}

bool TextIndent::getTabulation(double minPosition, double position, Tabulation& stop,
                               bool defaultOnly) const {
  constexpr double kLeastStep = 1e-5;
  // A pen that has gone to a stop may stand a little before it by rounding, and must not find it again.
  const double after = std::max(position, minPosition + kLeastStep);
  if (tabs_ && !defaultOnly) {
    // `farthest` never falls, so it can be searched although the stops keep the order in which
    // they were added. Stops at 10, 5 and 20 give 10, 10 and 20: 3 leads to 10, 12 leads to 20,
    // and 5 is never found.
    const auto next = std::upper_bound(tabs_->farthest.begin(), tabs_->farthest.end(), after);
    if (next != tabs_->farthest.end()) {
      stop = tabs_->stops[next - tabs_->farthest.begin()];
      return true;
    }
  }
  stop = {minPosition + kLeastStep, Tabulation::kLeft, false};
  // The next multiple of the step: for 9 and a step of 4 it is 4 * (2 + 1) = 12.
  if (tabsStep_ > kLeastStep) stop.position = tabsStep_ * (std::trunc(after / tabsStep_) + 1);
  return true;
}

QvDb::TextHorzMode MTextRendererData::horizontalMode() const {
  return attachment < 1 || attachment > 9 ? QvDb::kTextLeft
                                          : static_cast<QvDb::TextHorzMode>((attachment - 1) % 3);
}

QvDb::TextVertMode MTextRendererData::verticalMode() const {
  return attachment < 4 || attachment > 9 ? QvDb::kTextTop
         : attachment < 7                 ? QvDb::kTextHalfHeight
                                          : QvDb::kTextBottom;
}

}  // namespace QvMText
