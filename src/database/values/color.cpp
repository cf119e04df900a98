/*
 * Converts colours between red, green and blue, palette indices, `KyCmColor` and `KwColor`. There
 * are two palettes: the constant standard one, and the shown one, a copy in which only entry 7 can
 * change. Exact matches and `KwColor` use the standard palette, while `kyedGetRGB` and the nearest
 * match of `kyedRGB2Index` use the shown one.
 */
#include "database/values/color.h"
#include "database/runtime/globals.h"
#include "database/values/filer.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace {

using Palette = std::array<uint32_t, 256>;

// Each component must be from 0 to 255, or it spills into its neighbours.
constexpr uint32_t rgbWord(int red, int green, int blue) { return red | green << 8 | blue << 16; }

// The standard colours. From index 10 on there are 24 hues, 15 degrees apart. Each has five brightnesses, and
// of each brightness the full colour and a pale one.
constexpr Palette makeStandardColors() {
  Palette colors{rgbWord(0, 0, 0),       rgbWord(255, 0, 0),    rgbWord(255, 255, 0), rgbWord(0, 255, 0),
                 rgbWord(0, 255, 255),   rgbWord(0, 0, 255),    rgbWord(255, 0, 255), rgbWord(255, 255, 255),
                 rgbWord(128, 128, 128), rgbWord(192, 192, 192)};
  // How much of a component a hue has, in quarters, by the number of steps from that component's own hue.
  constexpr auto share = [](int steps) { return std::clamp(8 - std::min(steps, 24 - steps), 0, 4); };
  for (int hue = 0; hue < 24; ++hue) {
    // Hue 2 has the shares 4, 2 and 0, so index 30 is (255, 127, 0) and the pale index 31 is (255,
    // 191, 127).
    const int red = share(hue), green = share((hue + 16) % 24), blue = share((hue + 8) % 24);
    int index = 10 + hue * 10;
    for (const int bright : {255, 204, 153, 127, 76}) {
      colors[index++] = rgbWord(bright * red / 4, bright * green / 4, bright * blue / 4);
      colors[index++] = rgbWord(bright * (4 + red) / 8, bright * (4 + green) / 8, bright * (4 + blue) / 8);
    }
  }
  // The last hue, 23, ends at index 249, so the six greys fill the palette exactly.
  int index = 250;
  for (const int grey : {51, 91, 132, 173, 214, 255}) colors[index++] = rgbWord(grey, grey, grey);
  return colors;
}

constexpr Palette kStandardColors = makeStandardColors();
constinit Palette shownColors = kStandardColors;

uint32_t colorAt(const Palette& colors, int index) { return colors[index >= 0 && index <= 255 ? index : 0]; }

// The index from 1 on whose colour is nearest, by the sum of the differences in red, green and blue. Of
// several it is the lowest.
int nearestIndex(const Palette& colors, int red, int green, int blue) {
  const auto distance = [=](uint32_t color) {
    return std::abs(int(color & 0xFF) - red) + std::abs(int(color >> 8 & 0xFF) - green) +
           std::abs(int(color >> 16 & 0xFF) - blue);
  };
  // Entry 0 is skipped because index 0 means by block.
  const auto nearest = std::min_element(colors.begin() + 1, colors.end(),
                                        [&](uint32_t a, uint32_t b) { return distance(a) < distance(b); });
  return static_cast<int>(nearest - colors.begin());
}

}  // namespace

namespace Qv {

uint32_t kyedGetRGB(int index) { return colorAt(shownColors, index); }

uint32_t kyedGetRGB(const KyCmColor& color) {
  // Any other method, even by index or by pen, gives the stored components.
  const bool isOwn = !color.isByLayer() && !color.isByBlock() && color.colorMethod() != KyCmColor::kNotSet;
  return isOwn ? rgbWord(color.red(), color.green(), color.blue()) : 0xFFFFFF;
}

int kyedRGB2Index(uint32_t rgb, bool nearest) {
  // A set top byte would rule out every exact match and push blue beyond 255.
  rgb &= 0xFFFFFF;
  const int exact = ArxData::findColorIndex(rgb);
  // After `kyedSetWhiteColor(0)` the nearest index to 0x010101 is 7; with the standard white it is
  // 18.
  return exact < 0 && nearest ? nearestIndex(shownColors, rgb & 0xFF, rgb >> 8 & 0xFF, rgb >> 16) : exact;
}

void kyedSetWhiteColor(uint32_t rgb) { shownColors[7] = rgb; }

}  // namespace Qv

int32_t ArxData::findColorIndex(uint32_t rgb) {
  // Entry 0 is black too, and finding it would turn black into by block. The top byte of `rgb`
  // must be 0 for a match.
  if (rgb == 0) return 7;
  const auto found = std::find(kStandardColors.begin(), kStandardColors.end(), rgb);
  return found != kStandardColors.end() ? static_cast<int32_t>(found - kStandardColors.begin()) : -1;
}

KyCmColor::KyCmColor(const KwColor& color) : KyCmColor(color.GetIntR(), color.GetIntG(), color.GetIntB()) {
  // `setRGB` leaves the alpha at 255, so it is set separately.
  setN(color.GetIntA());
}

Kyad::ErrorStatus KyCmColor::setColorIndex(uint16_t index) {
  const uint32_t rgb = index == 0 || index == 256 ? 0xFFFFFF : Qv::kyedGetRGB(index);
  setRGB(rgb & 0xFF, rgb >> 8 & 0xFF, rgb >> 16 & 0xFF);
  // The method is set after `setRGB`, which would reset it to by components. An index above 256
  // becomes black.
  if (index == 0) method_ = kByBlock;
  if (index == 256) method_ = kByLayer;
  return Kyad::eOk;
}

Kyad::ErrorStatus KyCmColor::dwgIn(KyDbDwgFiler* filer) {
  QvFields(*filer, QvFields::kRead).ColorWithAlpha(*this);
  return Kyad::eOk;
}

Kyad::ErrorStatus KyCmColor::dwgOut(KyDbDwgFiler* filer) const {
  // The fields take a colour they can change, even for writing, so a const one is copied.
  KyCmColor color = *this;
  QvFields(*filer, QvFields::kWrite).ColorWithAlpha(color);
  return Kyad::eOk;
}

uint16_t KyCmColor::colorIndex() const {
  if (isByLayer()) return 256;
  if (isByBlock()) return 0;
  // The index that was set may not come back: 10 is stored as pure red, which gives 1.
  return Qv::kyedRGB2Index(rgbWord(red_, green_, blue_), true);
}

KwColor KyCmColor::getKwColor() const {
  return {red_ / 255.f, green_ / 255.f, blue_ / 255.f, alpha_ / 255.f};
}

void KwColor::SetFromColorIndex(int index) {
  // `kyedSetWhiteColor` has no effect here, so 7 is always white.
  const uint32_t rgb = colorAt(kStandardColors, index);
  *this = {(rgb & 0xFF) / 255.f, (rgb >> 8 & 0xFF) / 255.f, (rgb >> 16) / 255.f, 1};
}

int KwColor::ToColorIndex() const {
  const int r = GetIntR(), g = GetIntG(), b = GetIntB();
  // Without this case black would give 18, the first of the darkest full colours.
  return r == 0 && g == 0 && b == 0 ? 7 : nearestIndex(kStandardColors, r, g, b);
}
