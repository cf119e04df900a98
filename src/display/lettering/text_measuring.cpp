/*
 * Adds up the advances of glyphs, scaled from font units to the text height, and makes boxes from
 * the sums. Shape text is read through a ShxTextContext, one glyph code at a time, while TrueType
 * text has its own loop over character codes. Both versions of computeTextGeomExtents get a width
 * in one of these ways and leave alignment, rotation and matrix to QvPlacedText, so their box has
 * the nominal text height. The boxes of computeTrueTypeTextExtents depend on the glyphs' own
 * heights instead. Measuring a context uses up its iterator, which must be set up or rewound
 * before another pass.
 */
#include "display/lettering/text_measuring.h"

#include "text/fonts/characters.h"

namespace {

// `trim` counts only for shape fonts. The TrueType branch returns the full advance.
double widthOf(const QvStringA& text, const TextDrawParams& params, const QvStringA& typeface, bool trim) {
  if (!typeface.empty()) {
    QvExtents box;
    computeTrueTypeTextExtents(text.c_str(), params.height, params.widthFactor, typeface, box, nullptr,
                               nullptr);
    return box.maxPoint().x;
  }
  ShxTextContext context;
  shxTextDrawInit(context, text, params);
  return shxTextMeasureWidth(context, trim, nullptr, nullptr);
}

bool placeBox(QvExtents& extents, const KyGePoint2d& position, bool isEmpty, double width,
              const TextDrawParams& params, const KyGeMatrix2d* matrix) {
  const std::optional<QvRect> box = QvPlacedText(position, width, params, matrix).box;
  // The box has already been through the matrix in QvPlacedText, but the bare position hasn't.
  const KyGePoint2d place = matrix ? *matrix * position : position;
  if (box) isEmpty ? extents.addPoint(place) : extents.set(box->min(), box->max());
  return box.has_value();
}

}  // namespace

double shxTextMeasureWidth(ShxTextContext& context, bool trim, double* firstOffset, double* highestTop) {
  QvShxFilesManage& fonts = Qv::ShxFilesManager();
  const double height = context.params->height, widthFactor = context.params->widthFactor;
  const QvShxFile::stuShxData* last = nullptr;
  double width = 0, offset = 0, top = 0, scale = 0;
  while (const uint16_t code = shxTextNextCode(context.iterator)) {
    // The iterator's current font depends on the code just read, so it must be asked for before
    // the next one. It can change from glyph to glyph.
    const QvShxFile::stuShxData& glyph = fonts.glyphOrStandIn(context.iterator.currentFont(), code);
    // Big font and main font may have different heights, hence a scale for each glyph. With text
    // height 10, glyph height 20, advance 16 and width factor 0.8, the glyph adds 0.5 * 16 * 0.8 =
    // 6.4.
    scale = height / glyph.height;
    if (!last) offset = scale * glyph.left * widthFactor;
    width += scale * glyph.advance * widthFactor;
    // The width factor stretches only along the line, so it is left out here. The top starts from
    // 0 and can't fall below the base line.
    top = std::max(top, scale * glyph.top);
    last = &glyph;
  }
  if (firstOffset) *firstOffset = offset;
  if (highestTop) *highestTop = top;
  // `scale` is still that of the last glyph. If its advance is 16 and its width 12, at scale 0.5
  // and factor 0.8, trimming takes off 1.6. A last glyph without strokes keeps its whole advance.
  return trim && last && last->strokes ? width - (last->advance - last->width) * scale * widthFactor : width;
}

bool computeTextGeomExtents(QvExtents& extents, const KyGePoint2d& position, const QvStringA& text,
                            const TextDrawParams& params, const QvStringA& typeface, bool trim,
                            const KyGeMatrix2d* matrix) {
  return placeBox(extents, position, text.empty(), widthOf(text, params, typeface, trim), params, matrix);
}

bool computeTextGeomExtents(QvExtents& extents, const KyGePoint3d& position, const KyGeVector3d&,
                            double rotation, double height, double widthFactor, double oblique,
                            const char* text, bool upsideDown, bool backward, bool vertical,
                            KyDb::TextHorzMode horizontalMode, KyDb::TextVertMode verticalMode,
                            QvShxFontId font, QvShxFontId bigFont, const KyGeMatrix2d* matrix,
                            const char* typeface, bool, bool, int32_t, int32_t, bool trim, bool useIterator,
                            int32_t codePage) {
  const TextDrawParams params{horizontalMode, verticalMode, font,       bigFont,  height,   rotation,
                              widthFactor,    oblique,      upsideDown, backward, vertical, codePage};
  const QvStringA words(text), face(typeface);
  // A typeface leads to widthOf even without `useIterator`, since the other way knows only shape
  // fonts.
  const double width = useIterator || !face.empty() ? widthOf(words, params, face, trim)
                                                    : Qv::ShxFilesManager().ComputeShxTextWidth(
                                                          QvShxFilesManage::ProcUnicode(words).c_str(), font,
                                                          bigFont, height, widthFactor, trim);
  return placeBox(extents, position.convertXYPlanar2d(), words.empty(), width, params, matrix);
}

bool computeTrueTypeTextExtents(std::u16string_view text, double height, double widthFactor,
                                const QvStringA& fileName, QvExtents& extents, double* highestTop,
                                QvTTF::QvTrueTypeFont* font) {
  // This comes before the font lookup, so an empty text loads nothing. It adds the origin to
  // `extents` and doesn't replace them.
  if (text.empty()) {
    extents.addPoint(KyGePoint2d());
    return true;
  }
  if (!font) font = QvTTF::trueTypeFonts().GetFont(fileName);
  double advance = 0, tallest = 0, top = 0, bottom = 0;
  // `used` is how many units the code took up. They are removed in the loop's last clause, so a
  // skipped character moves the text on as well.
  for (int used, code; (code = QvShxFilesManage::GetCharCode(text, used)) != QvShxFilesManage::kEndOfText;
       text.remove_prefix(used)) {
    const auto number = static_cast<uint16_t>(code);
    // A code read from a '%' is taken as it is. Others may be replaced by seenCharacter, or hidden
    // when it gives 0.
    const uint16_t seen = text[0] == '%' ? number : seenCharacter(number);
    const auto* glyph = code >= 0 && seen != 0 ? font->glyphSize(seen) : nullptr;
    if (!glyph) continue;
    advance += glyph->advance.x;
    tallest = std::max(tallest, glyph->max.y - glyph->min.y);
    top = std::max(top, glyph->max.y);
    bottom = std::min(bottom, glyph->min.y);
  }
  // A font without a positive reference height gets scale 0 instead of a division by zero. The box
  // then has no width but keeps the text height.
  const double reference = font->referenceHeight(), scale = reference > 0 ? height / reference : 0;
  // With height 10 and reference 20 the scale is 0.5. A lowest point of -4 and a tallest glyph of
  // 26 give a box from -2 up to -2 + max(10, 13) = 11.
  extents.set({0, bottom * scale},
              {advance * scale * widthFactor, bottom * scale + std::max(height, tallest * scale)});
  if (highestTop) *highestTop = top * scale;
  return true;
}

bool computeTrueTypeTextExtents(const char* text, double height, double widthFactor,
                                const QvStringA& fileName, QvExtents& extents, double* highestTop,
                                QvTTF::QvTrueTypeFont* font) {
  // The converted text is a temporary that lasts until the call returns, long enough for the view
  // of it.
  return computeTrueTypeTextExtents(ansiToWide(text), height, widthFactor, fileName, extents, highestTop,
                                    font);
}
