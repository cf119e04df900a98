// Shape fonts of any kind: each is loaded, and its glyphs are decoded and measured.
#include <cmath>
#include <cstdlib>

#include "display/lettering/text_measuring.h"
#include "text/test_fonts.h"

// Loads the input as a shape font under one of four names, chosen by the input's size, and
// measures a text of that font's own glyphs and control codes. Each text is measured without a big
// font and then with the font as its own big font. A sum of the two widths that is not finite
// aborts the run.
extern "C" int LLVMFuzzerTestOneInput(const char* data, size_t size) {
  static const TestFonts fonts;
  // Some names change how a font is read.
  constexpr const char* kNames[] = {"any.shx", "tssdeng.shx", "ltypeshp.shx", "gbcbig.shx"};
  QvShxFile font;
  if (!font.Load(fonts.add(kNames[size % std::size(kNames)], {data, size}))) return 0;

  constexpr size_t kMostGlyphs = 40;
  std::u16string text;
  // The 32-bit counter can step past UINT16_MAX and end the loop, where a 16-bit one would wrap
  // around.
  for (uint32_t code = 1; code <= UINT16_MAX && text.size() < kMostGlyphs; code += code < 0x200 ? 1 : 0xA1) {
    if (font.hasGlyph(static_cast<uint16_t>(code))) text += static_cast<char16_t>(code);
  }
  text += u"啊 %%c%%d%%140\\U+00B1\\M+5B0A1";
  for (const QvShxFontId bigFont : {QvShxFontId(), &font}) {
    const TextDrawParams params{.font = &font, .bigFont = bigFont};
    ShxTextContext context;
    shxTextMeasureInit(context, text, params);
    const double byBytes =
        Qv::ShxFilesManager().ComputeShxTextWidth(wideToAnsi(text).c_str(), &font, bigFont, 1, 1, true);
    // One check covers both widths, as an infinite or NaN operand never gives a finite sum.
    if (!std::isfinite(shxTextMeasureWidth(context, true, nullptr, nullptr) + byBytes)) std::abort();
  }
  uint16_t code;
  font.GetCodeForShapeName("ALL", code);
  font.inCodeRanges(code);
  return 0;
}
