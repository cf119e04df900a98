/*
 * Answers the layout engine's questions about fonts and run sizes by passing them on to the font
 * managers and the measuring functions. For a size, the style is copied into a
 * KyDbInner::TextStyle, measured as shape or TrueType text, and the box is reduced to an advance
 * or a gap. Font objects live in the call's two deques, and the engine gets plain pointers to
 * them, valid until forgetFonts. installTextCall and releaseTextCall manage the one instance kept
 * here.
 */
#include "display/lettering/font_bridge.h"

using QvMText::IQvTextCall;

namespace {

QvTextCall* ownTextCall = nullptr;

template <class Font>
Font* handleOf(const QvMText::IQvFontObject* object) {
  return object ? static_cast<Font*>(object->getFontHandle()) : nullptr;
}

// `trims` leaves out the gap after the last letter, as whoever measures a text does.
QvExtents boxOf(const QvMText::QvTextStyle& style, std::u16string_view run, bool trims) {
  // A font handle takes precedence, so each name is converted only where its handle is null.
  KyDbInner::TextStyle measuring{style.textSize(), style.xScale(), style.obliquingAngle(),
                                 style.getCodePage()};
  QvExtents box;
  if (style.isShxFont()) {
    measuring.fontId = handleOf<QvShxFile>(style.getFont()->getFontFile());
    if (!measuring.fontId) measuring.fontName = wideToAnsi(style.fileName().view());
    if (const QvMText::QvFont* bigFont = style.getBigFont()) {
      measuring.bigFontId = handleOf<QvShxFile>(bigFont->getFontFile());
      if (!measuring.bigFontId) measuring.bigFontName = wideToAnsi(style.bigFontFileName().view());
    }
    KyDbInner::computeShxTextWidth(run, &measuring, trims, box);
  } else {
    measuring.ttfFont = handleOf<QvTTF::QvTrueTypeFont>(style.getFont()->getTifFontFile());
    if (!measuring.ttfFont) measuring.ttfName = wideToAnsi(style.ttfdescriptor().typeface().view());
    // `trims` has no effect on this branch, so gapAfter gives 0 for TrueType styles.
    KyDbInner::computeTureTypeTextWidth(run, &measuring, box);
  }
  return box;
}

}  // namespace

double QvTextCall::stubGlyphAdvance(const QvMText::QvTextStyle& style, const char16_t* text, int length,
                                    double& minX, double& minY, double& maxX, double& maxY) {
  // An empty run leaves the four bounds as the caller set them.
  if (length < 1) return 0;
  // The gap after the last letter stays in, since the next run starts behind it.
  const QvExtents box = boxOf(style, {text, static_cast<size_t>(length)}, false);
  minX = box.minPoint().x, minY = box.minPoint().y;
  maxX = box.maxPoint().x, maxY = box.maxPoint().y;
  return maxX - minX;
}

double QvTextCall::gapAfter(const QvMText::QvTextStyle& style, std::u16string_view run) {
  // For a last glyph with advance 10 and width 7 at scale 0.5, the two right edges differ by 1.5.
  return boxOf(style, run, false).maxPoint().x - boxOf(style, run, true).maxPoint().x;
}

QvMText::IQvFontFile* QvTextCall::createFontFile(const QvMText::QvString& name, bool bigText) {
  QvShxFontId font;
  textCallLoadShxFont(font, wideToAnsi(name.view()).c_str(), bigText);
  // A deque doesn't move its elements when it grows at the end, so pointers handed out earlier
  // stay valid. A null font is wrapped too; boxOf then goes by the name.
  return &shapeFonts_.emplace_back(font);
}

QvMText::IQvTtfFontFile* QvTextCall::createTtfFontFile(const QvMText::QvString& name) {
  QvTTF::QvTrueTypeFont* font;
  textCallGetTrueTypeFont(font, wideToAnsi(name.view()).c_str());
  return &trueTypeFonts_.emplace_back(font);
}

void QvTextCall::forgetFonts() {
  // The base class goes first, while the font objects still exist.
  IQvTextCall::forgetFonts();
  shapeFonts_.clear();
  trueTypeFonts_.clear();
}

bool KyDbInner::computeShxTextWidth(std::u16string_view text, const TextStyle* style, bool trimToLastGlyph,
                                    QvExtents& box) {
  const auto fontOr = [](QvShxFontId font, const QvStringA& name, bool isBig) {
    // With neither handle nor name the font stays null: the default text font for the main one, no
    // big font for the other.
    return font || name.empty() ? font : Qv::ShxFilesManager().findOrLoad(name, isBig, false);
  };
  // The context keeps a pointer to these parameters, so they are declared before it and outlive
  // it.
  const TextDrawParams params{.font = fontOr(style->fontId, style->fontName, false),
                              .bigFont = fontOr(style->bigFontId, style->bigFontName, true),
                              .height = style->height,
                              .widthFactor = style->widthFactor,
                              .oblique = style->obliquingAngle,
                              .codePage = style->codePage};
  ShxTextContext context;
  shxTextMeasureInit(context, text, params);
  double top;
  const double width = shxTextMeasureWidth(context, trimToLastGlyph, nullptr, &top);
  // The box starts at the base line; parts of glyphs below it don't count.
  box.set({}, {width, top});
  return true;
}

bool KyDbInner::computeTureTypeTextWidth(std::u16string_view text, const TextStyle* style, QvExtents& box) {
  return computeTrueTypeTextExtents(text, style->height, style->widthFactor, style->ttfName, box, nullptr,
                                    style->ttfFont);
}

bool textCallLoadShxFont(QvShxFontId& font, const char* name, bool isBig) {
  return (font = Qv::ShxFilesManager().LoadShxFile(name, isBig, true)) != nullptr;
}

bool textCallGetTrueTypeFont(QvTTF::QvTrueTypeFont*& font, const char* name) {
  return (font = QvTTF::trueTypeFonts().GetFont(name)) != nullptr;
}

void installTextCall() {
  // A call that is already installed is kept, whoever made it.
  if (IQvTextCall::getCall()) return;
  if (!ownTextCall) ownTextCall = new QvTextCall;
  ownTextCall->forgetFonts();
  IQvTextCall::Init(ownTextCall);
}

void releaseTextCall() {
  // The engine has to let go of the call before it is deleted, but somebody else's call stays
  // installed.
  if (IQvTextCall::getCall() == ownTextCall) IQvTextCall::Init(nullptr);
  // The pointer is cleared as well, so a second release deletes null, which does nothing, and a
  // later install makes a new call.
  delete std::exchange(ownTextCall, nullptr);
}
