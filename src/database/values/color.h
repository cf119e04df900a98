#pragma once

#include <cstdint>

#include "database/runtime/status.h"

class KwColor;
class KyDbDwgFiler;
class KyCmColor;

// Colours as 0x00BBGGRR and by their index in the 256 standard colours of drawings.
namespace Qv {

// The colour in which an index is shown; black for an index out of range.
uint32_t kyedGetRGB(int index);
// White for a colour by layer, by block, or not set.
uint32_t kyedGetRGB(const KyCmColor& color);

// The lowest index that has exactly this colour; 7 for black and for white. When there is none, the answer is
// the nearest index from 1 on, or -1 if `nearest` is off.
int kyedRGB2Index(uint32_t rgb, bool nearest);

// Sets the colour in which index 7 is shown. `kyedRGB2Index` still takes exact matches from the standard
// colours.
void kyedSetWhiteColor(uint32_t rgb);

}  // namespace Qv

// The colour of entities, layers and settings: five bytes.
class KyCmColor {
 public:
  enum ColorMethod : uint8_t {
    kByLayer = 1,
    kByBlock = 2,
    kByComponents = 3,  // red, green and blue are the colour
    kByIndexNumber = 4,
    kByPenNumber = 5,
    kForeground = 6,
    kNotSet = 9,  // a new entity's, until a database gives it the current colour
  };
  static constexpr uint16_t MaxColorIndex = 255;

  // Opaque black.
  constexpr KyCmColor() = default;
  constexpr KyCmColor(uint8_t red, uint8_t green, uint8_t blue) { setRGB(red, green, blue); }
  // Cuts each component down to a byte.
  explicit KyCmColor(const KwColor& color);

  constexpr uint8_t red() const { return red_; }
  constexpr uint8_t green() const { return green_; }
  constexpr uint8_t blue() const { return blue_; }
  constexpr ColorMethod colorMethod() const { return method_; }
  // The alpha; 255 is opaque.
  constexpr uint8_t getN() const { return alpha_; }
  // Blue in the lowest byte, then green, red and method.
  constexpr uint32_t color() const { return blue_ | green_ << 8 | red_ << 16 | uint32_t{method_} << 24; }

  constexpr Kyad::ErrorStatus setRed(uint8_t red) { return red_ = red, Kyad::eOk; }
  constexpr Kyad::ErrorStatus setGreen(uint8_t green) { return green_ = green, Kyad::eOk; }
  constexpr Kyad::ErrorStatus setBlue(uint8_t blue) { return blue_ = blue, Kyad::eOk; }
  constexpr Kyad::ErrorStatus setColorMethod(ColorMethod method) { return method_ = method, Kyad::eOk; }
  constexpr void setN(uint8_t alpha) { alpha_ = alpha; }
  constexpr Kyad::ErrorStatus setRGB(uint8_t red, uint8_t green, uint8_t blue) {
    red_ = red, green_ = green, blue_ = blue;
    return setColorMethod(kByComponents);
  }
  constexpr Kyad::ErrorStatus setColor(uint32_t color) {
    setRGB(color >> 16 & 0xFF, color >> 8 & 0xFF, color & 0xFF);
    return setColorMethod(static_cast<ColorMethod>(color >> 24));
  }

  constexpr bool isByLayer() const { return method_ == kByLayer; }
  constexpr bool isByBlock() const { return method_ == kByBlock; }
  constexpr bool isByColor() const { return method_ == kByComponents; }
  constexpr bool isByACI() const { return method_ == kByIndexNumber; }
  constexpr bool isByPen() const { return method_ == kByPenNumber; }
  constexpr bool isForeground() const { return method_ == kForeground; }

  // 0 means by block and 256 by layer. For any other index the colour for which it stands is kept, and not
  // the index. The alpha stays as it is.
  Kyad::ErrorStatus setColorIndex(uint16_t index);
  // The index of the colour, or of the nearest one that has an index.
  uint16_t colorIndex() const;

  KwColor getKwColor() const;
  // File the colour with its alpha, which `readColor` and `writeColor` of a filer leave out.
  Kyad::ErrorStatus dwgIn(KyDbDwgFiler* filer);
  Kyad::ErrorStatus dwgOut(KyDbDwgFiler* filer) const;

  friend constexpr bool operator==(const KyCmColor&, const KyCmColor&) = default;

 private:
  uint8_t blue_ = 0;
  uint8_t green_ = 0;
  uint8_t red_ = 0;
  ColorMethod method_ = kByComponents;
  uint8_t alpha_ = 255;
};

// A colour of the display: four components from 0 to 1.
class KwColor {
 public:
  float red = 1, green = 1, blue = 1, alpha = 1;

  static const KwColor ZERO, Black, White, Red, Green, Blue, Gray, Error, Mask;

  constexpr KwColor() = default;
  constexpr KwColor(float red, float green, float blue, float alpha)
      : red(red), green(green), blue(blue), alpha(alpha) {}
  explicit KwColor(int index) { SetFromColorIndex(index); }

  constexpr int GetIntR() const { return static_cast<int>(red * 255); }
  constexpr int GetIntG() const { return static_cast<int>(green * 255); }
  constexpr int GetIntB() const { return static_cast<int>(blue * 255); }
  constexpr int GetIntA() const { return static_cast<int>(alpha * 255); }

  // Becomes the standard colour of that index, opaque. Black for an index out of range.
  void SetFromColorIndex(int index);
  // The index from 1 on whose colour is nearest. Black counts as white.
  int ToColorIndex() const;
};
inline constexpr KwColor KwColor::ZERO{0, 0, 0, 1};
inline constexpr KwColor KwColor::Black{0, 0, 0, 1};
inline constexpr KwColor KwColor::White{1, 1, 1, 1};
inline constexpr KwColor KwColor::Red{1, 0, 0, 1};
inline constexpr KwColor KwColor::Green{0, 1, 0, 1};
inline constexpr KwColor KwColor::Blue{0, 0, 1, 1};
inline constexpr KwColor KwColor::Gray{0.7f, 0.7f, 0.7f, 1};
inline constexpr KwColor KwColor::Error{-1, -1, -1, 0};
inline constexpr KwColor KwColor::Mask{1, 0.5f, 0.25f, 1};
