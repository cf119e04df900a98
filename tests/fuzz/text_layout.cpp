// Contents of multiline texts, in all three layouts, with splitting on and off. The first bytes choose the
// rest.
#include <cstdlib>

#include "display/lettering/font_bridge.h"
#include "text/layout/layout.h"

using namespace QvMText;

// Reads six setting bytes, takes the rest as the contents of a multiline text and explodes it into
// fragments. The settings fill the text data and the columns, and a base style names the fonts.
// Afterwards the letters z in the fragments are counted against those in the contents.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  constexpr size_t kSettings = 6;
  if (size < kSettings) return 0;
  // Every font name is kept.
  if (static unsigned runs = 0; ++runs % 2000 == 0) {
    releaseShapeFonts();
    QvTTF::releaseTrueTypeFonts();
  }
  installTextCall();

  constexpr double kLengths[] = {0, 1, 2.5, 9, 40, 1e-12, -3, 1e300};
  MTextRendererData data;
  data.contents =
      ansiToWide(QvStringA::fromBytes({reinterpret_cast<const char*>(bytes) + kSettings, size - kSettings}));
  data.attachment = bytes[0] % 11;
  data.width = kLengths[bytes[1] % 8];
  data.textHeight = kLengths[bytes[2] % 8];
  // One byte chooses both heights: 10 gives entry 10 % 8 = 2 for the text height, 2.5, and entry
  // 10 / 8 = 1 for this one, 1.
  data.height = kLengths[bytes[2] / 8 % 8];
  data.fieldSpans = bytes[3] & 1;
  data.keepTrailingSpaces = bytes[3] & 2;
  data.boldItalicCodes = bytes[3] & 4;
  data.lineSpacingStyle = bytes[3] & 8 ? MTextRendererData::kExactly : MTextRendererData::kAtLeast;
  data.splitLongWords = bytes[3] & 16;
  data.flowDirection = bytes[4] % 3 == 0 ? 3 : 1;
  ColumnsData columns;
  if (bytes[4] % 3 == 1) columns.type = bytes[5] & 1 ? ColumnsData::kStatic : ColumnsData::kDynamic;
  columns.autoHeight = bytes[5] & 2;
  columns.count = bytes[5] >> 2 & 3;
  // The number of heights comes from bits of its own, so the list can be shorter or longer than
  // the column count.
  columns.heights.assign(bytes[5] >> 4 & 3, data.height);
  columns.width = data.width;

  TextProps base;
  base.setFileName(u"txt.shx");
  base.setBigFontFileName(u"hztxt.shx");
  base.loadStyleRec();
  std::vector<MTextFragmentData> fragments;
  MTextRenderer::explodeFragments(data, columns, &base, &fragments);

  // No letter that stands outside all codes is lost or doubled.
  const auto letters = [](const QvString& text) {
    return std::count(text.view().begin(), text.view().end(), u'z');
  };
  std::ptrdiff_t shown = 0;
  for (const MTextFragmentData& fragment : fragments) shown += letters(fragment.text);
  const bool hasCodes = data.contents.findOneOf(u"\\") >= 0 || data.contents.find(u'\0') >= 0;
  // A z after a backslash may be part of a code, so with codes the count may fall but not rise.
  if (hasCodes ? shown > letters(data.contents) : shown != letters(data.contents)) std::abort();
  return 0;
}
