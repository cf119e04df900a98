// From the contents of a multiline text to its fragments.
#include "database/drawing/database.h"
#include "database/tables/text_style_record.h"
#include "display/lettering/font_bridge.h"
#include "entities/texts/mtext.h"
#include "entities/texts/text.h"
#include "foundation/code_page.h"
#include "platform/large_pages.h"
#include "text/layout/layout.h"

using QvMText::TextColor;

namespace {

// Colors that aren't plain RGB go over by their method, since their red, green and blue say
// nothing of the layer, block or index they refer to. ACI 3 gives the ACI method with index 3, and
// the three channels stay at their defaults. A true color fills only the channels and leaves the
// method as `TextColor` starts it.
TextColor startingColor(const KyCmColor& color) {
  TextColor start;
  if (color.isByLayer() || color.isByBlock() || color.isByACI() || color.isForeground() ||
      color.colorMethod() == KyCmColor::kNotSet) {
    start.method = color.colorMethod();
    if (color.isByACI()) start.index = color.colorIndex();
  } else {
    start.red = color.red(), start.green = color.green(), start.blue = color.blue();
  }
  return start;
}

// Starts from the channels and then lets an index or a method override them. The cast carries the
// method over by its number, so both enumerations must agree on by layer, by block and not set.
KyCmColor storedColor(const TextColor& color) {
  KyCmColor stored(color.red, color.green, color.blue);
  if (color.method == TextColor::kByIndex) stored.setColorIndex(color.index);
  if (color.method == TextColor::kByLayer || color.method == TextColor::kByBlock ||
      color.method == TextColor::kNotSet) {
    stored.setColorMethod(static_cast<KyCmColor::ColorMethod>(color.method));
  }
  return stored;
}

void takeStyle(QvMText::TextProps& base, const KyDbTextStyleTableRecordImp& style) {
  const auto nameOr = [](const QvStringA& name, const char* otherwise) {
    return QvMText::QvString(ansiToWide(name.empty() ? otherwise : name));
  };
  // A typeface wins over the file name. Only when both are empty does the default SHX font step
  // in.
  base.setFileName(
      nameOr(style.typeface.empty() ? style.fileName : style.typeface, QvShxFilesManage::kDefTxtShx));
  base.setBigFontFileName(nameOr(style.bigFontFileName, QvShxFilesManage::kDefBigTxtShx));
  // A font collection may be named by its file alone, without a typeface. The name is folded first
  // because the ending is compared in capitals. `setFont` reads back the file name set above, so
  // it has to come after it.
  if (!style.typeface.empty() || foldDrawingText(style.fileName).bytes().ends_with(".TTC")) {
    base.setFont(base.fileName(), style.isBold, style.isItalic, style.charset, style.pitchAndFamily);
  }
  base.setVertical(style.isVertical);
  base.setXScale(style.xScale);
  base.setObliquingAngle(style.obliquingAngle);
  base.loadStyleRec();
}

QvMText::MTextRendererData layoutInput(const KyDbMText& text) {
  const KyDbMTextImp& own = *text.getKyDbMTextImp();
  QvMText::MTextRendererData data;
  // An attachment outside the nine corners, edges and middle isn't passed on; the renderer's
  // default stays in force.
  if (own.attachment >= KyDbMText::kTopLeft && own.attachment <= KyDbMText::kBottomRight) {
    data.attachment = own.attachment;
  }
  data.flowDirection = own.flowDirection;
  data.width = own.width;
  data.textHeight = own.textHeight;
  data.lineSpacingFactor = own.lineSpacingFactor;
  if (own.lineSpacingStyle == KyDb::kExactly) data.lineSpacingStyle = QvMText::MTextRendererData::kExactly;
  data.location = {own.location.x, own.location.y, own.location.z};
  // The height is dropped here, so lines run in the XY plane even if the stored direction is
  // tilted.
  data.direction = {text.direction().x, text.direction().y, 0};
  data.contents = ansiToWide(own.contents);
  return data;
}

KyGePoint3d pointOf(const QvMText::GePoint3d& point) { return {point.x, point.y, point.z}; }

KyDbMTextFragment storedFragment(const QvMText::MTextFragmentData& laid) {
  KyDbMTextFragment fragment;
  fragment.position = pointOf(laid.position);
  fragment.text = wideToAnsi(laid.text.view());
  fragment.fontFileName = wideToAnsi(laid.fileName().view());
  fragment.bigFontFileName = wideToAnsi(laid.bigFontFileName().view());
  // For an SHX font the typeface stays empty, and the file names alone identify the font.
  if (laid.isTtfFont()) fragment.typeface = wideToAnsi(laid.ttfdescriptor().typeface().view());
  fragment.height = static_cast<float>(laid.textSize());
  fragment.widthFactor = static_cast<float>(laid.xScale());
  fragment.obliquingAngle = static_cast<float>(laid.obliquingAngle());
  fragment.color = storedColor(laid.color);
  if (laid.isVertical()) fragment.direction = {0, -1, 0};
  if (laid.hasUnderline) fragment.flags |= KyDbMTextFragment::kUnderlined;
  if (laid.hasOverline) fragment.flags |= KyDbMTextFragment::kOverlined;
  // Either line brings all four points, in the order underline start, underline end, overline
  // start, overline end. The flags tell which pair counts.
  if (fragment.flags != 0) {
    fragment.linePoints = {pointOf(laid.underlineStart), pointOf(laid.underlineEnd),
                           pointOf(laid.overlineStart), pointOf(laid.overlineEnd)};
  }
  return fragment;
}

}  // namespace

