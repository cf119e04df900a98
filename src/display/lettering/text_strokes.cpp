/*
 * Turns a line of text into strokes on the display. The text is measured first, and its width
 * leads to the placement and the box; an invisible unit, an empty text or a missing box ends the
 * work early. If the display still has room for letters, the glyphs are set one by one into a
 * chain that becomes one unit; otherwise a filled box stands for the text. The by-value call packs
 * its arguments into parameters and a context and then goes the same way.
 */
#include "display/lettering/text_strokes.h"

#include "display/builders/container_chain.h"
#include "display/lettering/text_measuring.h"
#include "foundation/allowance.h"
#include "foundation/log.h"

namespace {

// Sets one glyph after the other.
class Typesetter {
 public:
  Typesetter(QvContainerChain& chain, const QvPlacedText& place, const TextDrawParams& params)
      : strokes_(chain),
        pen_(place.placement * place.start),
        along_(place.placement * KyGeVector2d(params.height * params.widthFactor, 0)),
        up_(place.placement * KyGeVector2d(0, params.height)) {}

  void set(ShxTextIterator& iterator) {
    QvShxFilesManage& fonts = Qv::ShxFilesManager();
    while (const uint16_t code = shxTextNextCode(iterator)) {
      QvShxFile& font = iterator.currentFont();
      if (font.isPlacingCode(code)) {
        // The new matrix is put in front of what earlier placing codes left, and the scales
        // multiply: two codes of 0.5 leave a quarter of the advance. The code goes on to setGlyph
        // too, so its own glyph already gets the new shift.
        shift_ = kgeMatrixProduct2d(font.GetCharMat(code), shift_.value_or(KyGeMatrix2d()));
        advanceScale_ *= font.GetCharScale(code);
      }
      if (!setGlyph(fonts.glyphOrStandIn(font, code), iterator)) {
        static bool isLogged = false;
        if (!std::exchange(isLogged, true))
          Qv::writeLog("A text has too many strokes to draw all", Qv::kLogError);
        break;
      }
    }
    strokes_.flush();
  }

 private:
  bool setGlyph(const QvShxFile::stuShxData& glyph, const ShxTextIterator& iterator) {
    // Glyph units become fractions of the text height: with a text height of 5, a width factor of
    // 1 and a glyph height of 20, one unit is 0.25 long, and an advance of 16 moves the pen by 4.
    const double unit = 1 / glyph.height, advance = glyph.advance * advanceScale_;
    const KyGeVector2d x = along_ * unit, y = up_ * unit;
    KyGeMatrix2d place(x.x, y.x, pen_.x, x.y, y.y, pen_.y);
    if (shift_) place = kgeMatrixProduct2d(place, *shift_);
    for (const auto* stroke = glyph.strokes.get(); stroke; stroke = stroke->next.get()) {
      if (!points_.spend(stroke->points.size())) return false;
      strokes_.add(stroke->points, place);
    }
    const auto addLine = [&](double rise) {
      const KyGePoint2d ends[] = {{0, rise * glyph.height}, {advance, rise * glyph.height}};
      strokes_.add(ends, place);
    };
    if (iterator.underline) addLine(-0.2);
    if (iterator.overline) addLine(1.2);
    pen_ += x * advance;
    return true;
  }

  QvStrokePacker strokes_;
  KyGePoint2d pen_;
  const KyGeVector2d along_, up_;  // one text height
  // What placing codes have done to all glyphs after them.
  std::optional<KyGeMatrix2d> shift_;
  double advanceScale_ = 1;
  QvAllowance points_{4e6};
};

// For a text in a block when the display holds too many strokes already.
void addBox(GraphUnitOpt& options, const QvRect& box, size_t length) {
  options.countWork(static_cast<double>(length));
  const KyGePoint2d corners[] = {box.min(), {box.x1, box.y0}, box.max(), {box.x0, box.y1}};
  constexpr uint32_t kTriangles[] = {0, 1, 2, 0, 2, 3};
  QvContainerChain chain(options);
  chain.addMesh(corners, kTriangles);
  options.addInBox(chain.take(), box);
}

}  // namespace

void buildShxTextStrokes(ShxTextContext& context, GraphUnitOpt& options, const KyGePoint2d& point,
                         const KyGeMatrix2d* matrix) {
  if (!options.isVisible() || context.iterator.text.empty()) return;
  const double width = shxTextMeasureWidth(context, true, nullptr, nullptr);
  QvPlacedText place(point, width, *context.params, matrix);
  if (!place.box) return;
  if (isToBeTurned(place.placement)) {
    // Scaling by -1 about the middle is a half turn, which maps the text's rectangle onto itself,
    // so the box found before still fits. It has to come before the typesetter is made, which
    // takes its pen and directions from the placement.
    const KyGePoint2d middle = place.start + KyGeVector2d(width, context.params->height) / 2;
    place.placement = kgeMatrixProduct2d(place.placement, KyGeMatrix2d::scaling(-1, middle));
  }
  // Read before hasRoomForText, so that the message is written only for a text that found the flag
  // still clear.
  const bool wasFull = getKernelData().graphUnits.isFull;
  if (!options.hasRoomForText()) {
    if (!wasFull)
      Qv::writeLog(
          "the blocks of this drawing hold too many letters to be drawn: further texts show their boxes",
          Qv::kLogError);
    return addBox(options, *place.box, context.iterator.text.size());
  }
  QvContainerChain chain(options);
  context.iterator.rewind();
  Typesetter(chain, place, *context.params).set(context.iterator);
  options.addText(chain.take(), *place.box);
}

void drawShxTextByValue(GraphUnitOpt& options, const KyGePoint2d& point, QvStringA text,
                        KyDb::TextHorzMode horizontalMode, KyDb::TextVertMode verticalMode, QvShxFontId font,
                        QvShxFontId bigFont, double height, double rotation, double widthFactor,
                        double oblique, bool upsideDown, bool backward, bool vertical,
                        const KyGeMatrix2d* matrix, int32_t codePage) {
  // The members are filled by position, so this order has to be that of TextDrawParams.
  const TextDrawParams params{horizontalMode, verticalMode, font,       bigFont,  height,   rotation,
                              widthFactor,    oblique,      upsideDown, backward, vertical, codePage};
  ShxTextContext context;
  shxTextDrawInit(context, text, params);
  buildShxTextStrokes(context, options, point, matrix);
}
