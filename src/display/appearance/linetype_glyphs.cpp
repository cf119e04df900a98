/*
 * Turns the text or shape of a linetype element into stroked glyphs, and font file names into ids
 * and back. An id is the font manager's pointer kept as an integer, so it means something only
 * within the running process. `linetypeGlyphs` asks the manager for one character after the other
 * and copies what it gets into records of their own.
 */
#include "display/appearance/linetype_glyphs.h"

#include "text/fonts/characters.h"
#include "text/fonts/shx_registry.h"

namespace {

QvShxFontId fontOf(uint64_t id) { return reinterpret_cast<QvShxFontId>(id); }

void finish(QvLinetypeGlyph& glyph, QvShxFilesManage::CharType type, const QvShxFile::stuShxPline* stroke) {
  if (type == QvShxFilesManage::kUnderline) glyph.kind = QvLinetypeGlyph::kToggleUnderline;
  if (type == QvShxFilesManage::kOverline) glyph.kind = QvLinetypeGlyph::kToggleOverline;
  for (; stroke; stroke = stroke->next.get()) glyph.strokes.push_back(stroke->points);
}

}  // namespace

uint64_t linetypeFontId(const QvStringA& fileName, bool isBig) {
  bool isAlias = false;
  const QvShxFontId font = Qv::ShxFilesManager().findOrLoad(fileName, isBig, false, &isAlias);
  // When the manager reports an alias, a text font gets 0, the default font, while a big font
  // keeps the id that was found.
  return isAlias && !isBig ? 0 : reinterpret_cast<uint64_t>(font);
}

uint64_t linetypeSampleFontId() {
  return reinterpret_cast<uint64_t>(Qv::ShxFilesManager().GetDefSamplexTxtShx());
}

QvStringA linetypeFontFileName(uint64_t font) { return QvShxFilesManage::GetShxFileName(fontOf(font)); }

std::vector<QvLinetypeGlyph> linetypeGlyphs(const QvStringA& text, uint32_t shapeNumber, uint64_t font,
                                            uint64_t bigFont) {
  QvShxFilesManage& fonts = Qv::ShxFilesManager();
  std::vector<QvLinetypeGlyph> glyphs;
  QvLinetypeGlyph glyph;
  QvShxFilesManage::CharType type;
  const QvShxFile::stuShxPline* strokes;
  double width = 0;
  if (text.empty()) {
    fonts.GetData(fontOf(font), fontOf(bigFont), static_cast<uint16_t>(shapeNumber), glyph.advance,
                  glyph.fontHeight, type, strokes, width, false);
    finish(glyphs.emplace_back(glyph), type, strokes);
    return glyphs;
  }
  const QvStringA shown = QvShxFilesManage::ProcUnicode(text);
  int used, code = 0;
  // `used` is the number of bytes that the character took, so `rest` also moves past the unseen
  // ones that are skipped.
  for (const char* rest = shown.c_str(); fonts.GetData(fontOf(font), fontOf(bigFont), rest, glyph.advance,
                                                       glyph.fontHeight, used, type, strokes, width, &code);
       rest += used) {
    // A number after "%%" is that of a glyph. No code of two bytes is one of an unseen character.
    if (*rest != '%' && seenCharacter(static_cast<uint16_t>(code)) == 0) continue;
    // The strokes go into the copy, so `glyph` itself stays empty for the next character.
    finish(glyphs.emplace_back(glyph), type, strokes);
  }
  return glyphs;
}