Kyad::ErrorStatus KyDbMText::reCompute(bool keepTrailingSpaces) {
  assertWriteEnabled();
  getKyDbMTextImp()->RecomputeMText(this, 0, keepTrailingSpaces);
  return Kyad::eOk;
}

// Code page 0 stands for the text's own. The flag is cleared even if no style was found, so a text
// without fragments also counts as laid out.
void KyDbMTextImp::RecomputeMText(const KyDbMText* text, int32_t codePage, bool keepTrailingSpaces) {
  RecomputeMTextUseQvCode(text, codePage, keepTrailingSpaces);
  SetIsUpTextFragment(false);
}

// The old fragments go first, so a text whose style is missing ends up with none instead of
// outdated ones. Otherwise the style and color become the starting properties, the renderer splits
// the contents into runs, and each run is converted and added in the renderer's order.
bool KyDbMTextImp::RecomputeMTextUseQvCode(const KyDbMText* text, int32_t codePage, bool keepTrailingSpaces) {
  fragments.clear();
  const KyDbTextStyleTableRecordImp* record = textStyleOf(style);
  if (!record) return false;
  installTextCall();
  QvMText::TextProps base;
  base.setCodePage(codePage != 0 ? codePage : ownCodePage());
  base.color = startingColor(color());
  takeStyle(base, *record);

  QvMText::MTextRendererData data = layoutInput(*text);
  data.keepTrailingSpaces = keepTrailingSpaces;
  QvMText::ColumnsData noColumns;
  std::vector<QvMText::MTextFragmentData> laid;
  QvMText::MTextRenderer::explodeFragments(data, noColumns, &base, &laid);
  // The number of fragments is known by now, so room is made once, before the loop adds them.
  platform::reserveInLargePages(fragments, laid.size());
  for (const QvMText::MTextFragmentData& fragment : laid) AddTextFragment(storedFragment(fragment));
  return false;
}

// Recolors without a new layout. Fragments took their color through both conversions, so the old
// and the new color pass through them too; otherwise equal colors might not compare equal. With
// the text in ACI 1 and fragments in 1 and 3, a change to 5 gives 5 and 3. A fragment whose own
// code chose the text's old color changes as well. `before` must be taken ahead of `setColor`.
void KyDbMTextImp::recolor(const KyCmColor& color) {
  const KyCmColor before = storedColor(startingColor(this->color())),
                  after = storedColor(startingColor(color));
  for (KyDbMTextFragment& fragment : fragments) {
    if (fragment.color == before) fragment.color = after;
  }
  setColor(color);
}

// A text that isn't in a drawing yet has no code page to ask for, so the default one serves.
int32_t KyDbMTextImp::ownCodePage() const {
  return database() ? database()->getCodePage() : getDefaultCodePage();
}

// Does nothing while the fragments are current, so it can be called before each use of them.
// Trailing spaces aren't kept in this layout.
void KyDbMTextImp::layOutIfStale() {
  if (awaitsLayout()) RecomputeMText(static_cast<const KyDbMText*>(object()), 0, false);
}
