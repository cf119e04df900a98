// The text operations of the engine's geometry.
#include "display/lettering/text_strokes.h"
#include "display/lettering/text_style.h"
#include "display/world/traits.h"
#include "display/world/world_geometry.h"

// Text with a style is MText without a matrix of its own; the plane matrix is still added there.
bool KyGiWorldGeometryImp::text(const KyGePoint3d& position, const KyGeVector3d& normal, double rotation,
                                const char* string, int32_t length, bool raw, const KyGiTextStyle& style,
                                KyDb::TextHorzMode horizontalMode, KyDb::TextVertMode verticalMode,
                                double size) {
  return MText(position, normal, rotation, string, length, raw, style, horizontalMode, verticalMode, nullptr,
               size);
}

bool KyGiWorldGeometryImp::text(const KyGePoint3d& position, const KyGeVector3d& normal, double rotation,
                                double height, double widthFactor, double obliquingAngle, const char* string,
                                KyDb::TextHorzMode horizontalMode, KyDb::TextVertMode verticalMode,
                                double size) {
  // There is no style here, so no font, big font or typeface is named, and upside down, backward
  // and vertical are off. The plane matrix goes along only while ecs_ is set.
  return TextImp(position, normal, rotation, height, widthFactor, obliquingAngle, string, false, false, false,
                 horizontalMode, verticalMode, nullptr, nullptr, ecs_ ? &planeEcs_ : nullptr, nullptr, false,
                 false, 0, 0, size);
}

bool KyGiWorldGeometryImp::MText(const KyGePoint3d& position, const KyGeVector3d& normal, double rotation,
                                 const char* string, int32_t length, bool raw, const KyGiTextStyle& style,
                                 KyDb::TextHorzMode horizontalMode, KyDb::TextVertMode verticalMode,
                                 const KyGeMatrix2d* matrix, double size) {
  const KyGeMatrix2d both = matrix ? kgeMatrixProduct2d(planeEcs_, *matrix) : planeEcs_;
  // While ecs_ is set, the text gets the plane matrix, multiplied by the caller's if there is one.
  // Otherwise the caller's goes on unchanged, and null stays null. The product is a local, so its
  // address must not be kept beyond the call.
  return TextUseStyleImp(position, normal, rotation, string, length, raw, style, horizontalMode, verticalMode,
                         ecs_ ? &both : matrix, nullptr, size);
}

// The length and the flag after the string have no effect, so the string itself must show where it
// ends.
bool KyGiWorldGeometryImp::TextUseStyleImp(const KyGePoint3d& position, const KyGeVector3d& normal,
                                           double rotation, const char* string, int32_t, bool,
                                           const KyGiTextStyle& style, KyDb::TextHorzMode horizontalMode,
                                           KyDb::TextVertMode verticalMode, const KyGeMatrix2d* matrix,
                                           KyGiWorldGeometryImp* target, double size) {
  auto [font, bigFont] = Qv::ShxFilesManager().fontsOfStyle(style.fileName(), style.bigFontFileName());
  const char* typeface;
  bool bold, italic;
  int32_t charset, pitchAndFamily;
  // Must fill all five variables, which have no value before. The typeface has to come back as a
  // string, not null, because its first character is read next; an empty one means that the style
  // has none.
  style.font(typeface, bold, italic, charset, pitchAndFamily);
  // A typeface needs no second font for its Chinese characters. What is drawn in its place does.
  if (!bigFont && *typeface) bigFont = &Qv::ShxFilesManager().defaultBigText();
  // A target receives the text in place of this geometry, with the fonts and matrix worked out
  // here.
  return (target ? target : this)
      ->TextImp(position, normal, rotation, style.textSize(), style.xScale(), style.obliquingAngle(), string,
                style.isUpsideDown(), style.isBackward(), style.isVertical(), horizontalMode, verticalMode,
                font, bigFont, matrix, typeface, bold, italic, charset, pitchAndFamily, size);
}

// The normal, typeface, bold, italic, charset, pitch and size are not used, so the look comes from
// the font files, the measures and the matrix.
bool KyGiWorldGeometryImp::TextImp(const KyGePoint3d& position, const KyGeVector3d&, double rotation,
                                   double height, double widthFactor, double obliquingAngle,
                                   const char* string, bool upsideDown, bool backward, bool vertical,
                                   KyDb::TextHorzMode horizontalMode, KyDb::TextVertMode verticalMode,
                                   QvShxFile* font, QvShxFile* bigFont, const KyGeMatrix2d* matrix,
                                   const char*, bool, bool, int32_t, int32_t, double) {
  // The code page is the drawing's, or the default one when the traits have no database.
  drawShxTextByValue(resolved(), position.convertXYPlanar2d(), string, horizontalMode, verticalMode, font,
                     bigFont, height, rotation, widthFactor, obliquingAngle, upsideDown, backward, vertical,
                     matrix, traits_->codePage());
  return true;
}
